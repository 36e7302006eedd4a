/** The colours that a chart takes from its workbook's theme. */
import type { ChartSeries, WorkbookFile } from "../../../shared/workbook/index.ts";

const OFFICE_ACCENTS = ["#4472c4", "#ed7d31", "#a5a5a5", "#ffc000", "#5b9bd5", "#70ad47"];
const FIRST_ACCENT = 4;

export function chartPalette(file: Pick<WorkbookFile, "themeColors"> | undefined): readonly string[] {
  return file?.themeColors?.slice(FIRST_ACCENT, FIRST_ACCENT + 6) ?? OFFICE_ACCENTS;
}

export function paletteColor(palette: readonly string[], index: number): string {
  return palette[index % palette.length] ?? "#4472c4";
}

export function seriesColor({ color, lineColor }: ChartSeries, palette: readonly string[], index: number): string {
  return color ?? (lineColor && lineColor !== "none" ? lineColor : paletteColor(palette, index));
}

export function pointColor({ pointColors }: ChartSeries, point: number): string | undefined {
  return pointColors?.find(({ index }) => index === point)?.color;
}
