import { deferred } from "../../../../shared/index.ts";

export const FLUSH_TIMEOUT_MS = 5000;

export class FlushTimeoutError extends Error {
  constructor() {
    super("The renderer flush acknowledgement timed out");
  }
}

/**
 * A flush of a page. It is complete when the page has acknowledged it and, if required, has also released the document.
 */
export class RendererFlushHandshake {
  readonly handle: string;
  readonly viewEpoch: string;
  /** The receipt that the host issued when the page applied the flush. The acknowledgement must contain it. */
  receipt: string | undefined;
  readonly #outcome = deferred();
  readonly done = this.#outcome.promise;
  readonly #awaited: Set<"flush" | "detach">;
  readonly #timer: NodeJS.Timeout;

  constructor(handle: string, viewEpoch: string, requiresDetach: boolean, timeoutMs = FLUSH_TIMEOUT_MS) {
    this.handle = handle;
    this.viewEpoch = viewEpoch;
    this.#timer = setTimeout(() => this.fail(new FlushTimeoutError()), timeoutMs).unref();
    this.#awaited = new Set(requiresDetach ? ["flush", "detach"] : ["flush"]);
  }

  /** Accepts the page's message. False if it is too late or belongs to another flush. */
  acknowledge(kind: "flush" | "detach", handle: string, viewEpoch: string): boolean {
    if (this.#awaited.size === 0 || handle !== this.handle || viewEpoch !== this.viewEpoch) return false;
    this.#awaited.delete(kind);
    if (this.#awaited.size === 0) {
      clearTimeout(this.#timer);
      this.#outcome.resolve();
    }
    return true;
  }

  fail(error: unknown): void {
    this.#awaited.clear();
    clearTimeout(this.#timer);
    this.#outcome.reject(error);
  }
}
