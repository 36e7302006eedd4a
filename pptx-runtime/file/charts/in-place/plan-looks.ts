/** Changes a chart's legend, titles, labels, lines and colours in place, and leaves its other formats unchanged. */

import { sliceSpan } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { ChartTextLook } from "../../model/index.ts";
import { solidFillXml } from "../../patch/index.ts";
import { isHiddenText, textDefaultsOf } from "../parse/settings.ts";
import { patchXml, type SpanPatch, textPatches } from "../text/span-patches.ts";
import { spans, type XmlSpanNode } from "../text/span-tree.ts";
import { ONLY_CLASSIC_CHARTS } from "../text/targets.ts";
import { chartTag, settingsXml, titleXml } from "../write/fragments.ts";
import { showsShares } from "../write/new-chart.ts";
import { gapWidthOf } from "../write/plots.ts";
import { coloring, isRoundPlot } from "./colors.ts";
import { adding, removing, replacing, setting } from "./elements.ts";
import { AFTER_LABELS, labelColorPatches, textColorPatches, textFontPatches } from "./label-colors.ts";
import { footPatches, labelPlacePatches } from "./label-places.ts";
import { refused } from "./sources.ts";

/** The formats to change. Missing ones stay as they are, and an empty title removes it. */
export interface ChartLooks {
  readonly title?: string;
  readonly catAxisTitle?: string;
  readonly valAxisTitle?: string;
  readonly legendPos?: "b" | "t" | "r" | "l" | "none";
  readonly dataLabels?: boolean;
  readonly gridlines?: boolean;
  readonly gapWidthPct?: number;
  /** The colours by series, or by point of a pie. */
  readonly colorScheme?: readonly (string | undefined)[];
  /** The colours of points by the series' position and point; null for the series' own colour. */
  readonly pointColors?: Readonly<Record<number, Readonly<Record<number, string | null>>>>;
  /** The label colours by series, or by point of a pie. */
  readonly labelColors?: readonly (string | undefined)[];
  /** For each line, the points whose labels are below it. Undefined for a series whose labels stay where they are. */
  readonly labelsBelow?: readonly (readonly number[] | undefined)[];
  /** Whether the labels of a combined chart's columns are at their foot. */
  readonly labelsAtFoot?: boolean;
  /** The colour of all other texts. */
  readonly textColor?: string;
  /** The fonts of all texts. */
  readonly textFont?: string;
  readonly textEaFont?: string;
}

const AFTER_TITLE = ["autoTitleDeleted", "pivotFmts", "view3D", "floor", "sideWall", "backWall", "plotArea"];
const AFTER_AXIS_TITLE = ["numFmt", "majorTickMark", "minorTickMark", "tickLblPos", "spPr", "txPr", "crossAx"];
const AXES = ["c:catAx", "c:dateAx", "c:valAx"];
const AFTER_POINTS = ["dLbls", ...AFTER_LABELS];
/** The settings of labels that show numbers. */
const NUMBERS = ["c:showVal", "c:showPercent"];
const SHOWN = ["showLegendKey", "showVal", "showCatName", "showSerName", "showPercent", "showBubbleSize"];

/**
 * The space of a legend by its side: the direction in which it needs space, how much relative to the chart, and how
 * much more if the axis is between it and the plot.
 */
const LEGEND_ROOM = {
  b: { at: "y", extent: "h", legend: 0.08, axis: 0.06 },
  t: { at: "y", extent: "h", legend: 0.1, axis: 0 },
  r: { at: "x", extent: "w", legend: 0.2, axis: 0 },
  l: { at: "x", extent: "w", legend: 0.2, axis: 0.08 },
} as const;

const SURFACE_PLOTS = ["c:surfaceChart", "c:surface3DChart"];
const NO_MARKS = "The points of a surface have no labels or colours of their own.";

/** Returns a chart's XML with these formats. Throws if the chart doesn't support them. */
export function withChartLooks(xml: string, { textColor, textFont, textEaFont, ...looks }: ChartLooks): string {
  const { labelColors, ...others } = looks;
  // The labels may only be there, or at another place, once the other formats are.
  if (labelColors && Object.keys(others).length > 0) {
    const letters = compact({ textColor, textFont, textEaFont });
    return withChartLooks(withChartLooks(xml, { ...others, ...letters }), { labelColors });
  }
  const chartSpace = spans(xml).child("c:chartSpace");
  if (chartSpace && (textFont || textEaFont)) {
    const inFonts = patchXml(xml, textFontPatches(chartSpace, textFont, textEaFont));
    return withChartLooks(inFonts, { ...looks, ...(textColor && { textColor }) });
  }
  // With a new text colour, the labels on marks may need colours of their own.
  if (chartSpace && textColor) return withChartLooks(patchXml(xml, textColorPatches(chartSpace, textColor)), looks);
  const chart = chartSpace?.child("c:chart");
  const plotArea = chart?.child("c:plotArea");
  // New elements are written with the usual prefixes.
  if (!chart || !plotArea || chart.prefix !== "c:" || !/\sxmlns:a=/.test(xml)) {
    throw refused(ONLY_CLASSIC_CHARTS);
  }
  const plots = plotArea.children.filter((child) => child.child("c:ser"));
  const ofMarks = [looks.dataLabels, looks.colorScheme, looks.pointColors];
  if (ofMarks.some(Boolean) && plots.some(({ name }) => SURFACE_PLOTS.includes(name))) throw refused(NO_MARKS);
  const patches = [
    ...chartTitle(chart, looks.title),
    ...axisPatches(plotArea, looks),
    ...legendPatches(chart, plotArea, looks.legendPos),
    ...roomForLegend(chart, plotArea, looks.legendPos),
    ...plots.flatMap((plot) => gapPatches(plot, gapWidthOf(looks))),
    ...labelPatches(plots, looks.dataLabels, usualTextXml(chart, plotArea)),
    ...colorPatches(plots, looks),
    ...labelColorPatches(plots, looks.labelColors),
    ...labelPlacePatches(plots, looks.labelsBelow),
    ...(looks.labelsAtFoot ? footPatches(plots) : []),
  ];
  return patchXml(xml, patches);
}

/**
 * The text properties that new labels and a new legend take over: those of the first axis that has some and shows its
 * text, or else of the legend. Without them, such texts would have the application's default size.
 */
function usualTextXml(chart: XmlSpanNode, plotArea: XmlSpanNode): string {
  const isSeen = ({ element }: XmlSpanNode) => {
    const text = textDefaultsOf(element);
    return text?.int("sz") !== 0 && !isHiddenText(text);
  };
  const owners = [...AXES.map((axis) => plotArea.child(axis)), chart.child("c:legend")];
  const letters = owners.flatMap((owner) => (owner && isSeen(owner) && owner.child("c:txPr")) || [])[0];
  // The labels of an axis can be rotated, which doesn't apply to other texts.
  return letters ? sliceSpan(letters.xml, letters).replace(/<a:bodyPr[^>]*?(\/?)>/, "<a:bodyPr$1>") : "";
}

function chartTitle(chart: XmlSpanNode, text: string | undefined): SpanPatch[] {
  if (text === undefined) return [];
  const after = AFTER_TITLE.slice(1);
  return [
    ...titlePatches(chart, text, AFTER_TITLE, false),
    // Without this setting, a chart with one series shows the name of the series as its title.
    ...setting(chart, "autoTitleDeleted", text === "" ? 1 : 0, after),
  ];
}

function titlePatches(
  owner: XmlSpanNode,
  text: string | undefined,
  later: readonly string[],
  isVertical: boolean,
  look?: ChartTextLook,
): SpanPatch[] {
  const title = owner.child("c:title");
  if (text === undefined) return [];
  if (text === "") return removing(title);
  if (!title) return adding(owner, titleXml(text, isVertical, look), later);
  const runs = title.descendants("a:t");
  return runs.length > 0 ? textPatches(runs, text) : replacing(title, titleXml(text, isVertical, look));
}

/** Patches for the axes. If both have values, as in a scatter chart, the vertical one is the value axis. */
function axisPatches(plotArea: XmlSpanNode, { catAxisTitle, valAxisTitle, gridlines }: ChartLooks): SpanPatch[] {
  const isUpright = (axis: XmlSpanNode) => ["l", "r"].includes(axis.child("c:axPos")?.attr("val") ?? "");
  const valueAxes = plotArea.all("c:valAx");
  const named = plotArea.child("c:catAx") ?? plotArea.child("c:dateAx");
  const values = named ? valueAxes[0] : valueAxes.find(isUpright);
  const categories = named ?? valueAxes.find((axis) => axis !== values);
  const titled = (axis: XmlSpanNode | undefined, text: string | undefined) => {
    const size = axis?.child("c:txPr")?.descendants("a:defRPr")[0]?.attr("sz");
    const look = size ? { sizePt: Number(size) / 100 } : undefined;
    if (axis) return titlePatches(axis, text, AFTER_AXIS_TITLE, isUpright(axis), look);
    if (text) throw refused("The chart has no such axis.");
    return [];
  };
  const lines = ["c:majorGridlines", "c:minorGridlines"].flatMap((name) => values?.all(name) ?? []);
  const added =
    values && lines.length === 0
      ? adding(values, chartTag("majorGridlines"), ["minorGridlines", "title", ...AFTER_AXIS_TITLE])
      : [];
  return [
    ...(gridlines === true ? added : []),
    ...(gridlines === false ? lines.flatMap(removing) : []),
    ...titled(categories, catAxisTitle),
    ...titled(values, valAxisTitle),
  ];
}

function legendPatches(chart: XmlSpanNode, plotArea: XmlSpanNode, place: ChartLooks["legendPos"]): SpanPatch[] {
  const legend = chart.child("c:legend");
  if (place === undefined) return [];
  if (place === "none") return removing(legend);
  if (legend && legend.closeStart < legend.end) {
    const later = ["legendEntry", "layout", "overlay", "spPr", "txPr", "extLst"];
    // A manual layout is the position to which the legend was dragged.
    return [...setting(legend, "legendPos", place, later), ...removing(legend.child("c:layout"))];
  }
  const text = chartTag("legend", settingsXml({ legendPos: place, overlay: 0 }) + usualTextXml(chart, plotArea));
  return legend ? replacing(legend, text) : [{ start: plotArea.end, end: plotArea.end, text }];
}

/** Makes room for a new legend if the plot area has a manual layout, since it would overlap the legend otherwise. */
function roomForLegend(chart: XmlSpanNode, plotArea: XmlSpanNode, place: ChartLooks["legendPos"]): SpanPatch[] {
  const layout = plotArea.child("c:layout")?.child("c:manualLayout");
  const present = chart.child("c:legend")?.child("c:legendPos")?.attr("val");
  if (!layout || !place || place === "none" || place === present) return [];
  const { at, extent, legend, axis } = LEGEND_ROOM[place];
  const shareOf = (name: string) => Number(layout.child(`c:${name}`)?.attr("val"));
  const isInner = layout.child("c:layoutTarget")?.attr("val") === "inner";
  const [from, to] = [shareOf(at), shareOf(at) + shareOf(extent)];
  const taken = legend + (isInner ? axis : 0);
  const [start, end] = place === "t" || place === "l" ? [Math.max(from, taken), to] : [from, Math.min(to, 1 - taken)];
  if (!(end - start > 0) || layout.child(`c:${extent}Mode`)?.attr("val") === "edge") return [];
  return [
    ...(start === from ? [] : setting(layout, at, start, ["w", "h", "extLst"])),
    ...setting(layout, extent, end - start, extent === "w" ? ["h", "extLst"] : ["extLst"]),
  ];
}

function gapPatches(plot: XmlSpanNode, gapWidthPct: number | undefined): SpanPatch[] {
  if (gapWidthPct === undefined || !["c:barChart", "c:bar3DChart"].includes(plot.name)) return [];
  return setting(plot, "gapWidth", gapWidthPct, ["overlap", "serLines", "gapDepth", "shape", "axId"]);
}

/**
 * Switches labels on or off. Those that are switched off keep their format, and those that are on already stay as they
 * are. Labels without text properties get `textXml`.
 */
function labelPatches(plots: readonly XmlSpanNode[], isOn: boolean | undefined, textXml: string): SpanPatch[] {
  if (isOn === undefined) return [];
  return plots.flatMap((plot) => {
    const series = plot.all("c:ser");
    const shownXml = (labels?: XmlSpanNode) => {
      const content = isOn ? (hasShares(plot, labels) ? "showPercent" : "showVal") : undefined;
      // Next to the points, which is the default, labels would cover the line.
      const dLblPos = isOn && plot.name === "c:lineChart" && !labels?.child("c:dLblPos") ? "t" : undefined;
      return settingsXml({ dLblPos, ...Object.fromEntries(SHOWN.map((name) => [name, name === content ? 1 : 0])) });
    };
    const fresh = chartTag("dLbls", isOn ? textXml : "", shownXml());
    const unlabelled = isOn && !plot.child("c:dLbls") ? series.filter((one) => !one.child("c:dLbls")) : [];
    return [
      ...[plot, ...series]
        .flatMap((owner) => owner.all("c:dLbls"))
        .flatMap((labels) => {
          const [first, ...others] = labels.children.filter(({ name }) => SHOWN.includes(name.slice(2)));
          if (!first) return replacing(labels, fresh);
          if (isOn && NUMBERS.some((name) => labels.child(name)?.attr("val") === "1")) return [];
          const single = isOn ? [] : labels.all("c:dLbl").flatMap(removing);
          const letters = isOn && !labels.child("c:txPr") ? adding(labels, textXml, ["dLblPos", ...SHOWN]) : [];
          return [...single, ...letters, ...replacing(first, shownXml(labels)), ...others.flatMap(removing)];
        }),
      ...unlabelled.flatMap((one) => adding(one, fresh, AFTER_LABELS)),
    ];
  });
}

/** Tells whether labels show percentages: those of a pie with shares of 100, or with a format for percentages. */
function hasShares(plot: XmlSpanNode, labels: XmlSpanNode | undefined): boolean {
  const series = plot.all("c:ser").map((one) => {
    const points = one.child("c:val")?.descendants("c:v") ?? [];
    return { values: points.map(({ content }) => Number(content)) };
  });
  const isPercentage = labels?.child("c:numFmt")?.attr("formatCode")?.includes("%");
  return isRoundPlot(plot) && (isPercentage || showsShares("pie", series));
}

function colorPatches(plots: readonly XmlSpanNode[], { colorScheme, pointColors }: ChartLooks): SpanPatch[] {
  const series = plots.flatMap((plot) => plot.all("c:ser").map((node) => ({ node, plot })));
  return series.flatMap(({ node, plot }, position) => {
    const isRound = isRoundPlot(plot);
    const schemed = colorScheme && colorScheme.length > 0 ? colorScheme : undefined;
    const count = isRound && schemed ? Number(node.descendants("c:ptCount").at(-1)?.attr("val") ?? 0) : 0;
    const slices = Array.from({ length: count }, (_, point) => schemed?.[point % schemed.length]);
    const changes: Readonly<Record<number, string | null | undefined>> = {
      ...Object.fromEntries(slices.entries()),
      ...pointColors?.[position],
    };
    const own = isRound ? undefined : schemed?.[position % schemed.length];
    return [
      ...(own ? coloring(node, own, plot) : []),
      ...Object.entries(changes).flatMap(([at, color]) => pointPatches(node, Number(at), color)),
    ];
  });
}

function pointPatches(series: XmlSpanNode, position: number, color: string | null | undefined): SpanPatch[] {
  const point = series.all("c:dPt").find((one) => one.child("c:idx")?.attr("val") === String(position));
  if (color === undefined) return [];
  if (color === null) return removing(point);
  if (point) return coloring(point, color);
  const looks = chartTag("spPr", solidFillXml(color));
  return adding(series, chartTag("dPt", settingsXml({ idx: position }), looks), AFTER_POINTS);
}
