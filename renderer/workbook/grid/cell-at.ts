import type { FRange, FWorksheet } from "@univerjs/sheets/facade";

/**
 * The range of a cell, including all of a merged one. The grid returns merged cells without their sheet, so that
 * they can't be selected.
 */
export function cellAt(sheet: FWorksheet, row: number, column: number): FRange {
  const merged = sheet.getSheet().getMergedCell(row, column);
  if (!merged) return sheet.getRange(row, column);
  const { startRow, startColumn, endRow, endColumn } = merged;
  return sheet.getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1);
}
