/** Bars that run across: categories up the left side, values along the bottom. */
import { clamp } from "../../../../shared/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { majorGridColor, pointColor } from "../defaults.ts";
import {
  axisLabelStyle,
  axisTitle,
  drawBottomAndLeftAxes,
  drawBottomTitle,
  drawLeftTitle,
  plainGridStroke,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  showsLabels,
  TOP_OVERHANG,
  tickText,
} from "../elements/axes.ts";
import { arrangeBars, MIN_BAR_LENGTH } from "../elements/bars.ts";
import { DATA_LABEL_SCALE, insideLabelColor, outsideLabelColor, valueLabel } from "../elements/data-labels.ts";
import { addSeriesLegend, areaBesideSeriesLegend } from "../elements/legend.ts";
import {
  dataRange,
  hasValues,
  isPercentStacked,
  isStacked,
  plottedAxis,
  plottedValues,
  slotCount,
} from "../series-values.ts";
import { type AxisScale, axisScale, fractionOf } from "../ticks.ts";

interface BarPlot {
  rect: PxRect;
  scale: AxisScale;
  slotHeight: number;
  slotTop(category: number): number;
  xOf(value: number): number;
}

const CATEGORY_LABEL_GAP = 8;
const TIP_LABEL_GAP = 4;
/** In font sizes. */
const TICK_LABEL_DROP = 0.75;

export function layOutHorizontalBars(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  if (!model.series.some(hasValues)) return false;
  const size = axisLabelStyle(canvas, model.valAxis).fontSizePx;
  const area = areaBesideSeriesLegend(canvas);
  const categoryTitle = axisTitle(canvas, model.catAxis, "side");
  const valueTitle = axisTitle(canvas, model.valAxis, "bottom");
  const rect = plotBetween(
    area.left + (categoryTitle?.band ?? 0) + categoryLabelRoom(canvas) + CATEGORY_LABEL_GAP,
    area.top + TOP_OVERHANG * size,
    area.right - RIGHT_OVERHANG * size,
    area.bottom - 2 * size - (valueTitle?.band ?? 0),
  );
  const plot = barPlot(canvas, rect, size);

  drawValueTicks(canvas, plot);
  drawBottomAndLeftAxes(canvas, rect);
  if (showsLabels(model.catAxis)) drawCategoryLabels(canvas, plot);
  if (categoryTitle) drawLeftTitle(canvas, categoryTitle, rect, area.left);
  if (valueTitle) drawBottomTitle(canvas, valueTitle, rect, area.bottom);
  drawBars(canvas, plot, DATA_LABEL_SCALE * size);
  // The first series is the lowest of its cluster, so the legend reads as the bars do.
  addSeriesLegend(canvas, rect, { reverse: true });
  return true;
}

function categoryLabelRoom(canvas: ChartCanvas): number {
  const { catAxis, categories } = canvas.model;
  if (!reservesLabels(catAxis)) return 0;
  return Math.min(canvas.widest(categories, axisLabelStyle(canvas, catAxis)), 0.35 * canvas.w);
}

function barPlot({ model, w }: ChartCanvas, rect: PxRect, labelSize: number): BarPlot {
  const scale = axisScale(dataRange(model, model.series), plottedAxis(model), {
    legacy: true,
    maxIntervals: clamp(Math.floor(w / (4.5 * labelSize)), 2, 8),
    fixedEnds: isPercentStacked(model),
  });
  const count = slotCount(model);
  const slotHeight = rect.h / count;
  return {
    rect,
    scale,
    slotHeight,
    slotTop: (category) => rect.y + (model.catAxis?.reversed ? category : count - 1 - category) * slotHeight,
    xOf(value) {
      const fraction = fractionOf(scale, value);
      return rect.x + rect.w * (model.valAxis?.reversed ? 1 - fraction : fraction);
    },
  };
}

function drawValueTicks(canvas: ChartCanvas, { rect, scale, xOf }: BarPlot): void {
  const { model } = canvas;
  const style = axisLabelStyle(canvas, model.valAxis);
  const gridColor = majorGridColor(model.valAxis, model);
  const bottom = rect.y + rect.h;
  for (const [index, tick] of scale.ticks.entries()) {
    const x = xOf(tick);
    if (gridColor && index > 0) canvas.gridLine([x, rect.y], [x, bottom], plainGridStroke(model.valAxis, gridColor));
    canvas.label(tickText(model, tick), [x, bottom + TICK_LABEL_DROP * style.fontSizePx], style, "middle");
  }
}

function drawCategoryLabels(canvas: ChartCanvas, { rect, slotTop, slotHeight }: BarPlot): void {
  const style = axisLabelStyle(canvas, canvas.model.catAxis);
  for (const [category, text] of canvas.model.categories.entries()) {
    canvas.labelBeside(text, [rect.x - CATEGORY_LABEL_GAP, slotTop(category) + slotHeight / 2], style, "end");
  }
}

function drawBars(canvas: ChartCanvas, { scale, slotTop, slotHeight, xOf }: BarPlot, labelSize: number): void {
  const { model } = canvas;
  const plotted = plottedValues(model, model.series);
  const series = model.series.map((one, index) => ({ index, values: plotted(one) }));
  const outside = { fontSizePx: labelSize, color: outsideLabelColor(model) };
  for (const { seriesIndex, category, offset, thickness, value, from, to } of arrangeBars(model, series, scale)) {
    const [left, right] = [Math.min(xOf(from), xOf(to)), Math.max(xOf(from), xOf(to))];
    const y = slotTop(category) + (1 - offset - thickness) * slotHeight;
    const h = thickness * slotHeight;
    const color = pointColor(model, seriesIndex, category);
    canvas.node.bars.push({ x: left, y, w: Math.max(right - left, MIN_BAR_LENGTH), h, color });

    const text = valueLabel(model, seriesIndex, category);
    if (text === undefined) continue;
    const inside = { fontSizePx: labelSize, color: insideLabelColor(model, seriesIndex) };
    const pointsRight = model.valAxis?.reversed ? value < 0 : value >= 0;
    if (isStacked(model)) canvas.labelBeside(text, [(left + right) / 2, y + h / 2], inside, "middle");
    else if (pointsRight) canvas.labelBeside(text, [right + TIP_LABEL_GAP, y + h / 2], outside);
    else canvas.labelBeside(text, [left - TIP_LABEL_GAP, y + h / 2], outside, "end");
  }
}
