/** Builds the series of a new chart. Their formulas refer to the cells that `workbookBytes` writes. */

import { xmlTag } from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { solidFillXml } from "../../patch/index.ts";
import { worksheetColumn } from "../worksheet.ts";
import { lineLabelsXml, markLabelsXml } from "./data-labels.ts";
import { chartTag, settingsXml, textTag } from "./fragments.ts";
import {
  type NewChartContent,
  type NewChartKind,
  type NewChartSeries,
  scatterCoordinates,
  seriesColor,
} from "./new-chart.ts";
import { FIRST_SERIES_COLUMN, SHEET_NAME } from "./workbook.ts";

const LINE_SERIES: ReadonlySet<NewChartKind> = new Set(["line", "scatter", "radar"]);
const LINE_WIDTH_EMU = 28575;
const [MIN_MARKER_PT, MARKER_PT, MAX_MARKER_PT] = [2, 7, 72];
/** Without this setting, office applications draw a line as a curve. */
const STRAIGHT = settingsXml({ smooth: 0 });

/** One `c:ser` for each series. */
export function seriesXmls(chart: NewChartContent): string[] {
  const rows = chart.categories.length;
  const dataCells = (column: string) => `${SHEET_NAME}!$${column}$2:$${column}$${rows + 1}`;
  const domain = domainXml(chart, dataCells("A"));
  return chart.series.map(({ name, values, numFmt }, index) => {
    const column = worksheetColumn(FIRST_SERIES_COLUMN + index);
    const head =
      settingsXml({ idx: index, order: index }) +
      (name ? chartTag("tx", strCacheXml([name], `${SHEET_NAME}!$${column}$1`)) : "");
    const numbers = numCacheXml(values.slice(0, rows), dataCells(column), numFmt);
    if (chart.kind === "scatter") return chartTag("ser", head, domain, chartTag("yVal", numbers), STRAIGHT);
    const isLine = isInLinePlot(chart, index);
    const paint = serFillXml(chart, index) + (isLine ? markerXml(chart) : "") + dataPointsXml(chart, index);
    const labels = isLine ? lineLabelsXml(chart, index) : markLabelsXml(chart, index);
    return chartTag("ser", head, paint, labels, domain, chartTag("val", numbers), isLine ? STRAIGHT : "");
  });
}

function isInLinePlot({ kind, series }: NewChartContent, index: number): boolean {
  return kind === "line" || (kind === "comboBarLine" && index > 0 && index === series.length - 1);
}

/** The categories or X values, which every series repeats. */
function domainXml({ kind, categories }: NewChartContent, formula: string): string {
  if (kind === "scatter") return chartTag("xVal", numCacheXml(scatterCoordinates(categories), formula));
  return categories.some(Boolean) ? chartTag("cat", strCacheXml(categories, formula)) : "";
}

function strCacheXml(texts: readonly string[], formula: string): string {
  return chartTag("strRef", textTag("c:f", formula), chartTag("strCache", pointsXml(texts)));
}

function numCacheXml(numbers: NewChartSeries["values"], formula: string, numFmt = "General"): string {
  const points = pointsXml(Array.from(numbers, (value) => (Number.isFinite(value) ? String(value) : "")));
  return chartTag("numRef", textTag("c:f", formula), chartTag("numCache", textTag("c:formatCode", numFmt), points));
}

/** The points of a list. An empty text counts, but has no point. */
function pointsXml(texts: readonly string[]): string {
  const points = texts.map((text, idx) => (text ? xmlTag("c:pt", { idx }, textTag("c:v", text)) : ""));
  return settingsXml({ ptCount: texts.length }) + points.join("");
}

function serFillXml(chart: NewChartContent, index: number): string {
  const { kind, series, lineScale = 1 } = chart;
  const color = seriesColor(chart, index);
  if (!color) return "";
  const fill = solidFillXml(color);
  const isStroked = LINE_SERIES.has(kind) || (kind === "comboBarLine" && index === series.length - 1);
  return chartTag("spPr", fill, isStroked ? xmlTag("a:ln", { w: Math.round(lineScale * LINE_WIDTH_EMU) }, fill) : "");
}

/** The markers of a line. On a page of the usual size, they are automatic. */
function markerXml({ lineScale = 1 }: NewChartContent): string {
  const size = clamp(Math.round(lineScale * MARKER_PT), MIN_MARKER_PT, MAX_MARKER_PT);
  return size === MARKER_PT ? "" : chartTag("marker", settingsXml({ size }));
}

function dataPointsXml({ pointColors }: NewChartContent, index: number): string {
  const points = (pointColors?.[index] ?? []).map((color, idx) =>
    color ? chartTag("dPt", settingsXml({ idx, bubble3D: 0 }), chartTag("spPr", solidFillXml(color))) : "",
  );
  return points.join("");
}
