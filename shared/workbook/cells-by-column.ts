import { firstIndex, getOrCreate } from "../index.ts";
import type { CellPosition } from "./addresses.ts";
import type { CellArea } from "./values.ts";

/** Cells of a sheet, found by area. */
export class CellsByColumn {
  readonly #columns = new Map<number, number[]>();

  constructor(cells: Iterable<CellPosition>) {
    for (const { row, column } of cells) getOrCreate(this.#columns, column, () => []).push(row);
    for (const rows of this.#columns.values()) rows.sort((a, b) => a - b);
  }

  *within({ startRow, endRow, startColumn, endColumn }: CellArea): Generator<CellPosition> {
    for (const [column, rows] of this.#columns) {
      if (column < startColumn || column > endColumn) continue;
      for (let at = firstIndex(rows.length, (index) => (rows[index] ?? 0) >= startRow); at < rows.length; at++) {
        const row = rows[at] ?? Number.POSITIVE_INFINITY;
        if (row > endRow) break;
        yield { row, column };
      }
    }
  }

  hasAny(area: CellArea): boolean {
    return !this.within(area).next().done;
  }
}
