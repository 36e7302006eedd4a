/** Converts column widths, which files give in digits of the workbook's default font. */
import type { ColumnSpan, WorkbookFile } from "../../../shared/workbook/index.ts";

const CALIBRI_11 = 7;
const [MIN_WIDTH, MAX_WIDTH] = [4, 40];

/** The width of a digit in pixels, for each point of the font size. */
const KNOWN_RATIOS: Readonly<Record<string, number>> = {
  calibri: 0.676,
  "calibri light": 0.676,
  aptos: 0.748,
  "aptos narrow": 0.676,
  arial: 0.742,
  helvetica: 0.742,
  "times new roman": 0.667,
  verdana: 0.848,
  tahoma: 0.728,
  "segoe ui": 0.719,
};

/** Matches East Asian fonts, in which a digit is 8/11 pixels wide for each point. */
const EAST_ASIAN =
  /^(宋体|simsun|nsimsun|新宋体|黑体|simhei|仿宋|fangsong|楷体|kaiti|等线|dengxian|微软雅黑|microsoft yahei)/i;

export function measureMaxDigitWidth(file: Pick<WorkbookFile, "styles" | "normalFontName">): number {
  const size = file.styles[0]?.fontSize ?? 11;
  const font = file.normalFontName ?? file.styles[0]?.fontFamily ?? "Calibri";
  const name = font.trim().toLowerCase();
  if (name === "calibri" && size === 11) return CALIBRI_11;
  const ratio = KNOWN_RATIOS[name] ?? (EAST_ASIAN.test(name) ? 8 / 11 : undefined);
  return ratio === undefined ? measuredWidth(font, size) : clamped(ratio * size);
}

function measuredWidth(font: string, size: number): number {
  try {
    const canvas = document.createElement("canvas").getContext("2d");
    if (!canvas) return CALIBRI_11;
    canvas.font = `${(size * 96) / 72}px "${font.replace(/["'\\]/g, "")}"`;
    const { width } = canvas.measureText("0");
    return width > 0 ? clamped(width) : CALIBRI_11;
  } catch {
    return CALIBRI_11;
  }
}

function clamped(width: number): number {
  return Math.min(MAX_WIDTH, Math.max(MIN_WIDTH, Math.round(width)));
}

/** The width of a column in pixels. The stored width includes the cell's margins. */
export function columnPixels(characters: NonNullable<ColumnSpan["width"]>, digitWidth: number): number {
  return Math.trunc(((256 * characters + Math.trunc(128 / digitWidth)) / 256) * digitWidth);
}

export function pointsToPixels(points: number): number {
  return Math.round((points * 96) / 72);
}
