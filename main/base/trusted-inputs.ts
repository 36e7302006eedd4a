/** Remembers the users' inputs on pages. Each input permits one action of its page within a short time. */
export class TrustedInputs {
  readonly #lastsMs: number;
  readonly #now: () => number;
  /** The times of unused inputs, by page. A person may paste again before the first paste is done. */
  readonly #pressedAt = new Map<number, readonly number[]>();

  constructor(lastsMs: number, now = () => Date.now()) {
    this.#lastsMs = lastsMs;
    this.#now = now;
  }

  record(pageId: number): void {
    this.#pressedAt.set(pageId, [...this.#recent(pageId), this.#now()]);
  }

  consume(pageId: number): boolean {
    const [spent, ...others] = this.#recent(pageId);
    this.#pressedAt.set(pageId, others);
    return spent !== undefined;
  }

  revoke(pageId: number): void {
    this.#pressedAt.delete(pageId);
  }

  #recent(pageId: number): readonly number[] {
    const earliest = this.#now() - this.#lastsMs;
    return this.#pressedAt.get(pageId)?.filter((pressedAt) => pressedAt >= earliest) ?? [];
  }
}
