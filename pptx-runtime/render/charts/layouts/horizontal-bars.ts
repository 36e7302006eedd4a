/** Bars that run across: categories up the left side, values along the bottom. */
import { clamp } from "../../../../shared/index.ts";
import type { Point } from "../../geometry/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { pointColor } from "../defaults.ts";
import {
  axisLabelStyle,
  axisTitle,
  drawAxisLine,
  drawBottomTitle,
  drawLeftTitle,
  placedPlot,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  showsLabels,
  TOP_OVERHANG,
  tickText,
} from "../elements/axes.ts";
import { arrangeBars, drawBar, MIN_BAR_LENGTH } from "../elements/bars.ts";
import { dataLabel, labelBar } from "../elements/data-labels.ts";
import { majorGridStroke } from "../elements/grid-strokes.ts";
import { areaBesideLegend, drawLegend, measureLegend, seriesEntries } from "../elements/legend.ts";
import { shortened, wrapToWidth } from "../elements/wrap.ts";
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
/** Of the category labels, as a share of the chart. */
const MAX_LABEL_ROOM = 0.4;
const LINE_HEIGHT = 1.2;
/** In font sizes. */
const TICK_LABEL_DROP = 0.75;

export function layOutHorizontalBars(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  if (!model.series.some(hasValues)) return false;
  const size = axisLabelStyle(canvas, model.valAxis).fontSizePx;
  const legend = measureLegend(canvas, seriesEntries(model));
  const area = areaBesideLegend(canvas, legend);
  const categoryTitle = axisTitle(canvas, model.catAxis, "side");
  const valueTitle = axisTitle(canvas, model.valAxis, "bottom");
  const automatic = plotBetween(
    area.left + (categoryTitle?.band ?? 0) + categoryLabelRoom(canvas) + CATEGORY_LABEL_GAP,
    area.top + TOP_OVERHANG * size,
    area.right - Math.max(RIGHT_OVERHANG * size, reservesLabels(model.valAxis) ? valueLabelWidth(canvas) / 2 : 0),
    area.bottom - (reservesLabels(model.valAxis) ? 2 * size : 0) - (valueTitle?.band ?? 0),
  );
  const rect = placedPlot(canvas, automatic);
  const plot = barPlot(canvas, rect, size);

  drawValueTicks(canvas, plot);
  drawAxisLines(canvas, plot);
  if (showsLabels(model.catAxis)) drawCategoryLabels(canvas, plot);
  if (categoryTitle) drawLeftTitle(canvas, categoryTitle, rect, area.left);
  if (valueTitle) drawBottomTitle(canvas, valueTitle, rect, area.bottom);
  drawBars(canvas, plot);
  drawLegend(canvas, legend);
  return true;
}

function categoryLabelRoom(canvas: ChartCanvas): number {
  const { catAxis, categories } = canvas.model;
  if (!reservesLabels(catAxis)) return 0;
  return Math.min(canvas.widest(categories, axisLabelStyle(canvas, catAxis)), MAX_LABEL_ROOM * canvas.w);
}

function valueLabelWidth(canvas: ChartCanvas): number {
  const { model } = canvas;
  const { min, max } = dataRange(model, model.series);
  const ends = [min, max].map((end) => tickText(model, Math.round(end)));
  return canvas.widest(ends, axisLabelStyle(canvas, model.valAxis));
}

function barPlot(canvas: ChartCanvas, rect: PxRect, labelSize: number): BarPlot {
  const { model } = canvas;
  const scale = axisScale(dataRange(model, model.series), plottedAxis(model), {
    legacy: true,
    majorUnit: plottedAxis(model).majorUnit,
    maxIntervals: clamp(Math.floor(rect.w / (valueLabelWidth(canvas) + 1.2 * labelSize)), 2, 10),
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
  const grid = majorGridStroke(canvas, model.valAxis);
  const bottom = rect.y + rect.h;
  for (const [index, tick] of scale.ticks.entries()) {
    const x = xOf(tick);
    if (grid && index > 0) canvas.gridLine([x, rect.y], [x, bottom], grid);
    if (showsLabels(model.valAxis))
      canvas.label(tickText(model, tick), [x, bottom + TICK_LABEL_DROP * style.fontSizePx], style, "middle");
  }
}

/** The categories' axis stands where the values' is crossed: at zero, or at the end nearer to it. */
function drawAxisLines(canvas: ChartCanvas, { rect, scale, xOf, slotHeight }: BarPlot): void {
  const { catAxis, valAxis, categories } = canvas.model;
  const bottom = rect.y + rect.h;
  const zeroX = xOf(clamp(0, scale.min, scale.max));
  const up: [Point, Point] = [
    [zeroX, rect.y],
    [zeroX, bottom],
  ];
  const across: [Point, Point] = [
    [rect.x, bottom],
    [rect.x + rect.w, bottom],
  ];
  const edges = Array.from({ length: Math.max(categories.length, 1) + 1 }, (_, at): Point => {
    return [zeroX, rect.y + at * slotHeight];
  });
  const ticks = scale.ticks.map((tick): Point => [xOf(tick), bottom]);
  drawAxisLine(canvas, catAxis, up, edges, [-1, 0]);
  drawAxisLine(canvas, valAxis, across, ticks, [0, 1]);
}

function drawCategoryLabels(canvas: ChartCanvas, { rect, slotTop, slotHeight }: BarPlot): void {
  const style = axisLabelStyle(canvas, canvas.model.catAxis);
  const lineHeight = LINE_HEIGHT * style.fontSizePx;
  const mostLines = Math.max(Math.floor(slotHeight / lineHeight), 1);
  // A plot that the chart places itself may leave more room, or less.
  const room = Math.max(categoryLabelRoom(canvas), rect.x - CATEGORY_LABEL_GAP - canvas.margin);
  const measure = (text: string) => canvas.measure(text, style);
  for (const [category, text] of canvas.model.categories.entries()) {
    const lines = shortened(wrapToWidth(text, room + 1, measure), mostLines, room, measure);
    for (const [index, line] of lines.entries()) {
      const y = slotTop(category) + slotHeight / 2 + (index - (lines.length - 1) / 2) * lineHeight;
      canvas.labelBeside(line, [rect.x - CATEGORY_LABEL_GAP, y], style, "end");
    }
  }
}

function drawBars(canvas: ChartCanvas, { scale, slotTop, slotHeight, xOf }: BarPlot): void {
  const { model } = canvas;
  const plotted = plottedValues(model, model.series);
  const series = model.series.map((one, index) => ({ index, values: plotted(one) }));
  for (const { seriesIndex, category, offset, thickness, value, from, to } of arrangeBars(model, series, scale)) {
    const [left, right] = [Math.min(xOf(from), xOf(to)), Math.max(xOf(from), xOf(to))];
    const y = slotTop(category) + (1 - offset - thickness) * slotHeight;
    const h = thickness * slotHeight;
    const color = pointColor(model, seriesIndex, category);
    drawBar(canvas, seriesIndex, { x: left, y, w: Math.max(right - left, MIN_BAR_LENGTH), h, color });

    const label = dataLabel(canvas, seriesIndex, category);
    if (!label) continue;
    const ends: [Point, Point] = [
      [left, y + h / 2],
      [right, y + h / 2],
    ];
    const pointsRight = model.valAxis?.reversed ? value < 0 : value >= 0;
    const automatic = isStacked(model) ? "ctr" : "outEnd";
    if (pointsRight) labelBar(canvas, label, ends, "right", automatic);
    else labelBar(canvas, label, [ends[1], ends[0]], "left", automatic);
  }
}
