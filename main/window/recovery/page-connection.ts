/**
 * Tells whether the conversation page outlives a restart of the services, so that what is being written in it can stay. By
 * its own reports alone: a page that had not fully started, or that doesn't get its connection again, must be loaded anew.
 */
import { deferred, withDeadline } from "../../../shared/index.ts";
import type { HandshakeElements } from "./handshake.ts";

/** The page tries again every three seconds at the latest. */
export const RETURN_MS = 10_000;

/** "overtaken": the services have ended again, and what becomes of the page is decided when they are back. */
type PageFate = "returned" | "lost" | "overtaken";

/** "starting" is also a page that has nobody signed in, shows an error in place of its screens, or lacks a part. */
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

  /** The window has set out for another document. */
  onNavigation(): void {
    this.#enter("starting");
  }

  /** To be called before the services are stopped. What it gives is for when they are back. */
  beginOutage(): () => Promise<PageFate> {
    const outage = ++this.#outages;
    // The page may not have noticed yet.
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
