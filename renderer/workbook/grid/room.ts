import type { FRange, FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../shared/workbook/index.ts";

/** The grid shows only some rows and columns more than are used. */
export function makeRoom(sheet: FWorksheet, area: CellArea): void {
  if (area.endRow >= sheet.getMaxRows()) sheet.setRowCount(area.endRow + 1);
  if (area.endColumn >= sheet.getMaxColumns()) sheet.setColumnCount(area.endColumn + 1);
}

/** A range of the grid, which is made large enough for it. */
export function roomFor(sheet: FWorksheet, area: CellArea): FRange {
  makeRoom(sheet, area);
  return sheet.getRange(area);
}
