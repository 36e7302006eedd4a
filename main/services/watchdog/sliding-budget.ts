/** Allows a limited number of uses within any period of the given length. */
export class SlidingBudget {
  #usedAt: number[] = [];

  constructor(
    readonly limit: number,
    readonly windowMs: number,
  ) {}

  get used(): number {
    const now = Date.now();
    this.#usedAt = this.#usedAt.filter((time) => now - time < this.windowMs);
    return this.#usedAt.length;
  }

  get isSpent(): boolean {
    return this.used >= this.limit;
  }

  use(): void {
    this.#usedAt.push(Date.now());
  }

  reset(): void {
    this.#usedAt = [];
  }
}
