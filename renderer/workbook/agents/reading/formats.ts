import type { FWorksheet } from "@univerjs/sheets/facade";
import { parseCell } from "../../../../shared/workbook/index.ts";
import { styleSnapshot } from "../../journal/index.ts";
import { cellStyleAt } from "../../plans/index.ts";
import type { FormatRecord } from "./format-record.ts";

const HORIZONTAL = ["left", "center", "right"] as const;
const VERTICAL = ["top", "center", "bottom"] as const;

function formatOf(sheet: FWorksheet, row: number, column: number): FormatRecord {
  const style = cellStyleAt(sheet, row, column);
  const format = styleSnapshot(style ?? {}, style?.n?.pattern, null);
  const horizontalAlign = HORIZONTAL.find((name) => name === format.horizontalAlignment);
  const verticalAlign = VERTICAL.find((name) => name === format.verticalAlignment);
  return {
    ...(format.bold && { bold: true }),
    ...(format.italic && { italic: true }),
    ...(format.underline && { underline: true }),
    ...(format.strike && { strikethrough: true }),
    ...(format.fontFamily && { fontFamily: format.fontFamily }),
    ...(format.fontSize && { fontSize: format.fontSize }),
    ...(format.fontColor && { fontColor: format.fontColor }),
    ...(format.fillColor && { fillColor: format.fillColor }),
    ...(format.numberFormat !== "General" && { numberFormat: format.numberFormat }),
    ...(horizontalAlign && { horizontalAlign }),
    ...(verticalAlign && { verticalAlign }),
    ...(format.wrap && { wrapText: true }),
  };
}

/** Cells without a format of their own are left out. */
export function readGridFormats(sheet: FWorksheet, addresses: readonly string[]): Map<string, FormatRecord> {
  const formats = new Map<string, FormatRecord>();
  for (const address of addresses) {
    const cell = parseCell(address);
    const format = cell && formatOf(sheet, cell.row, cell.column);
    if (format && Object.keys(format).length > 0) formats.set(address, format);
  }
  return formats;
}
