/** Carries out activations in the main window. An activation waits while the window's page can't handle it. */
import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import type { DesktopActivation } from "../../base/index.ts";
import type { MainWindow } from "../../window/index.ts";
import { logMain } from "../log.ts";

/**
 * How long a repeated activation is ignored. A launch may be reported in two ways, but a login code can only be used
 * once.
 */
const ACTIVATION_DEDUP_MS = 5000;

interface ActivationTarget extends Pick<MainWindow, "send" | "bringToFront"> {
  /** Loads a route of the conversation page. */
  loadRoute(routeAndQuery: string): Promise<void>;
  flashTaskbar(): void;
  /** Called when an activation has shown a thread. */
  onThread?(threadId: string): void;
}

export class Activations {
  readonly #target: ActivationTarget;
  /** The activation that is waiting. A later one replaces it. */
  #pendingActivation: DesktopActivation | undefined;
  readonly #unheardEvents: DesktopEvent[] = [];
  #frontendReady = false;
  #rendererListenersReady = false;
  #lastCallback = { key: "", at: 0 };

  constructor(target: ActivationTarget) {
    this.#target = target;
  }

  /** Whether the window shows the conversation page, and its services aren't being restarted. */
  get frontendReady(): boolean {
    return this.#frontendReady;
  }

  /** Carries out an activation. `what` names it in the log, by the way in which it arrived. */
  dispatchActivation(activation: DesktopActivation, what = "activation"): void {
    if (activation.kind === "none") return;
    if (this.#canTake(activation)) {
      this.#applyActivation(activation);
      return;
    }
    this.#pendingActivation = activation;
    logMain(
      this.#frontendReady
        ? "renderer listeners not ready, stashed push activation for replay"
        : `frontend not ready, stashed ${what} for replay after load`,
    );
  }

  /**
   * Sends an event after a page was loaded. The page only listens once it has been drawn, so the event waits for that.
   */
  sendWhenListening(event: DesktopEvent): void {
    if (this.#rendererListenersReady) this.#target.send(event);
    else this.#unheardEvents.push(event);
  }

  onFrontendLoaded(): void {
    this.#frontendReady = true;
    this.#replayPendingActivation();
  }

  onFrontendLost(): void {
    this.#frontendReady = false;
  }

  /** Called when the services run again. A restart that failed or was cancelled hasn't changed the page. */
  onServicesHealthy(): void {
    if (!this.#frontendReady && this.#rendererListenersReady) this.onFrontendLoaded();
  }

  onRendererListenersReady(): void {
    this.#rendererListenersReady = true;
    for (const event of this.#unheardEvents.splice(0)) this.#target.send(event);
    this.#replayPendingActivation();
  }

  /** Called when the window begins to load another document, which doesn't listen to events yet. */
  onNavigation(): void {
    this.#rendererListenersReady = false;
  }

  #replayPendingActivation(): void {
    const activation = this.#pendingActivation;
    if (!activation || !this.#canTake(activation)) return;
    this.#pendingActivation = undefined;
    this.#applyActivation(activation);
  }

  /** Tells whether an activation can be delivered. Those sent to the page as events need its listeners. */
  #canTake({ kind }: DesktopActivation): boolean {
    return this.#frontendReady && (this.#rendererListenersReady || (kind !== "thread" && kind !== "open"));
  }

  #applyActivation(activation: DesktopActivation): void {
    const target = this.#target;
    if (activation.kind === "thread") {
      target.send({ type: "thread-activation", threadId: activation.threadId });
      target.onThread?.(activation.threadId);
    } else if (activation.kind === "open") target.send({ type: "quick-action", quickAction: activation.quickAction });
    else if (activation.kind === "oauth") this.#loadCallback("login/callback", activation.oauthQuery);
    else if (activation.kind === "connector") this.#loadCallback("connector/callback", activation.connectorQuery);
    else {
      target.bringToFront();
      target.flashTaskbar();
    }
  }

  #loadCallback(route: string, query: string): void {
    const [key, at] = [`${route}?${query}`, Date.now()];
    if (key === this.#lastCallback.key && at - this.#lastCallback.at < ACTIVATION_DEDUP_MS) {
      logMain(`applyActivation dedup skip (same key within ${ACTIVATION_DEDUP_MS}ms): ${route}`);
      return;
    }
    this.#lastCallback = { key, at };
    this.#target
      .loadRoute(key)
      .catch((error) => logMain(`applyActivation loadURL failed: ${errorMessage(error)}`, "ERROR"));
  }
}
