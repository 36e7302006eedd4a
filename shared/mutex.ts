import { ended } from "./waiting.ts";

/**
 * A first-in first-out lock, held through every wait inside a section. It is not re-entrant: a section that waits for
 * another section of the same lock never ends.
 */
export class AsyncMutex {
  #released: Promise<void> = Promise.resolve();

  /** The section never starts inside this call, even when the lock is free. */
  run<T>(section: () => T | Promise<T>): Promise<T> {
    const outcome = this.#released.then(section);
    this.#released = ended(outcome);
    return outcome;
  }
}
