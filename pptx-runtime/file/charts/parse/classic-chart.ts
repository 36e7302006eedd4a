/** Reads a classic chart part (`c:chartSpace`) into a chart model. */

import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { tryParseXml, type XmlElement } from "../../../../ooxml/portable.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { ChartMarkFill, ChartModel, ChartTextBox, FillModel } from "../../model/index.ts";
import { defaultLookFields } from "../../model/portable.ts";
import { categoryAxisOf, readAxes } from "./axes.ts";
import { applyStyle } from "./chart-style.ts";
import { readDataLabels } from "./data-labels.ts";
import { dateText, writesDates } from "./date-serial.ts";
import { readLegend } from "./legend.ts";
import { read3DSettings, readDataTable, readPlotSettings, readStock } from "./plot-settings.ts";
import { findPlots, isSecondBarGroup, type Plots } from "./plots.ts";
import { readNumPoints } from "./point-caches.ts";
import { readSecondPlot } from "./second-plot.ts";
import { readChartData } from "./series.ts";
import {
  above,
  asMarkFill,
  borderOf,
  decimalVal,
  flag,
  formatCodeOf,
  isOn,
  type MaybeElement,
  type MaybeTheme,
  solidColor,
  val,
} from "./settings.ts";
import { settleLooks } from "./settled-looks.ts";
import { textLook, themeTextFields } from "./text-look.ts";
import { readChartTitle } from "./titles.ts";

const GAPS = ["zero", "span"] as const;

/** Reads the fill of a `c:spPr`; the caller binds it to the chart part's pictures. */
type ChartFillResolver = (shapeProperties: XmlElement) => FillModel | undefined;

/** Reads a chart part. Undefined if it isn't well-formed, has no plot of a known kind, or has no values. */
export function parseChartXml(
  xml: string,
  theme?: ThemeModel,
  resolveFill?: ChartFillResolver,
): ChartModel | undefined {
  const space = tryParseXml(xml)?.child("c:chartSpace");
  return space && readChartSpace(space, theme, resolveFill);
}

/** Whether a part is a chart that never had any values, as opposed to one that only has no copy of them. */
export function isEmptyChart(xml: string): boolean {
  const plotArea = tryParseXml(xml)?.at("c:chartSpace", "c:chart", "c:plotArea");
  const series = plotArea?.children.flatMap((plot) => plot.all("c:ser"));
  const isEmpty = (ser: XmlElement) => {
    const source = ser.child("c:val") ?? ser.child("c:yVal");
    const cells = source?.child("c:numRef");
    return readNumPoints(source).length === 0 && (!cells || cells.child("c:numCache") !== undefined);
  };
  return series?.every(isEmpty) ?? false;
}

/** Reads a chart from a parsed part, whose elements have the usual prefixes. */
export function readChartSpace(
  space: XmlElement,
  theme?: ThemeModel,
  resolveFill?: ChartFillResolver,
): ChartModel | undefined {
  const chart = space.child("c:chart");
  const plotArea = chart?.given("c:plotArea");
  if (!chart || !plotArea) return undefined;
  const plots = findPlots(plotArea);
  const data = plots && readChartData(plots, theme, (owner) => markFillOf(owner, resolveFill));
  if (!plots || !data) return undefined;

  const axes = readAxes(plotArea, plots, data.series, theme);
  const { categories, categoryDates, categoryDateFormat, ...content } = data;
  const settings = readPlotSettings(plots.chosen, theme);
  const secondPlot = readSecondPlot(plots.chosen, data.series, theme);
  const dateFormat = unlinkedFormat(categoryAxisOf(plotArea));
  return settleLooks({
    kind: plots.chosen.kind,
    ...content,
    categories: categories.map((text, at) => dateText(categoryDates?.[at], dateFormat) ?? text),
    ...(axes.catAxis?.isDate && {
      categoryDates,
      categoryDateFormat: [dateFormat, categoryDateFormat].find(writesDates),
    }),
    ...applyStyle(space, { kind: plots.chosen.kind, ...settings, secondPlot, series: data.series }, theme),
    ...settings,
    ...read3DSettings(chart.child("c:view3D"), plotArea, theme),
    overPies: readOverPies(plots, theme),
    secondPlot,
    secondBarGroup: readSecondBarGroup(plots, theme),
    stock: readStock(plots, theme),
    gaps: GAPS.find((gaps) => gaps === val(chart, "c:dispBlanksAs")),
    ...readLegend(chart.given("c:legend"), theme),
    legendBox: readTextBox(chart.child("c:legend"), theme, resolveFill),
    dataTable: readDataTable(plotArea.child("c:dTable"), theme),
    plotLayout: readPlotLayout(plotArea.at("c:layout", "c:manualLayout")),
    plotFill: visible(fillOf(plotArea, resolveFill) ?? solidFillOf(plotArea, theme)),
    plotBorder: borderOf(plotArea, theme),
    bgFill: visible(fillOf(space, resolveFill)),
    border: borderOf(space, theme),
    roundedCorners: flag(isOn(space, "c:roundedCorners")),
    ...themeTextFields(theme),
    ...defaultLookFields(textLook(space, theme)),
    ...readChartTitle(chart, data.series, theme),
    titleBox: readTextBox(chart.child("c:title"), theme, resolveFill),
    ...readDataLabels(plots, theme),
    ...axes,
  });
}

function readOverPies(plots: Plots, theme: MaybeTheme): ChartModel["overPies"] {
  if (plots.chosen.kind !== "pie" || plots.all.length < 2) return undefined;
  return plots.all.slice(1).map((plot) => compact(readPlotSettings(plot, theme)));
}

function readSecondBarGroup(plots: Plots, theme: MaybeTheme): ChartModel["secondBarGroup"] {
  const plot = plots.all.find((one) => isSecondBarGroup(one, plots));
  if (!plot) return undefined;
  const { grouping, gapWidthPct, overlapPct, seriesLines } = readPlotSettings(plot, theme);
  return compact({ grouping, gapWidthPct, overlapPct, seriesLines });
}

/** The format of an axis whose categories aren't shown in the format of their cells. */
function unlinkedFormat(axis: MaybeElement): string | undefined {
  return axis?.child("c:numFmt")?.flag("sourceLinked") ? undefined : formatCodeOf(axis);
}

/**
 * Reads the plot's layout. Only a rectangle that is measured from the chart's edges, without the axes' labels, can be
 * used.
 */
function readPlotLayout(layout: MaybeElement): ChartModel["plotLayout"] {
  const isFromEdge = (mode: string) => (val(layout, mode) ?? "edge") === "edge";
  if (val(layout, "c:layoutTarget") !== "inner" || !isFromEdge("c:xMode") || !isFromEdge("c:yMode")) return undefined;
  const [x, y] = [decimalVal(layout, "c:x"), decimalVal(layout, "c:y")];
  const [w, h] = [above(0, decimalVal(layout, "c:w")), above(0, decimalVal(layout, "c:h"))];
  return x !== undefined && y !== undefined && w && h ? { x, y, w, h } : undefined;
}

function fillOf(owner: XmlElement, resolveFill: ChartFillResolver | undefined): FillModel | undefined {
  const properties = owner.child("c:spPr");
  return properties && resolveFill?.(properties);
}

function markFillOf(owner: XmlElement, resolveFill: ChartFillResolver | undefined): ChartMarkFill | undefined {
  const fill = asMarkFill(fillOf(owner, resolveFill));
  const options = owner.child("c:pictureOptions");
  const format = val(options, "c:pictureFormat");
  if (fill?.type !== "image" || (format !== "stack" && format !== "stackScale")) return fill;
  const units = format === "stackScale" ? above(0, decimalVal(options, "c:pictureStackUnit")) : undefined;
  return { ...fill, piles: compact({ units }) };
}

function readTextBox(
  owner: MaybeElement,
  theme: MaybeTheme,
  resolveFill: ChartFillResolver | undefined,
): ChartTextBox | undefined {
  if (!owner) return undefined;
  const color = solidColor(owner.child("c:spPr"), theme);
  return unlessEmpty<ChartTextBox>({ color, fill: markFillOf(owner, resolveFill), border: borderOf(owner, theme) });
}

function solidFillOf(owner: XmlElement, theme: MaybeTheme): FillModel | undefined {
  const color = solidColor(owner.child("c:spPr"), theme);
  return color ? { type: "solid", color } : undefined;
}

function visible(fill: FillModel | undefined): FillModel | undefined {
  return fill?.type === "none" ? undefined : fill;
}
