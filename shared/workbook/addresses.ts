/** Cells and areas, and the A1 form in which files write them. */
import { type CellArea, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "./values.ts";

export interface CellPosition {
  readonly row: number;
  readonly column: number;
}

/** "A" is 0 and "XFD" is 16,383, in either case. */
export function columnOfLabel(label: string): number {
  let number = 0;
  for (let at = 0; at < label.length; at++) number = number * 26 + (label.charCodeAt(at) & 0x1f);
  return number - 1;
}

export function columnLabel(column: number): string {
  const letter = String.fromCharCode(0x41 + (column % 26));
  return column < 26 ? letter : columnLabel(Math.floor(column / 26) - 1) + letter;
}

export function cellAddress(row: number, column: number): string {
  return `${columnLabel(column)}${row + 1}`;
}

export function areaAddress({ startRow, startColumn, endRow, endColumn }: CellArea): string {
  const [first, last] = [cellAddress(startRow, startColumn), cellAddress(endRow, endColumn)];
  return first === last ? first : `${first}:${last}`;
}

const AREA = /^\$?([A-Z]{0,3})\$?(\d{0,7})(?::\$?([A-Z]{0,3})\$?(\d{0,7}))?$/i;

/** "B2", "B2:C9", "B:C" or "2:9" as an area in order; absent for any other text and outside the grid. */
export function parseArea(text: string | undefined): CellArea | undefined {
  const [, left = "", top = "", right = left, bottom = top] = AREA.exec(text ?? "") ?? [];
  if (!left !== !right || !top !== !bottom || !(left || top) || !((left && top) || text?.includes(":")))
    return undefined;
  const rows = top ? [Number(top) - 1, Number(bottom) - 1] : [0, FORMULA_MAX_ROW];
  const columns = left ? [columnOfLabel(left), columnOfLabel(right)] : [0, FORMULA_MAX_COLUMN];
  const area = {
    startRow: Math.min(...rows),
    startColumn: Math.min(...columns),
    endRow: Math.max(...rows),
    endColumn: Math.max(...columns),
  };
  return area.startRow >= 0 && area.endRow <= FORMULA_MAX_ROW && area.endColumn <= FORMULA_MAX_COLUMN
    ? area
    : undefined;
}

/** The areas of a list such as "A1:B2 D4". */
export function parseAreas(text: string | undefined): CellArea[] {
  return (text ?? "").split(/\s+/).flatMap((one) => parseArea(one) ?? []);
}

/** The first cell of an address. */
export function parseCell(text: string | undefined): CellPosition | undefined {
  const area = parseArea(text);
  return area && { row: area.startRow, column: area.startColumn };
}

/** Whether formulas take a word for a cell, by letters and numbers or by its row and column: nothing else can be called so. */
export function readsAsCell(word: string): boolean {
  return parseCell(word) !== undefined || /^(?:R\d*(?:C\d*)?|C\d*)$/i.test(word);
}

export function isInOrder(area: CellArea): boolean {
  return area.startRow <= area.endRow && area.startColumn <= area.endColumn;
}

export function cellCountOf(area: CellArea): number {
  return (area.endRow - area.startRow + 1) * (area.endColumn - area.startColumn + 1);
}

export function cellArea(row: number, column: number): CellArea {
  return { startRow: row, endRow: row, startColumn: column, endColumn: column };
}

/** Whole rows and columns can come without bounds, as `NaN`. They end where the sheet does, and so does any other area. */
export function boundedArea(area: CellArea, rows: number, columns: number): CellArea {
  const within = (end: number, count: number) => (Number.isNaN(end) ? count - 1 : Math.min(end, count - 1));
  return {
    startRow: Math.max(area.startRow || 0, 0),
    startColumn: Math.max(area.startColumn || 0, 0),
    endRow: within(area.endRow, rows),
    endColumn: within(area.endColumn, columns),
  };
}

export function areaContains(area: CellArea, row: number, column: number): boolean {
  return row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn;
}

/** Whether all of the inner one lies in the outer one. */
export function areaHolds(outer: CellArea, inner: CellArea): boolean {
  return areaContains(outer, inner.startRow, inner.startColumn) && areaContains(outer, inner.endRow, inner.endColumn);
}

export function isSameArea(a: CellArea, b: CellArea): boolean {
  return (
    a.startRow === b.startRow && a.endRow === b.endRow && a.startColumn === b.startColumn && a.endColumn === b.endColumn
  );
}

export function areasTouch(a: CellArea, b: CellArea): boolean {
  return (
    a.startRow <= b.endRow && b.startRow <= a.endRow && a.startColumn <= b.endColumn && b.startColumn <= a.endColumn
  );
}

/** The smallest area that holds both. */
export function areaAround(a: CellArea, b: CellArea): CellArea {
  return {
    startRow: Math.min(a.startRow, b.startRow),
    startColumn: Math.min(a.startColumn, b.startColumn),
    endRow: Math.max(a.endRow, b.endRow),
    endColumn: Math.max(a.endColumn, b.endColumn),
  };
}

type FirstCell = Pick<CellArea, "startRow" | "startColumn">;

/** Where an area lies once it has gone along with cells that were moved. */
export function movedArea(area: CellArea, from: FirstCell, to: FirstCell): CellArea {
  const [down, right] = [to.startRow - from.startRow, to.startColumn - from.startColumn];
  return {
    startRow: area.startRow + down,
    startColumn: area.startColumn + right,
    endRow: area.endRow + down,
    endColumn: area.endColumn + right,
  };
}

/** What has joined a table at its end since. Less than nothing where it left the table again. */
export interface TableGrowthSize {
  readonly rows: number;
  readonly columns: number;
  /** By so many rows, all of it has moved down with the cells around it. */
  readonly down?: number | undefined;
}

export function grownArea(area: CellArea, { rows, columns, down = 0 }: TableGrowthSize): CellArea {
  const { startRow, endRow, endColumn } = area;
  return { ...area, startRow: startRow + down, endRow: endRow + down + rows, endColumn: endColumn + columns };
}

/**
 * What takes in a table from its headers to its last record takes in those that join it, and the whole table also its new
 * columns. `table` is as it was before, without totals.
 */
export function grownWithTable(area: CellArea, table: CellArea, size: TableGrowthSize): CellArea {
  const takesIn = area.startRow === table.startRow && area.endRow === table.endRow && areaHolds(table, area);
  return takesIn ? grownArea(area, { ...size, columns: isSameArea(area, table) ? size.columns : 0 }) : area;
}

/** One number for a cell, for sets and maps. */
export function cellKey(row: number, column: number): number {
  return column * (FORMULA_MAX_ROW + 1) + row;
}
