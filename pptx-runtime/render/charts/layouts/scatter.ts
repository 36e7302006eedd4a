/** Scatter and bubble charts. The model's category axis is the x axis. */
import { maxOf } from "../../../../shared/index.ts";
import type { ChartAxisModel, ChartModel, ChartSeriesModel } from "../../../file/index.ts";
import type { Point } from "../../geometry/index.ts";
import type { PxRect } from "../../tree/index.ts";
import { type ChartCanvas, LABEL_MIDDLE, type LabelStyle } from "../canvas.ts";
import { clipLine, isInside } from "../clip.ts";
import { seriesColor } from "../defaults.ts";
import {
  type AxisTitles,
  axisLabelStyle,
  drawAxisTitles,
  drawBottomAndLeftAxes,
  plainGridStroke,
  plotBetween,
  RIGHT_OVERHANG,
  TOP_OVERHANG,
  uprightAxisTitles,
} from "../elements/axes.ts";
import {
  composeDataLabel,
  DATA_LABEL_SCALE,
  outsideLabelColor,
  showsDataLabels,
  valueText,
} from "../elements/data-labels.ts";
import { addSeriesLegend, areaBesideSeriesLegend, type Insets } from "../elements/legend.ts";
import { fmtDataLabel } from "../number-format.ts";
import { rangeWithZero } from "../series-values.ts";
import { type AxisScale, axisScale, fractionOf } from "../ticks.ts";

interface DataPoint {
  at: number;
  x: number;
  y: number;
}

interface ScatterPlot {
  area: Insets;
  titles: AxisTitles;
  rect: PxRect;
  xScale: AxisScale;
  yScale: AxisScale;
  valueStyle: LabelStyle;
  /** Absent when no bubble has a size. */
  bubbleRadius?: (size: number) => number;
  xOf(value: number): number;
  yOf(value: number): number;
}

const STYLES_WITHOUT_MARKERS = new Set(["line", "smooth", "none"]);

export function layOutScatter(canvas: ChartCanvas): boolean {
  const points = canvas.model.series.flatMap(dataPoints);
  if (points.length === 0) return false;
  const plot = scatterPlot(canvas, points);
  drawTicks(canvas, plot);
  drawBottomAndLeftAxes(canvas, plot.rect);
  drawAxisTitles(canvas, plot.titles, plot.rect, plot.area);
  for (const [index, series] of canvas.model.series.entries()) drawSeries(canvas, plot, series, index);
  addSeriesLegend(canvas, plot.rect);
  return true;
}

function dataPoints({ values, xValues }: ChartSeriesModel): DataPoint[] {
  return values.flatMap((y, at) => (y === undefined ? [] : { at, x: xValues?.[at] ?? at + 1, y }));
}

function scatterPlot(canvas: ChartCanvas, points: readonly DataPoint[]): ScatterPlot {
  const { model } = canvas;
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  const xScale = scaleAround(model, model.catAxis, xs);
  const yScale = scaleAround(model, model.valAxis, ys);
  const valueStyle = axisLabelStyle(canvas, model.valAxis);
  const size = valueStyle.fontSizePx;
  const area = areaBesideSeriesLegend(canvas);
  const titles = uprightAxisTitles(canvas);
  const tickTexts = yScale.ticks.map((tick) => fmtDataLabel(tick, model.valAxis?.numFmt));
  const left = area.left + (titles.left?.band ?? 0) + canvas.widest(tickTexts, valueStyle) + 10;
  const bottom = area.bottom - (titles.bottom?.band ?? 0) - 1.5 * size;
  const rect = plotBetween(left, area.top + TOP_OVERHANG * size, area.right - RIGHT_OVERHANG * size, bottom);
  return {
    area,
    titles,
    rect,
    xScale,
    yScale,
    valueStyle,
    bubbleRadius: bubbleRadii(model, rect),
    xOf: (value) => rect.x + rect.w * fractionOf(xScale, value),
    yOf: (value) => rect.y + rect.h * (1 - fractionOf(yScale, value)),
  };
}

/** The radius of the largest bubble, as a share of the plot. */
function bubbleShare({ series, bubbleScale = 100 }: ChartModel): number {
  return series.some(isBubbleSeries) ? (0.25 * bubbleScale) / 100 / 2 : 0;
}

function isBubbleSeries({ bubbleSizes = [] }: ChartSeriesModel): boolean {
  return bubbleSizes.length > 0;
}

/** Leaves room for a bubble on the outermost point. */
function scaleAround(model: ChartModel, axis: ChartAxisModel | undefined, values: readonly number[]): AxisScale {
  const { min, max } = rangeWithZero(values);
  const room = (max - min) * bubbleShare(model);
  return axisScale({ min: min < 0 ? min - room : min, max: max + room }, axis, { legacy: true });
}

function bubbleRadii(model: ChartModel, rect: PxRect): ScatterPlot["bubbleRadius"] {
  const sizes = model.series.flatMap(({ bubbleSizes = [] }) => bubbleSizes.map((size = 0) => Math.abs(size)));
  const largest = maxOf(sizes, 0);
  if (largest === 0) return undefined;
  const radius = Math.min(rect.w, rect.h) * bubbleShare(model);
  return (size) => radius * (model.bubbleSizeIsWidth ? size / largest : Math.sqrt(size / largest));
}

function drawTicks(canvas: ChartCanvas, { rect, xScale, yScale, valueStyle, xOf, yOf }: ScatterPlot): void {
  const { catAxis, valAxis } = canvas.model;
  const [right, bottom] = [rect.x + rect.w, rect.y + rect.h];
  for (const [index, tick] of yScale.ticks.entries()) {
    const y = yOf(tick);
    if (valAxis?.gridColor && index > 0)
      canvas.gridLine([rect.x, y], [right, y], plainGridStroke(valAxis, valAxis.gridColor));
    canvas.labelBeside(fmtDataLabel(tick, valAxis?.numFmt), [rect.x - 6, y], valueStyle, "end");
  }
  const xStyle = { ...valueStyle, color: axisLabelStyle(canvas, catAxis).color };
  for (const [index, tick] of xScale.ticks.entries()) {
    const x = xOf(tick);
    if (catAxis?.gridColor && index > 0)
      canvas.gridLine([x, rect.y], [x, bottom], plainGridStroke(catAxis, catAxis.gridColor));
    canvas.label(fmtDataLabel(tick, catAxis?.numFmt), [x, bottom + 0.35 * xStyle.fontSizePx], xStyle, "middle");
  }
}

function drawSeries(canvas: ChartCanvas, plot: ScatterPlot, series: ChartSeriesModel, index: number): void {
  const { scatterStyle = "lineMarker" } = canvas.model;
  const color = seriesColor(canvas.model, index);
  const hasMarkers = series.marker ?? !STYLES_WITHOUT_MARKERS.has(scatterStyle);
  const bubbleRadius = isBubbleSeries(series) ? plot.bubbleRadius : undefined;
  const line: Point[] = [];
  for (const point of dataPoints(series)) {
    const center: Point = [plot.xOf(point.x), plot.yOf(point.y)];
    line.push(center);
    if (!isInside(plot.rect, center)) continue;
    const size = Math.abs(series.bubbleSizes?.[point.at] ?? 0);
    const radius = bubbleRadius && size > 0 ? bubbleRadius(size) : canvas.markerRadius;
    if (bubbleRadius ? size > 0 : hasMarkers) canvas.marker(center, color, radius);
    drawPointLabels(canvas, plot, index, point, radius);
  }
  const smoothStyle = scatterStyle.startsWith("smooth");
  if (series.noLine || isBubbleSeries(series) || !(smoothStyle || scatterStyle.startsWith("line"))) return;
  const stroke = { color, widthPx: canvas.seriesLineWidth, smooth: smoothStyle || series.smooth };
  for (const stretch of clipLine(plot.rect, line)) canvas.polyline(stretch, stroke);
}

/** The text from a cell range stands to the right of a point, its value above it. */
function drawPointLabels(
  canvas: ChartCanvas,
  plot: ScatterPlot,
  seriesIndex: number,
  point: DataPoint,
  radius: number,
): void {
  const { model } = canvas;
  const size = plot.valueStyle.fontSizePx;
  const style = { fontSizePx: DATA_LABEL_SCALE * size, color: outsideLabelColor(model) };
  const [x, y] = [plot.xOf(point.x), plot.yOf(point.y)];
  const cellText = model.series[seriesIndex]?.pointLabels?.[point.at];
  if (cellText) canvas.label(cellText, [x + radius + 4, y - LABEL_MIDDLE * size], style);
  if (!showsDataLabels(model, seriesIndex)) return;
  const text = composeDataLabel(model, seriesIndex, point.at, valueText(model, seriesIndex, point.y));
  canvas.label(text, [x, y - 1.3 * size], style, "middle");
}
