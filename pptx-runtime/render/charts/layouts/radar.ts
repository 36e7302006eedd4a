/** A radar chart: a spoke for each category, clockwise from twelve o'clock, with the axis minimum at the centre. */
import { D2R, ellipsePoint, type Point } from "../../geometry/index.ts";
import { type ChartCanvas, LABEL_MIDDLE, type LabelStyle } from "../canvas.ts";
import { withAlpha } from "../colors.ts";
import { SCAFFOLD_COLOR, seriesColor } from "../defaults.ts";
import { axisLabelStyle } from "../elements/axes.ts";
import { drawPointLabel } from "../elements/data-labels.ts";
import { addSeriesLegend, LEGEND_ROW_BAND, legendInsets, widestSeriesName } from "../elements/legend.ts";
import { fmtDataLabel } from "../number-format.ts";
import { pointCount, presentValues, rangeWithZero } from "../series-values.ts";
import { type AxisScale, axisScale, fractionOf } from "../ticks.ts";

interface Web {
  cx: number;
  cy: number;
  radius: number;
  spokes: number;
  scale: AxisScale;
}

/** A spoke whose direction has more than this across or down pushes its label wholly to that side. */
const LEAN = 0.3;

export function layOutRadar(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const spokes = pointCount(model);
  const values = presentValues(model.series);
  if (spokes < 3 || values.length === 0) return false;

  const style = axisLabelStyle(canvas, model.valAxis);
  const scale = axisScale(rangeWithZero(values), model.valAxis, { legacy: true });
  const web = { ...placeWeb(canvas, style), spokes, scale };
  drawGrid(canvas, web);
  drawTickLabels(canvas, web, style);
  drawCategoryLabels(canvas, web, { ...style, color: axisLabelStyle(canvas, model.catAxis).color });
  drawSeries(canvas, web);
  const square = { x: web.cx - web.radius, y: web.cy - web.radius, w: 2 * web.radius, h: 2 * web.radius };
  addSeriesLegend(canvas, square, { margin: canvas.figureMargin });
  return true;
}

function placeWeb(canvas: ChartCanvas, style: LabelStyle): Pick<Web, "cx" | "cy" | "radius"> {
  const { model, figureMargin: margin } = canvas;
  const size = style.fontSizePx;
  const legend = legendInsets(model.legendPos, widestSeriesName(canvas, style) + 2.2 * size, LEGEND_ROW_BAND * size);
  const [insetX, insetY] = [margin + canvas.widest(model.categories, style), margin + 1.2 * size];
  const w = canvas.w - 2 * insetX - legend.left - legend.right;
  const h = canvas.h - 2 * insetY - legend.top - legend.bottom;
  return { cx: legend.left + insetX + w / 2, cy: legend.top + insetY + h / 2, radius: Math.max(Math.min(w, h) / 2, 5) };
}

function spokeDeg({ spokes }: Web, spoke: number): number {
  return -90 + (spoke / spokes) * 360;
}

function pointOf(web: Web, spoke: number, value: number): Point {
  const distance = web.radius * fractionOf(web.scale, value);
  return ellipsePoint(web.cx, web.cy, distance, distance, spokeDeg(web, spoke));
}

function drawGrid(canvas: ChartCanvas, web: Web): void {
  const color = canvas.model.valAxis?.gridColor ?? SCAFFOLD_COLOR;
  const ring = (value: number) => Array.from({ length: web.spokes }, (_, spoke) => pointOf(web, spoke, value));
  for (const tick of web.scale.ticks.slice(1)) canvas.polyline(ring(tick), { color, widthPx: 1, closed: true });
  for (const tip of ring(web.scale.max)) canvas.gridLine([web.cx, web.cy], tip, { color });
}

function drawTickLabels(canvas: ChartCanvas, web: Web, style: LabelStyle): void {
  const smaller = { ...style, fontSizePx: 0.9 * style.fontSizePx };
  for (const tick of web.scale.ticks) {
    const text = fmtDataLabel(tick, canvas.model.valAxis?.numFmt);
    const [x, y] = pointOf(web, 0, tick);
    canvas.label(text, [x - 4 - canvas.measure(text, style), y - LABEL_MIDDLE * style.fontSizePx], smaller);
  }
}

function drawCategoryLabels(canvas: ChartCanvas, web: Web, style: LabelStyle): void {
  const distance = web.radius + 0.5 * style.fontSizePx;
  for (const [spoke, text] of canvas.model.categories.entries()) {
    const deg = spokeDeg(web, spoke);
    const [x, y] = ellipsePoint(web.cx, web.cy, distance, distance, deg);
    const rise = byLean(Math.sin(deg * D2R), 1, LABEL_MIDDLE, 0) * style.fontSizePx;
    canvas.label(text, [x, y - rise], style, byLean(Math.cos(deg * D2R), "end", "middle", "start"));
  }
}

function byLean<T>(direction: number, backward: T, neither: T, forward: T): T {
  if (direction > LEAN) return forward;
  return direction < -LEAN ? backward : neither;
}

function drawSeries(canvas: ChartCanvas, web: Web): void {
  const { model } = canvas;
  for (const [index, { values, noLine, marker = model.radarStyle === "marker" }] of model.series.entries()) {
    const color = seriesColor(model, index);
    const points: Point[] = [];
    for (const [spoke, value] of values.entries()) {
      if (value === undefined) continue;
      const point = pointOf(web, spoke, value);
      points.push(point);
      if (marker) canvas.marker(point, color);
      drawPointLabel(canvas, index, spoke, point, "abovePoint");
    }
    const fill = model.radarStyle === "filled" ? withAlpha(color, 0.4) : undefined;
    if (points.length < 3 || (noLine && !fill)) continue;
    canvas.polyline(points, { color, widthPx: canvas.seriesLineWidth, closed: true, fill });
  }
}
