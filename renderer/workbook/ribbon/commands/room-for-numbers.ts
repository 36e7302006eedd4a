import { CellValueType } from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString } from "@univerjs/engine-render";
import type { GridTarget } from "../grid-target.ts";

/** Looking at more rows would hold the page up. */
const MOST_ROWS = 2000;

/** Widens the selected columns in which a new format makes a number too long, unless somebody has set their width. */
export function makeRoomForNumbers({ sheet, ranges }: Pick<GridTarget, "sheet" | "ranges">): void {
  const worksheet = sheet.getSheet();
  const columns = worksheet.getColumnManager();
  for (const { startRow, endRow, startColumn, endColumn } of ranges) {
    const lastRow = Math.min(endRow, startRow + MOST_ROWS);
    for (let column = startColumn; column <= endColumn; column++) {
      if (columns.getColumn(column)?.w !== undefined) continue;
      const given = columns.getColumnWidth(column);
      let needed = given;
      for (let row = startRow; row <= lastRow; row++) {
        const cell = worksheet.getCell(row, column);
        if (cell?.t !== CellValueType.NUMBER || worksheet.getMergedCell(row, column)) continue;
        const { fontCache } = getFontStyleString(worksheet.getComposedCellStyleByCellData(row, column, cell));
        const { width } = FontCache.getMeasureText(String(cell.v ?? ""), fontCache);
        needed = Math.max(needed, Math.ceil(width) + DEFAULT_PADDING_DATA.l + DEFAULT_PADDING_DATA.r + 1);
      }
      if (needed > given) sheet.setColumnWidths(column, 1, needed);
    }
  }
}
