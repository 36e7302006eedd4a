import type { ChartCanvas } from "../../canvas.ts";
import { pointColor } from "../../defaults.ts";
import { arrangeBars, MIN_BAR_LENGTH } from "../../elements/bars.ts";
import { drawPointLabel } from "../../elements/data-labels.ts";
import { isStacked } from "../../series-values.ts";
import type { CategoryPlot } from "./plot.ts";

/** Stacked columns have their labels inside, clustered ones beyond their tips. */
export function drawColumns(canvas: ChartCanvas, { series, primary, depth, slotWidth, xOf }: CategoryPlot): void {
  const { model } = canvas;
  const columns = series.filter(({ kind }) => kind === "bar").map(({ index, plotted }) => ({ index, values: plotted }));
  for (const { seriesIndex, category, offset, thickness, value, from, to } of arrangeBars(model, columns, primary)) {
    const [fromY, toY] = [primary.yOf(from), primary.yOf(to)];
    const [top, bottom] = [Math.min(fromY, toY), Math.max(fromY, toY)];
    const [x, w] = [xOf(category, offset), thickness * slotWidth];
    const color = pointColor(model, seriesIndex, category);
    canvas.node.bars.push({ x, y: top, w, h: Math.max(bottom - top, MIN_BAR_LENGTH), color });

    const pointsUp = model.valAxis?.reversed ? value < 0 : value >= 0;
    if (isStacked(model)) drawPointLabel(canvas, seriesIndex, category, [x + w / 2, (top + bottom) / 2], "inside");
    else if (pointsUp) drawPointLabel(canvas, seriesIndex, category, [x + w / 2, top - depth], "aboveColumn");
    else drawPointLabel(canvas, seriesIndex, category, [x + w / 2, bottom + depth], "belowColumn");
  }
}
