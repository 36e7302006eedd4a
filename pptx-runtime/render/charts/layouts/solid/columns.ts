/** 3D columns: side by side, stacked, or with a separate row for each series, of which the first is in front. */
import { maxOf, minOf } from "../../../../../shared/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { pointColor } from "../../defaults.ts";
import { arrangeBars, type Bar } from "../../elements/bars.ts";
import { dataLabel, labelBar } from "../../elements/data-labels.ts";
import { drawLegend, seriesEntries } from "../../elements/legend.ts";
import { hasValues, isStacked, plottedValues, slotCount } from "../../series-values.ts";
import { drawBody, taperOf } from "./bodies.ts";
import type { Corner } from "./projection.ts";
import {
  drawCategoryLabels,
  drawSeriesAxisLabels,
  drawStage,
  facePath,
  fitStage,
  MIN_FACE_HEIGHT,
  type Stage,
  sideFace,
  stageScale,
  TOP_SHADE,
} from "./stage.ts";

export interface Block {
  left: number;
  right: number;
  top: number;
  bottom: number;
  front: number;
  back: number;
}

interface ColumnPlace {
  left: number;
  right: number;
  front: number;
  back: number;
  /** The value at which the column or its stack ends. */
  tip: number;
  areBoxes: boolean;
}

/**
 * The maximum number of columns that are drawn with their shapes. With more, the shapes couldn't be recognised, and
 * there would be too many faces for the page.
 */
const MAX_BODIES = 1000;

export function layOutColumns3D(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  if (!model.bar3D || !model.series.some(hasValues)) return false;
  const valuesOf = plottedValues(model, model.series);
  const all = model.series.map((series, index) => ({ index, values: valuesOf(series) }));
  const inRows = model.grouping === "standard";
  const rows = inRows ? all.map((series) => [series]) : [all];
  const view = { ...model.bar3D, serAxLabels: inRows && model.bar3D.serAxLabels };

  const scale = stageScale(model);
  const count = slotCount(model);
  const slotOf = (category: number) => (model.catAxis?.reversed ? count - 1 - category : category);
  const placeOf = ({ category, offset }: Bar) => slotOf(category) + offset;
  // Columns to the right or higher up cover those beside or below them.
  const leftAndLowFirst = (a: Bar, b: Bar) =>
    placeOf(a) - placeOf(b) || Math.min(a.from, a.to) - Math.min(b.from, b.to);
  const bars = rows.map((row) => arrangeBars(model, row, scale).sort(leftAndLowFirst));
  // The thickness relative to the slot.
  const thickness = bars.flat()[0]?.thickness ?? 0.5;
  const depth = (thickness * view.depthPct) / 100;
  const rowDepth = depth * (1 + view.gapDepthPct / 100);
  const depthRatio = (rowDepth * rows.length) / count;
  const stage = fitStage(canvas, view, scale, { depthRatio, hasCategoryBand: true, legend: seriesEntries(model) });
  const slot = stage.width / count;
  const areBoxes = bars.flat().length > MAX_BODIES;

  drawStage(canvas, stage);
  for (const [row, rowBars] of [...bars.entries()].reverse()) {
    const front = (row * rowDepth + (rowDepth - depth) / 2) * slot;
    for (const bar of rowBars) {
      const tip = isStacked(model) ? stackEnd(rowBars, bar) : bar.to;
      const left = placeOf(bar) * slot;
      const right = left + bar.thickness * slot;
      drawColumn(canvas, stage, bar, { left, right, front, back: front + depth * slot, tip, areBoxes });
    }
  }
  drawCategoryLabels(canvas, stage, (category) => (slotOf(category) + 0.5) * slot);
  if (view.serAxLabels) drawSeriesAxisLabels(canvas, stage);
  drawLegend(canvas, stage.legend);
  return true;
}

/** The end of the stack to which a bar belongs. */
function stackEnd(bars: readonly Bar[], { category, value }: Bar): number {
  const ends = bars.filter((one) => one.category === category && one.value < 0 === value < 0).map(({ to }) => to);
  return value < 0 ? minOf(ends, 0) : maxOf(ends, 0);
}

function drawColumn(
  canvas: ChartCanvas,
  stage: Stage,
  bar: Bar,
  { left, right, front, back, tip, areBoxes }: ColumnPlace,
): void {
  const { seriesIndex, category, value, from, to } = bar;
  const [top, bottom] = [stage.yOf(Math.max(from, to)), stage.yOf(Math.min(from, to))];
  const block = { left, right, top, bottom, front, back };
  if (bottom - top >= MIN_FACE_HEIGHT) {
    const color = pointColor(canvas.model, seriesIndex, category);
    const shape = areBoxes ? undefined : canvas.model.series[seriesIndex]?.bodyShape;
    if (shape) {
      const taper = taperOf(shape, bar, isStacked(canvas.model) ? 0 : from, tip, stage.scale);
      const [upper, lower] = to >= from ? [taper.to, taper.from] : [taper.from, taper.to];
      drawBody(canvas, stage, block, shape, { upper, lower }, color);
    } else {
      drawBlock(canvas, stage, block, color);
    }
  }

  const label = dataLabel(canvas, seriesIndex, category);
  if (!label) return;
  const middle = (left + right) / 2;
  const stacked = isStacked(canvas.model);
  const above = stage.project([middle, top, stacked ? front : back]);
  const below = stage.project([middle, bottom, front]);
  const automatic = stacked ? "ctr" : "outEnd";
  if (value >= 0) labelBar(canvas, label, [below, above], "over", automatic);
  else labelBar(canvas, label, [above, below], "under", automatic);
}

function drawBlock(canvas: ChartCanvas, stage: Stage, block: Block, color: string): void {
  const { left, right, top, bottom, front, back } = block;
  const face = (fill: string, ...corners: Corner[]) => canvas.path({ d: facePath(stage, corners), fill });
  face(shade(color, TOP_SHADE), [left, top, back], [right, top, back], [right, top, front], [left, top, front]);
  face(shade(color, 0.62), ...sideFace(right, top, bottom, front, back));
  face(color, [left, top, front], [right, top, front], [right, bottom, front], [left, bottom, front]);
}
