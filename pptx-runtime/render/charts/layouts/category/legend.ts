/** The legend of a category chart, which honours the legend's own font, overlay and manual layout. */
import { clamp } from "../../../../../shared/index.ts";
import type { Point } from "../../../geometry/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { axisLabelStyle, RIGHT_OVERHANG } from "../../elements/axes.ts";
import {
  drawLegend,
  isRowLegend,
  LEGEND_LINE_HEIGHT,
  LEGEND_PLOT_GAP,
  type Legend,
  legendColumnHeight,
  legendRowOrigin,
  legendRowWidth,
  seriesColumnWidth,
  seriesEntries,
} from "../../elements/legend.ts";
import type { CategoryPlot } from "./plot.ts";

export function drawCategoryChartLegend(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { model } = canvas;
  if (!model.legendPos) return;
  const legend = { entries: seriesEntries(model), style: plot.reserves.legendStyle };
  const block = isRowLegend(model.legendPos) ? rowBlock(canvas, legend) : columnBlock(canvas, plot, legend);
  drawLegend(canvas, legend, applyLayout(canvas, block));
}

function rowBlock(canvas: ChartCanvas, legend: Legend): PxRect {
  const [x, y] = legendRowOrigin(canvas, legend, canvas.margin);
  return { x, y, w: legendRowWidth(canvas, legend), h: LEGEND_LINE_HEIGHT * legend.style.fontSizePx };
}

function columnBlock(canvas: ChartCanvas, plot: CategoryPlot, legend: Legend): PxRect {
  const { rect } = plot;
  const [w, h] = [seriesColumnWidth(canvas, legend.style), legendColumnHeight(legend)];
  const y = canvas.model.legendPos === "tr" ? rect.y : Math.max(rect.y + (rect.h - h) / 2, canvas.margin);
  return { x: columnX(canvas, plot, w), y, w, h };
}

function columnX(canvas: ChartCanvas, { rect, secondary, reserves }: CategoryPlot, width: number): number {
  const { model, margin } = canvas;
  if (model.legendPos === "l") return margin;
  if (!model.legendOverlay) {
    return rect.x + rect.w + LEGEND_PLOT_GAP + (secondary ? reserves.secondaryWidth + LEGEND_PLOT_GAP : 0);
  }
  const nudge = secondary ? 6 : LEGEND_PLOT_GAP - RIGHT_OVERHANG * axisLabelStyle(canvas, model.valAxis).fontSizePx;
  return Math.max(canvas.w - margin - width + nudge, rect.x + 4);
}

/** Moves the block as a manual layout says, and keeps it inside the margin in any case. */
function applyLayout({ model, margin, w, h }: ChartCanvas, block: PxRect): Point {
  const layout = model.legendLayout ?? {};
  const place = (automatic: number, length: number, extent: number, fraction?: number, mode?: string) => {
    const wanted = fraction === undefined ? automatic : (mode === "edge" ? 0 : automatic) + fraction * extent;
    return clamp(wanted, margin, Math.max(extent - length - margin, margin));
  };
  return [place(block.x, block.w, w, layout.x, layout.xMode), place(block.y, block.h, h, layout.y, layout.yMode)];
}
