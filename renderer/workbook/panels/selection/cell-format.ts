import type { FRange, FWorksheet } from "@univerjs/sheets/facade";
import { type StyleSnapshot, styleSnapshot } from "../../journal/index.ts";

/** How a cell looks: by its own format, and where that says nothing by its row's, its column's and the sheet's. */
export function cellFormat(sheet: FWorksheet, cell: FRange, link: string | null = null): StyleSnapshot {
  const style = sheet.getSheet().getComposedCellStyle(cell.getRow(), cell.getColumn());
  return styleSnapshot(style, style.n?.pattern || "General", link);
}
