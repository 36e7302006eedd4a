/** The addresses that one page has shown. The browser's own history is of no use: a window's views share it. */

export class PageHistory {
  #entries: string[] = [];
  #index = -1;

  /** The address `offset` steps from the present one. */
  at(offset: number): string | undefined {
    return this.#entries[this.#index + offset];
  }

  visit(url: string): void {
    if (url === this.at(0)) return;
    this.#entries = [...this.#entries.slice(0, this.#index + 1), url];
    this.#index += 1;
  }

  /** Moves to an entry, which then holds the address that its load led to. */
  move(offset: number, url: string): void {
    this.#index = Math.max(0, this.#index + offset);
    this.#entries[this.#index] = url;
  }
}
