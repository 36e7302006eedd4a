/**
 * The maximum time without any data. A connection can be interrupted without an error, but some models also think for
 * minutes without sending anything. After five minutes, `fetch` would end the request with an incomprehensible error.
 */
const SILENCE_MS = 290_000;

export const SILENT = "The AI provider has been silent for too long";

export class Silence {
  readonly #limit = new AbortController();
  /** Aborted by the caller or when the limit is reached. */
  readonly signal: AbortSignal;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(signal: AbortSignal) {
    this.signal = AbortSignal.any([signal, this.#limit.signal]);
    this.heard();
  }

  /** The error if the request has ended because of this limit. */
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
