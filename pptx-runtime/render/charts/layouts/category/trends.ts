import type { ChartCanvas } from "../../canvas.ts";
import { drawTrendlines } from "../../elements/trendlines.ts";
import { samplesOf } from "../../trend-fit.ts";
import { axisOf, type CategoryPlot } from "./plot.ts";

/**
 * Draws the trendlines of a category chart. The x values are the slots, counted from one, or the days since the start
 * of a date axis.
 */
export function drawTrends(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { rect, order, xOf } = plot;
  const [firstCategory = 0] = order;
  const [start, first] = [xOf(firstCategory), canvas.model.categoryDates?.[firstCategory] ?? 1];
  const step = canvas.model.catAxis?.reversed ? -plot.slotWidth : plot.slotWidth;
  for (const series of plot.series) {
    if (!series.trendlines || series.kind === "scatter") continue;
    const { yOf } = axisOf(plot, series);
    const slots = series.values.map((_, category) => first + (xOf(category) - start) / step);
    const samples = samplesOf(series.values, slots).sort((a, b) => a.x - b.x);
    drawTrendlines(canvas, rect, series.index, samples, ({ x, y }) => [start + (x - first) * step, yOf(y)]);
  }
}
