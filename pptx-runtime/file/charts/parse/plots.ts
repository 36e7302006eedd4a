/** Selects the plots of a plot area to read, which determine the kind of chart. */

import type { XmlElement } from "../../../../ooxml/index.ts";
import type { CartesianPlotKind } from "../../model/index.ts";
import { isOn, type MaybeElement, val } from "./settings.ts";

export interface Plot {
  readonly kind: CartesianPlotKind | "pie" | "scatter" | "radar" | "surface";
  readonly element: XmlElement;
}

export interface Plots {
  /** The plot that determines the chart's kind and settings. */
  readonly chosen: Plot;
  /** All plots. There are several only in a combination of cartesian plots, or of pies and rings. */
  readonly all: readonly Plot[];
  /** The primary value axis. */
  readonly primaryAxis?: MaybeElement;
  /** The secondary value axis. Undefined if it was deleted: its series then use the primary one. */
  readonly secondaryAxis?: MaybeElement;
}

/**
 * The cartesian plots in drawing order, which may differ from the document's. A 3D plot is only used if there is no
 * flat one of its kind.
 */
const CARTESIAN_PLOTS: readonly (readonly [CartesianPlotKind, ...names: string[]])[] = [
  ["bar", "c:barChart", "c:bar3DChart"],
  ["area", "c:areaChart", "c:area3DChart"],
  ["line", "c:lineChart", "c:line3DChart"],
  ["line", "c:stockChart"],
];

/** The plots of which several can overlap, such as the needle of a gauge over its ring. */
const FLAT_PIES = new Set(["c:pieChart", "c:doughnutChart"]);

/** The plots that can't be combined. The first one that the chart has is used. */
const SOLE_PLOTS: readonly (readonly [Plot["kind"], name: string])[] = [
  ["pie", "c:pie3DChart"],
  ["pie", "c:ofPieChart"],
  ["scatter", "c:scatterChart"],
  ["scatter", "c:bubbleChart"],
  ["radar", "c:radarChart"],
  ["surface", "c:surface3DChart"],
  ["surface", "c:surfaceChart"],
];

export function findPlots(plotArea: XmlElement): Plots | undefined {
  const cartesian = cartesianPlots(plotArea);
  const pies = plotArea.children.filter(({ name }) => FLAT_PIES.has(name));
  if (cartesian.length === 0 && pies.length > 0) return roundPlots(pies);
  const chosen = cartesian[0] ?? solePlot(plotArea);
  if (!chosen) return undefined;
  const scatter = cartesian.length > 0 ? plotArea.all("c:scatterChart") : [];
  const all = [...cartesian, ...scatter.map((element): Plot => ({ kind: "scatter", element }))];
  if (all.length < 2) return { chosen, all: [chosen] };
  const axes = valueAxesOf(plotArea, cartesian);
  const primaryAxis = axes.find((axis) => val(axis, "c:axPos") === "l") ?? axes[0];
  const shown = axes.filter((axis) => !isOn(axis, "c:delete"));
  const others = shown.filter((axis) => axis !== primaryAxis);
  const isOnRight = (axis: XmlElement) => val(axis, "c:axPos") === "r";
  const secondaryAxis = others.find(isOnRight) ?? others[0] ?? shown.find(isOnRight);
  return { chosen, all, primaryAxis, secondaryAxis };
}

/** The value axes, without those of scatter points drawn over the plots. */
export function valueAxesOf(plotArea: XmlElement, plots: readonly Plot[]): XmlElement[] {
  const axes = plotArea.all("c:valAx");
  const own = axes.filter((axis) => plots.some((plot) => isOnAxis(plot, axis)));
  return plotArea.child("c:scatterChart") && own.length > 0 ? own : axes;
}

function roundPlots(pies: readonly XmlElement[]): Plots | undefined {
  const all = pies.map((element): Plot => ({ kind: "pie", element }));
  const [chosen] = all;
  return chosen && { chosen, all };
}

function cartesianPlots(plotArea: XmlElement): Plot[] {
  return CARTESIAN_PLOTS.flatMap(([kind, ...names]) => {
    const name = names.find((candidate) => plotArea.child(candidate));
    return name ? plotArea.all(name).map((element) => ({ kind, element })) : [];
  });
}

function solePlot(plotArea: XmlElement): Plot | undefined {
  for (const [kind, name] of SOLE_PLOTS) {
    const [element, another] = plotArea.all(name);
    if (element) return another ? undefined : { kind, element };
  }
  return undefined;
}

export function isStockPlot(plot: Plot): boolean {
  return plot.element.name === "c:stockChart";
}

const JOINING = ["c:hiLowLines", "c:upDownBars", "c:dropLines"];

/** The plot whose points are connected within each category: that of a stock chart, or one with such lines. */
export function joinedPlot({ all }: Plots): Plot | undefined {
  return all.find(isStockPlot) ?? all.find(({ element }) => JOINING.some((name) => element.child(name)));
}

export function isOnSecondaryAxis(plot: Plot, { secondaryAxis }: Plots): boolean {
  return isOnAxis(plot, secondaryAxis);
}

/**
 * Whether the plot's bars are drawn separately from the others. Those of the secondary axes are, even if their value
 * axis was deleted.
 */
export function isSecondBarGroup(plot: Plot, { all, primaryAxis }: Plots): boolean {
  const hasAxes = plot.element.child("c:axId") !== undefined;
  return plot.kind === "bar" && all.length > 1 && hasAxes && primaryAxis !== undefined && !isOnAxis(plot, primaryAxis);
}

export function isOnAxis({ element }: Plot, axis: MaybeElement): boolean {
  const id = val(axis, "c:axId");
  return id !== undefined && element.all("c:axId").some((one) => one.attr("val") === id);
}
