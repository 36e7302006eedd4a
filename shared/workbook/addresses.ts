/** Cells and areas, and their addresses in A1 notation. */
import { type CellArea, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "./values.ts";

export interface CellPosition {
  readonly row: number;
  readonly column: number;
}

/** Converts "A" to 0 and "XFD" to 16,383. Lower case is accepted. */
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

/** Parses "B2", "B2:C9", "B:C" or "2:9". Undefined for other texts and for areas outside the grid. */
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

/** Parses a list of areas such as "A1:B2 D4". */
export function parseAreas(text: string | undefined): CellArea[] {
  return (text ?? "").split(/\s+/).flatMap((one) => parseArea(one) ?? []);
}

/** The first cell of an address. */
export function parseCell(text: string | undefined): CellPosition | undefined {
  const area = parseArea(text);
  return area && { row: area.startRow, column: area.startColumn };
}

/** Whether formulas read a word as a cell, in A1 or R1C1 notation. Such words can't be used as names. */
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

/** Cuts an area off at the end of the sheet. Whole rows and columns may have `NaN` as their bounds. */
export function boundedArea(area: CellArea, rows: number, columns: number): CellArea {
  const within = (end: number, count: number) => (Number.isNaN(end) ? count - 1 : Math.min(end, count - 1));
  return {
    startRow: Math.max(area.startRow || 0, 0),
    startColumn: Math.max(area.startColumn || 0, 0),
    endRow: within(area.endRow, rows),
    endColumn: within(area.endColumn, columns),
  };
}

/** Like `boundedArea`, but an area beyond the end of the sheet keeps its first row or column, so it is never empty. */
export function areaOnSheet(area: CellArea, rows: number, columns: number): CellArea {
  return {
    ...area,
    endRow: Math.max(area.startRow, Math.min(area.endRow, rows - 1)),
    endColumn: Math.max(area.startColumn, Math.min(area.endColumn, columns - 1)),
  };
}

export function areaContains(area: CellArea, row: number, column: number): boolean {
  return row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn;
}

/** Whether the inner area is completely within the outer one. */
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

/** The smallest area that contains both. */
export function areaAround(a: CellArea, b: CellArea): CellArea {
  return {
    startRow: Math.min(a.startRow, b.startRow),
    startColumn: Math.min(a.startColumn, b.startColumn),
    endRow: Math.max(a.endRow, b.endRow),
    endColumn: Math.max(a.endColumn, b.endColumn),
  };
}

type FirstCell = Pick<CellArea, "startRow" | "startColumn">;

/** The area after its cells were moved from one place to another. */
export function movedArea(area: CellArea, from: FirstCell, to: FirstCell): CellArea {
  const [down, right] = [to.startRow - from.startRow, to.startColumn - from.startColumn];
  return {
    startRow: area.startRow + down,
    startColumn: area.startColumn + right,
    endRow: area.endRow + down,
    endColumn: area.endColumn + right,
  };
}

/** The rows and columns that a table has gained at its end. Negative if it has lost some. */
export interface TableGrowthSize {
  readonly rows: number;
  readonly columns: number;
  /** The number of rows by which the whole table has moved down. */
  readonly down?: number | undefined;
}

export function grownArea(area: CellArea, { rows, columns, down = 0 }: TableGrowthSize): CellArea {
  const { startRow, endRow, endColumn } = area;
  return { ...area, startRow: startRow + down, endRow: endRow + down + rows, endColumn: endColumn + columns };
}

/**
 * Extends an area along with a table. An area that covers all records, with the headers, gains the new rows. If it
 * covers the whole table, it also gains the new columns. `table` is the earlier area without totals.
 */
export function grownWithTable(area: CellArea, table: CellArea, size: TableGrowthSize): CellArea {
  const takesIn = area.startRow === table.startRow && area.endRow === table.endRow && areaHolds(table, area);
  return takesIn ? grownArea(area, { ...size, columns: isSameArea(area, table) ? size.columns : 0 }) : area;
}

const KEYS_A_COLUMN = FORMULA_MAX_ROW + 1;

/** A unique number for a cell, for sets and maps. It is never 0, so that it can be tested like any optional value. */
export function cellKey(row: number, column: number): number {
  return (column + 1) * KEYS_A_COLUMN + row;
}

/** The cell for which `cellKey` returned this number. */
export function placeOfKey(key: number): CellPosition {
  return { row: key % KEYS_A_COLUMN, column: Math.floor(key / KEYS_A_COLUMN) - 1 };
}
