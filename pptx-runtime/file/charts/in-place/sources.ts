/** Finds where a series' name, categories and values are stored: in the chart part, and in the cells behind it. */
import { ChartError } from "../errors.ts";
import { placePoints } from "../parse/point-caches.ts";
import { type CellLine, formulaCells } from "../text/formula-cell.ts";
import { pointCount } from "../text/numbers.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";

/** A value as the part writes it; undefined for a gap. */
export type Content = string | undefined;

export interface DataSource {
  readonly cache: XmlSpanNode;
  /** The cache, or its one level. */
  readonly held: XmlSpanNode;
  readonly isNumeric: boolean;
  readonly points: readonly Content[];
  /**
   * The formula. This and the next field are absent for data that only the chart has; some charts then have a formula
   * that names no cells.
   */
  readonly formula?: XmlSpanNode;
  readonly cells?: CellLine;
}

export interface SeriesSources {
  readonly node: XmlSpanNode;
  readonly plot: XmlSpanNode;
  readonly index: number;
  readonly name: DataSource | undefined;
  readonly categories: DataSource | undefined;
  readonly values: DataSource;
}

/** The elements that refer to single points by position, each in a different way. */
const TIED_TO_POINTS = ["c:bubbleSize", "c15:datalabelsRange", "c:errBars"];

export function readSources(root: XmlSpanNode): SeriesSources[] {
  const plotArea = root.child("c:chartSpace")?.child("c:chart")?.child("c:plotArea");
  return (plotArea?.children ?? []).flatMap((plot) => plot.all("c:ser").map((node) => seriesSources(node, plot)));
}

function seriesSources(node: XmlSpanNode, plot: XmlSpanNode): SeriesSources {
  const index = Number(node.child("c:idx")?.attr("val") ?? Number.NaN);
  const categories = node.child("c:cat") ?? node.child("c:xVal");
  const values = node.child("c:val") ?? node.child("c:yVal");
  if (!Number.isInteger(index) || !values || TIED_TO_POINTS.some((name) => node.descendants(name).length > 0)) {
    throw refused("This kind of series takes no further data.");
  }
  return {
    node,
    plot,
    index,
    name: node.child("c:tx")?.child("c:strRef") && dataSource(node.child("c:tx")),
    categories: categories && dataSource(categories),
    values: dataSource(values),
  };
}

function dataSource(owner: XmlSpanNode | undefined): DataSource {
  const [reference] = ["c:strRef", "c:numRef", "c:multiLvlStrRef"].flatMap((name) => owner?.child(name) ?? []);
  const [cache] = [
    ...["c:strCache", "c:numCache", "c:multiLvlStrCache"].flatMap((name) => reference?.child(name) ?? []),
    ...["c:strLit", "c:numLit"].flatMap((name) => owner?.child(name) ?? []),
  ];
  // Some programs write several levels, even if there is only one.
  const [level, another] = cache?.all("c:lvl") ?? [];
  const held = level ?? cache;
  if (!cache || !held || another || held.all("c:pt").length === 0)
    throw refused("The data of a chart series can't be found.");
  const formula = reference?.child("c:f");
  // Programs that embed no workbook write some text instead of a formula.
  const cells = formula?.content.includes("!") ? formulaCells(formula.content) : undefined;
  // A chart omits the cells of hidden rows, and then the positions of its points don't match the cells.
  if (cells && cells.length !== pointCount(cache)) throw refused(`Some cells of ${formula?.content} are hidden.`);
  const points = held.all("c:pt").map((point) => [Number(point.attr("idx")), point.child("c:v")?.content] as const);
  return {
    cache,
    held,
    isNumeric: cache.name === "c:numCache" || cache.name === "c:numLit",
    points: placePoints(points),
    ...(formula && { formula }),
    ...(cells && { cells }),
  };
}

export function refused(message: string): ChartError {
  return new ChartError("CHART_TEXT_REFUSED", message);
}
