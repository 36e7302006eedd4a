import { ObjectMatrix } from "@univerjs/core";

/** Cells of which some are only read when a formula asks for them. */
export class PartialCells<Cell> extends ObjectMatrix<Cell> {}

/** How many rows there are down to the last that holds something. The matrix itself would list them all to find out. */
export function countUsedRows(cells: ObjectMatrix<unknown>, rowCount: number): number {
  if (cells instanceof PartialCells) return rowCount;
  const rows = cells.getMatrix();
  let count = rowCount;
  while (count > 0 && !rows[count - 1]) count--;
  return count;
}
