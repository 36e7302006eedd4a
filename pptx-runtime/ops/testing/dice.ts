/** Random choices that are the same for the same seed. */
export class Dice {
  #state: number;

  constructor(seed: number) {
    this.#state = seed;
  }

  /** A number from 0 to just below `count`. */
  below(count: number): number {
    this.#state = (this.#state + 0x9e3779b9) | 0;
    const once = Math.imul(this.#state ^ (this.#state >>> 16), 0x21f0aaad);
    const twice = Math.imul(once ^ (once >>> 15), 0x735a2d97);
    return Math.floor((((twice ^ (twice >>> 15)) >>> 0) / 2 ** 32) * count);
  }

  oneIn(count: number): boolean {
    return this.below(count) === 0;
  }

  pick<T>(choices: readonly T[]): T | undefined {
    return choices[this.below(choices.length)];
  }

  of<T>(...choices: [T, ...T[]]): T {
    return choices[this.below(choices.length)] as T;
  }

  /** A random word of the list. */
  word(list: string): string {
    return this.pick(list.split(" ")) ?? "";
  }

  /** A list with 1 to `most` values. */
  list<T>(most: number, make: () => T): T[] {
    return Array.from({ length: 1 + this.below(most) }, make);
  }

  /** A few of the fields, and at least one. */
  some(fields: Record<string, unknown>): Record<string, unknown> {
    const entries = Object.entries(fields);
    const sure = this.below(entries.length);
    return Object.fromEntries(entries.filter((_, index) => index === sure || this.oneIn(4)));
  }
}
