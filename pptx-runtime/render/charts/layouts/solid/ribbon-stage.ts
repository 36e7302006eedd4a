/** The stage of 3D areas and lines, whose series are ribbons in rows from front to back. */
import { clamp } from "../../../../../shared/index.ts";
import type { ChartArea3D } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { axisLabelStyle, MIN_TICK_PITCH } from "../../elements/axes.ts";
import { seriesEntries } from "../../elements/legend.ts";
import { isStacked } from "../../series-values.ts";
import { fitStage, type Stage, stageScale } from "./stage.ts";

/** The depth relative to the width of the floor. */
const FIRST_ROW_DEPTH = 0.225;
const FURTHER_ROW_DEPTH = 0.135;
/**
 * The maximum number of further rows that add depth. With more, the floor would become flat and extend beyond the
 * chart.
 */
const MAX_FURTHER_ROWS = 2;
/** The depth of a ribbon, in shares of its row. */
export const RIBBON_SHARE = 0.62;

/**
 * Fits the stage. That is done twice, since the number of ticks depends on the height of the wall, which in turn depends
 * on the width of the ticks' labels.
 */
export function ribbonStage(canvas: ChartCanvas, view: ChartArea3D, hasCategoryBand: boolean): Stage {
  const { model } = canvas;
  const extraDepth = isStacked(model) ? 0 : FURTHER_ROW_DEPTH * Math.min(model.series.length - 1, MAX_FURTHER_ROWS);
  const fit = { depthRatio: FIRST_ROW_DEPTH + extraDepth, hasCategoryBand, legend: seriesEntries(model) };
  const fitWith = (maxIntervals?: number) => fitStage(canvas, view, stageScale(model, maxIntervals), fit);
  const labelSize = axisLabelStyle(canvas, model.valAxis).fontSizePx;
  return fitWith(clamp(Math.floor(fitWith().height / (MIN_TICK_PITCH * labelSize)), 2, 10));
}
