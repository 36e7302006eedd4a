/** 3D columns: blocks in one row for each series, the first series in front. */
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { pointColor } from "../../defaults.ts";
import { gapRatio } from "../../elements/bars.ts";
import { dataLabel, labelBar } from "../../elements/data-labels.ts";
import { drawLegend } from "../../elements/legend.ts";
import { dataRange, hasValues, pointCount } from "../../series-values.ts";
import { axisScale } from "../../ticks.ts";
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
  TOP_SHADE,
} from "./stage.ts";

interface Block {
  left: number;
  right: number;
  top: number;
  bottom: number;
  front: number;
  back: number;
}

const FIT = { widthShare: 0.88, heightShare: 0.84, spareLeft: 0.42, spareAbove: 0.3, hasCategoryBand: true };

export function layOutColumns3D(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const view = model.bar3D;
  if (!view || !model.series.some(hasValues)) return false;

  // In slots.
  const thickness = 1 / (1 + gapRatio(model));
  const depth = (thickness * view.depthPct) / 100;
  const rowDepth = depth * (1 + view.gapDepthPct / 100);

  const count = pointCount(model);
  const scale = axisScale(dataRange(model, model.series), model.valAxis, { noHeadroom: true });
  const stage = fitStage(canvas, view, scale, { ...FIT, depthRatio: (rowDepth * model.series.length) / count });
  const slot = stage.width / count;
  const base = Math.max(scale.min, 0);

  drawStage(canvas, stage);
  for (const [row, { values }] of [...model.series.entries()].reverse()) {
    const front = (row * rowDepth + (rowDepth - depth) / 2) * slot;
    for (const [category, value] of values.entries()) {
      if (value === undefined) continue;
      const left = (category + (1 - thickness) / 2) * slot;
      const [top, bottom] = [stage.yOf(Math.max(value, base)), stage.yOf(Math.min(value, base))];
      const block = { left, right: left + thickness * slot, top, bottom, front, back: front + depth * slot };
      if (bottom - top >= MIN_FACE_HEIGHT) drawBlock(canvas, stage, block, pointColor(model, row, category));
      const middle = (block.left + block.right) / 2;
      const label = dataLabel(canvas, row, category);
      if (!label) continue;
      const [above, below] = [stage.project([middle, top, block.back]), stage.project([middle, bottom, front])];
      if (value >= 0) labelBar(canvas, label, [below, above], "over", "outEnd");
      else labelBar(canvas, label, [above, below], "under", "outEnd");
    }
  }
  drawCategoryLabels(canvas, stage, (category) => (category + 0.5) * slot);
  if (view.serAxLabels) drawSeriesAxisLabels(canvas, stage);
  drawLegend(canvas, stage.legend);
  return true;
}

function drawBlock(canvas: ChartCanvas, stage: Stage, block: Block, color: string): void {
  const { left, right, top, bottom, front, back } = block;
  const face = (fill: string, ...corners: Corner[]) => canvas.path({ d: facePath(stage, corners), fill });
  face(shade(color, TOP_SHADE), [left, top, back], [right, top, back], [right, top, front], [left, top, front]);
  face(shade(color, 0.62), ...sideFace(right, top, bottom, front, back));
  face(color, [left, top, front], [right, top, front], [right, bottom, front], [left, bottom, front]);
}
