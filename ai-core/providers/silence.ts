/**
 * A connection can die without a word. Models that think in silence say nothing for minutes either, so the limit is
 * just below the five minutes after which `fetch` gives up by itself, without a reason that people understand.
 */
const SILENCE_MS = 290_000;

export const SILENT = "The AI provider has been silent for too long";

export class Silence {
  readonly #limit = new AbortController();
  /** Ends the request, at the caller's wish or when the limit is reached. */
  readonly signal: AbortSignal;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(signal: AbortSignal) {
    this.signal = AbortSignal.any([signal, this.#limit.signal]);
    this.heard();
  }

  /** Why the request ended, if this was the reason. */
  get failure(): unknown {
    return this.#limit.signal.aborted ? this.#limit.signal.reason : undefined;
  }

  readonly heard = (): void => {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#limit.abort(new Error(SILENT)), SILENCE_MS);
  };

  end(): void {
    clearTimeout(this.#timer);
  }
}
