/** Columns, lines and areas over a horizontal category axis, alone or combined, and stock charts. */
import type { ChartCanvas } from "../../canvas.ts";
import { drawAxisTitles } from "../../elements/axis-titles.ts";
import { drawLegend } from "../../elements/legend.ts";
import { hasValues } from "../../series-values.ts";
import { drawPointsOver } from "../points-over.ts";
import { drawCategoryAxis } from "./category-axis.ts";
import { drawColumns } from "./columns.ts";
import { drawLinesAndAreas } from "./lines.ts";
import { placePlot } from "./plot.ts";
import { classifySeries } from "./series.ts";
import { drawDropLines, drawRanges } from "./stock.ts";
import { drawTrends } from "./trends.ts";
import { drawAxisLines, drawPlotRect, drawSecondaryAxis, drawValueTicks } from "./value-axes.ts";

export function layOutCategoryChart(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  if (!model.series.some(hasValues)) return false;
  const plot = placePlot(canvas, classifySeries(model));

  drawPlotRect(canvas, plot);
  drawValueTicks(canvas, plot);
  drawAxisLines(canvas, plot);
  drawSecondaryAxis(canvas, plot);
  const { titles, area, valueSide, labelsOnTop } = plot.reserves;
  drawAxisTitles(canvas, titles, plot.rect, area, { onRight: valueSide.labels, onTop: labelsOnTop });
  drawCategoryAxis(canvas, plot);
  drawColumns(canvas, plot);
  if (model.stock) drawRanges(canvas, plot, model.stock);
  drawLinesAndAreas(canvas, plot);
  if (model.stock?.dropLines) drawDropLines(canvas, plot, model.stock.dropLines);
  drawTrends(canvas, plot);
  drawPointsOver(canvas, plot.rect, {
    xOf: (place) => plot.labelX(place - 1),
    yOf: plot.primary.yOf,
  });
  drawLegend(canvas, plot.reserves.legend);
  return true;
}
