/**
 * Converts what-if tables. Each of their cells has the result that a formula would have with other input values: those
 * at the beginning of its row and column. Files store such a table as attributes. People and the view see TABLE(input
 * cell for the values above, input cell for those on the left, the row above with the corner, the column on the left).
 */
import { areaAddress, type CellPosition, cellAddress, parseArea, parseCell } from "../../shared/workbook/index.ts";

export interface WhatIfTable {
  /** The area with the results. */
  readonly ref: string;
  /**
   * The input cell for the values in the row above. One of the two inputs can be missing. It is `LOST_INPUT` if its
   * cell was deleted.
   */
  readonly rowInput?: string | undefined;
  readonly columnInput?: string | undefined;
}

export const LOST_INPUT = "#REF!";

const FORMULA = /^=?TABLE\(([^,]*),([^,]*),([^,]*),([^,]*)\)$/i;

const fixed = (cell: string | undefined) => cell?.replace(/^\$?([A-Z]+)\$?(\d+)$/i, "$$$1$$$2") ?? "";

/** The formula of a what-if table. Undefined if there is no space for the values, or no input cell. */
export function whatIfFormula({ ref, rowInput, columnInput }: WhatIfTable): string | undefined {
  const area = parseArea(ref);
  const inputs = [rowInput, columnInput];
  const areCells = inputs.every((input) => input === undefined || input === LOST_INPUT || parseCell(input));
  if (!area || area.startRow === 0 || area.startColumn === 0 || !areCells || !inputs.some(Boolean)) return undefined;
  const above = { ...area, startRow: area.startRow - 1, endRow: area.startRow - 1, startColumn: area.startColumn - 1 };
  const beside = { ...area, startColumn: area.startColumn - 1, endColumn: area.startColumn - 1 };
  return `TABLE(${[...inputs.map(fixed), areaAddress(above), areaAddress(beside)].join(",")})`;
}

/**
 * The attributes of the what-if table whose formula is in this cell. Undefined if its values aren't directly above and
 * on the left.
 */
export function readWhatIfTable(formula: string, { row, column }: CellPosition): WhatIfTable | undefined {
  const [rowInput, columnInput, above, beside] = FORMULA.exec(formula)?.slice(1) ?? [];
  const [columns, rows] = [parseArea(above), parseArea(beside)];
  if (!columns || !rows) return undefined;
  const ref = areaAddress({ startRow: row, startColumn: column, endRow: rows.endRow, endColumn: columns.endColumn });
  const plain = (cell: string | undefined) => {
    if (cell === LOST_INPUT) return cell;
    const position = parseCell(cell);
    return position && cellAddress(position.row, position.column);
  };
  const table = { ref, rowInput: plain(rowInput), columnInput: plain(columnInput) };
  return whatIfFormula(table)?.toLowerCase() === formula.replace(/^=/, "").toLowerCase() ? table : undefined;
}

/** The size of the area with the results. */
export function whatIfSize(formula: string) {
  const [, , , above, beside] = FORMULA.exec(formula) ?? [];
  const [columns, rows] = [parseArea(above), parseArea(beside)];
  return columns && rows
    ? { rows: rows.endRow - rows.startRow + 1, columns: columns.endColumn - columns.startColumn }
    : undefined;
}

export const isWhatIfFormula = (formula: string) => FORMULA.test(formula);
