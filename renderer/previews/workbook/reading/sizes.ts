/** Computes the widths of columns and the heights of rows in pixels. */
import type { CellStyle, WorkbookRowRecord, WorksheetMetadata } from "../../../../shared/workbook/index.ts";

const DIGIT_WIDTH = 7;
const PADDING = 6;
const DEFAULT_COLUMN_WIDTH = 64;
const DEFAULT_ROW_HEIGHT = 20;
const PX_PER_PT = 4 / 3;
const DEFAULT_FONT_PT = 11;
const LINE_SPACING = 1.3;
/** The maximum height of a row in spreadsheet programs. */
const MAX_ROW_HEIGHT = 546;

const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6]/g;

/** The width of a text in the default font. An ideograph is as wide as two digits. */
export function textWidth(text: string): number {
  return (text.length + (text.match(WIDE)?.length ?? 0)) * DIGIT_WIDTH;
}

type SheetSizes = Pick<WorksheetMetadata, "columnWidths" | "defaultColumnWidth" | "defaultRowHeight">;

export function columnWidthsOf({ columnWidths, defaultColumnWidth }: SheetSizes, count: number): Float32Array {
  const usual = defaultColumnWidth ? defaultColumnWidth * DIGIT_WIDTH : DEFAULT_COLUMN_WIDTH;
  const widths = new Float32Array(count).fill(Math.round(usual));
  for (const { startColumn, endColumn, width, hidden } of columnWidths) {
    const px = hidden ? 0 : Math.round(width === undefined ? usual : width * DIGIT_WIDTH);
    widths.fill(px, startColumn, endColumn + 1);
  }
  return widths;
}

export function defaultRowHeightOf({ defaultRowHeight }: SheetSizes): number {
  return defaultRowHeight ? Math.round(defaultRowHeight * PX_PER_PT) : DEFAULT_ROW_HEIGHT;
}

/** Undefined if the height depends on the content. */
export function statedHeight({ height, hidden }: WorkbookRowRecord): number | undefined {
  if (hidden) return 0;
  return height === undefined ? undefined : Math.round(height * PX_PER_PT);
}

/** Computes the height from the text. Files that were never saved by a spreadsheet program have no heights. */
export function contentHeight(text: string, style: CellStyle | undefined, width = 0): number {
  const size = style?.fontSize ?? DEFAULT_FONT_PT;
  const room = Math.max(width - PADDING, DIGIT_WIDTH);
  const taken = (line: string) => Math.max(1, Math.ceil((textWidth(line) * size) / DEFAULT_FONT_PT / room));
  const lines = style?.wrapText ? text.split("\n").reduce((sum, line) => sum + taken(line), 0) : 1;
  return Math.min(Math.ceil(lines * size * PX_PER_PT * LINE_SPACING), MAX_ROW_HEIGHT);
}
