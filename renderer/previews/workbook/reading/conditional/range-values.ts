/** The values in a rule's ranges, for rules that compare a cell with the others. */
import { getOrCreate } from "../../../../../shared/index.ts";
import type { CellArea, CellScalar } from "../../../../../shared/workbook/index.ts";
import type { ReadableSheet } from "../../../../../xlsx-runtime/file/portable.ts";
import type { BookCells } from "../book-cells.ts";

/** The limit for all rules of a sheet together. Further cells count as empty. */
const MAX_VALUES = 5_000_000;

export class RangeValues {
  /** The numbers by their ranges, which many rules share. */
  readonly #numbers = new Map<string, Float64Array>();
  #room = MAX_VALUES;

  constructor(
    private readonly cells: BookCells,
    private readonly sheet: ReadableSheet,
  ) {}

  *all(ranges: readonly CellArea[]): Generator<CellScalar> {
    for (const area of ranges) {
      for (const value of this.cells.values(this.sheet, area)) {
        if (this.#room-- <= 0) return;
        if (value !== null) yield value;
      }
    }
  }

  /** The numbers in ascending order. */
  numbers(ranges: readonly CellArea[]): Float64Array {
    return getOrCreate(this.#numbers, JSON.stringify(ranges), () => {
      const numbers: number[] = [];
      for (const value of this.all(ranges)) if (typeof value === "number") numbers.push(value);
      return Float64Array.from(numbers).sort();
    });
  }
}
