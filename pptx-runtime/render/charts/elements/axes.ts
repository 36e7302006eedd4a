/** Shared by the axes of all layouts: the looks of their labels, their lines and their titles. */
import { fmtDataLabel, fmtNum, numberColor } from "../../../../ooxml/charts/portable.ts";
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import type { ChartAxisModel, ChartModel } from "../../../file/index.ts";
import { AXIS_TEXTS, lookIn } from "../../../file/portable.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { AXIS_COLOR } from "../defaults.ts";
import { isPercentStacked } from "../series-values.ts";

/** The minimum width and height in pixels. */
export const MIN_PLOT_SIZE = 10;
/** The space above a plot and to its right for the outermost labels, which extend beyond the plot, in label sizes. */
export const TOP_OVERHANG = 0.6;
export const RIGHT_OVERHANG = 0.7;
/** The least distance between the ticks of an upright value axis, in label sizes. */
export const MIN_TICK_PITCH = 1.75;
/** A row of the names of category groups, in label sizes. */
export const GROUP_BAND = 1.5;
/** The least distance at which numbers above each other can be read, in label sizes. */
export const MIN_LABEL_PITCH = 0.8;
const TICK_MARK_PT = 3.5;

export function axisLabelStyle(canvas: ChartCanvas, axis: ChartAxisModel | undefined): LabelStyle {
  return canvas.textStyle(lookIn(AXIS_TEXTS.labels, axis));
}

/**
 * Whether an axis needs room for its labels. It also does if their text is invisible, unlike labels that are switched
 * off.
 */
export function reservesLabels(axis: ChartAxisModel | undefined): boolean {
  return !axis?.hidden && !axis?.tickLblHidden;
}

export function showsLabels(axis: ChartAxisModel | undefined): boolean {
  return reservesLabels(axis) && !axis?.tickLblGarbage;
}

/** The text of a tick on the value axis. */
export function tickText(model: ChartModel, tick: number): string {
  return isPercentStacked(model) ? `${fmtNum(tick)}%` : axisFigure(model.valAxis, tick);
}

/** A number as an axis writes it, in its units. */
export function axisFigure({ displayUnit = 1, numFmt }: ChartAxisModel = {}, value: number): string {
  return fmtDataLabel(value / displayUnit, numFmt);
}

/** The ticks of an axis that get a label: every nth if all would overlap, and always zero. */
export function labelledTicks(
  ticks: readonly number[],
  placeOf: (tick: number) => number,
  minPitch: number,
): readonly number[] {
  const [first = 0, second = first] = ticks.slice(0, 2).map(placeOf);
  const pitch = Math.abs(second - first);
  const every = pitch > 0 ? Math.ceil(minPitch / pitch - 1e-6) : 1;
  if (every <= 1) return ticks;
  const start = Math.max(ticks.indexOf(0), 0) % every;
  return ticks.filter((_, at) => at % every === start);
}

/** The look of a tick's label: the format of an axis can colour its numbers. */
export function tickStyle(
  style: LabelStyle,
  { displayUnit = 1, numFmt }: ChartAxisModel = {},
  tick: number,
): LabelStyle {
  const color = numberColor(tick / displayUnit, numFmt);
  return color ? { ...style, color } : style;
}

/** The stroke of an axis's line and marks. Undefined if they aren't shown. */
export function axisStroke(
  canvas: ChartCanvas,
  axis: ChartAxisModel = {},
): { color: string; widthPx: number } | undefined {
  if (axis.hidden || axis.lineHidden) return undefined;
  const widthPx = axis.lineWidthEmu === undefined ? canvas.axisWidth : Math.max(canvas.emu(axis.lineWidthEmu), 0.75);
  return { color: axis.lineColor ?? AXIS_COLOR, widthPx };
}

/** The line from one point to another, with the axis's marks at the points of `ticks`; `outward` is away from the plot. */
export function drawAxisLine(
  canvas: ChartCanvas,
  axis: ChartAxisModel | undefined,
  [from, to]: readonly [Point, Point],
  ticks: readonly Point[] = [],
  [outX, outY]: Point = [0, 1],
): void {
  const stroke = axisStroke(canvas, axis);
  if (!stroke) return;
  canvas.axisLine(from, to, stroke.color, stroke.widthPx);
  const mark = axis?.majorTickMark;
  if (!mark) return;
  const length = canvas.pt(TICK_MARK_PT);
  const [inside, outside] = [mark === "out" ? 0 : -length, mark === "in" ? 0 : length];
  for (const [x, y] of ticks) {
    const end = (reach: number): Point => [x + outX * reach, y + outY * reach];
    canvas.axisLine(end(inside), end(outside), stroke.color, stroke.widthPx);
  }
}

/**
 * The sides of the plot on which an axis's line and its labels are. True for the right or the top, and false for the
 * left or the bottom.
 */
export interface AxisSide {
  line: boolean;
  labels: boolean;
}

export const NEAR_SIDE: AxisSide = { line: false, labels: false };

/** The side of an axis. If the other axis is reversed, it moves to the opposite side. */
export function axisSide(axis: ChartAxisModel = {}, crossed: ChartAxisModel = {}): AxisSide {
  const reversed = crossed.reversed === true;
  const line = (axis.crossing === "max") !== reversed;
  if (axis.tickLblLow) return { line, labels: reversed };
  return { line, labels: axis.tickLblHigh ? !reversed : line };
}

export function plotBetween(left: number, top: number, right: number, bottom: number): PxRect {
  return { x: left, y: top, w: Math.max(right - left, MIN_PLOT_SIZE), h: Math.max(bottom - top, MIN_PLOT_SIZE) };
}

/** The plot's rectangle: that of the chart's manual layout, or else the automatic one. */
export function placedPlot({ model: { plotLayout }, w, h }: ChartCanvas, automatic: PxRect): PxRect {
  if (!plotLayout) return automatic;
  return {
    x: plotLayout.x * w,
    y: plotLayout.y * h,
    w: Math.max(plotLayout.w * w, MIN_PLOT_SIZE),
    h: Math.max(plotLayout.h * h, MIN_PLOT_SIZE),
  };
}
