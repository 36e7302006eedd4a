/** The colours that a chart takes from its theme. */
import { ACCENTS, type ChartSeriesModel, scaleLuminance } from "../../model/portable.ts";
import type { MaybeTheme } from "./settings.ts";

/** Chart styles come in rows of eight: grey, all accents, then shades of each accent in turn. */
const STYLE_COLUMNS = 8;
const FIRST_ACCENT_COLUMN = 2;
/** Lightness factors from the first series to the last. */
const SHADE_ANCHORS = [0.77, 0.93, 1.44, 1.92];

export function themePaletteOf(theme: MaybeTheme): string[] | undefined {
  const palette = ACCENTS.flatMap((accent) => theme?.colors[accent] || []);
  return palette.length === ACCENTS.length ? palette : undefined;
}

/** The series in shades of one accent, where the chart style asks for that and none has a colour of its own. */
export function applyStyleShades(
  series: ChartSeriesModel[],
  style: number | undefined,
  palette: readonly string[] | undefined,
): ChartSeriesModel[] {
  if (style === undefined || style < 1 || series.some(({ color }) => color)) return series;
  const accent = palette?.[((style - 1) % STYLE_COLUMNS) - FIRST_ACCENT_COLUMN];
  if (!accent) return series;
  return series.map((one, index) => ({ ...one, color: scaleLuminance(accent, shadeFactor(index, series.length)) }));
}

function shadeFactor(index: number, count: number): number {
  if (count === 1) return 1;
  const segments = SHADE_ANCHORS.length - 1;
  const position = (index / (count - 1)) * segments;
  const segment = Math.min(segments - 1, Math.floor(position));
  const [from = 1, to = 1] = SHADE_ANCHORS.slice(segment);
  return from + (to - from) * (position - segment);
}
