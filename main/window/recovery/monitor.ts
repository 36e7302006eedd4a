/** Finds out whether a page works again. It waits for the page's own reports, and then checks the page itself. */
import type { DesktopPage, Unsubscribe } from "@quorvel/desktop";
import { errorMessage } from "../../../shared/index.ts";
import { RECOVERY_CAUSE_CODES } from "../../services/index.ts";
import type { DesktopRecoveryCoordinator } from "./coordinator.ts";
import { logRecovery } from "./log.ts";
import { isRecovering } from "./phases.ts";

export const HANDSHAKE_TIMEOUT_MS = 20_000;

const ROOT_HAS_CONTENT = `((root) => root !== null && (root.childElementCount > 0 || root.textContent.trim() !== ""))(
  document.getElementById("root"))`;

export type WatchedPage = Pick<DesktopPage, "on" | "evaluate" | "isDestroyed">;

interface MonitorOptions {
  readonly coordinator: DesktopRecoveryCoordinator;
  /** Reloads the page. False if no reload was scheduled. */
  readonly reloadForRecovery: (reason: string) => boolean;
  readonly resetRecoveryBudget: () => void;
}

export class RendererRecoveryMonitor {
  readonly #options: MonitorOptions;
  #page: WatchedPage | undefined;
  #subscriptions: Unsubscribe[] = [];
  #timer: NodeJS.Timeout | undefined;
  /** Increased at the end of each waiting period, so that a check that belongs to an earlier one has no effect. */
  #windowEpoch = 0;

  constructor(options: MonitorOptions) {
    this.#options = options;
  }

  attach(page: WatchedPage): void {
    this.detach();
    this.#page = page;
    const afterLoad = (end: string) => this.beginHandshakeWindow(`${end} (gen=${this.#state.rendererGeneration})`);
    this.#subscriptions = [
      page.on("load-finished", () => afterLoad("load-finished")),
      // If the server can't be reached, the browser shows its own error page, which is treated like a blank one.
      page.on("load-failed", ({ code }) => code !== "ERR_ABORTED" && afterLoad("load-failed")),
      page.on("renderer-gone", () => this.cancelPendingWindow("renderer-gone")),
    ];
  }

  detach(): void {
    for (const unsubscribe of this.#subscriptions.splice(0)) unsubscribe();
    this.#page = undefined;
    this.cancelPendingWindow("detach");
  }

  /** Begins to wait for the page's reports. Does nothing outside a recovery. */
  beginHandshakeWindow(reason: string): void {
    if (!isRecovering(this.#state.phase)) return;
    this.cancelPendingWindow("reopen");
    logRecovery(`[recovery-monitor] handshake window open (${reason}); timeout in ${HANDSHAKE_TIMEOUT_MS}ms`);
    this.#timer = setTimeout(() => void this.#onHandshakeTimeout(reason), HANDSHAKE_TIMEOUT_MS);
  }

  cancelPendingWindow(reason: string): void {
    clearTimeout(this.#timer);
    this.#windowEpoch++;
    logRecovery(`[recovery-monitor] handshake window closed (${reason})`);
  }

  noteRecoveryComplete(reason: string): void {
    this.cancelPendingWindow(reason);
    this.#options.resetRecoveryBudget();
  }

  get #state() {
    return this.#options.coordinator.getSnapshot();
  }

  async #onHandshakeTimeout(reason: string): Promise<void> {
    const { coordinator, reloadForRecovery, resetRecoveryBudget } = this.#options;
    if (!isRecovering(this.#state.phase)) return;
    const epoch = this.#windowEpoch;
    const hasContent = await this.#probe();
    if (hasContent === undefined || epoch !== this.#windowEpoch) return;
    if (hasContent) {
      coordinator.onHandshakeTimeout();
      resetRecoveryBudget();
      return;
    }
    logRecovery(`[recovery-monitor] blank screen confirmed (${reason}) — reloading`, "WARN");
    coordinator.onBlankScreen(reason);
    if (reloadForRecovery("blank-screen")) return;
    logRecovery("[recovery-monitor] recovery reload budget exhausted — ACTION_REQUIRED", "ERROR");
    coordinator.markActionRequired(RECOVERY_CAUSE_CODES.budgetExhausted);
  }

  /**
   * Checks whether the page is blank. Undefined if the page can't be asked, in which case the next load or crash
   * decides.
   */
  async #probe(): Promise<boolean | undefined> {
    if (!this.#page || this.#page.isDestroyed) {
      logRecovery("[recovery-monitor] handshake window ran out, but the page is gone; nothing is done", "WARN");
      return undefined;
    }
    try {
      return (await this.#page.evaluate(ROOT_HAS_CONTENT)) === true;
    } catch (error) {
      logRecovery(`[recovery-monitor] root probe failed: ${errorMessage(error)}`, "WARN");
      return undefined;
    }
  }
}
