/** Scatter and bubble charts. The model's category axis is the x axis. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp, maxOf, minOf } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from "../../../file/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { clipLine, isInside } from "../clip.ts";
import { pointColor, pointFill, pointOutline, seriesColor } from "../defaults.ts";
import {
  axisFigure,
  axisLabelStyle,
  axisSide,
  drawAxisLine,
  labelledTicks,
  MIN_LABEL_PITCH,
  MIN_TICK_PITCH,
  placedPlot,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  showsLabels,
  TOP_OVERHANG,
  tickStyle,
} from "../elements/axes.ts";
import { type AxisTitles, drawAxisTitles, uprightAxisTitles } from "../elements/axis-titles.ts";
import { labelPoint } from "../elements/data-labels.ts";
import { drawErrorBars } from "../elements/error-bars.ts";
import { majorGridStroke } from "../elements/grid-strokes.ts";
import {
  areaBesideLegend,
  drawLegend,
  type Insets,
  type Legend,
  legendEntries,
  measureLegend,
} from "../elements/legend.ts";
import { drawMarker, hasMarkers, markerRadius } from "../elements/markers.ts";
import { drawTrendlines } from "../elements/trendlines.ts";
import { errorEnds, rangeWithZero } from "../series-values.ts";
import { type AxisScale, axisScale, crossingValue, fractionOf } from "../ticks.ts";

/** The part of the plot that places the points of a series. */
export type PointPlot = Pick<ScatterPlot, "rect" | "bubbleRadius" | "xOf" | "yOf">;

interface DataPoint {
  at: number;
  x: number;
  y: number;
}

interface ScatterPlot {
  legend?: Legend;
  area: Insets;
  titles: AxisTitles;
  rect: PxRect;
  xScale: AxisScale;
  yScale: AxisScale;
  valueStyle: LabelStyle;
  /** Absent when no bubble has a size. */
  bubbleRadius?: (size: number) => number;
  /** The sides of the y axis's and the x axis's labels. */
  onRight: boolean;
  onTop: boolean;
  xOf(value: number): number;
  yOf(value: number): number;
}

/** The least distance between the ticks of the x axis, in label sizes. */
const X_TICK_PITCH = 3;

export function layOutScatter(canvas: ChartCanvas): boolean {
  const points = canvas.model.series.flatMap(dataPoints);
  if (points.length === 0) return false;
  const plot = scatterPlot(canvas, points);
  drawAxes(canvas, plot);
  drawAxisTitles(canvas, plot.titles, plot.rect, plot.area, plot);
  for (const [index, series] of canvas.model.series.entries()) drawSeries(canvas, plot, series, index);
  drawLegend(canvas, plot.legend);
  return true;
}

export function dataPoints(series: ChartSeriesModel): DataPoint[] {
  return series.values.flatMap((y, at) => (y === undefined ? [] : { at, x: xAt(series, at), y }));
}

function xAt({ xValues }: ChartSeriesModel, at: number): number {
  return xValues?.[at] ?? at + 1;
}

function scatterPlot(canvas: ChartCanvas, points: readonly DataPoint[]): ScatterPlot {
  const { model } = canvas;
  const [xs, ys] = [
    [...points.map(({ x }) => x), ...model.series.flatMap(endsAcross)],
    [...points.map(({ y }) => y), ...model.series.flatMap((series) => errorEnds(series.values, series))],
  ];
  const valueStyle = axisLabelStyle(canvas, model.valAxis);
  const size = valueStyle.fontSizePx;
  const intervals = (room: number, pitch: number) => clamp(Math.floor(room / pitch), 2, 10);
  const xScale = scaleAround(model, model.catAxis, xs, intervals(canvas.w, X_TICK_PITCH * size));
  const yScale = scaleAround(model, model.valAxis, ys, intervals(canvas.h, MIN_TICK_PITCH * size));
  const legend = measureLegend(canvas, legendEntries(model));
  const area = areaBesideLegend(canvas, legend);
  const titles = uprightAxisTitles(canvas);
  const tickTexts = yScale.ticks.map((tick) => axisFigure(model.valAxis, tick));
  const labelWidth = reservesLabels(model.valAxis) ? canvas.widest(tickTexts, valueStyle) + 10 : 0;
  const [xSide, ySide] = [axisSide(model.catAxis, model.valAxis), axisSide(model.valAxis, model.catAxis)];
  const yRoom = (titles.left?.band ?? 0) + labelWidth;
  const xRoom = (titles.bottom?.band ?? 0) + (reservesLabels(model.catAxis) ? 1.5 * size : 0);
  const [left, right] = ySide.labels ? [RIGHT_OVERHANG * size, yRoom] : [yRoom, RIGHT_OVERHANG * size];
  const [above, below] = xSide.labels ? [xRoom, TOP_OVERHANG * size] : [TOP_OVERHANG * size, xRoom];
  const automatic = plotBetween(area.left + left, area.top + above, area.right - right, area.bottom - below);
  const rect = placedPlot(canvas, automatic);
  return {
    legend,
    area,
    titles,
    rect,
    xScale,
    yScale,
    valueStyle,
    bubbleRadius: bubbleRadii(model, rect),
    onRight: ySide.labels,
    onTop: xSide.labels,
    xOf(value) {
      const fraction = fractionOf(xScale, value);
      return rect.x + rect.w * (model.catAxis?.reversed ? 1 - fraction : fraction);
    },
    yOf(value) {
      const fraction = fractionOf(yScale, value);
      return rect.y + rect.h * (model.valAxis?.reversed ? fraction : 1 - fraction);
    },
  };
}

/** The ends of a series' error bars along the x axis, and of its trendlines, which can extend beyond the points. */
function endsAcross(series: ChartSeriesModel): number[] {
  const { errorBars, trendlines = [], values } = series;
  if (!errorBars && trendlines.length === 0) return [];
  const xs = values.map((_, at) => xAt(series, at));
  const [first, last] = [minOf(xs, Infinity), maxOf(xs, -Infinity)];
  const trends = trendlines.flatMap(({ backward = 0, forward = 0 }) => [first - backward, last + forward]);
  return [...errorEnds(xs, series, true), ...trends];
}

/** The radius of the largest bubble, as a share of the plot. */
function bubbleShare({ series, bubbleScale = 100 }: ChartModel): number {
  return series.some(isBubbleSeries) ? (0.25 * bubbleScale) / 100 / 2 : 0;
}

function isBubbleSeries({ bubbleSizes = [] }: ChartSeriesModel): boolean {
  return bubbleSizes.length > 0;
}

/** The scale of an axis, with enough room for a bubble on the outermost point. */
function scaleAround(
  model: ChartModel,
  axis: ChartAxisModel | undefined,
  values: readonly number[],
  maxIntervals: number,
): AxisScale {
  const { min, max, lowest } = rangeWithZero(values);
  const room = (max - min) * bubbleShare(model);
  const range = { min: min < 0 ? min - room : min, max: max + room, lowest: room > 0 ? undefined : lowest };
  return axisScale(range, axis, { legacy: true, maxIntervals, majorUnit: axis?.majorUnit });
}

function bubbleRadii(model: ChartModel, rect: PxRect): ScatterPlot["bubbleRadius"] {
  const sizes = model.series.flatMap(({ bubbleSizes = [] }) => bubbleSizes.map((size = 0) => Math.abs(size)));
  const largest = maxOf(sizes, 0);
  if (largest === 0) return undefined;
  const radius = Math.min(rect.w, rect.h) * bubbleShare(model);
  return (size) => radius * (model.bubbleSizeIsWidth ? size / largest : Math.sqrt(size / largest));
}

/** Draws the axes. Their labels are beside them, even within the plot, unless the chart keeps these at an edge. */
function drawAxes(canvas: ChartCanvas, plot: ScatterPlot): void {
  const { rect, xScale, yScale, valueStyle, onRight, onTop, xOf, yOf } = plot;
  const { catAxis, valAxis } = canvas.model;
  const [right, bottom] = [rect.x + rect.w, rect.y + rect.h];
  const crossingX = xOf(crossingValue(xScale, valAxis));
  const crossingY = yOf(crossingValue(yScale, catAxis));
  const labelX = keepsLabelsAtEdge(valAxis) ? (onRight ? right : rect.x) : crossingX;
  const [xGrid, yGrid] = [majorGridStroke(canvas, catAxis), majorGridStroke(canvas, valAxis)];
  for (const tick of yScale.ticks) {
    const y = yOf(tick);
    if (yGrid) canvas.gridLine([rect.x, y], [right, y], yGrid);
  }
  const labelledYs = labelledTicks(yScale.ticks, yOf, MIN_LABEL_PITCH * valueStyle.fontSizePx);
  for (const tick of showsLabels(valAxis) ? labelledYs : []) {
    const y = yOf(tick);
    const [text, look] = [axisFigure(valAxis, tick), tickStyle(valueStyle, valAxis, tick)];
    if (onRight) canvas.labelBeside(text, [labelX + 6, y], look);
    else canvas.labelBeside(text, [labelX - 6, y], look, "end");
  }
  const xStyle = axisLabelStyle(canvas, catAxis);
  const labelY = keepsLabelsAtEdge(catAxis) ? (onTop ? rect.y : bottom) : crossingY;
  const labelTop = labelY + (onTop ? -1.35 : 0.35) * xStyle.fontSizePx;
  for (const tick of xScale.ticks) {
    const x = xOf(tick);
    if (xGrid) canvas.gridLine([x, rect.y], [x, bottom], xGrid);
    if (!showsLabels(catAxis)) continue;
    canvas.label(axisFigure(catAxis, tick), [x, labelTop], tickStyle(xStyle, catAxis, tick), "middle");
  }
  const across: [Point, Point] = [
    [rect.x, crossingY],
    [right, crossingY],
  ];
  const up: [Point, Point] = [
    [crossingX, rect.y],
    [crossingX, bottom],
  ];
  const xMarks = xScale.ticks.map((tick): Point => [xOf(tick), crossingY]);
  const yMarks = yScale.ticks.map((tick): Point => [crossingX, yOf(tick)]);
  drawAxisLine(canvas, catAxis, across, xMarks, [0, onTop ? -1 : 1]);
  drawAxisLine(canvas, valAxis, up, yMarks, [onRight ? 1 : -1, 0]);
}

function keepsLabelsAtEdge({ tickLblLow, tickLblHigh }: ChartAxisModel = {}): boolean {
  return tickLblLow === true || tickLblHigh === true;
}

export function drawSeries(canvas: ChartCanvas, plot: PointPlot, series: ChartSeriesModel, index: number): void {
  const { scatterStyle = "lineMarker" } = canvas.model;
  const color = seriesColor(canvas.model, index);
  const bubbleRadius = isBubbleSeries(series) ? plot.bubbleRadius : undefined;
  const line: Point[] = [];
  for (const point of dataPoints(series)) {
    const center: Point = [plot.xOf(point.x), plot.yOf(point.y)];
    line.push(center);
    if (!isInside(plot.rect, center)) continue;
    drawErrorBars(canvas, plot.rect, index, point.at, point.y, (y) => [center[0], plot.yOf(y)]);
    drawErrorBars(canvas, plot.rect, index, point.at, point.x, (x) => [plot.xOf(x), center[1]], true);
    const size = Math.abs(series.bubbleSizes?.[point.at] ?? 0);
    const radius = bubbleRadius && size > 0 ? bubbleRadius(size) : markerRadius(canvas, index, point.at);
    if (bubbleRadius && size > 0) drawBubble(canvas, series, index, point.at, center, radius);
    if (!bubbleRadius && hasMarkers(canvas.model, series, point.at))
      drawMarker(canvas, index, center, { at: point.at });
    labelPoint(canvas, index, point.at, center, radius);
  }
  if (series.trendlines) {
    drawTrendlines(canvas, plot.rect, index, dataPoints(series), ({ x, y }) => [plot.xOf(x), plot.yOf(y)]);
  }
  const smoothStyle = scatterStyle.startsWith("smooth");
  if (series.noLine || isBubbleSeries(series) || !(smoothStyle || scatterStyle.startsWith("line"))) return;
  const { lineWidthPt: widthPt, dash } = series;
  const stroke = { ...canvas.pen({ color, widthPt, dash }), smooth: smoothStyle || series.smooth };
  for (const stretch of clipLine(plot.rect, line)) canvas.polyline(stretch, stroke);
}

function drawBubble(
  canvas: ChartCanvas,
  series: ChartSeriesModel,
  index: number,
  at: number,
  center: Point,
  r: number,
): void {
  const border = pointOutline(series, at);
  const outline = border && { color: border.color, widthPx: canvas.emu(border.widthEmu) };
  const fill = canvas.markFill(pointFill(series, at));
  canvas.marker(center, { color: pointColor(canvas.model, index, at), r, fill, outline });
}
