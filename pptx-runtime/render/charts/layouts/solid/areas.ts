/** 3D areas. Each series is a ribbon in a separate row, from front to back, or all are layers of a single ribbon. */
import { clamp } from "../../../../../shared/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { seriesColor } from "../../defaults.ts";
import { showsLabels } from "../../elements/axes.ts";
import { drawLegend } from "../../elements/legend.ts";
import { hasValues, isStacked, plottedValues, pointCount } from "../../series-values.ts";
import type { Corner } from "./projection.ts";
import { RIBBON_SHARE, ribbonStage } from "./ribbon-stage.ts";
import {
  drawCategoryLabels,
  drawSeriesAxisLabels,
  drawStage,
  facePath,
  MIN_FACE_HEIGHT,
  type Stage,
  sideFace,
  TOP_SHADE,
} from "./stage.ts";

/** Paints the faces of one series between two depths. */
interface Ribbon {
  /** The line along the ribbon's front through one value for each category. */
  edge(values: readonly number[]): Corner[];
  front(outline: readonly Corner[]): void;
  roof(edge: readonly Corner[]): void;
  endCap(topValue: number, bottomValue: number): void;
}

export function layOutAreas3D(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const view = model.area3D;
  if (!view || !model.series.some(hasValues)) return false;

  const labelled = showsLabels(model.catAxis) && model.categories.some(Boolean);
  const stage = ribbonStage(canvas, view, labelled);
  const count = pointCount(model);
  drawStage(canvas, stage);
  if (isStacked(model)) drawLayers(canvas, stage, count);
  else drawRows(canvas, stage, count);
  drawCategoryLabels(canvas, stage, (category) => categoryX(stage, category, count));
  if (view.serAxLabels && !isStacked(model)) drawSeriesAxisLabels(canvas, stage);
  drawLegend(canvas, stage.legend);
  return true;
}

function categoryX({ width }: Stage, category: number, count: number): number {
  return count > 1 ? (category / (count - 1)) * width : width / 2;
}

function drawLayers(canvas: ChartCanvas, stage: Stage, count: number): void {
  const { model } = canvas;
  const plotted = plottedValues(model, model.series);
  const topmost = model.series.findLast(hasValues);
  let lower = new Array<number>(count).fill(0);
  for (const [index, series] of model.series.entries()) {
    if (!hasValues(series)) continue;
    const values = plotted(series);
    const upper = lower.map((sum, at) => sum + Math.max(values[at] ?? 0, 0));
    const ribbon = ribbonOf(canvas, stage, index, 0, stage.depth);
    ribbon.front([...ribbon.edge(upper), ...ribbon.edge(lower).reverse()]);
    ribbon.endCap(upper.at(-1) ?? 0, lower.at(-1) ?? 0);
    if (series === topmost) ribbon.roof(ribbon.edge(upper));
    lower = upper;
  }
}

function drawRows(canvas: ChartCanvas, stage: Stage, count: number): void {
  const { model } = canvas;
  const base = clamp(0, stage.scale.min, stage.scale.max);
  const rowDepth = stage.depth / model.series.length;
  for (const [row, series] of [...model.series.entries()].reverse()) {
    if (!hasValues(series)) continue;
    const values = Array.from({ length: count }, (_, at) => Math.max(series.values[at] ?? 0, base));
    const front = row * rowDepth;
    const ribbon = ribbonOf(canvas, stage, row, front, rowDepth);
    const edge = ribbon.edge(values);
    ribbon.roof(edge);
    ribbon.endCap(values.at(-1) ?? base, base);
    ribbon.front([...edge, [stage.width, stage.yOf(base), front], [0, stage.yOf(base), front]]);
  }
}

function ribbonOf(canvas: ChartCanvas, stage: Stage, seriesIndex: number, front: number, rowDepth: number): Ribbon {
  const color = seriesColor(canvas.model, seriesIndex);
  const stroke = shade(color, 0.62);
  const back = front + RIBBON_SHARE * rowDepth;
  const face = (corners: readonly Corner[], fill: string) => canvas.path({ d: facePath(stage, corners), fill, stroke });
  const behind = ([x, y]: Corner): Corner => [x, y, back];
  return {
    edge: (values) => values.map((value, at) => [categoryX(stage, at, values.length), stage.yOf(value), front]),
    front: (outline) => face(outline, color),
    roof(edge) {
      for (const [at, to] of edge.entries()) {
        const from = edge[at - 1];
        if (from) face([from, to, behind(to), behind(from)], shade(color, TOP_SHADE));
      }
    },
    endCap(topValue, bottomValue) {
      const [top, bottom] = [stage.yOf(topValue), stage.yOf(bottomValue)];
      if (bottom - top >= MIN_FACE_HEIGHT) face(sideFace(stage.width, top, bottom, front, back), shade(color, 0.72));
    },
  };
}
