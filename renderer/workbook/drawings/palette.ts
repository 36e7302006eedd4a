/** The automatic colours of charts, taken from the workbook's theme. */
import { hslOf, hslToRgb, rgbToHex } from "../../../ooxml/drawing/portable.ts";
import type { ChartSeries, WorkbookFile } from "../../../shared/workbook/index.ts";

const OFFICE_ACCENTS = ["#4472c4", "#ed7d31", "#a5a5a5", "#ffc000", "#5b9bd5", "#70ad47"];
const FIRST_ACCENT = 4;

export function chartPalette(file: Pick<WorkbookFile, "themeColors"> | undefined): readonly string[] {
  return file?.themeColors?.slice(FIRST_ACCENT, FIRST_ACCENT + 6) ?? OFFICE_ACCENTS;
}

/**
 * The variations that are used when there are more series than colours, as in other programs. Luminance is multiplied
 * and then increased.
 */
const SHADES = [
  [1, 0],
  [0.6, 0],
  [0.8, 0.2],
  [0.8, 0],
  [0.6, 0.4],
  [0.5, 0],
  [0.7, 0.3],
  [0.7, 0],
  [0.5, 0.5],
] as const;

export function paletteColor(palette: readonly string[], index: number): string {
  const color = palette[index % palette.length] ?? "#4472c4";
  const [part, added] = SHADES[Math.floor(index / palette.length) % SHADES.length] ?? SHADES[0];
  if (part === 1) return color;
  const [hue, saturation, light] = hslOf(color);
  return rgbToHex(...hslToRgb(hue, saturation, light * part + added));
}

export function seriesColor({ color, lineColor }: ChartSeries, palette: readonly string[], index: number): string {
  return color ?? (lineColor && lineColor !== "none" ? lineColor : paletteColor(palette, index));
}

export function pointColor({ pointColors }: ChartSeries, point: number): string | undefined {
  return pointColors?.find(({ index }) => index === point)?.color;
}
