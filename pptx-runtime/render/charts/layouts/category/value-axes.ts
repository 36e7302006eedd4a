/** The back wall of a category chart with its value grid, and the axes on either side. */
import type { Point } from "../../../../../ooxml/drawing/portable.ts";
import { compact } from "../../../../../shared/index.ts";
import type { ChartCanvas, GridStroke } from "../../canvas.ts";
import {
  axisLabelStyle,
  drawAxisLine,
  labelledTicks,
  MIN_LABEL_PITCH,
  showsLabels,
  tickStyle,
  tickText,
} from "../../elements/axes.ts";
import { drawSideTitle } from "../../elements/axis-titles.ts";
import { majorGridStroke, minorGridStroke, strokeWidth } from "../../elements/grid-strokes.ts";
import { plottedAxis, secondGroupView } from "../../series-values.ts";
import { type AxisScale, usableUnit } from "../../ticks.ts";
import { type CategoryPlot, crossingY } from "./plot.ts";

/** Adds the rectangle of the plot. The slide builder adds its fill, since that may be a picture. */
export function drawPlotRect(canvas: ChartCanvas, { wall }: CategoryPlot): void {
  const { plotFill, plotBorder } = canvas.model;
  if (!plotFill && !plotBorder) return;
  const borderWidthPx = strokeWidth(canvas, plotBorder?.widthEmu);
  canvas.node.plotRect = compact({ ...wall, borderColor: plotBorder?.color, borderWidthPx });
}

export function drawValueTicks(canvas: ChartCanvas, { wall, depth, primary, reserves }: CategoryPlot): void {
  const { model } = canvas;
  const axis = model.valAxis;
  const yOnWall = (value: number) => primary.yOf(value) - depth;
  const drawGrid = (values: readonly number[], stroke: GridStroke) => {
    for (const y of values.map(yOnWall)) canvas.gridLine([wall.x, y], [wall.x + wall.w, y], stroke);
  };
  const [minor, major] = [minorGridStroke(canvas, axis), majorGridStroke(canvas, axis)];
  if (minor) drawGrid(minorTicks(primary, plottedAxis(model).minorUnit), minor);
  if (major) drawGrid(primary.ticks, major);

  if (!showsLabels(axis)) return;
  const style = axisLabelStyle(canvas, axis);
  const gap = reserves.valueLabelGap;
  for (const tick of labelledTicks(primary.ticks, yOnWall, MIN_LABEL_PITCH * style.fontSizePx)) {
    const y = yOnWall(tick);
    const [text, look] = [tickText(model, tick), tickStyle(style, axis, tick)];
    if (reserves.valueSide.labels) canvas.labelBeside(text, [wall.x + wall.w + gap, y], look);
    else canvas.labelBeside(text, [wall.x - gap, y], look, "end");
  }
}

/** The minor ticks, without the ends of the axis and the places of major ticks. */
function minorTicks({ min, max, step, ticks, logBase }: AxisScale, minorUnit: number | undefined): number[] {
  if (ticks.length === 0) return [];
  if (logBase !== undefined) {
    const multiples = Array.from({ length: Math.min(Math.ceil(logBase) - 2, 8) }, (_, at) => at + 2);
    return ticks.flatMap((tick) => multiples.map((multiple) => multiple * tick)).filter((value) => value < max);
  }
  const minorStep = usableUnit(minorUnit, max - min) ?? step / 5;
  const length = Math.floor((max - min) / minorStep - 1e-6);
  return Array.from({ length }, (_, index) => (index + 1) * minorStep)
    .filter((distance) => Math.min(distance % step, step - (distance % step)) >= minorStep * 1e-3)
    .map((distance) => min + distance);
}

export function drawAxisLines(canvas: ChartCanvas, plot: CategoryPlot): void {
  const { rect, wall, primary, depth, reserves } = plot;
  const { catAxis, valAxis } = canvas.model;
  const y = crossingY(plot);
  const edges = plot.marks.map((mark): Point => [plot.markX(mark), y]);
  const across: [Point, Point] = [
    [rect.x, y],
    [rect.x + rect.w, y],
  ];
  const x = reserves.valueSide.line ? wall.x + wall.w : wall.x;
  const up: [Point, Point] = [
    [x, wall.y],
    [x, wall.y + wall.h],
  ];
  drawAxisLine(canvas, catAxis, across, edges, [0, reserves.labelsOnTop ? -1 : 1]);
  const ticks = primary.ticks.map((tick): Point => [x, primary.yOf(tick) - depth]);
  drawAxisLine(canvas, valAxis, up, ticks, [reserves.valueSide.line ? 1 : -1, 0]);
}

export function drawSecondaryAxis(canvas: ChartCanvas, { rect, secondary, reserves }: CategoryPlot): void {
  if (!secondary) return;
  const { model } = canvas;
  const x = rect.x + rect.w;
  const up: [Point, Point] = [
    [x, rect.y],
    [x, rect.y + rect.h],
  ];
  const ticks = secondary.ticks.map((tick): Point => [x, secondary.yOf(tick)]);
  drawAxisLine(canvas, model.valAxis2, up, ticks, [1, 0]);
  const view = secondGroupView(model, true);
  const style = axisLabelStyle(canvas, model.valAxis2);
  if (reserves.secondaryTitle) drawSideTitle(canvas, reserves.secondaryTitle, rect, reserves.area, true);
  if (!showsLabels(model.valAxis2)) return;
  for (const tick of labelledTicks(secondary.ticks, secondary.yOf, MIN_LABEL_PITCH * style.fontSizePx))
    canvas.labelBeside(tickText(view, tick), [x + 6, secondary.yOf(tick)], tickStyle(style, model.valAxis2, tick));
}
