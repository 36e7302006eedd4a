/** Adds explicit colours to a chart whose series and points have those of the theme by their order. */
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { ChartError, parseChartXml, withChartLooks } from "../../charts/index.ts";

/**
 * Without explicit colours, a new theme could make the chart's series look alike, or order them differently by
 * lightness.
 */
export function withStatedColors(chartXml: string, theme: ThemeModel | undefined): string {
  const { series = [], themePalette = [], kind } = parseChartXml(chartXml, theme) ?? {};
  if (themePalette.length === 0) return chartXml;
  const hasSlices = kind === "pie";
  const automatic = (place: number) => themePalette[place % themePalette.length] ?? "";
  const colorScheme = series.map(({ color, invisible, variesPoints, paletteIdx }, at) =>
    color || invisible || variesPoints || hasSlices ? undefined : automatic(paletteIdx ?? at),
  );
  const pointColors = series.map(({ color, variesPoints, pointColors, values }) => {
    const isAutomatic = (at: number) => !color && (variesPoints || hasSlices) && !pointColors?.[at];
    return Object.fromEntries(values.flatMap((_, at) => (isAutomatic(at) ? [[at, automatic(at)]] : [])));
  });
  const looks = { pointColors: Object.fromEntries(pointColors.entries()), ...(!hasSlices && { colorScheme }) };
  try {
    return withChartLooks(chartXml, looks);
  } catch (error) {
    // The looks of newer kinds of charts can't be changed.
    if (error instanceof ChartError) return chartXml;
    throw error;
  }
}
