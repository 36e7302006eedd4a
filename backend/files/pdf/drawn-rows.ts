/**
 * Finds the rows and columns of a table by the order in which it is drawn: most programs draw one cell after the other,
 * each with all its lines. Where they do, the rows are sure, however the cells wrap and stand in them.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { type Column, MAX_FONT_SPREAD, MIN_PITCH, MIN_ROWS, type Rows } from "./bare-rows.ts";
import { endsSentence, isRunningText } from "./columns.ts";
import { cellsOf, isCellGap, type Line } from "./lines.ts";
import { placesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/** In em: a text further up than this begins another cell. */
const UP = 0.3;
/** In em: a text further down than this stands in another line. */
const NEXT_LINE = 1.15;

/** In em: between two lines of a cell. */
export const MAX_LEADING = 2.6;

/** In points: how exactly the texts of a column begin at the same place. */
const ALIGNED = 1;

interface DrawnLine {
  readonly column: number;
  readonly index: number;
  readonly line: Line;
}

/** Undefined if the table isn't drawn cell by cell. `isKnown` says that these are the columns of one. */
export function drawnRowsOf(columns: readonly Column[], size: number, isKnown = false): Rows | undefined {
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
  const placesIn = (row: readonly DrawnLine[] | undefined) => (row ?? []).map(({ line }) => line.baseline);
  const areApart = rows.every(
    (row, at) => at === 0 || Math.min(...placesIn(row)) > Math.max(...placesIn(rows[at - 1])) + MIN_PITCH * size,
  );
  if (!areApart || !rows.every(areBeside)) return undefined;
  // A line at the left alone can as well be the text below a table.
  const isTable = isKnown
    ? rows.every((row) => row.some(({ column }) => column > 0))
    : isByCell && rows.length >= MIN_ROWS && rows.every((row, at) => cellsIn(row).length > 1 || isRest(row, at));
  if (!isTable || (!isKnown && (areTexts(rows) || hasTitle(rows)))) return undefined;
  const found = columns.map((column) => column.map(() => 0));
  for (const [row, all] of rows.entries()) for (const { column, index } of all) found[column]?.splice(index, 1, row);
  return found;
}

/**
 * Whether a row is the rest of one from the page before, below the names of the columns. Often only one cell goes on.
 */
function isRest(row: readonly DrawnLine[], at: number): boolean {
  return at === 1 && row.every(({ column }) => column > 0);
}

function cellsIn(row: readonly DrawnLine[]): (readonly Run[])[][] {
  const cells = new Map<number, (readonly Run[])[]>();
  for (const { column, line } of row) getOrCreate(cells, column, () => []).push(line.runs);
  return [...cells.values()];
}

/**
 * Whether the cells stand at the same height. Where the first ones of a row are empty, it seems to go on with the one
 * above.
 */
function areBeside(row: readonly DrawnLine[]): boolean {
  const extents = cellsIn(row).map((cell) => cell.map((runs) => Math.max(...runs.map(({ baseline }) => baseline))));
  const lowestTop = Math.max(...extents.map((places) => Math.min(...places)));
  const highestBottom = Math.min(...extents.map((places) => Math.max(...places)));
  return lowestTop - highestBottom < NEXT_LINE * (row[0]?.line.size ?? 0);
}

/**
 * Whether these are rather columns of text, such as small print, which goes on in the next one. The clauses of a
 * contract in two languages end beside each other, and many rows of tables begin with a number or a name of a single
 * line.
 */
function areTexts(rows: readonly (readonly DrawnLine[])[]): boolean {
  const hasTwo = (row: readonly DrawnLine[], isOne: (cell: readonly (readonly Run[])[]) => boolean) =>
    cellsIn(row).filter(isOne).length > 1;
  const isNamed = (row: readonly DrawnLine[]) => row.filter(({ column }) => column === 0).length === 1;
  const hasText = rows.some((row) => !isNamed(row) && hasTwo(row, (cell) => isRunningText(cell)));
  return hasText && rows.filter((row) => hasTwo(row, endsSentence)).length * 2 <= rows.length;
}

/** Whether the first row begins with a line above the table, which is further away than the lines of a cell. */
function hasTitle(rows: readonly (readonly DrawnLine[])[]): boolean {
  const distances = rows.map((row) =>
    row.flatMap(({ column, line }, at) => {
      const before = row[at - 1];
      return before?.column === column ? [line.baseline - before.line.baseline] : [];
    }),
  );
  const [first = 0] = distances[0] ?? [];
  return rows[0]?.[1]?.column === rows[0]?.[0]?.column && first > MAX_FONT_SPREAD * Math.min(...distances.flat());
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

/**
 * How many of the first lines hold cells that are drawn one after the other. No text crosses the edge between two of
 * them. What is drawn after the last row and begins neither beside a cell nor below one is the text that follows the
 * table. `cells` are those of the page, as `nextCellsOf` finds them. `maxPitch`, in em, is the largest distance between
 * two lines of a table.
 */
export function drawnCountOf(lines: readonly Line[], cells: ReadonlySet<Run>, maxPitch: number): number {
  if (cells.size === 0) return 0;
  const apart = lines.findIndex(
    ({ baseline, size }, at) => at > 0 && baseline - (lines[at - 1]?.baseline ?? 0) > maxPitch * size,
  );
  const near = lines.slice(0, apart < 0 ? lines.length : apart);
  const starts = near.flatMap(({ runs }) => runs.flatMap((run) => (cells.has(run) ? [run.left] : [])));
  const counts = placesOf(starts, ALIGNED).map((x) => {
    const crossed = near.findIndex(({ runs }) => !runs.every((run) => isBeside(run, x)));
    const inside = near.slice(0, crossed < 0 ? near.length : crossed);
    const last = Math.max(...inside.flatMap(({ runs }) => runs.filter((run) => cells.has(run)).map(orderOf)));
    const below = inside.findIndex(({ runs, left, baseline, size }, at) => {
      const rest = runs.filter((run) => orderOf(run) > last);
      const isRow = left < x - ALIGNED;
      const above = inside.slice(0, at).filter((line) => isRow || baseline - line.baseline < MAX_LEADING * size);
      return rest.length > 0 && !isBesideOrBelow(rest, above, x);
    });
    return last < 0 ? 0 : below < 0 ? inside.length : below;
  });
  return Math.max(0, ...counts);
}

/** Whether some texts are cells behind `x`, which stand below others. The date at the right of a page needn't. */
function isBesideOrBelow(texts: readonly Run[], above: readonly Line[], x: number): boolean {
  const cellsIn = (runs: readonly Run[]) =>
    cellsOf(runs, (before, run) => isCellGap(before, run) || Math.abs(run.left - x) < ALIGNED)
      .map(extentOf)
      .filter(([left]) => left > x - ALIGNED);
  const cells = cellsIn(texts);
  return (
    cells.length > 0 &&
    areInColumns(
      cells,
      above.flatMap(({ runs }) => cellsIn(runs)),
    )
  );
}

/** Whether each text begins, ends or has its middle where another one does. */
export function areInColumns(texts: readonly Extent[], others: readonly Extent[]): boolean {
  return texts.every(([left, right]) =>
    others.some(([start, end]) =>
      [start - left, end - right, (start + end - left - right) / 2].some((off) => Math.abs(off) < ALIGNED),
    ),
  );
}

export type Extent = readonly [left: number, right: number];

export function extentOf(runs: readonly Run[]): Extent {
  return [runs[0]?.left ?? 0, runs.at(-1)?.right ?? 0];
}

/** Where columns begin. */
function drawnColumnsOf(runs: readonly Run[]): number[] {
  const starts = nextCellsOf(runs).map(({ left }) => left);
  return placesOf(starts, ALIGNED).filter((x) => runs.every((run) => isBeside(run, x)));
}

function isBeside({ left, right }: Run, x: number): boolean {
  return left > x - ALIGNED || right < x + ALIGNED;
}

/** The texts that begin a cell beside another one: after the last line of a cell, the next one goes on further up. */
export function nextCellsOf(runs: readonly Run[]): Run[] {
  const drawn = inDrawnOrder(runs);
  return drawn.filter((run, at) => {
    const before = drawn[at - 1];
    return before && run.left > before.right - ALIGNED && run.baseline < before.baseline - UP * run.size;
  });
}

export function inDrawnOrder(runs: readonly Run[]): Run[] {
  return runs.filter(({ order }) => order !== undefined).sort((one, other) => orderOf(one) - orderOf(other));
}

export function orderOf({ order = Number.POSITIVE_INFINITY }: Run): number {
  return order;
}
