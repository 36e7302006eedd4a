/**
 * Finds the rows and columns of a table by the order in which it is drawn: most programs draw one cell after the other, each
 * with all its lines. Where they do, the rows are sure, however the cells wrap and stand in them.
 */
import { type Column, MIN_PITCH, MIN_ROWS, type Rows } from "./bare-rows.ts";
import { isRunningText } from "./columns.ts";
import type { Line } from "./lines.ts";
import { placesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/** In em: a text further up than this begins another cell. */
const UP = 0.3;

/** In points: how exactly the texts of a column begin at the same place. */
const ALIGNED = 1;

interface DrawnLine {
  readonly column: number;
  readonly index: number;
  readonly line: Line;
}

/** Undefined if the table isn't drawn cell by cell. */
export function drawnRowsOf(columns: readonly Column[], size: number): Rows | undefined {
  const startOf = ({ line }: DrawnLine) => Math.min(...line.runs.map(orderOf));
  const lines = columns
    .flatMap((all, column) => all.map((line, index) => ({ column, index, line })))
    .sort((one, other) => startOf(one) - startOf(other) || one.column - other.column);
  const rows: DrawnLine[][] = [];
  let isByCell = false;
  for (const [at, one] of lines.entries()) {
    const [before, row] = [lines[at - 1], rows.at(-1)];
    const isUp = before !== undefined && one.line.baseline < before.line.baseline - UP * size;
    if (!before || !row || one.column < before.column) rows.push([one]);
    else if (one.column === before.column && isUp) return undefined;
    else row.push(one);
    isByCell ||= isUp;
  }
  const isRow = (row: readonly DrawnLine[]) => new Set(row.map(({ column }) => column)).size > 1;
  // Two texts side by side, such as small print in columns, are no cells.
  const isProse = (row: readonly DrawnLine[]) =>
    columns.filter((_, at) => {
      const lines = row.filter(({ column }) => column === at);
      return isRunningText(lines.map(({ line }) => line.runs));
    }).length > 1;
  const placesIn = (row: readonly DrawnLine[] | undefined) => (row ?? []).map(({ line }) => line.baseline);
  const areApart = rows.every(
    (row, at) => at === 0 || Math.min(...placesIn(row)) > Math.max(...placesIn(rows[at - 1])) + MIN_PITCH * size,
  );
  if (!isByCell || rows.length < MIN_ROWS || !rows.every(isRow) || !areApart || rows.some(isProse)) return undefined;
  const found = columns.map((column) => column.map(() => 0));
  for (const [row, all] of rows.entries()) for (const { column, index } of all) found[column]?.splice(index, 1, row);
  return found;
}

/** The room between two columns. */
export interface Gap {
  readonly left: number;
  readonly right: number;
}

/** Adds the gaps between columns that are too narrow to be seen. */
export function withDrawnGaps(gaps: readonly Gap[], runs: readonly Run[]): Gap[] {
  const added = drawnColumnsOf(runs).flatMap((right) => {
    const left = Math.max(...runs.map((run) => run.right).filter((end) => end < right + ALIGNED));
    const isKnown = gaps.some((gap) => gap.left < right + ALIGNED && left - ALIGNED < gap.right);
    return isKnown || !Number.isFinite(left) ? [] : [{ left, right }];
  });
  return [...gaps, ...added].sort((one, other) => one.left - other.left);
}

/** Where columns begin: after the last line of a cell, the next one goes on further up, to its right. */
function drawnColumnsOf(runs: readonly Run[]): number[] {
  const drawn = runs.filter(({ order }) => order !== undefined).sort((one, other) => orderOf(one) - orderOf(other));
  const starts = drawn.flatMap((run, at) => {
    const before = drawn[at - 1];
    const isNext = before && run.left > before.right - ALIGNED && run.baseline < before.baseline - UP * run.size;
    return isNext ? [run.left] : [];
  });
  return placesOf(starts, ALIGNED).filter((x) =>
    runs.every(({ left, right }) => left > x - ALIGNED || right < x + ALIGNED),
  );
}

function orderOf({ order = Number.POSITIVE_INFINITY }: Run): number {
  return order;
}
