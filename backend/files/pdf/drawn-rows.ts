/**
 * Finds the rows and columns of a table by the order of drawing. Most programs draw one cell after the other, each with
 * all its lines. Then the rows are certain, however the cells wrap and are aligned.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { type Column, MIN_PITCH, MIN_ROWS, type Rows } from "./bare-rows.ts";
import type { Gap } from "./gaps.ts";
import type { Extent } from "./geometry.ts";
import { cellsOf, isCellGap, type Line } from "./lines.ts";
import { placesOf } from "./rules.ts";
import { inDrawnOrder, orderOf, type Run } from "./runs.ts";

/** In em: if the next text is higher by more than this, it begins another cell. */
const UP = 0.3;
/** In em: if a text is lower by more than this, it is on another line. */
const NEXT_LINE = 1.15;

/** In em: the maximum distance between two lines of a cell. */
export const MAX_LEADING = 2.6;

/** In points: the tolerance for texts of a column that begin at the same position. */
const ALIGNED = 1;

interface DrawnLine {
  readonly column: number;
  readonly index: number;
  readonly line: Line;
}

/** The lines of each cell that isn't empty. */
type Cells = readonly (readonly (readonly Run[])[])[];

/**
 * Returns the rows. Undefined if the table wasn't drawn cell by cell.
 */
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
  const placesIn = (row: readonly DrawnLine[] | undefined) => (row ?? []).map(({ line }) => line.baseline);
  const areApart = rows.every(
    (row, at) => at === 0 || Math.min(...placesIn(row)) > Math.max(...placesIn(rows[at - 1])) + MIN_PITCH * size,
  );
  if (!areApart || !rows.every(areBeside)) return undefined;
  const isTable =
    isByCell && rows.length >= MIN_ROWS && rows.every((row, at) => cellsIn(row).length > 1 || isRest(row, at));
  if (!isTable) return undefined;
  const found = columns.map((column) => column.map(() => 0));
  for (const [row, all] of rows.entries()) for (const { column, index } of all) found[column]?.splice(index, 1, row);
  return found;
}

/**
 * Whether a row, directly below the column headings, is the rest of one on the previous page. Often, only one cell
 * continues there.
 */
function isRest(row: readonly DrawnLine[], at: number): boolean {
  return at === 1 && row.every(({ column }) => column > 0);
}

function cellsIn(row: readonly DrawnLine[]): Cells {
  const cells = new Map<number, (readonly Run[])[]>();
  for (const { column, line } of row) getOrCreate(cells, column, () => []).push(line.runs);
  return [...cells.values()];
}

/**
 * Whether the cells of a row are at the same height. If the first cells of a row are empty, it is drawn like a
 * continuation of the row above.
 */
function areBeside(row: readonly DrawnLine[]): boolean {
  const extents = cellsIn(row).map((cell) => cell.map((runs) => Math.max(...runs.map(({ baseline }) => baseline))));
  const lowestTop = Math.max(...extents.map((places) => Math.min(...places)));
  const highestBottom = Math.min(...extents.map((places) => Math.max(...places)));
  return lowestTop - highestBottom < NEXT_LINE * (row[0]?.line.size ?? 0);
}

/** Adds gaps between columns that are too narrow to be seen, and only known from the order of drawing. */
export function withDrawnGaps(gaps: readonly Gap[], runs: readonly Run[]): Gap[] {
  const added = drawnColumnsOf(runs).flatMap((right) => {
    const left = Math.max(...runs.map((run) => run.right).filter((end) => end < right + ALIGNED));
    const isKnown = gaps.some((gap) => gap.left < right + ALIGNED && left - ALIGNED < gap.right);
    return isKnown || !Number.isFinite(left) ? [] : [{ left, right }];
  });
  return [...gaps, ...added].sort((one, other) => one.left - other.left);
}

/**
 * The number of first lines that form a table whose cells are drawn one after the other. No text crosses the edge
 * between two columns. The table ends at a text that is drawn after the last row and is neither beside a cell nor below
 * one. `cells` is the result of `nextCellsOf` for the page. `maxPitch`, in em, is the maximum distance between two
 * lines of a table.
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

/**
 * Whether some texts include cells to the right of `x`, and are aligned with the cells above. A date on the right of
 * the page usually isn't.
 */
function isBesideOrBelow(texts: readonly Run[], above: readonly Line[], x: number): boolean {
  const cellsIn = (runs: readonly Run[]) =>
    cellsOf(runs, (before, run) => isCellGap(before, run) || Math.abs(run.left - x) < ALIGNED)
      .map(extentOf)
      .filter(({ left }) => left > x - ALIGNED);
  const cells = cellsIn(texts);
  return (
    cells.length > 0 &&
    areAligned(
      cells,
      above.flatMap(({ runs }) => cellsIn(runs)),
    )
  );
}

/** Whether each text is aligned with another one: at the left, at the right, or in the middle. */
export function areAligned(texts: readonly Extent[], others: readonly Extent[]): boolean {
  return texts.every(({ left, right }) =>
    others.some((other) => {
      const [atLeft, atRight] = [other.left - left, other.right - right];
      return [atLeft, atRight, (atLeft + atRight) / 2].some((off) => Math.abs(off) < ALIGNED);
    }),
  );
}

export function extentOf(runs: readonly Run[]): Extent {
  return { left: runs[0]?.left ?? 0, right: runs.at(-1)?.right ?? 0 };
}

/** The left edges of the columns. */
function drawnColumnsOf(runs: readonly Run[]): number[] {
  const starts = nextCellsOf(runs).map(({ left }) => left);
  return placesOf(starts, ALIGNED).filter((x) => runs.every((run) => isBeside(run, x)));
}

function isBeside({ left, right }: Run, x: number): boolean {
  return left > x - ALIGNED || right < x + ALIGNED;
}

/**
 * The texts that begin a cell to the right of another one. They are further up than the text that was drawn before
 * them, which is the last line of the previous cell.
 */
export function nextCellsOf(runs: readonly Run[]): Run[] {
  const drawn = inDrawnOrder(runs);
  return drawn.filter((run, at) => {
    const before = drawn[at - 1];
    return before && run.left > before.right - ALIGNED && run.baseline < before.baseline - UP * run.size;
  });
}
