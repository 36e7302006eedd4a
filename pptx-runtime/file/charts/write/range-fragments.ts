/**
 * Builds parts of a chart in a workbook: its series refer to ranges and have no cached values. Colours are ARGB, and
 * drawn without transparency.
 */

import { DEFAULT_ACCENTS } from "../../../../ooxml/drawing/portable.ts";
import { DRAWING_NS, xmlTag } from "../../../../ooxml/index.ts";
import { EMU_PER_PT, THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";
import { axisChildren, chartTag, numFmtXml, settingsXml, textTag } from "./fragments.ts";

interface RangeSeriesStyle {
  readonly fillType?: "solid" | "gradient";
  /** The stops of a gradient, with their positions in percent. */
  readonly gradientStops?: readonly { readonly position: number; readonly color: string }[];
  /** The line width in points. */
  readonly lineWidth?: number;
}

interface RangeSeries extends RangeSeriesStyle {
  readonly name?: string;
  /** A reference to a range, like `values`. */
  readonly categories?: string;
  readonly values: string;
  readonly color?: string;
  readonly dataLabels?: RangeLabelOptions;
}

interface RangeLabelOptions {
  readonly numFmt?: string;
  readonly position?: string;
  readonly showValue?: boolean;
  readonly showCategory?: boolean;
  readonly showSeriesName?: boolean;
  readonly showPercent?: boolean;
}

interface RangeAxisOptions {
  readonly title?: string;
  readonly gridLines?: boolean;
  readonly min?: number;
  readonly max?: number;
  readonly numFmt?: string;
}

const DRAWING = { "xmlns:a": DRAWING_NS };

export const ChartBuilder = { shapeProperties, dataLabels, seriesList, valueAxis, categoryAxis };

function shapeProperties(color: string, { fillType, gradientStops = [], lineWidth }: RangeSeriesStyle = {}): string {
  const solid = xmlTag("a:solidFill", {}, opaqueXml(color));
  const stops = gradientStops.map((stop) =>
    xmlTag("a:gs", { pos: Math.round(stop.position * THOUSANDTHS_PER_PERCENT) }, opaqueXml(stop.color)),
  );
  const gradient = `<a:gradFill><a:gsLst>${stops.join("")}</a:gsLst><a:lin ang="5400000" scaled="0"/></a:gradFill>`;
  const outline = lineWidth ? xmlTag("a:ln", { w: Math.round(lineWidth * EMU_PER_PT) }, solid) : "";
  return xmlTag("c:spPr", DRAWING, (fillType === "gradient" && stops.length > 0 ? gradient : solid) + outline);
}

function dataLabels(options: RangeLabelOptions | undefined): string {
  if (!options) return "";
  const switches = settingsXml({
    dLblPos: options.position,
    showLegendKey: 0,
    showVal: options.showValue ? 1 : 0,
    showCatName: options.showCategory ? 1 : 0,
    showSerName: options.showSeriesName ? 1 : 0,
    showPercent: options.showPercent ? 1 : 0,
  });
  return chartTag("dLbls", numFmtXml(options.numFmt), switches);
}

function seriesList(chartType: string, series: readonly RangeSeries[], palette: readonly string[] = []): string {
  const colors = palette.length > 0 ? palette : DEFAULT_ACCENTS;
  const isLine = chartType.startsWith("line") || chartType === "scatter";
  const reference = (name: string, type: string, formula: string | undefined) =>
    formula ? chartTag(name, chartTag(type, textTag("c:f", formula))) : "";
  const xmls = series.map((one, index) =>
    chartTag(
      "ser",
      settingsXml({ idx: index, order: index }),
      reference("tx", "strRef", one.name && `"${one.name.replaceAll('"', '""')}"`),
      shapeProperties(one.color ?? colors[index % colors.length] ?? "", one),
      isLine ? chartTag("marker", settingsXml({ symbol: "none" })) : "",
      dataLabels(one.dataLabels),
      reference("cat", "strRef", one.categories),
      reference("val", "numRef", one.values),
    ),
  );
  return xmls.join("");
}

function valueAxis(id: number, crossing: number, options: RangeAxisOptions = {}, hidden = false): string {
  if (hidden) return indented("valAx", axisChildren({ id, crossing, side: "b", hidden }));
  const { min, max, gridLines = true } = options;
  const captionXml = axisTitleXml(options.title) + numFmtXml(options.numFmt);
  return indented("valAx", axisChildren({ id, crossing, side: "l", min, max, gridlines: gridLines, captionXml }));
}

function categoryAxis(id: number, crossing: number, { title, gridLines }: RangeAxisOptions = {}): string {
  const captionXml = axisTitleXml(title);
  return indented("catAx", axisChildren({ id, crossing, side: "b", gridlines: gridLines, captionXml }));
}

function opaqueXml(color: string): string {
  return xmlTag("a:srgbClr", { val: color.slice(-6) });
}

function axisTitleXml(text: string | undefined): string {
  if (!text) return "";
  const paragraph = xmlTag("a:p", DRAWING, `<a:r>${textTag("a:t", text)}</a:r>`);
  const rich = chartTag("rich", xmlTag("a:bodyPr", DRAWING), paragraph);
  return chartTag("title", chartTag("tx", rich), settingsXml({ overlay: 0 }));
}

function indented(name: string, children: readonly string[]): string {
  return chartTag(name, ...children.map((child) => `\n  ${child}`), "\n");
}
