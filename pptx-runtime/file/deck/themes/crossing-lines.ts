/** Keeps the lines of charts visible on the columns and areas that they cross. A new theme may give both similar colours. */
import {
  ACCENTS,
  colorDistance,
  contrastRatio,
  resolveSchemeColor,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { minOf } from "../../../../shared/index.ts";
import { ChartError, type ChartLooks, parseChartXml, withChartLooks } from "../../charts/index.ts";
import type { ChartModel, OpenedPptx } from "../../model/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { relatedParts } from "../part-relations.ts";
import { rewriteParts } from "./theme-parts.ts";

/** The minimum distance between the colours of a line and of what it crosses. */
const DISTINCT = 150;

/** The series that are lines of hardly another colour than the columns behind them, by the paths of their charts. */
export type FaintLines = ReadonlyMap<string, readonly number[]>;

export function faintLines({ deck, archive }: OpenedPptx): FaintLines {
  const charts = deck.slides.flatMap(({ path }) => {
    const { theme } = slideInheritanceCtx(archive, path);
    return relatedParts(archive, path, "chart").map((chart) => [chart.path, theme] as const);
  });
  return new Map(charts.map(([path, theme]) => [path, faintIn(parseChartXml(archive.sharedText(path) ?? "", theme))]));
}

/** Gives lines that are faint now, but weren't before, another colour of the theme. */
export function keepLinesVisible(opened: OpenedPptx, before: FaintLines): void {
  const { deck, archive } = opened;
  const now = faintLines(opened);
  for (const slide of deck.slides) {
    const { theme } = slideInheritanceCtx(archive, slide.path);
    for (const { path } of relatedParts(archive, slide.path, "chart")) {
      const faded = (now.get(path) ?? []).filter((at) => !before.get(path)?.includes(at));
      if (faded.length > 0) rewriteParts(archive, [path], (xml) => withOtherColors(xml, faded, theme));
    }
  }
}

function faintIn(chart: ChartModel | undefined): number[] {
  const colors = seriesColors(chart);
  const crossed = colors.filter((_, at) => !isLine(chart, at));
  return [...colors.keys()].filter(
    (at) => isLine(chart, at) && crossed.some((color) => color && distanceOf(colors[at], [color]) < DISTINCT),
  );
}

function isLine(chart: ChartModel | undefined, at: number): boolean {
  const { plotKind, noLine } = chart?.series[at] ?? {};
  return (plotKind === "line" || plotKind === "scatter") && !noLine;
}

function seriesColors({ series = [], themePalette = [] }: Partial<ChartModel> = {}): (string | undefined)[] {
  return series.map(({ color, paletteIdx, invisible }, at) =>
    invisible ? undefined : (color ?? themePalette[(paletteIdx ?? at) % themePalette.length]),
  );
}

function distanceOf(color: string | undefined, others: readonly (string | undefined)[]): number {
  return minOf(
    others.flatMap((other) => (color && other ? colorDistance(color, other) : [])),
    Number.POSITIVE_INFINITY,
  );
}

function withOtherColors(xml: string, faded: readonly number[], theme: ThemeModel | undefined): string {
  const chart = parseChartXml(xml, theme);
  const colors = seriesColors(chart);
  const inTheme = (slots: readonly string[]) =>
    slots.flatMap((slot) => {
      const color = resolveSchemeColor(slot, theme);
      return color ? { slot, color } : [];
    });
  const [page] = inTheme(["bg1"]);
  return faded.reduce((recolored, at) => {
    const others = [page?.color, ...colors.filter((_, other) => other !== at)];
    const line = mostDistinct(inTheme([...ACCENTS, "tx1"]), ({ color }) => distanceOf(color, others), DISTINCT);
    if (!line) return recolored;
    colors[at] = line.color;
    const lined = withLook(recolored, { colorScheme: onlyAt(at, line.color) }, line);
    // The labels of lines have boxes in the line's colour, since they may lie on the columns.
    const letters = mostDistinct(inTheme(["tx1", "bg1"]), ({ color }) => contrastRatio(color, line.color));
    const hasBoxes = chart?.series[at]?.labelLook?.fill !== undefined;
    return hasBoxes && letters ? withLook(lined, { labelColors: onlyAt(at, letters.color) }, letters) : lined;
  }, xml);
}

const onlyAt = (at: number, color: string) =>
  Array.from({ length: at + 1 }, (_, index) => (index === at ? color : undefined));

/** The first one that is distinct enough, or else the most distinct one. */
function mostDistinct<T>(all: readonly T[], measure: (one: T) => number, enough = Number.POSITIVE_INFINITY) {
  return all.find((one) => measure(one) >= enough) ?? all.toSorted((a, b) => measure(b) - measure(a))[0];
}

/** Writes a colour as a reference, which also changes with the next theme. */
function withLook(xml: string, looks: ChartLooks, { slot, color }: { slot: string; color: string }): string {
  const literal = xmlTag("a:srgbClr", { val: color.slice(1) });
  try {
    return withChartLooks(xml, looks).replaceAll(literal, xmlTag("a:schemeClr", { val: slot }));
  } catch (error) {
    // The looks of newer kinds of charts can't be changed.
    if (error instanceof ChartError) return xml;
    throw error;
  }
}
