import { firstIndex } from "../../../shared/index.ts";

/** Ascending row numbers without duplicates. */
export type Rows = readonly number[];

/** How many of the rows come before the given one. */
export function countBefore(rows: Rows, row: number): number {
  return firstIndex(rows.length, (index) => (rows[index] ?? row) >= row);
}

export function insertRow(rows: number[], row: number): void {
  const at = countBefore(rows, row);
  if (rows[at] !== row) rows.splice(at, 0, row);
}

export function removeRow(rows: number[] | undefined, row: number): void {
  const at = rows ? countBefore(rows, row) : 0;
  if (rows?.[at] === row) rows.splice(at, 1);
}
