import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import {
  type ChartErrorBars,
  type ChartSeries,
  type ChartTrend,
  chartValue,
} from "../../../../shared/workbook/index.ts";
import { atLeast, finite, isOn, unlessNone, valOf } from "../attributes.ts";
import { furtherSources } from "./chart-sources.ts";
import { fillColorOf, flatFill } from "./paint.ts";

/** The maximum number of points, regardless of the number in the file. */
const MAX_GAPS = 1000;

interface SeriesPart {
  readonly ref?: string;
  readonly format?: string;
  readonly points: string[];
  /** The outer levels of categories that have several. */
  readonly outer?: string[][];
}

/** The source of a name, of categories or of values, with the copy that the file contains. */
export const dataOf = (holder: XmlElement | undefined): SeriesPart => dataFrom(holder?.children[0]);

function dataFrom(source: XmlElement | undefined): SeriesPart {
  if (source?.name === "v") return { points: [source.text] };
  const cache = source?.children.find(({ name }) => name.endsWith("Cache")) ?? source;
  const levels = cache?.all("lvl") ?? [];
  const [first = cache, ...further] = levels;
  const most = Math.max(0, ...[first, ...further].map((level) => level?.all("pt").length ?? 0));
  const length = Math.min(cache?.child("ptCount")?.int("val") ?? most, most + MAX_GAPS);
  const [points = [], ...outer] = [first, ...further].map((level) => {
    const byIndex = new Map(level?.all("pt").map((point, at) => [point.int("idx") ?? at, point.child("v")?.text]));
    return Array.from({ length }, (_, at) => byIndex.get(at) ?? "");
  });
  const parts = { ref: source?.child("f")?.text, format: cache?.child("formatCode")?.text, points };
  return { ...parts, ...(outer.length > 0 && { outer }) };
}

const numbersOf = ({ points }: SeriesPart) => points.map((point) => chartValue(point || null));

const ERROR_KINDS = ["fixedVal", "percentage", "stdDev", "stdErr", "cust"] as const;

/** The index of an element's source among the further sources of a series. */
function placeIn(sources: readonly XmlElement[], holder: XmlElement | undefined): number | undefined {
  return atLeast(
    0,
    sources.findIndex((source) => holder?.children.includes(source)),
  );
}

/** `sources` are the further ones of the series. */
function readErrorBars(
  bars: XmlElement,
  sources: readonly XmlElement[],
  theme: ThemeModel | undefined,
): ChartErrorBars[] {
  const kind = ERROR_KINDS.find((one) => one === valOf(bars, "errValType"));
  const [side, line] = [valOf(bars, "errBarType"), flatFill(bars.at("spPr", "ln"), theme)];
  if (!kind || line === "none") return [];
  return [
    compact({
      direction: valOf(bars, "errDir") === "x" ? "x" : "y",
      sides: side === "plus" || side === "minus" ? side : "both",
      kind,
      amount: finite(valOf(bars, "val")),
      plus: placeIn(sources, bars.child("plus")),
      minus: placeIn(sources, bars.child("minus")),
      hasCaps: !isOn(bars, "noEndCap"),
      color: line,
    }),
  ];
}

function readTrend(trend: XmlElement | undefined, theme: ThemeModel | undefined): ChartTrend | undefined {
  const numberOf = (name: string) => finite(valOf(trend, name));
  return unlessEmpty({
    order: numberOf("order"),
    period: numberOf("period"),
    forward: numberOf("forward"),
    backward: numberOf("backward"),
    intercept: numberOf("intercept"),
    color: flatFill(trend?.at("spPr", "ln"), theme),
  });
}

export function readSeries(series: XmlElement, theme: ThemeModel | undefined): ChartSeries {
  const name = dataOf(series.child("tx"));
  const categories = dataOf(series.child("cat") ?? series.child("xVal"));
  const values = dataOf(series.child("val") ?? series.child("yVal"));
  const sources = furtherSources(series);
  const further = sources.map(dataFrom);
  const points = series.all("dPt").map((point) => ({
    index: atLeast(0, point.child("idx")?.int("val")) ?? 0,
    color: fillColorOf(point.child("spPr"), theme),
    pct: finite(valOf(point, "explosion")),
  }));
  return compact({
    name: name.points.join(" ").trim(),
    nameRef: name.ref,
    categories: categories.points,
    outerCategories: categories.outer,
    values: numbersOf(values),
    numberFormat: values.format,
    categoryFormat: categories.format,
    color:
      fillColorOf(series.child("spPr"), theme) ??
      fillColorOf(series.at("spPr", "ln"), theme) ??
      fillColorOf(series.at("marker", "spPr"), theme),
    trendline: valOf(series.child("trendline"), "trendlineType"),
    trend: readTrend(series.child("trendline"), theme),
    errorBars: unlessNone(series.all("errBars").flatMap((bars) => readErrorBars(bars, sources, theme))),
    valuesRef: values.ref,
    categoriesRef: categories.ref,
    furtherRefs: unlessNone(further.map(({ ref = "" }) => ref)),
    furtherValues: unlessNone(further.map((data, at) => (sources[at]?.name.startsWith("num") ? numbersOf(data) : []))),
    bubbleSizes: placeIn(sources, series.child("bubbleSize")),
    pointColors: unlessNone(points.flatMap(({ index, color }) => (color ? [{ index, color }] : []))),
    explosionPct: finite(valOf(series, "explosion")),
    pointExplosions: unlessNone(points.flatMap(({ index, pct }) => (pct === undefined ? [] : [{ index, pct }]))),
    lineColor: flatFill(series.at("spPr", "ln"), theme),
    smooth: series.child("smooth") && isOn(series, "smooth"),
    marker: valOf(series.child("marker"), "symbol"),
  });
}
