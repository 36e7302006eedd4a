/** What passes by itself is asked again, as long as the answer has not begun. */
import { errorCode, errorMessage } from "../../shared/index.ts";
import { type ModelFailure, modelFailureIn } from "./failures.ts";
import { CONNECTION_LOST, ModelError } from "./model-error.ts";

/** Most providers count requests by the minute. */
export const PATIENCE_MS = 75_000;

/** Too many requests, or too much to do. The last one is no standard, but common. */
const BUSY = [429, 503, 529];
const HICCUPS = [408, 409, 425, 500, 502, 504, 520, 521, 522, 523, 524];
const HICCUPS_BORNE = 3;
/** Under the same statuses some say that the money has run out, that there is no such model, or that this is too much. */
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
const LONGEST_PAUSE_MS = 15_000;

export class Patience {
  readonly #deadline: number;
  #pause = FIRST_PAUSE_MS;
  #hiccups = 0;

  constructor(patienceMs: number) {
    this.#deadline = Date.now() + patienceMs;
  }

  /** How long to wait before asking again; nothing when that is of no use, or would take too long. */
  pauseAfter(error: unknown): number | undefined {
    const { status, pauseMs } = error instanceof ModelError ? error : { status: 0, pauseMs: 0 };
    const failure = modelFailureIn(errorMessage(error));
    if (LASTING.includes(failure)) return undefined;
    const isBusy = failure === "MODEL_RATE_LIMITED" || BUSY.includes(status);
    const isHiccup = HICCUPS.includes(status) || isReset(error);
    if (!isBusy && !(isHiccup && this.#hiccups++ < HICCUPS_BORNE)) return undefined;
    // Requests that were refused together don't come back together.
    const wait = Math.max(pauseMs, pauseInWords(errorMessage(error)), this.#pause) * (1 + Math.random() / 4);
    this.#pause = Math.min(2 * this.#pause, LONGEST_PAUSE_MS);
    return Date.now() + wait > this.#deadline ? undefined : wait;
  }
}

/** "Please retry in 34.07s", where no header says so. */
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
