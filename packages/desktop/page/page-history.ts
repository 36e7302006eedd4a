/**
 * The addresses that a page has shown. The browser's own history can't be used, since all views of a window share it.
 */

export class PageHistory {
  #entries: string[] = [];
  #index = -1;

  /** The address at a distance from the present entry. */
  at(offset: number): string | undefined {
    return this.#entries[this.#index + offset];
  }

  visit(url: string): void {
    if (url === this.at(0)) return;
    this.#entries = [...this.#entries.slice(0, this.#index + 1), url];
    this.#index += 1;
  }

  /** Goes to an entry. It gets the address that was really loaded. */
  move(offset: number, url: string): void {
    this.#index = Math.max(0, this.#index + offset);
    this.#entries[this.#index] = url;
  }
}
