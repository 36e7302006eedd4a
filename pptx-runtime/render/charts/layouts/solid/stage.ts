/** The floor and the walls for 3D columns and areas, with the labels, titles and legend around them. */
import { PathB } from "../../../../../ooxml/drawing/portable.ts";
import { compact } from "../../../../../shared/index.ts";
import type { ChartArea3D, ChartModel } from "../../../../file/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { majorGridColor, WALL_COLOR } from "../../defaults.ts";
import {
  axisLabelStyle,
  drawAxisLine,
  labelledTicks,
  placedPlot,
  reservesLabels,
  showsLabels,
  TOP_OVERHANG,
  tickStyle,
  tickText,
} from "../../elements/axes.ts";
import { type AxisTitles, drawAxisTitles, uprightAxisTitles } from "../../elements/axis-titles.ts";
import { categoryLabels, drawFittedLabels, fitCategoryLabels, type LabelFit } from "../../elements/category-labels.ts";
import { areaBesideLegend, type Insets, type Legend, type LegendEntry, measureLegend } from "../../elements/legend.ts";
import { dataRange, isPercentStacked, plottedAxis, slotCount } from "../../series-values.ts";
import { type AxisScale, axisScale, fractionOf } from "../../ticks.ts";
import { type Corner, fitSolid, MIN_SIZE, type Solid } from "./projection.ts";

interface StageFit {
  /** Depth for each unit of width. */
  depthRatio: number;
  hasCategoryBand: boolean;
  legend: readonly LegendEntry[];
}

interface Surroundings {
  legend?: Legend;
  /** The area that margin and legend leave. */
  area: Insets;
  titles: AxisTitles;
  /** The part of the area that titles and labels leave. */
  room: PxRect;
}

export interface Stage extends Surroundings, Solid {
  scale: AxisScale;
  labelFit: LabelFit;
  yOf(value: number): number;
}

/** Shading of the faces that are seen from above. */
export const TOP_SHADE = 0.82;
/** The minimum height of a face. A smaller one isn't drawn. */
export const MIN_FACE_HEIGHT = 0.5;
const LABEL_GAP = 6;
/** The least distance between the labels of an axis that leads up, in label sizes. */
const LABEL_PITCH = 1.1;

/** The scale of the value axis, with the steps that the chart states. */
export function stageScale(model: ChartModel, maxIntervals?: number): AxisScale {
  const axis = plottedAxis(model);
  const rule = { maxIntervals, majorUnit: axis.majorUnit, noHeadroom: true, fixedEnds: isPercentStacked(model) };
  return axisScale(dataRange(model, model.series), axis, rule);
}

/**
 * Fits the stage into the canvas. If category labels must be wrapped or rotated, it is fitted again to leave room for
 * them.
 */
export function fitStage(canvas: ChartCanvas, view: ChartArea3D, scale: AxisScale, fit: StageFit): Stage {
  const { catAxis } = canvas.model;
  const fitAbove = (categoryBand: number): Stage => {
    const surroundings = surroundingsOf(canvas, view, scale, fit.legend, categoryBand);
    const solid = fitSolid(surroundings.room, view, fit.depthRatio);
    const frontWidth = solid.project([solid.width, 0, 0])[0] - solid.project([0, 0, 0])[0];
    const slot = frontWidth / slotCount(canvas.model);
    const labelFit = fitCategoryLabels(canvas, slot, categoryLabels(canvas.model));
    const yOf = (value: number) => solid.height * (1 - fractionOf(scale, value));
    return { ...surroundings, ...solid, scale, yOf, labelFit };
  };
  const stage = fitAbove(fit.hasCategoryBand ? 1.6 * axisLabelStyle(canvas, catAxis).fontSizePx : 0);
  const { labelFit } = stage;
  const isOneRow = labelFit.kind === "level" && labelFit.lines.every(({ length }) => length <= 1);
  return isOneRow || !showsLabels(catAxis) ? stage : fitAbove(labelFit.height);
}

function surroundingsOf(
  canvas: ChartCanvas,
  view: ChartArea3D,
  scale: AxisScale,
  legendEntries: readonly LegendEntry[],
  categoryBand: number,
): Surroundings {
  const { model } = canvas;
  const valueStyle = axisLabelStyle(canvas, model.valAxis);
  const categoryStyle = axisLabelStyle(canvas, model.catAxis);
  const size = valueStyle.fontSizePx;
  const legend = measureLegend(canvas, legendEntries);
  const area = areaBesideLegend(canvas, legend);
  const titles = uprightAxisTitles(canvas);
  const tickTexts = reservesLabels(model.valAxis) ? scale.ticks.map((tick) => tickText(model, tick)) : [];
  const x = area.left + (titles.left?.band ?? 0) + canvas.widest(tickTexts, valueStyle) + 8;
  const y = area.top + TOP_OVERHANG * size;
  const right = area.right - (view.serAxLabels ? canvas.widest(seriesNames(model), categoryStyle) + 8 : 0);
  const bottom = area.bottom - (titles.bottom?.band ?? 0) - categoryBand;
  const automatic = { x, y, w: Math.max(right - x, MIN_SIZE), h: Math.max(bottom - y, MIN_SIZE) };
  return compact<Surroundings>({ legend, area, titles, room: placedPlot(canvas, automatic) });
}

function seriesNames({ series }: ChartModel): string[] {
  return series.map(({ name = "" }) => name);
}

/** Draws the walls, the floor, the axis at the front edge, the axis titles and the value labels. */
export function drawStage(canvas: ChartCanvas, stage: Stage): void {
  const { width, height, depth, scale, yOf, project } = stage;
  const { model } = canvas;
  const color = majorGridColor(model.valAxis, model) ?? WALL_COLOR;
  const edge = (from: Corner, to: Corner) => canvas.gridLine(project(from), project(to), { color });
  for (const y of scale.ticks.map(yOf)) {
    edge([0, y, depth], [width, y, depth]);
    edge([0, y, 0], [0, y, depth]);
  }
  edge([0, height, 0], [0, height, depth]);
  edge([width, height, 0], [width, height, depth]);
  edge([0, height, depth], [width, height, depth]);
  edge([0, 0, depth], [0, height, depth]);
  drawAxisLine(canvas, model.catAxis, [project([0, height, 0]), project([width, height, 0])]);
  drawAxisTitles(canvas, stage.titles, stage.room, stage.area);

  if (!showsLabels(model.valAxis) || height === 0) return;
  const style = axisLabelStyle(canvas, model.valAxis);
  const heightOf = (tick: number) => project([0, yOf(tick), 0])[1];
  for (const tick of labelledTicks(scale.ticks, heightOf, LABEL_PITCH * style.fontSizePx)) {
    const [x, y] = project([0, yOf(tick), 0]);
    canvas.labelBeside(tickText(model, tick), [x - LABEL_GAP, y], tickStyle(style, model.valAxis, tick), "end");
  }
}

export function facePath({ project }: Stage, corners: readonly Corner[]): string {
  return new PathB().through(corners.map(project)).Z().d();
}

/** A face on the right side. */
export function sideFace(x: number, top: number, bottom: number, front: number, back: number): Corner[] {
  return [
    [x, top, front],
    [x, top, back],
    [x, bottom, back],
    [x, bottom, front],
  ];
}

/** Draws the category labels below the floor's front edge. */
export function drawCategoryLabels(canvas: ChartCanvas, stage: Stage, xOf: (category: number) => number): void {
  const { catAxis } = canvas.model;
  if (!showsLabels(catAxis)) return;
  const footOf = (category: number) => stage.project([xOf(category), stage.height, 0]);
  drawFittedLabels(canvas, stage.labelFit, axisLabelStyle(canvas, catAxis), footOf, () => 0.4);
}

/**
 * Draws the series' names beside the floor's right edge, each at the share of the depth where its row is. Where they
 * would lie on each other, only every nth is drawn.
 */
export function drawSeriesAxisLabels(
  canvas: ChartCanvas,
  stage: Stage,
  shareOf = (row: number) => (row + 0.5) / canvas.model.series.length,
): void {
  const { series, catAxis } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  const placeOf = (row: number) => stage.project([stage.width, stage.height, shareOf(row) * stage.depth]);
  const pitch = placeOf(0)[1] - placeOf(1)[1];
  const every = pitch > 0 ? Math.ceil((LABEL_PITCH * style.fontSizePx) / pitch) : series.length;
  for (const [row, { name }] of series.entries()) {
    const [x, y] = placeOf(row);
    if (name && row % every === 0) canvas.label(name, [x + LABEL_GAP, y - 0.35 * style.fontSizePx], style);
  }
}
