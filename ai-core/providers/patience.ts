/** What passes by itself is asked again, as long as the answer has not begun. */
import { errorCode, errorMessage } from "../../shared/index.ts";
import { CONNECTION_LOST, ModelError } from "./model-error.ts";

/** Most providers count requests by the minute. */
export const PATIENCE_MS = 75_000;

/** Too many requests, or too much to do. The last one is no standard, but common. */
const BUSY = [429, 503, 529];
const HICCUPS = [408, 409, 425, 500, 502, 504, 520, 521, 522, 523, 524];
const HICCUPS_BORNE = 3;
/** Some providers say that they are busy when the money has run out, which no pause mends. */
const OUT_OF_CREDIT = /insufficient.?(quota|balance)|exceeded your current quota|credit|billing|余额|欠费|充值/i;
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
    const isBusy = BUSY.includes(status) && !OUT_OF_CREDIT.test(errorMessage(error));
    const isHiccup = HICCUPS.includes(status) || isReset(error);
    if (!isBusy && !(isHiccup && this.#hiccups++ < HICCUPS_BORNE)) return undefined;
    // Requests that were refused together don't come back together.
    const wait = Math.max(pauseMs, this.#pause) * (1 + Math.random() / 4);
    this.#pause = Math.min(2 * this.#pause, LONGEST_PAUSE_MS);
    return Date.now() + wait > this.#deadline ? undefined : wait;
  }
}

function isReset(error: unknown): boolean {
  if (errorMessage(error) === CONNECTION_LOST) return true;
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if (RESET.test(`${errorCode(cause) ?? ""} ${cause.message}`.trim())) return true;
  }
  return false;
}
