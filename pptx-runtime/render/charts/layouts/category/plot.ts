/** The plot of a category chart: its position, and those of categories and values in it. */

import type { ChartAxisModel, ChartModel } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { placedPlot } from "../../elements/axes.ts";
import { gapRatio } from "../../elements/bars.ts";
import type { LabelFit } from "../../elements/category-labels.ts";
import { isStacked, slotCount } from "../../series-values.ts";
import { type AxisScale, crossingValue, fractionOf } from "../../ticks.ts";
import { measureReserves, type Reserves } from "./reserves.ts";
import { type CategorySeries, valueScales } from "./series.ts";
import { fitAxisLabels, timeLineOf } from "./time-line.ts";

export interface ValueAxis extends AxisScale {
  yOf(value: number): number;
  /** The y at which the category axis crosses the value axis. Areas extend to it. */
  crossingY: number;
}

export interface CategoryPlot {
  series: readonly CategorySeries[];
  reserves: Reserves;
  /** The rectangle of the series. */
  rect: PxRect;
  /** The rectangle of the grid. Behind 3D columns, it is `depth` higher, and half of that further to the right. */
  wall: PxRect;
  depth: number;
  primary: ValueAxis;
  secondary?: ValueAxis;
  slots: number;
  slotWidth: number;
  /** The start of the first slot: the plot's edge, or half a slot before it. */
  firstSlot: number;
  /** The categories from left to right: in the data's order, or by their dates. */
  order: readonly number[];
  /** The labels, fitted to this plot: a manual layout or a back wall changes the width that was reserved for them. */
  labels: LabelFit;
  labelX(place: number): number;
  /** The major ticks, in slots from the axis's start. */
  marks: readonly number[];
  markX(mark: number): number;
  /** A place in a category's slot, from 0 at its left to 1 at its right; by default its middle. */
  xOf(category: number, offset?: number): number;
}

export function placePlot(canvas: ChartCanvas, series: readonly CategorySeries[]): CategoryPlot {
  const { model } = canvas;
  const scales = valueScales(canvas, series);
  const reserves = measureReserves(canvas, scales);
  const room = placedPlot(canvas, reserves.remainder);
  const time = timeLineOf(model);
  const slots = time?.slots ?? slotCount(model);
  const depth = wallDepth(model, series, room, slots);
  const rect = { x: room.x + depth, y: room.y + depth, w: room.w - 3 * depth, h: room.h - depth };
  const edgeToEdge = slots > 1 && runsEdgeToEdge(model, series);
  const intervals = edgeToEdge ? slots - 1 : slots;
  const slotWidth = rect.w / intervals;
  const firstSlot = edgeToEdge ? rect.x - slotWidth / 2 : rect.x;
  const order = categoryOrder(model);
  const places = time?.places ?? positionsByCategory(order);
  const labels = fitAxisLabels(canvas, rect.w);
  const reversed = model.catAxis?.reversed;
  const slotX = (slot: number, offset = 0.5) => firstSlot + ((reversed ? slots - 1 - slot : slot) + offset) * slotWidth;
  const xOf = (category: number, offset?: number) => slotX(places[category] ?? category, offset);
  return {
    series,
    reserves,
    rect,
    wall: { ...rect, x: rect.x + depth / 2, y: rect.y - depth },
    depth,
    primary: valueAxis(scales.primary, model.valAxis, rect, model.catAxis),
    secondary: scales.secondary && valueAxis(scales.secondary, model.valAxis2, rect),
    slots,
    slotWidth,
    firstSlot,
    order,
    labels,
    marks: time ? labels.labels.map(({ place }) => place) : tickMarks(intervals, model.catAxis?.tickMarkSkip),
    markX: (mark) => rect.x + (reversed ? intervals - mark : mark) * slotWidth,
    labelX: time ? (slot) => slotX(slot) : xOf,
    xOf,
  };
}

/** Whether the first and last categories are at the edges of the plot. Bars need a whole slot. */
function runsEdgeToEdge(model: ChartModel, series: readonly CategorySeries[]): boolean {
  return model.catAxis?.edgeToEdge === true && !series.some(({ kind }) => kind === "bar");
}

function tickMarks(intervals: number, step = 1): number[] {
  return Array.from({ length: Math.floor(intervals / step) + 1 }, (_, at) => at * step);
}

function positionsByCategory(order: readonly number[]): number[] {
  const places: number[] = [];
  for (const [place, category] of order.entries()) places[category] = place;
  return places;
}

function categoryOrder(model: ChartModel): number[] {
  const { categoryDates: dates } = model;
  const inData = Array.from({ length: slotCount(model) }, (_, category) => category);
  return dates ? inData.sort((a, b) => (dates[a] ?? Infinity) - (dates[b] ?? Infinity) || a - b) : inData;
}

export function axisOf({ primary, secondary }: CategoryPlot, { onSecondary }: CategorySeries): ValueAxis {
  return onSecondary && secondary ? secondary : primary;
}

/** The y at which the category axis crosses the value axis. */
export function crossingY({ depth, rect, primary }: CategoryPlot): number {
  return depth > 0 ? rect.y + rect.h : primary.crossingY;
}

function wallDepth(model: ChartModel, series: readonly CategorySeries[], room: PxRect, slots: number): number {
  const columns = series.filter(({ kind }) => kind === "bar").length;
  if (!model.pseudo3D || model.kind !== "bar" || columns === 0) return 0;
  const columnWidth = room.w / slots / ((isStacked(model) ? 1 : columns) + gapRatio(model));
  return Math.min(0.8 * columnWidth, 0.06 * room.w, 0.15 * room.h);
}

function valueAxis(
  scale: AxisScale,
  axis: ChartAxisModel | undefined,
  rect: PxRect,
  crossedBy?: ChartAxisModel,
): ValueAxis {
  const yOf = (value: number) => {
    const fraction = fractionOf(scale, value);
    return rect.y + rect.h * (axis?.reversed ? fraction : 1 - fraction);
  };
  return { ...scale, yOf, crossingY: yOf(crossingValue(scale, crossedBy)) };
}
