/** The colours that a chart takes from the theme by the order of its series and points, written down. */
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { ChartError, parseChartXml, withChartLooks } from "../../charts/index.ts";

/** A new theme may have accents that look alike, in another order of lightness. */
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
    // Newer kinds of charts keep their place in the theme's order.
    if (error instanceof ChartError) return chartXml;
    throw error;
  }
}
