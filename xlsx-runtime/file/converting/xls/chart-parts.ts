/** Creates the part for a chart, with copies of its values. */
import { CHART_NS, DRAWING_NS, XML_DECLARATION, xmlTag } from "../../../../ooxml/index.ts";
import { parseArea } from "../../../../shared/workbook/index.ts";
import type { CellValue, Workbook } from "../../../book/index.ts";
import { textTag, valTag } from "../../saving/draft/markup.ts";
import { XmlNode } from "../../saving/draft/node.ts";
import { axesXml, dataXml, isRound, PLOT_ORDER, plotXml, SERIES_ORDER } from "../../saving/drawings/chart-markup.ts";
import { setChartOptions } from "../../saving/drawings/chart-options.ts";
import { colorPoints, colorSeries } from "../../saving/drawings/chart-series.ts";
import type { OldChart, OldPlot, OldSeries } from "./chart-records.ts";

const MAX_POINTS = 10_000;
const SECOND_AXES = [50_030, 50_040] as const;

function valuesAt(workbook: Workbook, reference: string): (CellValue | undefined)[] {
  const [, quoted, plain, address] = /^(?:'((?:[^']|'')+)'|([^'!]+))!(.+)$/.exec(reference) ?? [];
  const sheet = workbook.getSheet(quoted?.replaceAll("''", "'") ?? plain ?? "");
  const area = parseArea(address);
  const values: (CellValue | undefined)[] = [];
  if (!sheet || !area) return values;
  for (let row = area.startRow; row <= area.endRow && values.length < MAX_POINTS; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++)
      values.push(sheet.cells.get(row + 1)?.get(column + 1)?.value);
  return values;
}

const shown = (value: CellValue | undefined): string | number => {
  if (typeof value === "number" || typeof value === "string") return value;
  return typeof value === "boolean" ? String(value) : "";
};

function addSeries(workbook: Workbook, plot: XmlNode, index: number, series: OldSeries): void {
  const { name, title, values, categories, color, pointColors } = series;
  const isScatter = plot.name === "scatterChart";
  const node = plot.add(`<ser>${valTag("idx", index)}${valTag("order", index)}</ser>`, PLOT_ORDER);
  const put = (holder: string, reference: string, isText: boolean) => {
    const points = valuesAt(workbook, reference).map(shown);
    const kind = isText && points.some((point) => typeof point === "string" && point !== "") ? "str" : "num";
    const data = points.map((point) => {
      if (point === "") return null;
      return kind === "num" && typeof point !== "number" ? 0 : point;
    });
    node.put(dataXml(holder, kind, data, reference), SERIES_ORDER);
  };
  if (title) node.put(xmlTag("tx", {}, textTag("v", title)), SERIES_ORDER);
  if (name) node.put(dataXml("tx", "str", valuesAt(workbook, name).map(shown), name), SERIES_ORDER);
  if (categories) put(isScatter ? "xVal" : "cat", categories, true);
  if (values) put(isScatter ? "yVal" : "val", values, false);
  if (color) colorSeries({ plot, series: node }, color);
  colorPoints({ plot, series: node }, pointColors);
}

/** The axes of a second plot. Its values are on the right, and it has the same categories. */
function secondAxesXml(kind: OldPlot["kind"]): string[] {
  const [category = "", value = ""] = axesXml(kind).map((xml) =>
    xml.replaceAll("50010", String(SECOND_AXES[0])).replaceAll("50020", String(SECOND_AXES[1])),
  );
  return [
    category.replace('<delete val="0"/>', '<delete val="1"/>'),
    value
      .replace("<majorGridlines/>", "")
      .replace('<crosses val="autoZero"/>', '<crosses val="max"/>')
      .replace(/<axPos val="\w"\/>/, '<axPos val="r"/>'),
  ];
}

export function chartPart(workbook: Workbook, { plots, hasGridlines, axisTitles, ...options }: OldChart): string {
  const space = XmlNode.parse(
    `<c:chartSpace xmlns:c="${CHART_NS}" xmlns:a="${DRAWING_NS}"><c:roundedCorners val="0"/></c:chartSpace>`,
  );
  const [first] = plots;
  const kind = first?.kind ?? "column";
  const isSecond = (plot: OldPlot) => plot.isSecondary && !isRound(plot.kind) && !isRound(kind);
  const second = plots.find(isSecond);
  const plotsXml = plots.map((plot) => plotXml(plot.kind, isSecond(plot) ? SECOND_AXES : undefined));
  const axes = [...axesXml(kind), ...(second ? secondAxesXml(second.kind) : [])];
  const chart = space.add(
    `<chart><plotArea><layout/>${plotsXml.join("")}${axes.join("")}</plotArea><plotVisOnly val="1"/><dispBlanksAs val="gap"/></chart>`,
  );
  const nodes = chart.child("plotArea")?.children.filter(({ name }) => name.endsWith("Chart")) ?? [];
  let index = 0;
  for (const [at, plot] of plots.entries()) {
    const node = nodes[at];
    if (node) for (const series of plot.series) addSeries(workbook, node, index++, series);
  }
  const hasAxes = !isRound(kind);
  setChartOptions(chart, {
    ...options,
    chartType: kind,
    series: [],
    title: options.title ?? "",
    legend: options.legend ?? "none",
    ...(hasAxes && { gridlines: hasGridlines, axisTitles }),
    ...(first?.grouping && { grouping: first.grouping }),
    ...(first?.gapWidth !== undefined && { gapWidthPct: first.gapWidth }),
    ...(first?.holeSize !== undefined && { holeSizePct: first.holeSize }),
    ...(first?.labels && { dataLabels: first.labels }),
  });
  return XML_DECLARATION + String(space);
}
