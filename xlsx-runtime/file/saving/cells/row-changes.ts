/** The changes of a sheet's cells in a save, by row. */
import { getOrCreate } from "../../../../shared/index.ts";
import type { CellArea, CellScalar, RichRun, WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import type { WhatIfTable } from "../../../formulas/index.ts";
import type { FormatEdit } from "./styles.ts";

export interface CellContent {
  readonly value: CellScalar;
  readonly formula?: string;
  /** Whether the formula computes with arrays, which the file has to state. */
  readonly needsMark?: boolean;
  /** The formula to write with that mark, if it differs: without the mark, files omit the operator @. */
  readonly marked?: string;
  readonly rich?: readonly RichRun[];
}

export interface CellChange {
  content?: CellContent;
  /** The result of the cell's formula. */
  result?: CellScalar;
  /** The cells into which the formula spills on the page. */
  spill?: CellArea;
  /** Writes the new formula as an array formula for these cells. With `metadata`, it is a dynamic one. */
  array?: { readonly ref: string; readonly metadata?: number };
  /** The what-if table to which the formula belongs. Files don't store these as formulas. */
  whatIf?: WhatIfTable;
  /** Changes of the format, applied in order. Null resets it. */
  styles?: readonly (FormatEdit | null)[];
}

type RowOfChanges = Map<number, CellChange>;

/** Constants of a row, in parallel lists, with the formats that replace those of their cells. */
interface Constants {
  readonly columns: number[];
  readonly values: CellScalar[];
  readonly styles: (WorkbookStyleEdit | undefined)[];
}

const RESET: readonly null[] = [null];

function changesOf({ columns, values, styles }: Constants): RowOfChanges {
  return new Map(
    columns.map((column, at) => {
      const style = styles[at];
      return [column, { content: { value: values[at] ?? null }, styles: style ? [null, style] : RESET }];
    }),
  );
}

/**
 * The changed rows of a sheet. Sorting or pasting a list can change millions of constants. As single records, these
 * would need ten times the memory and most of the time of a save. So they are kept as lists until another kind of
 * change concerns their row.
 */
export class RowChanges {
  readonly #rows = new Map<number, RowOfChanges>();
  readonly #constants = new Map<number, Constants>();

  /** The number of changed rows. */
  get size(): number {
    return this.#rows.size + this.#constants.size;
  }

  has(row: number): boolean {
    return this.#rows.has(row) || this.#constants.has(row);
  }

  *keys(): Generator<number> {
    yield* this.#rows.keys();
    yield* this.#constants.keys();
  }

  /** The changes of a row, for reading only. */
  get(row: number): ReadonlyMap<number, Readonly<CellChange>> | undefined {
    const constants = this.#constants.get(row);
    return constants ? changesOf(constants) : this.#rows.get(row);
  }

  /** The record for a cell's changes, to be modified by the caller. */
  at(row: number, column: number): CellChange {
    const constants = this.#constants.get(row);
    if (constants) {
      this.#constants.delete(row);
      this.#rows.set(row, changesOf(constants));
    }
    const changes = getOrCreate(this.#rows, row, () => new Map<number, CellChange>());
    return getOrCreate(changes, column, () => ({}));
  }

  /** Adds a constant. Returns false if the cells don't come in order; the caller then has to use `at`. */
  addConstant(row: number, column: number, value: CellScalar, style: WorkbookStyleEdit | undefined): boolean {
    if (this.#rows.has(row)) return false;
    const { columns, values, styles } = getOrCreate(this.#constants, row, () => ({
      columns: [],
      values: [],
      styles: [],
    }));
    if (column <= (columns.at(-1) ?? -1)) return false;
    columns.push(column);
    values.push(value);
    styles.push(style);
    return true;
  }

  /** The cells that get a formula. The caller may modify their records. */
  *formulas(): Generator<{ row: number; column: number; change: CellChange; content: CellContent; formula: string }> {
    for (const [row, changes] of this.#rows)
      for (const [column, change] of changes) {
        const { content } = change;
        if (content?.formula) yield { row, column, change, content, formula: content.formula };
      }
  }
}

/** The rows within an area. Goes through the rows of the area or through the given ones, whichever are fewer. */
export function* rowsWithin(
  rows: { readonly size: number; has(row: number): boolean; keys(): Iterable<number> },
  { startRow, endRow }: CellArea,
): Generator<number> {
  if (endRow - startRow < rows.size) {
    for (let row = startRow; row <= endRow; row++) if (rows.has(row)) yield row;
  } else for (const row of rows.keys()) if (row >= startRow && row <= endRow) yield row;
}
