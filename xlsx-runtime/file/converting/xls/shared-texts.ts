/** Reads the shared texts that have several fonts. All others are skipped, since they come from the parser. */
import type { CellFont, RichTextRun } from "../../../book/index.ts";
import type { BiffRecord } from "./records.ts";
import { Fields } from "./records.ts";

const IS_WIDE = 0x01;
const HAS_EXTENSION = 0x04;
const HAS_RUNS = 0x08;
const BLACK = "#000000";

/** Reads across the ends of records. If a text continues in the next record, that begins with a new flag. */
class JoinedRecords {
  #at = 0;
  #fields: Fields;

  constructor(private readonly pieces: readonly Uint8Array[]) {
    this.#fields = new Fields(pieces[0] ?? new Uint8Array());
  }

  #next(): void {
    const piece = this.pieces[++this.#at];
    if (!piece) throw new RangeError("The texts end too soon.");
    this.#fields = new Fields(piece);
  }

  number(size: 1 | 2 | 4): number {
    if (this.#fields.left < size) this.#next();
    return size === 1 ? this.#fields.u8() : size === 2 ? this.#fields.u16() : this.#fields.u32();
  }

  skip(count: number): void {
    let left = count;
    while (left > this.#fields.left) {
      left -= this.#fields.left;
      this.#next();
    }
    this.#fields.skip(left);
  }

  letters(count: number, flags: number, isRead: boolean): string {
    let [text, left, isWide] = ["", count, (flags & IS_WIDE) !== 0];
    while (left > 0) {
      if (this.#fields.left === 0) {
        this.#next();
        isWide = (this.#fields.u8() & IS_WIDE) !== 0;
      }
      const size = isWide ? 2 : 1;
      const taken = Math.min(left, Math.floor(this.#fields.left / size));
      if (taken === 0) throw new RangeError("A letter is cut in two.");
      const bytes = this.#fields.take(taken * size);
      if (isRead)
        for (let at = 0; at < bytes.length; at += size)
          text += String.fromCharCode((bytes[at] ?? 0) | (isWide ? (bytes[at + 1] ?? 0) << 8 : 0));
      left -= taken;
    }
    return text;
  }
}

/** Divides a text into parts at the positions where the font changes. */
export function runsOf(
  text: string,
  starts: readonly (readonly [at: number, font: number])[],
  fontAt: (index: number) => CellFont | undefined,
): RichTextRun[] {
  const runs: RichTextRun[] = [];
  const [first] = starts;
  if (!first || first[0] > 0) runs.push({ text: text.slice(0, first?.[0]) });
  for (const [order, [at, index]] of starts.entries()) {
    const font = fontAt(index);
    const piece = text.slice(at, starts[order + 1]?.[0]);
    // Without its own colour, a part would have the colour of the cell.
    if (piece) runs.push({ text: piece, ...(font && { font: { color: BLACK, ...font } }) });
  }
  return runs;
}

/** Reads the texts in several fonts, by the indexes that cells have for them. */
export function readRichTexts(
  { data, more }: BiffRecord,
  fontAt: (index: number) => CellFont | undefined,
): ReadonlyMap<number, readonly RichTextRun[]> {
  const found = new Map<number, readonly RichTextRun[]>();
  const records = new JoinedRecords([data, ...more]);
  records.skip(4);
  const count = records.number(4);
  for (let index = 0; index < count; index++) {
    const length = records.number(2);
    const flags = records.number(1);
    const runCount = flags & HAS_RUNS ? records.number(2) : 0;
    const extension = flags & HAS_EXTENSION ? records.number(4) : 0;
    const text = records.letters(length, flags, runCount > 0);
    const starts = Array.from({ length: runCount }, () => [records.number(2), records.number(2)] as const);
    records.skip(extension);
    if (runCount > 0) found.set(index, runsOf(text, starts, fontAt));
  }
  return found;
}
