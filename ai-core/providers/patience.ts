/** Repeats requests after temporary errors, as long as the answer hasn't begun. */
import { errorCode, errorMessage } from "../../shared/index.ts";
import { type ModelFailure, modelFailureIn } from "./failures.ts";
import { CONNECTION_LOST, ModelError } from "./model-error.ts";

/** The maximum time for repetitions. Most providers limit the requests per minute. */
export const PATIENCE_MS = 75_000;

/** Status codes for too many requests and for overload. The last one is common, but not a standard. */
const BUSY = [429, 503, 529];
/** Status codes for other errors that usually pass. The request is only repeated a few times after them. */
const TEMPORARY_ERRORS = [408, 409, 425, 500, 502, 504, 520, 521, 522, 523, 524];
const MAX_TEMPORARY_ERRORS = 3;
/**
 * Reasons that don't pass by themselves, although some providers use the same status codes for them: no credit, an
 * unknown model, or a request that is too large.
 */
const LASTING: readonly (ModelFailure | undefined)[] = [
  "MODEL_QUOTA",
  "MODEL_NOT_FOUND",
  "MODEL_WITHOUT_TOOLS",
  "MODEL_TOOLS_OFF",
  "CONTEXT_TOO_LONG",
  "CONTEXT_TOO_SMALL",
];
const RESET = /ECONNRESET|EPIPE|UND_ERR_SOCKET|socket hang up|other side closed|^terminated$/;

const FIRST_PAUSE_MS = 500;
const MAX_PAUSE_MS = 15_000;

export class Patience {
  readonly #deadline: number;
  #pause = FIRST_PAUSE_MS;
  #temporaryErrors = 0;

  constructor(patienceMs: number) {
    this.#deadline = Date.now() + patienceMs;
  }

  /** The pause before the next attempt. Undefined if repeating is useless or would take too long. */
  pauseAfter(error: unknown): number | undefined {
    const { status, pauseMs } = error instanceof ModelError ? error : { status: 0, pauseMs: 0 };
    const failure = modelFailureIn(errorMessage(error));
    if (LASTING.includes(failure)) return undefined;
    const isBusy = failure === "MODEL_RATE_LIMITED" || BUSY.includes(status);
    const isTemporary = TEMPORARY_ERRORS.includes(status) || isReset(error);
    if (!isBusy && !(isTemporary && this.#temporaryErrors++ < MAX_TEMPORARY_ERRORS)) return undefined;
    // A random part avoids that requests which were refused together are also repeated together.
    const wait = Math.max(pauseMs, pauseInWords(errorMessage(error)), this.#pause) * (1 + Math.random() / 4);
    this.#pause = Math.min(2 * this.#pause, MAX_PAUSE_MS);
    return Date.now() + wait > this.#deadline ? undefined : wait;
  }
}

/** Finds a pause such as "Please retry in 34.07s" if there is no header. */
function pauseInWords(text: string): number {
  const [, minutes = 0, count = 0, unit] = /try (?:again )?in (?:(\d+)m)?([\d.]+)(m?s)/i.exec(text) ?? [];
  return Number(minutes) * 60_000 + Number(count) * (unit === "ms" ? 1 : 1000) || 0;
}

export function isReset(error: unknown): boolean {
  if (errorMessage(error) === CONNECTION_LOST) return true;
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (RESET.test(`${errorCode(cause) ?? ""} ${cause.message}`.trim())) return true;
  }
  return false;
}
