/** The series of a chart's plots, and the categories that they share. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, EMU_PER_PT } from "../../../../shared/index.ts";
import type {
  ChartCategoryGroup,
  ChartMarkFill,
  ChartModel,
  ChartSeriesModel,
  ChartStroke,
} from "../../model/index.ts";
import { readSeriesLabels } from "./data-labels.ts";
import { readErrorBars } from "./error-bars.ts";
import { automaticSymbol, hasMarker, readMarker, readPointMarker } from "./markers.ts";
import { isOnSecondaryAxis, isSecondBarGroup, isStockPlot, joinedPlot, type Plot, type Plots } from "./plots.ts";
import { hasErrors, perPointList, readCacheFormat, readNumPoints, readStrPoints, readTexts } from "./point-caches.ts";
import {
  above,
  borderOf,
  dashOf,
  extensionsOf,
  flag,
  intVal,
  isOn,
  lineColor,
  type MaybeTheme,
  nonEmpty,
  outlineOf,
  solidColor,
  statedBorderOf,
  strokeOf,
  TRANSPARENT,
  unlessGeneral,
  val,
} from "./settings.ts";
import { readTrendline } from "./trendlines.ts";

/** Reads the gradient, pattern or picture of a series or a point. */
type MarkFillReader = (owner: XmlElement) => ChartMarkFill | undefined;
type ChartData = Pick<ChartModel, "series" | "categories" | "categoryDates" | "categoryDateFormat" | "categoryGroups">;

const BODY_SHAPES = ["cone", "coneToMax", "cylinder", "pyramid", "pyramidToMax"] as const;

/**
 * The maximum number of gaps. Every series is drawn over all categories, and a few bytes can declare thousands of
 * either.
 */
const MAX_GAPS = 500_000;
/** The greatest number of outer levels. More would leave no room for the plot. */
const MAX_OUTER_LEVELS = 5;
/** The greatest number of trendlines, since each is fitted to all points of its series. */
const MAX_TRENDLINES = 20;
/** The greatest number of error bars: one along each axis. */
const MAX_ERROR_BARS = 2;

/** Reads the data of a chart. Undefined if no series has values, or if there are almost only gaps. */
export function readChartData(plots: Plots, theme: MaybeTheme, readFill: MarkFillReader): ChartData | undefined {
  const series: ChartSeriesModel[] = [];
  let categories: string[] | undefined;
  let categoryDates: ChartModel["categoryDates"];
  let categoryDateFormat: string | undefined;
  let categoryGroups: ChartCategoryGroup[][] | undefined;
  let longest = 0;
  let present = 0;
  for (const plot of plots.all) {
    for (const ser of plot.element.all("c:ser")) {
      const model = readSeries(ser, plot, plots, theme, readFill);
      if (!model) continue;
      series.push(model);
      categories ??= nonEmpty(readStrPoints(ser.child("c:cat")));
      categoryDates ??= nonEmpty(readNumPoints(ser.child("c:cat")));
      categoryDateFormat ??= readCacheFormat(ser.child("c:cat"));
      categoryGroups ??= nonEmpty(readCategoryGroups(ser));
      const { values, xValues, bubbleSizes, pointLabels, pointColors, pointExplosionPct } = model;
      const lists = [categories, values, xValues, bubbleSizes, pointLabels, pointColors, pointExplosionPct];
      longest = Math.max(longest, ...lists.map((list) => list?.length ?? 0));
      present += values.filter((value) => value !== undefined).length;
      if (series.length * longest - present > MAX_GAPS) return undefined;
    }
  }
  if (series.length === 0) return undefined;
  categories ??= new Array<string>(series.reduce((most, { values }) => Math.max(most, values.length), 0)).fill("");
  return { categories, series, categoryDates, categoryDateFormat, categoryGroups };
}

function readSeries(
  ser: XmlElement,
  plot: Plot,
  plots: Plots,
  theme: MaybeTheme,
  readFill: MarkFillReader,
): ChartSeriesModel | undefined {
  const isScatter = plot.kind === "scatter";
  const source = ser.child(isScatter ? "c:yVal" : "c:val");
  const values = readNumPoints(source);
  if (values.length === 0) return undefined;

  const scatterPoints = (name: string) => (isScatter ? nonEmpty(readNumPoints(ser.child(name))) : undefined);
  const [xValues, bubbleSizes] = [scatterPoints("c:xVal"), scatterPoints("c:bubbleSize")];
  const across = isScatter ? (xValues ?? values.map((_, at) => at + 1)) : undefined;
  const isWeb = plot.kind === "radar" && val(plot.element, "c:radarStyle") !== "filled";
  const isDrawnAsLine = !bubbleSizes && (plot.kind === "line" || isScatter || isWeb);
  const outline = outlineOf(ser);
  const lineWidth = above(0, outline?.int("w"));
  const points = ser.all("c:dPt");
  const noLine = isDrawnAsLine && outline?.child("a:noFill") !== undefined;
  const unfilled = (plot.kind === "bar" || plot.kind === "area") && ser.at("c:spPr", "a:noFill") !== undefined;
  const fill = isDrawnAsLine ? undefined : readFill(ser);
  // Without a line, the colour of a series is that of its markers.
  const markerColor = solidColor(ser.at("c:marker", "c:spPr"), theme);
  const color = (noLine ? markerColor : undefined) ?? toneOf(fill) ?? serColor(ser, theme, isDrawnAsLine);
  const marker = hasMarker(ser, plot, noLine, plots.all.length > 1);
  const overPie = plot.kind === "pie" ? plots.all.indexOf(plot) - 1 : -1;
  return compact({
    values,
    plotKind: plots.all.length > 1 ? combinedKind(plot) : undefined,
    paletteIdx: intVal(ser, "c:idx"),
    ...(overPie >= 0 && { overPie, categories: nonEmpty(readStrPoints(ser.child("c:cat"))) }),
    secondaryAxis: flag(isOnSecondaryAxis(plot, plots)),
    inSecondGroup: flag(isSecondBarGroup(plot, plots)),
    bodyShape: BODY_SHAPES.find((shape) => shape === (val(ser, "c:shape") ?? val(plot.element, "c:shape"))),
    fromStock: flag(isStockPlot(plot)),
    spansGaps: flag(values.includes(undefined) && hasErrors(source)),
    xValues,
    bubbleSizes,
    name: readStrPoints(ser.child("c:tx"))[0],
    color,
    fill,
    smooth: flag(isOn(ser, "c:smooth")),
    pointLabels: readRangeLabels(ser),
    dash: dashOf(outline),
    lineWidthPt: lineWidth && lineWidth / EMU_PER_PT,
    noLine: flag(noLine),
    invisible: flag(unfilled),
    negativeColor: plot.kind === "bar" && isOn(ser, "c:invertIfNegative") ? invertedColor(ser, theme) : undefined,
    outline: isDrawnAsLine ? undefined : (plot.kind === "pie" ? statedBorderOf : borderOf)(ser, theme),
    ...readSeriesLabels(ser, plot.element, theme, values.length),
    numFmt: unlessGeneral(readCacheFormat(source)),
    ...(isDrawnAsLine &&
      marker !== false && {
        markerSymbol: automaticSymbol(intVal(ser, "c:idx")),
        ...readMarker(ser, theme),
      }),
    marker,
    ...(isDrawnAsLine && {
      pointMarkers: perPointList(points, pointIndex, (point) => readPointMarker(point, theme)),
      pointStrokes: perPointList(points, pointIndex, (point) => readPointStroke(point, theme)),
    }),
    explosionPct: above(0, intVal(ser, "c:explosion")),
    pointColors: perPointList(
      points,
      pointIndex,
      (point) => solidColor(point.child("c:spPr"), theme) ?? toneOf(readFill(point)),
    ),
    invisiblePoints: nonEmpty(
      points.flatMap((point) => (point.at("c:spPr", "a:noFill") && !isDrawnAsLine ? (pointIndex(point) ?? []) : [])),
    ),
    variesPoints: flag((plot.kind === "bar" || bubbleSizes !== undefined) && !color && !unfilled && variesPoints(plot)),
    pointOutlines: isDrawnAsLine
      ? undefined
      : perPointList(points, pointIndex, (point) => statedBorderOf(point, theme)),
    pointFills: perPointList(points, pointIndex, readFill),
    pointExplosionPct: perPointList(points, pointIndex, (point) => intVal(point, "c:explosion")),
    joined: flag(plot === joinedPlot(plots)),
    trendlines: nonEmpty(
      ser
        .all("c:trendline")
        .slice(0, MAX_TRENDLINES)
        .flatMap((line) => readTrendline(line, theme) ?? []),
    ),
    errorBars: nonEmpty(
      ser
        .all("c:errBars")
        .slice(0, MAX_ERROR_BARS)
        .flatMap((bars) => readErrorBars(bars, values, across, theme) ?? []),
    ),
  });
}

/** The fill of negative bars, if it differs from the series' colour. */
function invertedColor(ser: XmlElement, theme: MaybeTheme): string | undefined {
  const looks = extensionsOf(ser).map((ext) => ext.at("c14:invertSolidFillFmt", "c14:spPr"));
  return solidColor(looks.find(Boolean), theme);
}

function readPointStroke(point: XmlElement, theme: MaybeTheme): ChartStroke | undefined {
  const outline = outlineOf(point);
  return outline && (strokeOf(point, theme) ?? { color: TRANSPARENT });
}

/** Tells whether the points have different colours, which is only possible in a plot's single series. */
function variesPoints({ element }: Plot): boolean {
  return ["1", "true"].includes(val(element, "c:varyColors") ?? "") && element.all("c:ser").length === 1;
}

/** A single colour that represents a gradient or a pattern. */
function toneOf(fill: ChartMarkFill | undefined): string | undefined {
  if (fill?.type === "pattern") return fill.fg;
  return fill?.type === "gradient" ? fill.stops[Math.floor(fill.stops.length / 2)]?.color : undefined;
}

function combinedKind({ kind }: Plot): ChartSeriesModel["plotKind"] {
  return kind === "pie" || kind === "radar" || kind === "surface" ? undefined : kind;
}

function pointIndex(point: XmlElement): number | undefined {
  return intVal(point, "c:idx");
}

function serColor(ser: XmlElement, theme: MaybeTheme, preferLine: boolean): string | undefined {
  const line = lineColor(outlineOf(ser), theme);
  const fill = solidColor(ser.child("c:spPr"), theme);
  return preferLine ? (line ?? fill) : (fill ?? line);
}

/** The texts of cells that labels may show. */
function readRangeLabels(ser: XmlElement): string[] | undefined {
  const caches = extensionsOf(ser).map((ext) => ext.at("c15:datalabelsRange", "c15:dlblRangeCache"));
  const labels = readTexts(caches.find(Boolean));
  return labels.some(Boolean) ? labels : undefined;
}

/** Reads the levels above the categories. Some programs write the cells that a group's name spans as empty points. */
function readCategoryGroups(ser: XmlElement): ChartCategoryGroup[][] {
  const levels = ser.at("c:cat", "c:multiLvlStrRef", "c:multiLvlStrCache")?.all("c:lvl") ?? [];
  return levels
    .slice(1, 1 + MAX_OUTER_LEVELS)
    .map((level) =>
      level
        .all("c:pt")
        .map((point) => ({ label: point.child("c:v")?.text ?? "", start: point.int("idx") ?? 0 }))
        .filter(({ label }) => label)
        .sort((a, b) => a.start - b.start),
    )
    .filter((groups) => groups.length > 0);
}
