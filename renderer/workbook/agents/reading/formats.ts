import type { IStyleData, Nullable } from "@univerjs/core";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { parseCell } from "../../../../shared/workbook/index.ts";
import { formatAt } from "../../grid/index.ts";
import { styleSnapshot } from "../../journal/index.ts";
import { ownStyles } from "../../plans/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import type { FormatRecord } from "./format-record.ts";

const HORIZONTAL = ["left", "center", "right"] as const;
const VERTICAL = ["top", "center", "bottom"] as const;

/** The workbook's normal format. Its properties don't count as set in a cell. */
interface NormalFormat {
  readonly fontFamily?: string;
  readonly fontSize?: number;
  readonly fontColor?: string;
  readonly verticalAlignment?: string;
}

function formatOf(style: Nullable<IStyleData>, pattern: string | undefined, normal: NormalFormat): FormatRecord {
  const format = styleSnapshot(style ?? {}, pattern, null);
  const horizontalAlign = HORIZONTAL.find((name) => name === format.horizontalAlignment);
  const verticalAlign = VERTICAL.find((name) => name === format.verticalAlignment) ?? "bottom";
  return {
    ...(format.bold && { bold: true }),
    ...(format.italic && { italic: true }),
    ...(format.underline && { underline: true }),
    ...(format.strike && { strikethrough: true }),
    ...(format.fontFamily && format.fontFamily !== normal.fontFamily && { fontFamily: format.fontFamily }),
    ...(format.fontSize && format.fontSize !== normal.fontSize && { fontSize: format.fontSize }),
    ...(format.fontColor && format.fontColor !== normal.fontColor && { fontColor: format.fontColor }),
    ...(format.fillColor && { fillColor: format.fillColor }),
    ...(format.numberFormat !== "General" && { numberFormat: format.numberFormat }),
    ...(horizontalAlign && { horizontalAlign }),
    ...(verticalAlign !== (normal.verticalAlignment ?? "bottom") && { verticalAlign }),
    ...(format.wrap && { wrapText: true }),
  };
}

interface FormatSource {
  readonly workbook: FWorkbook;
  /** Undefined if no file is open. */
  readonly state: LazyWorkbook | undefined;
}

const BLACK = "#000000";

/** The formats of cells, including those of their rows and columns. Cells with the default format are left out. */
export function readGridFormats(
  source: FormatSource,
  sheet: FWorksheet,
  addresses: readonly string[],
): Map<string, FormatRecord> {
  const formats = new Map<string, FormatRecord>();
  const styleAt = ownStyles(source, sheet);
  const normal = { fontColor: BLACK, ...source.state?.file.styles[0] };
  const model = sheet.getSheet();
  for (const address of addresses) {
    const cell = parseCell(address);
    if (!cell) continue;
    const { row, column } = cell;
    const style = model.getComposedCellStyleByCellData(row, column, { s: styleAt(row, column) });
    const format = formatOf(style, formatAt(model, row, column), normal);
    if (Object.keys(format).length > 0) formats.set(address, format);
  }
  return formats;
}
