/**
 * Limits the resources of one run. Scripts come from models and run in the caller's own thread, so every kind of work
 * is counted.
 */
import { MIB } from "../../../shared/index.ts";

const MAX_STEPS = 25_000;
/** The greatest depth of calls, and of nested data. */
export const MAX_CALL_DEPTH = 64;
export const MAX_COLLECTION_SIZE = 10_000;

/**
 * The limit for work on data, which is counted apart from steps since a single step may read a whole text or array: a
 * unit for each character read or created, and more for data that take more memory. It limits both the run's memory and
 * its time.
 */
const MAX_WORK = 16 * MIB;
export const ITEM_WORK = 16;
export const COLLECTION_WORK = 128;

export class Budget {
  #steps = 0;
  #work = 0;
  #depth = 0;

  step(line: number | undefined): void {
    if (++this.#steps <= MAX_STEPS) return;
    const place = line === undefined ? "" : ` near line ${line}`;
    throw new Error(`Layout script exceeded the ${MAX_STEPS.toLocaleString("en-US")} step limit${place}`);
  }

  /** Counts work. Called before the work is done. */
  spend(work: number): void {
    this.#work += work;
    if (this.#work > MAX_WORK)
      throw new Error("Layout script exceeded its memory and work limit; use smaller texts and arrays");
  }

  spendOnItems(count: number): void {
    this.spend(count * ITEM_WORK);
  }

  nested<Result>(call: () => Result): Result {
    if (this.#depth >= MAX_CALL_DEPTH)
      throw new Error(`Layout script exceeded the call-depth limit (${MAX_CALL_DEPTH})`);
    this.#depth++;
    try {
      return call();
    } finally {
      this.#depth--;
    }
  }
}
