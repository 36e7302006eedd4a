/**
 * Builds the plots and axes of each kind of new chart. The children are in the schema's order, which applications
 * require.
 */
import { xmlTag } from "../../../../ooxml/index.ts";
import { clamp, maxOf, minOf } from "../../../../shared/index.ts";
import type { ChartAxisModel } from "../../model/index.ts";
import { AXIS_TEXTS, lookIn } from "../../model/portable.ts";
import { solidFillXml } from "../../patch/index.ts";
import { BUILT_IN_UNITS } from "../parse/axes.ts";
import { plotLabelsXml } from "./data-labels.ts";
import {
  type AxisLayout,
  axisChildren,
  chartTag,
  numFmtXml,
  richTextXml,
  settingsXml,
  textLookXml,
  titleXml,
} from "./fragments.ts";
import type { NewChartContent } from "./new-chart.ts";
import { seriesXmls } from "./series.ts";

const CATEGORY_AXIS = "111111111";
const VALUE_AXIS = "222222222";
/** The series axis of 3D bars, or the hidden category axis of a combination's line. */
const THIRD_AXIS = "333333333";
const SECONDARY_VALUE_AXIS = "444444444";

const MAIN_AXIS_IDS = axisIdsXml(CATEGORY_AXIS, VALUE_AXIS);
const BAR_GROUPINGS = { bar: "clustered", barStacked: "stacked", barPercentStacked: "percentStacked" };

/** The content of the plot area after its layout. */
export function plotsXml(chart: NewChartContent): string {
  const series = seriesXmls(chart);
  const barDir = chart.barDir === "bar" ? "bar" : "col";
  const standard = settingsXml({ grouping: "standard" });
  const body = (varyColors: 0 | 1) => plotBodyXml(chart, series, varyColors);
  switch (chart.kind) {
    case "bar":
    case "barStacked":
    case "barPercentStacked":
      return barPlotXml(chart, series, barDir, BAR_GROUPINGS[chart.kind]) + mainAxesXml(chart, barDir);
    case "line":
      return linePlotXml(chart, series, MAIN_AXIS_IDS) + mainAxesXml(chart);
    case "area":
      return chartTag("areaChart", standard, body(0), MAIN_AXIS_IDS) + mainAxesXml(chart);
    case "radar":
      return (
        chartTag("radarChart", settingsXml({ radarStyle: "standard" }), body(0), MAIN_AXIS_IDS) + mainAxesXml(chart)
      );
    case "pie":
      return chartTag("pieChart", body(1), settingsXml({ firstSliceAng: 0 }));
    case "doughnut":
      return chartTag("doughnutChart", body(1), settingsXml({ firstSliceAng: 0, holeSize: 50 }));
    case "pie3D":
      return chartTag("pie3DChart", body(1));
    case "scatter":
      return (
        chartTag("scatterChart", settingsXml({ scatterStyle: "lineMarker" }), body(0), MAIN_AXIS_IDS) +
        mainAxesXml(chart)
      );
    case "bar3D":
      return bar3DXml(chart, series, barDir);
    case "comboBarLine":
      return comboXml(chart, series);
  }
}

function plotBodyXml(chart: NewChartContent, series: readonly string[], varyColors = 0): string {
  return settingsXml({ varyColors }) + series.join("") + plotLabelsXml(chart);
}

/** The largest gap in the format, in percent of a bar. */
const MAX_GAP_WIDTH = 500;

export function gapWidthOf({ gapWidthPct }: Pick<NewChartContent, "gapWidthPct">): number | undefined {
  return gapWidthPct === undefined ? undefined : clamp(Math.round(gapWidthPct), 0, MAX_GAP_WIDTH);
}

function barPlotXml(chart: NewChartContent, series: readonly string[], barDir: string, grouping: string): string {
  const spacing = settingsXml({ gapWidth: gapWidthOf(chart), overlap: grouping === "clustered" ? undefined : 100 });
  return chartTag("barChart", settingsXml({ barDir, grouping }), plotBodyXml(chart, series), spacing, MAIN_AXIS_IDS);
}

function linePlotXml(chart: NewChartContent, series: readonly string[], axisIds: string): string {
  const grouping = settingsXml({ grouping: "standard", varyColors: 0 });
  // Next to the points, labels would cover the line.
  const body = series.join("") + plotLabelsXml(chart, "t");
  return chartTag("lineChart", grouping, body, settingsXml({ marker: 1 }), axisIds);
}

function bar3DXml(chart: NewChartContent, series: readonly string[], barDir: "bar" | "col"): string {
  const plot = chartTag(
    "bar3DChart",
    settingsXml({ barDir, grouping: "clustered" }),
    plotBodyXml(chart, series),
    settingsXml({ gapWidth: gapWidthOf(chart), shape: "box" }),
    axisIdsXml(CATEGORY_AXIS, VALUE_AXIS, THIRD_AXIS),
  );
  return plot + mainAxesXml(chart, barDir) + axisXml("serAx", { id: THIRD_AXIS, crossing: VALUE_AXIS, side: "b" });
}

/** A combined chart. The last of several series is a line, with its own value axis on the right. */
function comboXml(chart: NewChartContent, series: readonly string[]): string {
  if (series.length < 2) return barPlotXml(chart, series, "col", "clustered") + mainAxesXml(chart);
  const scale = sharedScale(chart);
  return (
    barPlotXml(chart, series.slice(0, -1), "col", "clustered") +
    linePlotXml(chart, series.slice(-1), axisIdsXml(THIRD_AXIS, SECONDARY_VALUE_AXIS)) +
    mainAxesXml(scale ? { ...chart, valAxis: { ...chart.valAxis, ...scale } } : chart) +
    axisXml("valAx", {
      id: SECONDARY_VALUE_AXIS,
      crossing: THIRD_AXIS,
      side: "r",
      hidden: chart.valAxis2?.hidden,
      ...scaleOf({ ...chart.valAxis2, ...scale }),
      captionXml: captionXml(chart.valAxis2, chart.valAxis2?.title),
      lookXml: axisLookXml(chart.valAxis2 ?? chart.valAxis),
      crosses: "max",
    }) +
    axisXml("catAx", { id: THIRD_AXIS, crossing: SECONDARY_VALUE_AXIS, side: "b", hidden: true })
  );
}

/** The smallest ratio between the highest column and the highest point of a line that are compared with each other. */
const COMPARABLE = 0.5;

/**
 * The scale for both value axes of a combined chart with numbers of similar size, such as sales and their target.
 * Otherwise, the line could be above columns with higher values.
 */
function sharedScale({ series, valAxis, valAxis2 }: NewChartContent): { min: 0; max: number } | undefined {
  const isStated = [valAxis, valAxis2].some((axis) => axis?.min !== undefined || axis?.max !== undefined);
  const numbers = series.map(({ values }) => values.flatMap((value) => value ?? []));
  const [columns, line] = [numbers.slice(0, -1).flat(), numbers.at(-1) ?? []].map((values) => maxOf(values, 0));
  const [low, high] = [Math.min(columns ?? 0, line ?? 0), Math.max(columns ?? 0, line ?? 0)];
  if (isStated || low < COMPARABLE * high || high === 0 || numbers.flat().some((value) => value < 0)) return undefined;
  const step = 10 ** Math.floor(Math.log10(high)) / 2;
  return { min: 0, max: step * (Math.floor(high / step) + 1) };
}

const BARS = ["bar", "barStacked", "bar3D", "comboBarLine"];

/** The maximum difference between values that count as close, relative to the largest. */
const CLOSE = 1 / 6;

/**
 * The minimum of the value axis. By default, programs begin it near the smallest of close values, and 780 looks like
 * half of 845.
 */
function valueFloor({ kind, series }: NewChartContent): 0 | undefined {
  const bars = kind === "comboBarLine" && series.length > 1 ? series.slice(0, -1) : series;
  const values = bars.flatMap((one) => one.values.flatMap((value) => value ?? []));
  const highest = maxOf(values, 0);
  return BARS.includes(kind) && highest > 0 && minOf(values, highest) >= (1 - CLOSE) * highest ? 0 : undefined;
}

function mainAxesXml(chart: NewChartContent, barDir: "bar" | "col" = "col"): string {
  const isHorizontal = barDir === "bar";
  const { catAxis, valAxis } = chart;
  return (
    axisXml(chart.kind === "scatter" ? "valAx" : "catAx", {
      id: CATEGORY_AXIS,
      crossing: VALUE_AXIS,
      side: isHorizontal ? "l" : "b",
      hidden: catAxis?.hidden,
      captionXml: titleXml(chart.catAxisTitle, false, lookIn(AXIS_TEXTS.title, catAxis)),
      ...(chart.kind === "scatter" ? scaleOf(catAxis) : { reversed: catAxis?.reversed, crosses: catAxis?.crossing }),
      lookXml: axisLookXml(catAxis),
      labelsAtEdge: chart.series.some(({ values }) => values.some((value) => (value ?? 0) < 0)),
    }) +
    axisXml("valAx", {
      id: VALUE_AXIS,
      crossing: CATEGORY_AXIS,
      side: isHorizontal ? "b" : "l",
      ...scaleOf(valAxis),
      min: valAxis?.min ?? valueFloor(chart),
      gridlines: chart.gridlines,
      gridlineXml: lineXml(
        valAxis?.gridColorAuto ? undefined : valAxis?.gridColor,
        valAxis?.gridWidthEmu,
        valAxis?.gridDashVal,
      ),
      hidden: valAxis?.hidden,
      captionXml: captionXml(valAxis, chart.valAxisTitle),
      lookXml: axisLookXml(valAxis),
    })
  );
}

/** The title and the number format of a value axis. */
function captionXml(axis: ChartAxisModel | undefined, title: string | undefined): string {
  return titleXml(title, true, lookIn(AXIS_TEXTS.title, axis)) + numFmtXml(axis?.numFmt);
}

/** The scale of an axis, as far as it isn't automatic. */
function scaleOf(axis: ChartAxisModel = {}): Partial<AxisLayout> {
  const { min, max, reversed, logBase, crossing, majorUnit, minorUnit } = axis;
  const stepXml = settingsXml({ majorUnit, minorUnit }) + displayUnitXml(axis);
  return { min, max, reversed, logBase, crosses: crossing, stepXml };
}

function displayUnitXml({ displayUnit, unitLabel }: ChartAxisModel): string {
  if (!displayUnit) return "";
  const [builtInUnit, [, name] = []] =
    Object.entries(BUILT_IN_UNITS).find(([, [factor]]) => factor === displayUnit) ?? [];
  const text = unitLabel && unitLabel.text !== name ? richTextXml(unitLabel.text, true, unitLabel) : "";
  const label = unitLabel ? chartTag("dispUnitsLbl", text) : "";
  return chartTag("dispUnits", settingsXml(builtInUnit ? { builtInUnit } : { custUnit: displayUnit }) + label);
}

/** The line of an axis and the look of its labels. */
function axisLookXml(axis: ChartAxisModel = {}): string {
  const line = axis.lineHidden
    ? chartTag("spPr", xmlTag("a:ln", {}, "<a:noFill/>"))
    : lineXml(axis.lineColor, axis.lineWidthEmu);
  return line + textLookXml(lookIn(AXIS_TEXTS.labels, axis));
}

function lineXml(color: string | undefined, w: number | undefined, dash?: string): string {
  if (!color && !w && !dash) return "";
  const content = (color ? solidFillXml(color) : "") + (dash ? xmlTag("a:prstDash", { val: dash }) : "");
  return chartTag("spPr", xmlTag("a:ln", { w }, content));
}

function axisXml(name: "catAx" | "valAx" | "serAx", axis: AxisLayout): string {
  return chartTag(name, ...axisChildren(axis));
}

function axisIdsXml(...ids: string[]): string {
  return ids.map((axId) => settingsXml({ axId })).join("");
}
