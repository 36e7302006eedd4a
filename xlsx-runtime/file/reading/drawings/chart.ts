import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, isSameJson, unlessEmpty } from "../../../../shared/index.ts";
import {
  type ChartAxisInfo,
  type ChartLabels,
  type ChartSummary,
  groupingSchema,
} from "../../../../shared/workbook/index.ts";
import { atLeast, finite, isOn, unlessNone, valOf } from "../attributes.ts";
import { dataOf, readSeries } from "./chart-series.ts";
import { furtherSourcesOfChart } from "./chart-sources.ts";
import { bodyText, fillColorOf, pointSize } from "./paint.ts";

const LEGEND_SIDES = new Map<unknown, ChartSummary["legend"]>([
  ["b", "bottom"],
  ["t", "top"],
  ["l", "left"],
]);
const BLANKS = new Map<unknown, ChartSummary["blanks"]>([
  ["zero", "zero"],
  ["span", "span"],
]);
const LABEL_POSITIONS = new Map<unknown, ChartSummary["dataLabelPosition"]>([
  ["ctr", "center"],
  ["inEnd", "inside-end"],
  ["outEnd", "outside-end"],
  // The position of labels at the points of a line.
  ["t", "outside-end"],
  ["b", "inside-end"],
]);

/** `chartTypes` are the plots' own element names: "barChart", "pie3DChart". */
export function readChart(space: XmlElement | undefined, theme: ThemeModel | undefined): ChartSummary {
  const chart = space?.child("chart");
  const area = chart?.child("plotArea")?.children ?? [];
  const plots = area.filter(({ name }) => name.endsWith("Chart"));
  const setting = (name: string) => plots.map((plot) => valOf(plot, name)).find(Boolean);
  const firstAxis = plots.map(valueAxisId).find(Boolean);
  const labels = plots.flatMap((plot) => plot.all("ser").map((one) => labelsOf(one) ?? labelsOf(plot) ?? NO_LABELS));
  const usualLabels = labels.find(({ dataLabels }) => dataLabels !== "none") ?? labels[0];
  const series = plots
    .flatMap((plot) => {
      const onSecondaryAxis = (valueAxisId(plot) ?? firstAxis) !== firstAxis;
      return plot
        .all("ser")
        .map((one) => ({ ...readSeries(one, theme), plot: plot.name, ...(onSecondaryAxis && { onSecondaryAxis }) }));
    })
    .map((one, at) => (isSameJson(labels[at], usualLabels) ? one : { ...one, labels: labels[at] }));
  const table = area.find(({ name }) => name === "dTable");
  const [title, legend] = [chart?.child("title"), chart?.child("legend")];
  const ownTitle = titleOf(chart);
  return compact({
    chartTypes: [...new Set(plots.map(({ name }) => name))],
    barDirection: setting("barDir"),
    // A title without a text of its own shows the name of the only series.
    title: ownTitle ?? (title && series.length === 1 ? series[0]?.name : undefined) ?? "",
    titleRef: title?.at("tx", "strRef", "f")?.text || undefined,
    autoTitle: title && ownTitle === undefined ? true : undefined,
    series,
    furtherRefs: chart && unlessNone(furtherSourcesOfChart(chart).map((source) => source.child("f")?.text ?? "")),
    legend: legend ? (LEGEND_SIDES.get(valOf(legend, "legendPos")) ?? "right") : "none",
    ...usualLabels,
    grouping: groupingSchema.safeParse(setting("grouping")).data,
    gapWidthPct: finite(setting("gapWidth")?.replace("%", "")),
    holeSizePct: finite(setting("holeSize")?.replace("%", "")),
    scatterStyle: setting("scatterStyle"),
    radarStyle: setting("radarStyle"),
    bubbleScale: finite(setting("bubbleScale")?.replace("%", "")),
    dataTable: table && { hasKeys: isOn(table, "showKeys") },
    ranges: rangesOf(plots),
    ...axesOf(
      area.filter(({ name }) => name.endsWith("Ax")),
      plots.filter((plot) => plot.child("axId")),
    ),
    blanks: BLANKS.get(valOf(chart, "dispBlanksAs")),
    drawsHidden: chart?.child("plotVisOnly") && !isOn(chart, "plotVisOnly") ? true : undefined,
    isPivotChart: space?.child("pivotSource") ? true : undefined,
    titleStyle: titleStyleOf(title, theme),
  });
}

function rangesOf(plots: readonly XmlElement[]): ChartSummary["ranges"] {
  const has = (name: string) => plots.some((plot) => plot.child(name) !== undefined);
  const [hasLines, hasBoxes] = [has("hiLowLines"), has("upDownBars")];
  return hasLines || hasBoxes ? { hasLines, hasBoxes } : undefined;
}

/** A plot names the axis of its categories first. */
const valueAxisId = (plot: XmlElement) => plot.all("axId")[1]?.attr("val");

function titleOf(owner: XmlElement | undefined): string | undefined {
  const text = owner?.at("title", "tx");
  return bodyText(text?.child("rich")) || dataOf(text).points.join(" ") || undefined;
}

function titleStyleOf(title: XmlElement | undefined, theme: ThemeModel | undefined): ChartSummary["titleStyle"] {
  const paragraph = title?.at("tx", "rich", "p") ?? title?.at("txPr", "p");
  const [own, inherited] = [paragraph?.at("r", "rPr"), paragraph?.at("pPr", "defRPr")];
  return unlessEmpty({
    size: pointSize(own) ?? pointSize(inherited),
    bold: own?.flag("b") ?? inherited?.flag("b"),
    color: fillColorOf(own, theme) ?? fillColorOf(inherited, theme),
  });
}

function labelKind(labels: XmlElement | undefined): ChartSummary["dataLabels"] {
  const value = isOn(labels, "showVal");
  if (!isOn(labels, "showPercent")) return value ? "value" : "none";
  if (!isOn(labels, "showCatName")) return "percent";
  return value ? "category-value-percent" : "category-percent";
}

const NO_LABELS: ChartLabels = { dataLabels: "none" };

/** The labels of a series, or of a plot for series without labels of their own. */
function labelsOf(owner: XmlElement): ChartLabels | undefined {
  const labels = owner.child("dLbls");
  const dataLabels = labelKind(labels);
  if (!labels || dataLabels === "none") return labels && NO_LABELS;
  const position = LABEL_POSITIONS.get(valOf(labels, "dLblPos"));
  return compact({ dataLabels, dataLabelPosition: position, dataLabelFormat: ownFormat(labels) });
}

/** The custom number format. If the format is linked to the cells, the file only has a copy of theirs. */
function ownFormat(owner: XmlElement | undefined): string | undefined {
  const format = owner?.child("numFmt");
  const code = format?.flag("sourceLinked") ? undefined : format?.attr("formatCode");
  return code && code !== "General" ? code : undefined;
}

function boundsOf(axis: XmlElement) {
  return { min: finite(valOf(axis.child("scaling"), "min")), max: finite(valOf(axis.child("scaling"), "max")) };
}

const isReversed = (axis: XmlElement) => valOf(axis.child("scaling"), "orientation") === "maxMin";

function axisInfo(axis: XmlElement): ChartAxisInfo {
  return compact({
    title: titleOf(axis),
    ...boundsOf(axis),
    majorUnit: finite(valOf(axis, "majorUnit")),
    reversed: isReversed(axis) ? true : undefined,
    logBase: atLeast(2, finite(valOf(axis.child("scaling"), "logBase"))),
    numFmt: ownFormat(axis),
    majorGridlines: axis.child("majorGridlines") !== undefined,
    hidden: isOn(axis, "delete"),
  });
}

function axesOf(axes: readonly XmlElement[], [plot, ...others]: readonly XmlElement[]): Partial<ChartSummary> {
  const byId = new Map(axes.map((axis) => [valOf(axis, "axId"), axis]));
  const axesOfPlot = (one: XmlElement | undefined) => (one?.all("axId") ?? []).map((id) => byId.get(id.attr("val")));
  const [category, value] = axesOfPlot(plot);
  if (!category || !value) return {};
  const [x, y] =
    /^[lr]$/.test(valOf(category, "axPos") ?? "") && valOf(plot, "barDir") === "bar"
      ? [value, category]
      : [category, value];
  const secondary = others.map((other) => axesOfPlot(other)[1]).find((axis) => axis && axis !== value);
  return {
    axisTitles: unlessEmpty({ category: titleOf(category), value: titleOf(value) }),
    gridlines: value.child("majorGridlines") !== undefined,
    valueAxis: unlessEmpty(boundsOf(value)),
    categoryAxisFormat: ownFormat(category),
    ...(isReversed(category) && { categoriesReversed: true }),
    xAxis: axisInfo(x),
    yAxis: axisInfo(y),
    secondaryYAxis: secondary && axisInfo(secondary),
  };
}
