/** Draws scatter points over columns, bars, lines or areas, such as markers, targets or an average line. */
import type { ChartAxisModel } from "../../../file/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { rangeWithZero } from "../series-values.ts";
import { axisScale, fractionOf } from "../ticks.ts";
import { dataPoints, drawSeries, type PointPlot } from "./scatter.ts";

/**
 * Draws the points. `host` converts a value, and the number of a category counted from one, to positions on the axes
 * below.
 */
export function drawPointsOver(canvas: ChartCanvas, rect: PxRect, host: Pick<PointPlot, "xOf" | "yOf">): void {
  const { series, scatterAxes: { x, y } = {} } = canvas.model;
  const members = [...series.entries()].filter(([, { plotKind }]) => plotKind === "scatter");
  const points = members.flatMap(([, one]) => dataPoints(one));
  const xShare = shareAlong(
    x,
    points.map((point) => point.x),
  );
  const yShare = shareAlong(
    y,
    points.map((point) => point.y),
  );
  const plot: PointPlot = {
    rect,
    xOf: xShare ? (value) => rect.x + rect.w * xShare(value) : host.xOf,
    yOf: yShare ? (value) => rect.y + rect.h * (1 - yShare(value)) : host.yOf,
  };
  for (const [index, one] of members) drawSeries(canvas, plot, one, index);
}

/** The positions of values along an axis. If the points' own axis was deleted, they use that of the chart below. */
function shareAlong(axis: ChartAxisModel | undefined, values: readonly number[]) {
  if (!axis || axis.hidden) return undefined;
  const scale = axisScale(rangeWithZero(values), axis, { legacy: true, maxIntervals: 10, majorUnit: axis.majorUnit });
  return (value: number) => (axis.reversed ? 1 - fractionOf(scale, value) : fractionOf(scale, value));
}
