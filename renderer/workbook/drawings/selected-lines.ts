/** Handles a selection made with Ctrl for one chart: some rows and columns of a block, with others between them. */
import { wholeNumbers } from "../../../shared/index.ts";
import { areaHolds, type CellArea } from "../../../shared/workbook/index.ts";

/** The selected rows and columns of a block, counted from its first ones. */
export interface SelectedLines {
  readonly rows: readonly number[];
  readonly columns: readonly number[];
}

function linesOf(spans: readonly (readonly [first: number, last: number])[]): number[] {
  const lines = spans.flatMap(([first, last]) => wholeNumbers(first, last));
  const sorted = [...new Set(lines)].sort((a, b) => a - b);
  return sorted.map((line) => line - (sorted[0] ?? 0));
}

/** The selected rows and columns. Undefined for a single area, and for several that aren't aligned. */
export function selectedLines(areas: readonly CellArea[]): SelectedLines | undefined {
  const isSelected = (cells: CellArea) => areas.some((area) => areaHolds(area, cells));
  const lineUp = areas.every(({ startRow, endRow }) =>
    areas.every(({ startColumn, endColumn }) => isSelected({ startRow, endRow, startColumn, endColumn })),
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

/** The areas on the sheet for some cells of the block that `onlySelected` returns. */
export function selectedAreas(cells: CellArea, selected: SelectedLines | undefined): CellArea[] {
  if (!selected) return [cells];
  const columns = runsOf(selected.columns, cells.startColumn, cells.endColumn);
  return runsOf(selected.rows, cells.startRow, cells.endRow).flatMap(([startRow, endRow]) =>
    columns.map(([startColumn, endColumn]) => ({ startRow, endRow, startColumn, endColumn })),
  );
}

/** The block without rows and columns that weren't selected. */
export function onlySelected<Cell>(
  block: readonly (readonly Cell[])[],
  selected: SelectedLines | undefined,
): readonly (readonly Cell[])[] {
  if (!selected) return block;
  const { rows, columns } = selected;
  return rows.map((row) => columns.flatMap((column) => block[row]?.slice(column, column + 1) ?? []));
}
