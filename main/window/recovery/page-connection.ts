/**
 * Determines whether the conversation page still works after a restart of the services, so that the text that is being
 * typed there isn't lost. This only uses the page's own reports. A page that hadn't started completely, or that can't
 * connect again, must be reloaded.
 */
import { deferred, withDeadline } from "../../../shared/index.ts";
import type { HandshakeElements } from "./handshake.ts";

/** How long to wait for the page's connection. The page tries to connect at least every three seconds. */
export const RETURN_MS = 10_000;

/**
 * What happened to the page. "overtaken" means that the services have ended again, and this is determined when they are
 * back.
 */
type PageFate = "returned" | "lost" | "overtaken";

/**
 * The page's state. "starting" also applies while nobody is signed in, or while the page shows an error or lacks a
 * part.
 */
type PageState = "starting" | "connected" | "cut-off";

export class PageConnection {
  #state: PageState = "starting";
  #changed = deferred();
  #outages = 0;

  onReport({ mainContentReady, socketState }: HandshakeElements): void {
    if (!mainContentReady || socketState === "connecting") this.#enter("starting");
    else if (socketState === "connected") this.#enter("connected");
    else if (this.#state === "connected") this.#enter("cut-off");
  }

  /** Called when the window begins to load another document. */
  onNavigation(): void {
    this.#enter("starting");
  }

  /** Must be called before the services are stopped. The returned function must be called when they run again. */
  beginOutage(): () => Promise<PageFate> {
    const outage = ++this.#outages;
    // The page may not have noticed the lost connection yet.
    if (this.#state === "connected") this.#enter("cut-off");
    return async () => {
      if (this.#state === "cut-off") await withDeadline(this.#changed.promise, RETURN_MS, () => {});
      if (outage !== this.#outages) return "overtaken";
      return this.#state === "connected" ? "returned" : "lost";
    };
  }

  #enter(state: PageState): void {
    if (state === this.#state) return;
    this.#state = state;
    this.#changed.resolve();
    this.#changed = deferred();
  }
}
