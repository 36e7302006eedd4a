import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import type { ChartModel } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { pointColor } from "../../defaults.ts";
import { arrangeBars, drawBar, drawSeriesLines, MIN_BAR_LENGTH } from "../../elements/bars.ts";
import { dataLabel, labelBar } from "../../elements/data-labels.ts";
import { drawErrorBars } from "../../elements/error-bars.ts";
import { barGroups, isStacked, secondGroupView } from "../../series-values.ts";
import { crossingValue } from "../../ticks.ts";
import { axisOf, type CategoryPlot, type ValueAxis } from "./plot.ts";
import type { CategorySeries } from "./series.ts";

/** The minimum width in pixels, so that the column of a single day is visible on an axis of years. */
const MIN_BAR_WIDTH = 1;

export function drawColumns(canvas: ChartCanvas, plot: CategoryPlot): void {
  const columns = plot.series.filter(({ kind }) => kind === "bar");
  const [firstGroup, secondGroup] = barGroups(columns);
  drawGroup(canvas, plot, canvas.model, firstGroup, plot.primary);
  const [first] = secondGroup;
  if (first)
    drawGroup(canvas, plot, secondGroupView(canvas.model, first.onSecondary), secondGroup, axisOf(plot, first));
}

/**
 * Draws columns with their labels. By default, these are inside stacked columns, and beyond the ends of clustered ones.
 */
function drawGroup(
  canvas: ChartCanvas,
  { rect, depth, slotWidth, xOf }: CategoryPlot,
  model: ChartModel,
  series: readonly CategorySeries[],
  axis: ValueAxis,
): void {
  const base = isStacked(model) ? 0 : crossingValue(axis, model.catAxis);
  const columns = series.map(({ index, plotted }) => ({ index, values: plotted }));
  drawSeriesLines(canvas, model, columns, axis, ({ category, offset, thickness, to }) => {
    const [x, y] = [xOf(category, offset), axis.yOf(to)];
    return [
      [x, y],
      [x + thickness * slotWidth, y],
    ];
  });
  for (const bar of arrangeBars(model, columns, axis)) {
    const { seriesIndex, category, offset, thickness, value, from, to } = bar;
    const [fromY, toY] = [axis.yOf(from), axis.yOf(to)];
    const [top, bottom] = [Math.min(fromY, toY), Math.max(fromY, toY)];
    const [x, w] = [xOf(category, offset), Math.max(thickness * slotWidth, MIN_BAR_WIDTH)];
    const color = pointColor(model, seriesIndex, category);
    drawBar(canvas, bar, { x, y: top, w, h: Math.max(bottom - top, MIN_BAR_LENGTH), color });
    const reached = isStacked(model) ? to : value;
    drawErrorBars(canvas, rect, seriesIndex, category, reached, (end) => [x + w / 2, axis.yOf(end)]);

    const pointsUp = model.valAxis?.reversed ? value < base : value >= base;
    const label = dataLabel(canvas, seriesIndex, category);
    if (!label) continue;
    const upper: Point = [x + w / 2, isStacked(model) ? top : top - depth];
    const lower: Point = [x + w / 2, bottom];
    const automatic = isStacked(model) ? "ctr" : "outEnd";
    if (pointsUp) labelBar(canvas, label, [lower, upper], "over", automatic);
    else labelBar(canvas, label, [upper, lower], "under", automatic);
  }
}
