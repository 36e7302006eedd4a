/** Charts with horizontal bars: the categories are on the left, and the values at the bottom. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../shared/index.ts";
import type { ChartCategoryGroup, ChartModel, ChartSeriesModel } from "../../../file/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { pointColor } from "../defaults.ts";
import {
  type AxisSide,
  axisLabelStyle,
  axisSide,
  axisStroke,
  drawAxisLine,
  GROUP_BAND,
  labelledTicks,
  placedPlot,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  showsLabels,
  TOP_OVERHANG,
  tickStyle,
  tickText,
} from "../elements/axes.ts";
import { axisTitle, drawAxisTitles } from "../elements/axis-titles.ts";
import { arrangeBars, drawBar, drawSeriesLines, MIN_BAR_LENGTH } from "../elements/bars.ts";
import { LABEL_PITCH } from "../elements/category-labels.ts";
import { dataLabel, labelBar } from "../elements/data-labels.ts";
import { drawErrorBars } from "../elements/error-bars.ts";
import { majorGridStroke } from "../elements/grid-strokes.ts";
import { areaBesideLegend, drawLegend, legendEntries, measureLegend } from "../elements/legend.ts";
import { drawTrendlines } from "../elements/trendlines.ts";
import { shortened, withEllipsis, wrapToWidth } from "../elements/wrap.ts";
import {
  barGroups,
  dataRange,
  hasValues,
  isPercentStacked,
  isStacked,
  plottedAxis,
  plottedValues,
  rangeWithSecondGroup,
  secondGroupView,
  slotCount,
} from "../series-values.ts";
import { type AxisScale, axisScale, crossingValue, fractionOf, type ValueRange } from "../ticks.ts";
import { samplesOf } from "../trend-fit.ts";
import { drawPointsOver } from "./points-over.ts";

/** The sides of the axes: whether the values' is on top, and the categories' on the right. */
interface Sides {
  valueSide: AxisSide;
  categorySide: AxisSide;
}

interface ValueAxis {
  scale: AxisScale;
  xOf(value: number): number;
}

interface BarPlot extends Sides, ValueAxis {
  rect: PxRect;
  slotHeight: number;
  slotTop(category: number): number;
  /** The secondary axis, on the side opposite the other. */
  secondary?: ValueAxis;
}

const CATEGORY_LABEL_GAP = 8;
/** The maximum width of the category labels, relative to the chart's width. */
const MAX_LABEL_ROOM = 0.4;
const LINE_HEIGHT = 1.2;
/** The distance between the axis and its labels, in font sizes. */
const TICK_LABEL_DROP = 0.75;
/** The gap between adjacent numbers, in font sizes. */
const LABEL_SPACE = 0.25;

export function layOutHorizontalBars(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  if (!model.series.some(hasValues)) return false;
  const size = axisLabelStyle(canvas, model.valAxis).fontSizePx;
  const legend = measureLegend(canvas, legendEntries(model));
  const area = areaBesideLegend(canvas, legend);
  const categoryTitle = axisTitle(canvas, model.catAxis, "side");
  const valueTitle = axisTitle(canvas, model.valAxis, "bottom");
  const valueSide = axisSide(model.valAxis, model.catAxis);
  const categorySide = axisSide(model.catAxis, model.valAxis);
  const categoryRoom =
    (categoryTitle?.band ?? 0) +
    categoryLabelRoom(canvas) +
    groupBand(canvas) * groupsOf(canvas).length +
    CATEGORY_LABEL_GAP;
  const overhang = Math.max(RIGHT_OVERHANG * size, reservesLabels(model.valAxis) ? valueLabelWidth(canvas) / 2 : 0);
  const valueRoom = (reservesLabels(model.valAxis) ? 2 * size : 0) + (valueTitle?.band ?? 0);
  const [left, right] = categorySide.labels ? [overhang, categoryRoom] : [categoryRoom, overhang];
  const showsSecondary = hasSecondary(model) && reservesLabels(model.valAxis2);
  const opposite = (showsSecondary ? 2 : TOP_OVERHANG) * size;
  const [above, below] = valueSide.labels ? [valueRoom, opposite] : [opposite, valueRoom];
  const automatic = plotBetween(area.left + left, area.top + above, area.right - right, area.bottom - below);
  const rect = placedPlot(canvas, automatic);
  const plot = { ...barPlot(canvas, rect, size), valueSide, categorySide };

  drawValueTicks(canvas, plot);
  drawAxisLines(canvas, plot);
  if (showsLabels(model.catAxis)) {
    drawCategoryLabels(canvas, plot);
    drawGroups(canvas, plot);
  }
  const titles = { left: categoryTitle, bottom: valueTitle };
  drawAxisTitles(canvas, titles, rect, area, { onRight: categorySide.labels, onTop: valueSide.labels });
  drawBars(canvas, plot);
  drawBarTrends(canvas, plot);
  const step = plot.slotTop(1) - plot.slotTop(0);
  drawPointsOver(canvas, rect, {
    xOf: plot.xOf,
    yOf: (place) => plot.slotTop(0) + plot.slotHeight / 2 + (place - 1) * step,
  });
  drawLegend(canvas, legend);
  return true;
}

function categoryLabelRoom(canvas: ChartCanvas): number {
  const { catAxis, categories } = canvas.model;
  if (!reservesLabels(catAxis)) return 0;
  return Math.min(canvas.widest(categories, axisLabelStyle(canvas, catAxis)), MAX_LABEL_ROOM * canvas.w);
}

function groupsOf({ model }: ChartCanvas): readonly ChartCategoryGroup[][] {
  return reservesLabels(model.catAxis) ? (model.categoryGroups ?? []) : [];
}

function groupBand(canvas: ChartCanvas): number {
  return GROUP_BAND * axisLabelStyle(canvas, canvas.model.catAxis).fontSizePx;
}

function barSeries({ series }: ChartModel): ChartSeriesModel[] {
  return series.filter(({ plotKind }) => plotKind !== "scatter");
}

function hasSecondary(model: ChartModel): boolean {
  const bars = barSeries(model);
  const onSecondary = bars.filter(({ secondaryAxis }) => secondaryAxis);
  return onSecondary.some(hasValues) && onSecondary.length < bars.length;
}

function primaryRange(model: ChartModel): ValueRange {
  const bars = barSeries(model);
  const [firstGroup, secondGroup] = barGroups(bars);
  const range = dataRange(model, firstGroup.length > 0 ? firstGroup : secondGroup);
  return hasSecondary(model) ? range : rangeWithSecondGroup(model, range, secondGroup);
}

function valueLabelWidth(canvas: ChartCanvas): number {
  const { model } = canvas;
  const { min, max } = primaryRange(model);
  const ends = [min, max].map((end) => tickText(model, Math.round(end)));
  return canvas.widest(ends, axisLabelStyle(canvas, model.valAxis));
}

function barPlot(canvas: ChartCanvas, rect: PxRect, labelSize: number): Omit<BarPlot, keyof Sides> {
  const { model } = canvas;
  const maxIntervals = clamp(Math.floor(rect.w / (valueLabelWidth(canvas) + 1.2 * labelSize)), 2, 10);
  const axisAlong = (view: ChartModel, range: ValueRange): ValueAxis => {
    const { majorUnit } = plottedAxis(view);
    const rule = { legacy: true, majorUnit, maxIntervals, fixedEnds: isPercentStacked(view) };
    const scale = axisScale(range, plottedAxis(view), rule);
    return {
      scale,
      xOf(value) {
        const fraction = fractionOf(scale, value);
        return rect.x + rect.w * (view.valAxis?.reversed ? 1 - fraction : fraction);
      },
    };
  };
  const other = hasSecondary(model) ? secondGroupView(model, true) : undefined;
  const onSecondary = barSeries(model).filter(({ secondaryAxis }) => secondaryAxis);
  const count = slotCount(model);
  const slotHeight = rect.h / count;
  return {
    rect,
    ...axisAlong(model, primaryRange(model)),
    secondary: other && axisAlong(other, dataRange(other, onSecondary)),
    slotHeight,
    slotTop: (category) => rect.y + (model.catAxis?.reversed ? category : count - 1 - category) * slotHeight,
  };
}

function drawValueTicks(canvas: ChartCanvas, { rect, scale, xOf, valueSide, secondary }: BarPlot): void {
  const { model } = canvas;
  const style = axisLabelStyle(canvas, model.valAxis);
  const grid = majorGridStroke(canvas, model.valAxis);
  const bottom = rect.y + rect.h;
  const topOf = (onTop: boolean, { fontSizePx }: LabelStyle) =>
    onTop ? rect.y - 1.5 * fontSizePx : bottom + TICK_LABEL_DROP * fontSizePx;
  const labelTop = topOf(valueSide.labels, style);
  if (grid) for (const x of scale.ticks.map(xOf)) canvas.gridLine([x, rect.y], [x, bottom], grid);
  const widest = canvas.widest(
    scale.ticks.map((tick) => tickText(model, tick)),
    style,
  );
  const labelled = labelledTicks(scale.ticks, xOf, widest + LABEL_SPACE * style.fontSizePx);
  for (const tick of showsLabels(model.valAxis) ? labelled : [])
    canvas.label(tickText(model, tick), [xOf(tick), labelTop], tickStyle(style, model.valAxis, tick), "middle");
  if (!secondary || !showsLabels(model.valAxis2)) return;
  const otherStyle = axisLabelStyle(canvas, model.valAxis2);
  const otherView = secondGroupView(model, true);
  for (const tick of secondary.scale.ticks) {
    const [text, look] = [tickText(otherView, tick), tickStyle(otherStyle, model.valAxis2, tick)];
    canvas.label(text, [secondary.xOf(tick), topOf(!valueSide.labels, otherStyle)], look, "middle");
  }
}

function drawAxisLines(canvas: ChartCanvas, plot: BarPlot): void {
  const { rect, scale, xOf, slotHeight, valueSide, categorySide } = plot;
  const { catAxis, valAxis } = canvas.model;
  const x = xOf(crossingValue(scale, catAxis));
  const y = valueSide.line ? rect.y : rect.y + rect.h;
  const up: [Point, Point] = [
    [x, rect.y],
    [x, rect.y + rect.h],
  ];
  const across: [Point, Point] = [
    [rect.x, y],
    [rect.x + rect.w, y],
  ];
  const edges = Array.from({ length: slotCount(canvas.model) + 1 }, (_, at): Point => {
    return [x, rect.y + at * slotHeight];
  });
  const ticks = scale.ticks.map((tick): Point => [xOf(tick), y]);
  drawAxisLine(canvas, catAxis, up, edges, [categorySide.line ? 1 : -1, 0]);
  drawAxisLine(canvas, valAxis, across, ticks, [0, valueSide.line ? -1 : 1]);
}

function drawCategoryLabels(canvas: ChartCanvas, { rect, slotTop, slotHeight, categorySide }: BarPlot): void {
  const style = axisLabelStyle(canvas, canvas.model.catAxis);
  const lineHeight = LINE_HEIGHT * style.fontSizePx;
  const every = canvas.model.catAxis?.tickLblSkip ?? Math.ceil((LABEL_PITCH * style.fontSizePx) / slotHeight);
  const maxLines = Math.max(Math.floor((every * slotHeight) / lineHeight), 1);
  // If the plot has a manual layout, the room beside it may be larger or smaller than usual.
  const onRight = categorySide.labels;
  const beside = (onRight ? canvas.w - rect.x - rect.w : rect.x) - CATEGORY_LABEL_GAP - canvas.margin;
  const room = Math.max(categoryLabelRoom(canvas), beside);
  const measure = (text: string) => canvas.measure(text, style);
  for (const [category, text] of canvas.model.categories.entries()) {
    if (category % every !== 0) continue;
    const lines = shortened(wrapToWidth(text, room + 1, measure), maxLines, room, measure);
    for (const [index, line] of lines.entries()) {
      const y = slotTop(category) + slotHeight / 2 + (index - (lines.length - 1) / 2) * lineHeight;
      if (onRight) canvas.labelBeside(line, [rect.x + rect.w + CATEGORY_LABEL_GAP, y], style);
      else canvas.labelBeside(line, [rect.x - CATEGORY_LABEL_GAP, y], style, "end");
    }
  }
}

/**
 * Draws the outer levels of categories next to the labels. Their names are rotated to read upwards, with lines between
 * them.
 */
function drawGroups(canvas: ChartCanvas, { rect, slotTop, slotHeight, categorySide }: BarPlot): void {
  const { catAxis } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const stroke = axisStroke(canvas, catAxis);
  const count = slotCount(canvas.model);
  const band = groupBand(canvas);
  const [edge, outward] = categorySide.labels ? [rect.x + rect.w, 1] : [rect.x, -1];
  const boundaryY = (boundary: number) =>
    catAxis?.reversed ? slotTop(0) + boundary * slotHeight : slotTop(0) + (1 - boundary) * slotHeight;
  for (const [level, groups] of groupsOf(canvas).entries()) {
    const inner = edge + outward * (CATEGORY_LABEL_GAP + categoryLabelRoom(canvas) + level * band);
    const left = outward > 0 ? inner + band - style.fontSizePx : inner - band;
    for (const [index, { label, start }] of groups.entries()) {
      const [from, to] = [boundaryY(start), boundaryY(groups[index + 1]?.start ?? count)];
      const room = Math.abs(to - from);
      const measure = (text: string) => canvas.measure(text, style);
      const shown = measure(label) > room ? withEllipsis(label, room, measure) : label;
      canvas.label(shown, [left, (from + to + measure(shown)) / 2], { ...style, rotationDeg: -90 });
      if (start > 0 && stroke) canvas.axisLine([edge, from], [inner + outward * band, from], stroke.color, 1);
    }
  }
}

function drawBars(canvas: ChartCanvas, plot: BarPlot): void {
  const { model } = canvas;
  const [firstGroup, secondGroup] = barGroups(barSeries(model));
  drawGroup(canvas, plot, model, firstGroup, plot);
  drawGroup(canvas, plot, secondGroupView(model, plot.secondary !== undefined), secondGroup, plot.secondary ?? plot);
}

function drawGroup(
  canvas: ChartCanvas,
  { rect, slotTop, slotHeight }: BarPlot,
  model: ChartModel,
  group: readonly ChartSeriesModel[],
  { scale, xOf }: ValueAxis,
): void {
  const plotted = plottedValues(model, group);
  const base = isStacked(model) ? 0 : crossingValue(scale, model.catAxis);
  const series = group.map((one) => ({ index: model.series.indexOf(one), values: plotted(one) }));
  drawSeriesLines(canvas, model, series, scale, ({ category, offset, thickness, to }) => {
    const [x, y] = [xOf(to), slotTop(category) + (1 - offset - thickness) * slotHeight];
    return [
      [x, y],
      [x, y + thickness * slotHeight],
    ];
  });
  for (const bar of arrangeBars(model, series, scale)) {
    const { seriesIndex, category, offset, thickness, value, from, to } = bar;
    const [left, right] = [Math.min(xOf(from), xOf(to)), Math.max(xOf(from), xOf(to))];
    const y = slotTop(category) + (1 - offset - thickness) * slotHeight;
    const h = thickness * slotHeight;
    const color = pointColor(model, seriesIndex, category);
    drawBar(canvas, bar, { x: left, y, w: Math.max(right - left, MIN_BAR_LENGTH), h, color });
    const reached = isStacked(model) ? to : value;
    drawErrorBars(canvas, rect, seriesIndex, category, reached, (end) => [xOf(end), y + h / 2]);

    const label = dataLabel(canvas, seriesIndex, category);
    if (!label) continue;
    const ends: [Point, Point] = [
      [left, y + h / 2],
      [right, y + h / 2],
    ];
    const pointsRight = model.valAxis?.reversed ? value < base : value >= base;
    const automatic = isStacked(model) ? "ctr" : "outEnd";
    if (pointsRight) labelBar(canvas, label, ends, "right", automatic);
    else labelBar(canvas, label, [ends[1], ends[0]], "left", automatic);
  }
}

/** Draws the trendlines of horizontal bars. The x values are the categories, counted from one. */
function drawBarTrends(canvas: ChartCanvas, { rect, slotTop, slotHeight, xOf }: BarPlot): void {
  const [first, step] = [slotTop(0) + slotHeight / 2, slotTop(1) - slotTop(0)];
  for (const [index, { values, trendlines, plotKind }] of canvas.model.series.entries()) {
    if (trendlines && plotKind !== "scatter")
      drawTrendlines(canvas, rect, index, samplesOf(values), ({ x, y }) => [xOf(y), first + (x - 1) * step]);
  }
}
