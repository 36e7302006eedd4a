/** Reads the default formats of a chart, which depend on its style and its theme. */
import { ACCENTS, mixLight, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/portable.ts";
import { compact, EMU_PER_PT, getOrCreate, maxOf } from "../../../../shared/index.ts";
import type { ChartMarkFill, ChartModel, ChartSeriesModel } from "../../model/index.ts";
import { themeFill } from "../../model/portable.ts";
import { asMarkFill, intVal, type MaybeTheme } from "./settings.ts";

/** Styles come in rows of eight: greys, all accents, then shades of each accent in turn. */
const STYLE_COLUMNS = 8;
const FIRST_ACCENT_COLUMN = 2;
const DEFAULT_STYLE = 2;
/** Newer programs write their style beside the older one, from which it differs by this. */
const NEWER_STYLES_OFFSET = 100;

/**
 * The formats of each row of styles: the line width of a series relative to the theme's thin line, and whether its
 * marks are shaded.
 */
const ROWS: readonly { lineScale: number; shaded?: true }[] = [
  { lineScale: 3 },
  { lineScale: 5 },
  { lineScale: 5, shaded: true },
  { lineScale: 7, shaded: true },
  { lineScale: 5 },
  { lineScale: 5, shaded: true },
];
/** The index of the theme's intense fill. */
const INTENSE_FILL = 3;
const DEFAULT_THIN_LINE = 9525;

/** The greys, as shares of black in white. */
const GREYS = [0.885, 0.55, 0.78, 0.925, 0.7, 0.3];
/** The greatest share of black or white that is mixed into a colour's variants. */
const MAX_MIX = 0.7;
/** If there are more marks than this, the colours repeat. */
const MAX_COLORS = 240;

type StyleLook = Pick<ChartModel, "series" | "themePalette" | "seriesLinePt" | "seriesMarkerPt">;

export function accentsOf(theme: MaybeTheme): string[] | undefined {
  const accents = ACCENTS.flatMap((accent) => theme?.colors[accent] || []);
  return accents.length === ACCENTS.length ? accents : undefined;
}

export function applyStyle(
  space: XmlElement,
  { kind, varyColors, secondPlot, series }: Pick<ChartModel, "kind" | "varyColors" | "secondPlot" | "series">,
  theme: MaybeTheme,
): StyleLook {
  if (!theme) return { series };
  const style = Math.max(styleNumber(space), 1) - 1;
  const { lineScale, shaded } = ROWS[Math.floor(style / STYLE_COLUMNS)] ?? { lineScale: 3 };
  const accents = accentsOf(theme);
  const varies = (one: ChartSeriesModel) => (kind === "pie" ? varyColors !== false : one.variesPoints === true);
  const pointCount = ({ values }: ChartSeriesModel) => values.length + (secondPlot ? 1 : 0);
  const counts = series.map((one, index) => (varies(one) ? pointCount(one) : (one.paletteIdx ?? index) + 1));
  // The colours of a surface belong to its steps, of which there are rarely more than accents.
  const count = kind === "surface" ? ACCENTS.length : Math.min(maxOf(counts, 1), MAX_COLORS);
  const themePalette = accents && variants(baseColors(accents, style % STYLE_COLUMNS), count);
  // Edits change models in place, so each chart needs records of its own.
  const ownFills = new Map<string | undefined, { fill?: ChartMarkFill }>();
  const fillAt = (index: number) => {
    const color = themePalette?.[index % themePalette.length];
    return getOrCreate(ownFills, color, () => compact({ fill: structuredClone(markFill(color, theme)) })).fill;
  };
  const thinLine = theme.lnStyles?.[0]?.child("a:ln")?.int("w") ?? DEFAULT_THIN_LINE;
  return compact<StyleLook>({
    series: shaded
      ? series.map((one, index) => withFills(one, index, fillAt, varies(one) ? pointCount(one) : 0))
      : series,
    themePalette,
    seriesLinePt: (lineScale * thinLine) / EMU_PER_PT,
    seriesMarkerPt: lineScale + 4,
  });
}

/** The fills by theme, since every chart on a slide and every slice of a pie needs the same few. */
const markFills = new WeakMap<ThemeModel, Map<string, ChartMarkFill | undefined>>();

function markFill(color: string | undefined, theme: ThemeModel): ChartMarkFill | undefined {
  if (!color) return undefined;
  const known = getOrCreate(markFills, theme, () => new Map());
  if (!known.has(color)) known.set(color, asMarkFill(themeFill(INTENSE_FILL, color, { theme })));
  return known.get(color);
}

function withFills(
  series: ChartSeriesModel,
  index: number,
  fillAt: (index: number) => ChartMarkFill | undefined,
  variedPoints: number,
): ChartSeriesModel {
  const { color, fill, invisible, pointColors, pointFills, paletteIdx = index } = series;
  if (color || fill || invisible) return series;
  if (variedPoints === 0) return compact({ ...series, fill: fillAt(paletteIdx) });
  const fillOf = (at: number) => pointFills?.[at] ?? (pointColors?.[at] ? undefined : fillAt(at));
  return { ...series, pointFills: Array.from({ length: variedPoints }, (_, at) => fillOf(at)) };
}

function styleNumber(space: XmlElement): number {
  const alternatives = space.child("mc:AlternateContent");
  const newer = intVal(alternatives?.child("mc:Choice"), "c14:style");
  const older = intVal(space, "c:style") ?? intVal(alternatives?.child("mc:Fallback"), "c:style");
  return older ?? (newer === undefined ? DEFAULT_STYLE : newer - NEWER_STYLES_OFFSET);
}

function baseColors(accents: readonly string[], column: number): readonly string[] {
  const accent = accents[column - FIRST_ACCENT_COLUMN];
  if (accent) return [accent];
  return column === 0 ? GREYS.map((share) => mixLight("#000000", share, "#FFFFFF")) : accents;
}

/** Extends a list of colours with variants, from dark ones at first to light ones at the end. */
function variants(colors: readonly string[], count: number): string[] {
  const rounds = Math.max(Math.ceil(count / colors.length), 1);
  return Array.from({ length: rounds }, (_, round) => (2 * (round + 1)) / (rounds + 1) - 1).flatMap((lightness) =>
    colors.map((color) =>
      lightness === 0
        ? color
        : mixLight(color, 1 - MAX_MIX * Math.abs(lightness), lightness < 0 ? "#000000" : "#FFFFFF"),
    ),
  );
}
