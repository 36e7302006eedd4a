import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { GENERAL_CHARACTERS, generalDisplayWithin } from "../numbers/index.ts";

const MOST_ROWS = 2000;
const MOST_WIDTH = 300;

/** Widens the columns of a new pivot table that are too narrow for what it shows, but none that somebody has sized. */
export function makeRoomForPivot(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: CellArea): void {
  const worksheet = sheet.getSheet();
  const columns = worksheet.getColumnManager();
  for (let column = startColumn; column <= endColumn; column++) {
    if (columns.getColumn(column)?.w !== undefined) continue;
    let needed = columns.getColumnWidth(column);
    for (let row = startRow; row <= Math.min(endRow, startRow + MOST_ROWS); row++) {
      const cell = worksheet.getCell(row, column);
      const value = cell?.v ?? "";
      if (!cell || value === "") continue;
      const shown = typeof value === "number" ? generalDisplayWithin(value, GENERAL_CHARACTERS) : String(value);
      const { fontCache } = getFontStyleString(worksheet.getComposedCellStyleByCellData(row, column, cell));
      const { width } = FontCache.getMeasureText(shown, fontCache);
      needed = Math.max(needed, Math.ceil(width) + DEFAULT_PADDING_DATA.l + DEFAULT_PADDING_DATA.r + 4);
    }
    if (needed > columns.getColumnWidth(column)) sheet.setColumnWidths(column, 1, Math.min(needed, MOST_WIDTH));
  }
}
