/** The lines and areas of a category chart, painted in series order. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import type { ChartStroke } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { clipArea, clipLine, isInside } from "../../clip.ts";
import { TRANSPARENT } from "../../defaults.ts";
import { dataLabel, drawDataLabel, labelPoint } from "../../elements/data-labels.ts";
import { drawErrorBars } from "../../elements/error-bars.ts";
import { drawMarker, hasMarkers, markerRadius } from "../../elements/markers.ts";
import { isStacked, plottedValues, type Values } from "../../series-values.ts";
import { axisOf, type CategoryPlot } from "./plot.ts";
import type { CategorySeries } from "./series.ts";

/** Draws a label of an area. All areas come first, since they would cover the labels' boxes. */
type DrawLabel = () => void;

export function drawLinesAndAreas(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { model } = canvas;
  // Areas are only stacked on other areas, even if the chart also has stacked columns.
  const areas = plot.series.filter(({ kind, stacks }) => kind === "area" && stacks);
  const layerValues = plottedValues(model, areas);
  const areaTotals: number[] = [];
  const lineTotals: number[] = [];
  const labels: DrawLabel[] = [];
  for (const series of plot.series) {
    if (series.kind === "bar" || series.kind === "scatter") continue;
    if (!isStacked(model) || !series.stacks) labels.push(...drawSeries(canvas, plot, series, series.values));
    else if (series.kind === "area") labels.push(...drawLayer(canvas, plot, series, layerValues(series), areaTotals));
    else drawSeries(canvas, plot, series, pileOnto(lineTotals, series.plotted));
  }
  for (const draw of labels) draw();
}

/** Adds the values to the running totals. Returns the totals at the points that have a value. */
function pileOnto(totals: number[], values: Values): Values {
  return values.map((value, at) => {
    if (value === undefined) return undefined;
    const total = (totals[at] ?? 0) + value;
    totals[at] = total;
    return total;
  });
}

/** Draws one layer of stacked areas, in which a gap counts as zero. */
function drawLayer(
  canvas: ChartCanvas,
  plot: CategoryPlot,
  series: CategorySeries,
  values: Values,
  totals: number[],
): DrawLabel[] {
  const labels: DrawLabel[] = [];
  const upper: Point[] = [];
  const lower: Point[] = [];
  for (const category of plot.order) {
    const from = totals[category] ?? 0;
    const to = from + (values[category] ?? 0);
    totals[category] = to;
    const [x, top, bottom] = [plot.xOf(category), plot.primary.yOf(to), plot.primary.yOf(from)];
    upper.push([x, top]);
    lower.push([x, bottom]);
    labels.push(() => labelArea(canvas, plot, series, category, [x, (top + bottom) / 2]));
  }
  fillArea(canvas, plot, [...upper, ...lower.reverse()], series);
  return labels;
}

/** Writes the value of an area at the middle of its height there, as other programs do. */
function labelArea(
  canvas: ChartCanvas,
  plot: CategoryPlot,
  series: CategorySeries,
  category: number,
  middle: Point,
): void {
  const label = dataLabel(canvas, series.index, category);
  if (label && isInside(plot.rect, middle)) drawDataLabel(canvas, label, middle, "on");
}

/** Draws a line, or an area down to the category axis. */
function drawSeries(canvas: ChartCanvas, plot: CategoryPlot, series: CategorySeries, values: Values): DrawLabel[] {
  const labels: DrawLabel[] = [];
  const { yOf, crossingY } = axisOf(plot, series);
  const { gaps } = canvas.model;
  const spansGaps = gaps === "span" || series.spansGaps;
  const stretches: { points: Point[]; categories: number[] }[] = [{ points: [], categories: [] }];
  for (const category of plot.order) {
    // An area can't have a gap, so a missing value is drawn as zero.
    const value = values[category] ?? (spansGaps || (!gaps && series.kind === "line") ? undefined : 0);
    if (value === undefined) {
      if (!spansGaps) stretches.push({ points: [], categories: [] });
      continue;
    }
    const point: Point = [plot.xOf(category), yOf(value)];
    stretches.at(-1)?.points.push(point);
    stretches.at(-1)?.categories.push(category);
    if (!isInside(plot.rect, point)) continue;
    if (series.kind === "line" && hasMarkers(canvas.model, series, category))
      drawMarker(canvas, series.index, point, { at: category });
    const place = (end: number): Point => [point[0], yOf(end)];
    drawErrorBars(canvas, plot.rect, series.index, category, value, place);
    if (series.kind === "area")
      labels.push(() => labelArea(canvas, plot, series, category, [point[0], (point[1] + crossingY) / 2]));
    else labelPoint(canvas, series.index, category, point, markerRadius(canvas, series.index, category));
  }
  if (series.fromStock || series.noLine) return labels;
  for (const { points, categories } of stretches) {
    const [first, last] = [points[0], points.at(-1)];
    if (!first || !last || first === last) continue;
    if (series.kind === "area")
      fillArea(canvas, plot, [[first[0], crossingY], ...points, [last[0], crossingY]], series);
    else
      for (const piece of piecesOf(points, categories, series))
        for (const visible of clipLine(plot.rect, piece.points))
          canvas.polyline(visible, { ...canvas.pen(piece.stroke), smooth: series.smooth });
  }
  return labels;
}

/** Fills an area. Columns on the same axes are drawn in front of it. */
function fillArea(
  canvas: ChartCanvas,
  { rect, series: all }: CategoryPlot,
  outline: readonly Point[],
  series: CategorySeries,
): void {
  const { color, outline: border } = series;
  const behind = (!series.onSecondary && all.some(({ kind }) => kind === "bar")) || undefined;
  const areaFill = canvas.markFill(series.fill);
  // A gradient gets no outline by default, since one in a single colour would look like a frame.
  const edge = border ? canvas.edge(border) : { color: areaFill ? TRANSPARENT : color, widthPx: 1 };
  canvas.polyline(clipArea(rect, outline), { ...edge, closed: true, fill: color, areaFill, behind });
}

interface Piece {
  points: Point[];
  stroke: ChartStroke;
}

/** Divides a line into parts with different formats. For example, forecasts are often dashed. */
function piecesOf(points: Point[], categories: readonly number[], series: CategorySeries): Piece[] {
  const { color, lineWidthPt: widthPt, dash, pointStrokes } = series;
  const stroke = { color, widthPt, dash };
  if (!pointStrokes) return [{ points, stroke }];
  const pieces: Piece[] = [];
  for (const [at, point] of points.entries()) {
    const from = points[at - 1];
    if (!from) continue;
    const own = pointStrokes[categories[at] ?? -1];
    const leading = own ? { color, widthPt, ...own } : stroke;
    const last = pieces.at(-1);
    if (last && isSameStroke(last.stroke, leading)) last.points.push(point);
    else pieces.push({ points: [from, point], stroke: leading });
  }
  return pieces;
}

function isSameStroke(one: ChartStroke, other: ChartStroke): boolean {
  return one.color === other.color && one.widthPt === other.widthPt && one.dash === other.dash;
}
