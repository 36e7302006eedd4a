/** A radar chart: a spoke for each category, clockwise from twelve o'clock, with the axis minimum at the centre. */
import { ellipsePoint, type Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { ChartSeriesModel } from "../../../file/index.ts";
import { type ChartCanvas, LABEL_MIDDLE, type LabelStyle } from "../canvas.ts";
import { withAlpha } from "../colors.ts";
import { seriesColor, TRANSPARENT } from "../defaults.ts";
import {
  axisFigure,
  axisLabelStyle,
  axisStroke,
  MIN_TICK_PITCH,
  placedPlot,
  showsLabels,
  tickStyle,
} from "../elements/axes.ts";
import { labelPoint } from "../elements/data-labels.ts";
import { majorGridStroke } from "../elements/grid-strokes.ts";
import { areaBesideLegend, drawLegend, type Legend, measureLegend, seriesEntries } from "../elements/legend.ts";
import { drawMarker, hasMarkers, markerRadius } from "../elements/markers.ts";
import { pointCount, presentValues, rangeWithZero } from "../series-values.ts";
import { type AxisScale, axisScale, fractionOf } from "../ticks.ts";

interface Web {
  cx: number;
  cy: number;
  radius: number;
  spokes: number;
  scale: AxisScale;
}

/**
 * The limit for placing a label fully to one side of its spoke's end: the horizontal or vertical part of the spoke's
 * direction.
 */
const LEAN = 0.3;
const MAX_RINGS = 6;

export function layOutRadar(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const spokes = pointCount(model);
  const values = presentValues(model.series);
  if (spokes < 3 || values.length === 0) return false;

  const style = axisLabelStyle(canvas, model.valAxis);
  const categoryStyle = axisLabelStyle(canvas, model.catAxis);
  const legend = measureLegend(canvas, seriesEntries(model));
  const place = placeWeb(canvas, categoryStyle, legend);
  const rule = { legacy: true, maxIntervals: MAX_RINGS, majorUnit: model.valAxis?.majorUnit };
  const web = { ...place, spokes, scale: axisScale(rangeWithZero(values), model.valAxis, rule) };
  drawGrid(canvas, web);
  if (showsLabels(model.valAxis)) drawTickLabels(canvas, web, style);
  if (showsLabels(model.catAxis)) drawCategoryLabels(canvas, web, categoryStyle);
  drawSeries(canvas, web);
  drawLegend(canvas, legend);
  return true;
}

function placeWeb(canvas: ChartCanvas, style: LabelStyle, legend?: Legend): Pick<Web, "cx" | "cy" | "radius"> {
  const area = areaBesideLegend(canvas, legend, canvas.figureMargin);
  const [asideX, aboveY] = [canvas.widest(canvas.model.categories, style), 1.2 * style.fontSizePx];
  const { x, y, w, h } = placedPlot(canvas, {
    x: area.left + asideX,
    y: area.top + aboveY,
    w: area.right - area.left - 2 * asideX,
    h: area.bottom - area.top - 2 * aboveY,
  });
  return { cx: x + w / 2, cy: y + h / 2, radius: Math.max(Math.min(w, h) / 2, 5) };
}

function spokeDeg({ spokes }: Web, spoke: number): number {
  return -90 + (spoke / spokes) * 360;
}

function pointOf(web: Web, spoke: number, value: number): Point {
  const distance = web.radius * fractionOf(web.scale, value);
  return ellipsePoint(web.cx, web.cy, distance, distance, spokeDeg(web, spoke));
}

function drawGrid(canvas: ChartCanvas, web: Web): void {
  const { valAxis } = canvas.model;
  const [grid, axis] = [majorGridStroke(canvas, valAxis), axisStroke(canvas, valAxis)];
  const ring = (value: number) => Array.from({ length: web.spokes }, (_, spoke) => pointOf(web, spoke, value));
  for (const tick of web.scale.ticks.slice(1)) {
    if (grid) canvas.polyline(ring(tick), { ...grid, widthPx: grid.widthPx ?? 1, closed: true });
  }
  if (axis) for (const tip of ring(web.scale.max)) canvas.gridLine([web.cx, web.cy], tip, axis);
}

function drawTickLabels(canvas: ChartCanvas, web: Web, style: LabelStyle): void {
  const smaller = { ...style, fontSizePx: 0.9 * style.fontSizePx };
  const { ticks } = web.scale;
  const fitting = clamp(Math.floor(web.radius / (MIN_TICK_PITCH * style.fontSizePx)), 2, MAX_RINGS);
  const every = Math.ceil((ticks.length - 1) / fitting);
  for (const [at, tick] of ticks.entries()) {
    if (at % every !== 0) continue;
    const { valAxis } = canvas.model;
    const text = axisFigure(valAxis, tick);
    const [x, y] = pointOf(web, 0, tick);
    canvas.label(
      text,
      [x - 4 - canvas.measure(text, style), y - LABEL_MIDDLE * style.fontSizePx],
      tickStyle(smaller, valAxis, tick),
    );
  }
}

function drawCategoryLabels(canvas: ChartCanvas, web: Web, style: LabelStyle): void {
  const distance = web.radius + 0.5 * style.fontSizePx;
  for (const [spoke, text] of canvas.model.categories.entries()) {
    const deg = spokeDeg(web, spoke);
    const [x, y] = ellipsePoint(web.cx, web.cy, distance, distance, deg);
    const rise = byLean(Math.sin(deg * RADIANS_PER_DEGREE), 1, LABEL_MIDDLE, 0) * style.fontSizePx;
    canvas.label(text, [x, y - rise], style, byLean(Math.cos(deg * RADIANS_PER_DEGREE), "end", "middle", "start"));
  }
}

function byLean<T>(direction: number, backward: T, neither: T, forward: T): T {
  if (direction > LEAN) return forward;
  return direction < -LEAN ? backward : neither;
}

function drawSeries(canvas: ChartCanvas, web: Web): void {
  const { model } = canvas;
  for (const [index, series] of model.series.entries()) {
    const { values, noLine, lineWidthPt: widthPt, dash } = series;
    const color = seriesColor(model, index);
    const points: Point[] = [];
    for (const [spoke, value] of values.entries()) {
      if (value === undefined) continue;
      const point = pointOf(web, spoke, value);
      points.push(point);
      if (hasMarkers(model, series, spoke)) drawMarker(canvas, index, point, { at: spoke });
      labelPoint(canvas, index, spoke, point, markerRadius(canvas, index, spoke));
    }
    if (points.length < 3) continue;
    if (model.radarStyle === "filled") drawFilled(canvas, points, series, color);
    else if (!noLine) canvas.polyline(points, { ...canvas.pen({ color, widthPt, dash }), closed: true });
  }
}

/** Fills a series in the chart's own opacity, or else so that the web and the other series shine through. */
function drawFilled(canvas: ChartCanvas, points: readonly Point[], series: ChartSeriesModel, color: string): void {
  const { color: stated, fill, outline, lineWidthPt } = series;
  if (!stated && !fill) {
    canvas.polyline(points, {
      color,
      widthPx: canvas.lineWidth(lineWidthPt),
      closed: true,
      fill: withAlpha(color, 0.4),
    });
    return;
  }
  const edge = outline ? canvas.edge(outline) : { color: TRANSPARENT, widthPx: 0 };
  canvas.polyline(points, { ...edge, closed: true, fill: color, areaFill: canvas.markFill(fill) });
}
