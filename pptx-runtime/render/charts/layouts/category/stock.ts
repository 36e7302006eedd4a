/**
 * Draws the lines and boxes that connect the points of a category: high-low lines, drop lines, and boxes from the first
 * series to the last. In a stock chart the series are (open,) high, low and close.
 */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { clamp, EMU_PER_PT, maxOf, minOf } from "../../../../../shared/index.ts";
import type { ChartStock, ChartStroke } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { automaticColor } from "../../defaults.ts";
import { gapRatio } from "../../elements/bars.ts";
import { isStacked } from "../../series-values.ts";
import { axisOf, type CategoryPlot } from "./plot.ts";
import type { CategorySeries } from "./series.ts";

const UP_FILL = "#FFFFFF";
const DOWN_FILL = "#404040";

interface JoinedPoints {
  x: number;
  /** The values by series, cut off at the ends of the axis. */
  values: readonly (number | undefined)[];
  present: readonly number[];
}

export function drawRanges(canvas: ChartCanvas, plot: CategoryPlot, stock: ChartStock): void {
  const series = joinedSeries(plot);
  const [first] = series;
  if (!first) return;
  const { yOf } = axisOf(plot, first);
  const hasBoxes = stock.upDownBars && series.length >= (first.fromStock ? 4 : 2);
  const width = plot.slotWidth / (1 + gapRatio(stock));
  const { color = automaticColor(canvas.model), widthPt } = stock.hiLowStroke ?? {};
  for (const { x, values, present } of joinedPoints(canvas, plot, series)) {
    if (present.length < 2) continue;
    const [top, bottom] = [yOf(maxOf(present, -Infinity)), yOf(minOf(present, Infinity))];
    if (stock.hiLowLines) canvas.axisLine([x, top], [x, bottom], color, widthPt && canvas.pt(widthPt));

    const [open, close] = [values[0], values.at(-1)];
    if (!hasBoxes || open === undefined || close === undefined || open === close) continue;
    const [isUp, openY, closeY] = [close > open, yOf(open), yOf(close)];
    const { fill = isUp ? UP_FILL : DOWN_FILL, outline } = (isUp ? stock.upBar : stock.downBar) ?? {};
    const box = { x: x - width / 2, y: Math.min(openY, closeY), w: width, h: Math.abs(openY - closeY) };
    canvas.outline(box, outline ?? { color: automaticColor(canvas.model), widthEmu: EMU_PER_PT }, fill);
  }
}

export function drawDropLines(canvas: ChartCanvas, plot: CategoryPlot, stroke: ChartStroke): void {
  const series = joinedSeries(plot);
  const [first] = series;
  if (!first) return;
  const { yOf, crossingY } = axisOf(plot, first);
  for (const { x, present } of joinedPoints(canvas, plot, series)) {
    if (present.length === 0) continue;
    const ends: Point[] = [
      [x, yOf(maxOf(present, -Infinity))],
      [x, crossingY],
    ];
    canvas.stroke(ends, stroke);
  }
}

function joinedSeries({ series }: CategoryPlot): CategorySeries[] {
  return series.filter(({ joined }) => joined);
}

function joinedPoints(canvas: ChartCanvas, plot: CategoryPlot, series: readonly CategorySeries[]): JoinedPoints[] {
  const [first] = series;
  if (!first) return [];
  const { min, max } = axisOf(plot, first);
  const piles = isStacked(canvas.model) && first.stacks;
  return plot.order.map((category) => {
    let total = 0;
    const values = series.map(({ plotted }) => {
      const value = plotted[category];
      if (value === undefined) return undefined;
      total += value;
      return clamp(piles ? total : value, min, max);
    });
    return { x: plot.xOf(category), values, present: values.filter((value) => value !== undefined) };
  });
}
