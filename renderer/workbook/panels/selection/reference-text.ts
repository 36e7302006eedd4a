import { type CellArea, cellAddress } from "../../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";

/** Such as `Sheet1!A1:C9`; empty for a single cell. */
export function selectionReferenceText(runtime: GridRuntime | undefined): string {
  const sheet = runtime?.api.getActiveWorkbook()?.getActiveSheet();
  const range = sheet?.getActiveRange();
  if (!sheet || !range || range.getWidth() * range.getHeight() === 1) return "";
  return sheetPrefix(sheet.getSheetName()) + range.getA1Notation();
}

/** As the range pickers write it: with both corners, for a single cell too. */
export function cornersText({ startRow, startColumn, endRow, endColumn }: CellArea): string {
  return `${cellAddress(startRow, startColumn)}:${cellAddress(endRow, endColumn)}`;
}
