/** The default looks of charts. A chart with a style part beside it gets the softer greys. */
import { DEFAULT_ACCENTS, type FontScriptHint, resolveFontRef } from "../../../ooxml/drawing/portable.ts";
import type {
  ChartAxisModel,
  ChartBorder,
  ChartMarkFill,
  ChartModel,
  ChartSeriesModel,
  ChartTextLook,
} from "../../file/index.ts";
import { fontNames } from "../../file/portable.ts";
import { dashPreset } from "../tree/index.ts";

export const TRANSPARENT = "#00000000";
export const LABEL_FONT = "Calibri";

export const DEFAULT_GAP_WIDTH_PCT = 150;
export const AXIS_COLOR = "#888888";
/** The colour of a 3D chart's walls and a radar chart's web, which are drawn even without gridlines. */
export const WALL_COLOR = "#D9D9D9";

export function paletteColor({ themePalette }: ChartModel, index: number): string {
  const palette = themePalette?.length ? themePalette : DEFAULT_ACCENTS;
  return palette[index % palette.length] ?? DEFAULT_ACCENTS[0];
}

export function seriesColor(model: ChartModel, seriesIndex: number): string {
  const series = model.series[seriesIndex];
  if (series?.invisible) return TRANSPARENT;
  return series?.color ?? paletteColor(model, series?.paletteIdx ?? seriesIndex);
}

export function pointColor(model: ChartModel, seriesIndex: number, pointIndex: number): string {
  const series = model.series[seriesIndex];
  const { pointColors, invisiblePoints, variesPoints, color } = series ?? {};
  if (invisiblePoints?.includes(pointIndex)) return TRANSPARENT;
  const negative = series && colorBelowZero(series, pointIndex);
  if (negative && !pointColors?.[pointIndex]) return negative;
  const automatic = variesPoints && !color ? paletteColor(model, pointIndex) : seriesColor(model, seriesIndex);
  return pointColors?.[pointIndex] ?? automatic;
}

function colorBelowZero({ negativeColor, values }: ChartSeriesModel, at: number): string | undefined {
  return (values[at] ?? 0) < 0 ? negativeColor : undefined;
}

/** A point's gradient, pattern or picture. Undefined if it only has a colour. */
export function pointFill(series: ChartSeriesModel, at: number): ChartMarkFill | undefined {
  const { fill, pointFills, pointColors, invisiblePoints } = series;
  if (invisiblePoints?.includes(at) || colorBelowZero(series, at)) return undefined;
  return pointFills?.[at] ?? (pointColors?.[at] === undefined ? fill : undefined);
}

export function pointOutline({ outline, pointOutlines }: ChartSeriesModel, at: number): ChartBorder | undefined {
  return pointOutlines?.[at] ?? outline;
}

/** The fonts of a text whose letters aren't known yet. */
export interface LabelFonts {
  latin: string;
  /** The East Asian font as written, since a font of the theme can depend on the script. */
  eastAsian: string;
  script?: FontScriptHint;
}

export function labelFonts({ themeFonts }: ChartModel, look: ChartTextLook): LabelFonts {
  const { latin, eastAsian } = fontNames(look);
  return { latin: resolveFontRef(latin, themeFonts) ?? LABEL_FONT, eastAsian, script: look.script };
}

/** The default colour of lines and outlines that don't belong to a series. */
export function automaticColor({ themeTextColor = "#000000" }: ChartModel): string {
  return themeTextColor;
}

/** The colour of major gridlines. Undefined if there are none. */
export function majorGridColor(axis: ChartAxisModel | undefined, model: ChartModel): string | undefined {
  if (!axis?.gridColor || !axis.gridColorAuto) return axis?.gridColor;
  return model.hasStylePart ? "#E6E6E6" : "#868686";
}

/** The colour of minor gridlines. Undefined if there are none. */
export function minorGridColor(axis: ChartAxisModel | undefined, model: ChartModel): string | undefined {
  return axis?.minorGridColor ?? (axis?.minorGridAuto && !model.hasStylePart ? "#B7B7B7" : undefined);
}

export function dashArray(preset: string | undefined, widthPx: number): number[] {
  const unit = Math.max(widthPx, 1);
  return dashPreset(preset, unit) ?? [4 * unit, 3 * unit];
}
