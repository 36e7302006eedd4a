/** Handles a selection made with Ctrl for one chart: some rows and columns of a block, with others between them. */
import { wholeNumbers } from "../../../shared/index.ts";
import { areaHolds, type CellArea } from "../../../shared/workbook/index.ts";

/** The selected rows and columns of a block, counted from its first ones. */
export interface MarkedLines {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

function linesOf(spans: readonly (readonly [first: number, last: number])[]): number[] {
  const lines = spans.flatMap(([first, last]) => wholeNumbers(first, last));
  const sorted = [...new Set(lines)].sort((a, b) => a - b);
  return sorted.map((line) => line - (sorted[0] ?? 0));
}

/** The selected rows and columns. Undefined for a single area, and for several that aren't aligned. */
export function markedLines(areas: readonly CellArea[]): MarkedLines | undefined {
  const isMarked = (cells: CellArea) => areas.some((area) => areaHolds(area, cells));
  const lineUp = areas.every(({ startRow, endRow }) =>
    areas.every(({ startColumn, endColumn }) => isMarked({ startRow, endRow, startColumn, endColumn })),
  );
  if (areas.length < 2 || !lineUp) return undefined;
  return {
    rows: linesOf(areas.map(({ startRow, endRow }) => [startRow, endRow])),
    columns: linesOf(areas.map(({ startColumn, endColumn }) => [startColumn, endColumn])),
  };
}

/** The runs of adjacent rows or columns between two indexes. */
function runsOf(lines: readonly number[], first: number, last: number): (readonly [first: number, last: number])[] {
  const own = lines.slice(first, last + 1);
  const ends = own.filter((line, at) => own[at + 1] !== line + 1);
  return ends.map((end, at) => [own.find((line) => line > (ends[at - 1] ?? -1)) ?? end, end]);
}

/** The areas on the sheet for some cells of the block that `onlyMarked` returns. */
export function markedAreas(cells: CellArea, marked: MarkedLines | undefined): CellArea[] {
  if (!marked) return [cells];
  const columns = runsOf(marked.columns, cells.startColumn, cells.endColumn);
  return runsOf(marked.rows, cells.startRow, cells.endRow).flatMap(([startRow, endRow]) =>
    columns.map(([startColumn, endColumn]) => ({ startRow, endRow, startColumn, endColumn })),
  );
}

/** The block without rows and columns that weren't selected. */
export function onlyMarked<Cell>(
  block: readonly (readonly Cell[])[],
  marked: MarkedLines | undefined,
): readonly (readonly Cell[])[] {
  if (!marked) return block;
  const { rows, columns } = marked;
  return rows.map((row) => columns.flatMap((column) => block[row]?.slice(column, column + 1) ?? []));
}
