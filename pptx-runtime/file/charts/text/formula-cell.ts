import { ChartError } from "../errors.ts";
import { columnNumber, MAX_COLUMNS, MAX_ROWS, worksheetColumn } from "../worksheet.ts";

export interface WorkbookCellRef {
  readonly sheet: string;
  /** An address such as "B3". */
  readonly cell: string;
}

/** One row or one column of cells, or a single cell. Rows and columns count from 1. */
export interface CellLine {
  readonly sheet: string;
  readonly column: number;
  readonly row: number;
  readonly length: number;
  /** Whether the cells are in a row. Undefined for a single cell, which has no direction. */
  readonly isAcross?: boolean;
}

const REFERENCE = /^(?:'((?:[^']|'')+)'|([^'![\]]+))!\$?([a-z]+)\$?(\d+)(?::\$?([a-z]+)\$?(\d+))?$/i;

/** Parses the cells to which a chart's formula refers. */
export function formulaCells(formula: string): CellLine {
  const [, quoted, plain, firstColumn, firstRow, lastColumn = firstColumn, lastRow] = REFERENCE.exec(formula) ?? [];
  const sheet = quoted?.replaceAll("''", "'") ?? plain;
  if (!sheet || !firstColumn || !lastColumn) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", `Unsupported chart text cell reference: ${formula}`);
  }

  const [left, right] = [columnNumber(firstColumn), columnNumber(lastColumn)];
  const [top, bottom] = [Number(firstRow), Number(lastRow ?? firstRow)];
  const [across, down] = [right - left, bottom - top];
  const isOnSheet = top >= 1 && right <= MAX_COLUMNS && bottom <= MAX_ROWS;
  if (!isOnSheet || Math.min(across, down) !== 0) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", `Unsupported chart text cell range: ${formula}`);
  }
  const length = Math.max(across, down) + 1;
  return { sheet, column: left, row: top, length, ...(length > 1 && { isAcross: across > 0 }) };
}

/** The cell at a position within the row or column to which a chart's formula refers. */
export function formulaCell(formula: string, index: number): WorkbookCellRef {
  const { sheet, column, row, length, isAcross } = formulaCells(formula);
  if (index >= length) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", `Unsupported chart text cell range: ${formula}`);
  }
  return { sheet, cell: isAcross ? cellAddress(column + index, row) : cellAddress(column, row + index) };
}

export function cellAddress(column: number, row: number): string {
  return `${worksheetColumn(column)}${row}`;
}
