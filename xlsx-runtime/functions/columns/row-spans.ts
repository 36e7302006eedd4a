import { countBefore } from "./rows.ts";

export interface Span {
  readonly from: number;
  /** After the last row. */
  readonly end: number;
}

/** Rows in long stretches, of which no two touch. */
export class RowSpans {
  readonly #starts: number[] = [];
  readonly #ends: number[] = [];

  has({ from, end }: Span): boolean {
    const at = countBefore(this.#starts, from + 1) - 1;
    return end <= from || (this.#ends[at] ?? from) >= end;
  }

  /** Tells which of these rows are new. */
  add({ from, end }: Span): Span[] {
    const [first, next] = [countBefore(this.#ends, from), countBefore(this.#starts, end + 1)];
    const added: Span[] = [];
    let [start, row] = [from, from];
    for (let at = first; at < next; at++) {
      const known = { from: this.#starts[at] ?? row, end: this.#ends[at] ?? row };
      if (row < known.from) added.push({ from: row, end: known.from });
      start = Math.min(start, known.from);
      row = Math.max(row, known.end);
    }
    if (row < end) added.push({ from: row, end });
    this.#starts.splice(first, next - first, start);
    this.#ends.splice(first, next - first, Math.max(row, end));
    return added;
  }
}
