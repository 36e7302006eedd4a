import { ChartError } from "../errors.ts";
import { columnNumber, MAX_COLUMNS, MAX_ROWS, worksheetColumn } from "../worksheet.ts";

export interface WorkbookCellRef {
  readonly sheet: string;
  /** An address such as "B3". */
  readonly cell: string;
}

const REFERENCE = /^(?:'((?:[^']|'')+)'|([^'![\]]+))!\$?([a-z]+)\$?(\d+)(?::\$?([a-z]+)\$?(\d+))?$/i;

/** The cell at a position of the one row or one column that a chart's formula names. */
export function formulaCell(formula: string, index: number): WorkbookCellRef {
  const [, quoted, plain, firstColumn, firstRow, lastColumn = firstColumn, lastRow] = REFERENCE.exec(formula) ?? [];
  const sheet = quoted?.replaceAll("''", "'") ?? plain;
  if (!sheet || !firstColumn || !lastColumn) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", `Unsupported chart text cell reference: ${formula}`);
  }

  const [left, right] = [columnNumber(firstColumn), columnNumber(lastColumn)];
  const [top, bottom] = [Number(firstRow), Number(lastRow ?? firstRow)];
  const [across, down] = [right - left, bottom - top];
  const isOnSheet = top >= 1 && right <= MAX_COLUMNS && bottom <= MAX_ROWS;
  const isOneLine = Math.min(across, down) === 0;
  if (!isOnSheet || !isOneLine || index > Math.max(across, down)) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", `Unsupported chart text cell range: ${formula}`);
  }
  return {
    sheet,
    cell: across > 0 ? `${worksheetColumn(left + index)}${top}` : `${worksheetColumn(left)}${top + index}`,
  };
}
