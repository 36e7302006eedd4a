import { CHART_NS, DRAWING_NS } from "../../../../ooxml/index.ts";
import { continuedSeries, modelForNewSeries, type WorkbookChartEdit } from "../../../../shared/workbook/index.ts";
import { furtherSourcesOfChart } from "../../reading/drawings/chart-sources.ts";
import { copyPart } from "../draft/copied-parts.ts";
import { type Draft, incomingFormula } from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import { valTag } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { officeType } from "../draft/parts.ts";
import {
  AREA_ORDER,
  AUTO_TITLE,
  AXIS_ORDER,
  axesXml,
  CHART_ORDER,
  isRound,
  type NewChart,
  PLOT_ORDER,
  type PlotKind,
  plotXml,
  SECONDARY_AXIS_IDS,
  SERIES_ORDER,
} from "./chart-markup.ts";
import { axesOf, plotsOf, setChartOptions, setGrouping } from "./chart-options.ts";
import { addSeries, colorPoints, colorSeries, explode, setFurtherSources, setSeriesData } from "./chart-series.ts";

const seriesOf = (chart: XmlNode) =>
  plotsOf(chart).flatMap((plot) => plot.all("ser").map((series) => ({ plot, series })));

/** Creates a chart, and returns the path of its part. */
export function createChart(draft: Draft, wanted: NewChart): string {
  const { chartType, series, blanks = "gap", drawsHidden, secondaryAxis = false } = wanted;
  // A combined chart shows its last series as a line, and the others as columns.
  const kind = chartType === "combo" ? "column" : chartType;
  const hasLine = chartType === "combo" && series.length > 1;
  const overlay = hasLine ? plotXml("line", secondaryAxis ? SECONDARY_AXIS_IDS : undefined) : "";
  const axes = [...axesXml(kind), ...(hasLine && secondaryAxis ? axesXml("line", true) : [])];
  const space = `<c:chartSpace xmlns:c="${CHART_NS}" xmlns:a="${DRAWING_NS}"><c:roundedCorners val="0"/></c:chartSpace>`;
  const path = draft.parts.create("xl/charts/chart1.xml", officeType("drawingml.chart"), space);
  const chart = draft.parts
    .tree(path)
    .add(
      `<chart><plotArea><layout/>${plotXml(kind)}${overlay}${axes.join("")}</plotArea>${valTag("plotVisOnly", drawsHidden ? 0 : 1)}${valTag("dispBlanksAs", blanks)}</chart>`,
    );
  const plots = plotsOf(chart);
  for (const [at, data] of series.entries()) {
    const placed = addSeries(draft, plots.at(at === series.length - 1 ? -1 : 0) ?? chart, at, data);
    colorPoints(placed, data.pointColors);
    if (isRound(kind)) explode(placed, data.explosionPct, data.pointExplosions);
  }
  setChartOptions(chart, { ...wanted, legend: wanted.legend ?? "right" });
  if (wanted.autoTitle) {
    chart.put(AUTO_TITLE, CHART_ORDER);
    chart.put(valTag("autoTitleDeleted", 0), CHART_ORDER);
  }
  return path;
}

/** Copies a chart, and returns the path of the new part. */
export function copyChart(draft: Draft, { chartPath, edit }: NonNullable<NewChart["copyOf"]>): string {
  if (!draft.parts.has(chartPath)) refuse(`The workbook has no ${chartPath}.`);
  const path = copyPart(draft.parts, chartPath);
  if (edit) applyChartEdit(draft, { ...edit, chartPath: path });
  return path;
}

function changeType(chart: XmlNode, kind: PlotKind): void {
  const area = chart.ensure("plotArea");
  const [first] = plotsOf(chart);
  const all = seriesOf(chart);
  const axes = axesOf(chart, first)
    .slice(0, 2)
    .flatMap((axis) => axis ?? []);
  const keepsAxes = !isRound(kind) && axes.length === 2 && axes[0]?.name !== "valAx";
  for (const node of [...area.children])
    if (node.name.endsWith("Chart") || (node.name.endsWith("Ax") && !(keepsAxes && axes.includes(node)))) node.remove();
  chart.drop("view3D", "floor", "sideWall", "backWall");
  const plot = area.add(
    plotXml(kind, keepsAxes ? axes.map((axis) => axis.child("axId")?.attr("val") ?? "") : undefined),
    AREA_ORDER,
  );
  if (keepsAxes)
    for (const [at, axis] of axes.entries())
      axis.put(valTag("axPos", (at === 0) === (kind !== "bar") ? "b" : "l"), AXIS_ORDER);
  else for (const axis of axesXml(kind)) area.add(axis, AREA_ORDER);
  if (isRound(kind)) area.drop("dTable");
  for (const { series, plot: former } of all) {
    const color = ["spPr", "marker"].flatMap((name) => series.child(name)?.find("srgbClr") ?? [])[0]?.attr("val");
    const isSameKind = former.name === plot.name;
    if (!isSameKind)
      series.drop(
        "spPr",
        "marker",
        "smooth",
        "invertIfNegative",
        "pictureOptions",
        "shape",
        "bubbleSize",
        "bubble3D",
        "extLst",
        ...(isRound(kind) ? ["trendline", "errBars"] : ["explosion"]),
      );
    if (isRound(kind) !== isRound(former.name)) series.drop("dPt");
    const placed = {
      plot,
      series: plot.add(
        String(series).replace(
          /(<\/?(?:\w+:)?)([xy])Val>/g,
          (_, start: string, axis: string) => `${start}${axis === "x" ? "cat" : "val"}>`,
        ),
        PLOT_ORDER,
      ),
    };
    if (isSameKind) continue;
    if (color && !isRound(kind)) colorSeries(placed, `#${color}`);
    if (kind === "line") placed.series.add('<smooth val="0"/>');
  }
  const labels = first?.child("dLbls");
  if (labels) plot.add(labels, PLOT_ORDER);
  if (first?.name !== plot.name)
    for (const node of plot.find("dLblPos", "showLeaderLines", "leaderLines")) node.remove();
  else
    for (const setting of [...first.all("gapWidth"), ...first.all("holeSize")]) plot.put(String(setting), PLOT_ORDER);
  setGrouping(plot, first?.child("grouping")?.attr("val"));
}

/**
 * Replaces the series of a chart, and returns their previous number. Series that remain keep other settings, such as
 * trend lines.
 */
function replaceSeries(
  draft: Draft,
  chart: XmlNode,
  chartPath: string,
  wanted: NonNullable<WorkbookChartEdit["seriesSet"]>,
): number {
  const plots = plotsOf(chart);
  const before = seriesOf(chart);
  const known = before.map(({ series }) => ({
    name: series.child("tx")?.find("v")[0]?.text ?? "",
    valuesRef: (series.child("val") ?? series.child("yVal"))?.find("f")[0]?.text,
  }));
  const incoming = wanted.map(({ name, valuesRef }) => ({
    name,
    valuesRef: valuesRef && incomingFormula(draft, valuesRef),
  }));
  const inFile = draft.opened.file.visuals.find((visual) => visual.chartPath === chartPath)?.chart?.series;
  const places = continuedSeries(known, incoming);
  for (const plot of plots) plot.drop("ser");
  for (const [index, data] of wanted.entries()) {
    const place = places[index] ?? -1;
    const former = before[place];
    if (former) {
      former.plot.add(former.series, PLOT_ORDER);
      for (const number of ["idx", "order"]) former.series.put(valTag(number, index), SERIES_ORDER);
      setSeriesData(draft, former, data);
      if (data.color && data.color.toUpperCase() !== inFile?.[place]?.color?.toUpperCase())
        colorSeries(former, data.color);
    } else addSeries(draft, modelForNewSeries(before, index)?.plot ?? plots.at(-1) ?? chart, index, data);
  }
  return before.length;
}

export function applyChartEdit(draft: Draft, edit: WorkbookChartEdit): void {
  const space = draft.parts.tree(edit.chartPath);
  const chart = space.child("chart");
  if (!chart?.child("plotArea") || plotsOf(chart).length === 0)
    refuse(`${edit.chartPath} is no chart that can be edited.`);
  space.set({ "xmlns:a": draft.parts.inDialect(DRAWING_NS) });
  setFurtherSources(draft, furtherSourcesOfChart(chart), edit.furtherRefs);
  const placeOf = ({ series }: { readonly series: XmlNode }) => series.child("order")?.int("val") ?? 0;
  const at = (index: number | string) => {
    const all = seriesOf(chart);
    // The indexes of a new set follow the order in which it was given, even if the series are in different plots.
    if (edit.seriesSet) all.sort((one, other) => placeOf(one) - placeOf(other));
    return all[Number(index)] ?? refuse(`The chart has no series ${index}.`);
  };
  if (edit.seriesSet) {
    const before = replaceSeries(draft, chart, edit.chartPath, edit.seriesSet);
    // The automatic title was the name of the only series. With several ones, other programs would show a placeholder.
    if (before === 1 && edit.seriesSet.length > 1 && !chart.child("title")?.child("tx")) {
      chart.drop("title");
      chart.put(valTag("autoTitleDeleted", 1), CHART_ORDER);
    }
  } else for (const data of edit.series ?? []) setSeriesData(draft, at(data.index), data);
  // The type is changed after the references, since these are identified by their order, and another type may not have
  // all of them.
  if (edit.chartType) changeType(chart, edit.chartType);
  if (!edit.seriesSet)
    for (const [index, color] of Object.entries(edit.seriesColors ?? {})) colorSeries(at(index), color);
  for (const [index, colors] of Object.entries(edit.pointColors ?? {})) colorPoints(at(index), colors);
  if ((edit.explosionPct !== undefined || edit.pointExplosions) && isRound(at(0).plot.name))
    explode(at(0), edit.explosionPct, edit.pointExplosions);
  const titleCell = edit.titleRef && chart.child("title")?.child("tx")?.child("strRef")?.child("f");
  if (titleCell) titleCell.text = incomingFormula(draft, edit.titleRef ?? "");
  setChartOptions(chart, edit);
}
