/** Scatter points over columns, bars, lines or areas: beads, targets, a line at the average. */
import type { ChartAxisModel } from "../../../file/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { rangeWithZero } from "../series-values.ts";
import { axisScale, fractionOf } from "../ticks.ts";
import { dataPoints, drawSeries, type PointPlot } from "./scatter.ts";

/** `host` is where the axes below place a value, and a category by its number from one. */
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

/** Points whose own axis was deleted go by the one below. */
function shareAlong(axis: ChartAxisModel | undefined, values: readonly number[]) {
  if (!axis || axis.hidden) return undefined;
  const scale = axisScale(rangeWithZero(values), axis, { legacy: true, maxIntervals: 10, majorUnit: axis.majorUnit });
  return (value: number) => (axis.reversed ? 1 - fractionOf(scale, value) : fractionOf(scale, value));
}
