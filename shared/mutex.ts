import { ended } from "./waiting.ts";

/**
 * A lock that runs sections one after another, in the order of their calls. It isn't re-entrant: a section that waits
 * for another section of the same lock never ends.
 */
export class AsyncMutex {
  #released: Promise<void> = Promise.resolve();

  /** The section never starts within this call, even if the lock is free. */
  run<T>(section: () => T | Promise<T>): Promise<T> {
    const outcome = this.#released.then(section);
    this.#released = ended(outcome);
    return outcome;
  }
}
