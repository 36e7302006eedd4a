/** 3D lines: a thin ribbon for each series, in rows from front to back. */
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { seriesColor } from "../../defaults.ts";
import { showsLabels } from "../../elements/axes.ts";
import { labelPoint } from "../../elements/data-labels.ts";
import { drawLegend } from "../../elements/legend.ts";
import { hasValues, isStacked, slotCount } from "../../series-values.ts";
import type { Corner } from "./projection.ts";
import { RIBBON_SHARE, ribbonStage } from "./ribbon-stage.ts";
import { drawCategoryLabels, drawSeriesAxisLabels, drawStage, facePath, TOP_SHADE } from "./stage.ts";

export function layOutLines3D(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const { line3D: view, series } = model;
  if (!view || isStacked(model) || !series.some(hasValues)) return false;
  const stage = ribbonStage(canvas, view, showsLabels(model.catAxis));
  const count = slotCount(model);
  const xOf = (category: number) => ((category + 0.5) / count) * stage.width;

  drawStage(canvas, stage);
  const rowDepth = stage.depth / series.length;
  for (const [row, { values }] of [...series.entries()].reverse()) {
    const color = seriesColor(model, row);
    const behind = ([x, y, z]: Corner): Corner => [x, y, z + RIBBON_SHARE * rowDepth];
    const points = values.map((value, at): Corner | undefined => {
      return value === undefined ? undefined : [xOf(at), stage.yOf(value), row * rowDepth];
    });
    for (const [at, to] of points.entries()) {
      if (!to) continue;
      labelPoint(canvas, row, at, stage.project(to), 0);
      const from = points[at - 1];
      if (!from) continue;
      const fill = shade(color, to[1] > from[1] ? TOP_SHADE : 1);
      canvas.path({ d: facePath(stage, [from, to, behind(to), behind(from)]), fill, stroke: shade(color, 0.62) });
    }
  }
  drawCategoryLabels(canvas, stage, xOf);
  if (view.serAxLabels) drawSeriesAxisLabels(canvas, stage);
  drawLegend(canvas, stage.legend);
  return true;
}
