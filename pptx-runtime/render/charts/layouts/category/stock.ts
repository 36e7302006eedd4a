/** The high-low lines and up and down boxes of a stock chart, whose series are (open,) high, low and close. */
import { clamp } from "../../../../../shared/index.ts";
import type { ChartStock } from "../../../../file/index.ts";
import type { Point } from "../../../geometry/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { gapRatio } from "../../elements/bars.ts";
import { axisOf, type CategoryPlot } from "./plot.ts";

const INK = "#000000";
const UP_FILL = "#FFFFFF";
const DOWN_FILL = "#404040";

export function drawStock(canvas: ChartCanvas, plot: CategoryPlot, stock: ChartStock): void {
  const series = plot.series.filter(({ fromStock }) => fromStock);
  const [first] = series;
  if (!first) return;
  const axis = axisOf(plot, first);
  const yOf = (price: number) => axis.yOf(clamp(price, axis.min, axis.max));
  const hasBoxes = stock.upDownBars && series.length >= 4;
  const halfWidth = plot.slotWidth / (1 + gapRatio(stock)) / 2;
  for (const category of plot.order) {
    const prices = series.map(({ values }) => values[category]);
    const present = prices.filter((price) => price !== undefined);
    if (present.length < 2) continue;
    const x = plot.xOf(category);
    if (stock.hiLowLines) canvas.axisLine([x, yOf(Math.max(...present))], [x, yOf(Math.min(...present))], INK);

    const [open, close] = [prices[0], prices.at(-1)];
    if (!hasBoxes || open === undefined || close === undefined || open === close) continue;
    const [high, low] = [yOf(Math.max(open, close)), yOf(Math.min(open, close))];
    const box: Point[] = [
      [x - halfWidth, high],
      [x + halfWidth, high],
      [x + halfWidth, low],
      [x - halfWidth, low],
    ];
    canvas.polyline(box, {
      color: INK,
      widthPx: canvas.axisWidth,
      closed: true,
      fill: close > open ? UP_FILL : DOWN_FILL,
    });
  }
}
