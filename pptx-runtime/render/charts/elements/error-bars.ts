/** Error bars, which show the possible deviation of each point. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../shared/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { isInside } from "../clip.ts";

/** Half the length of the end caps, in points. */
const HALF_CAP = 2.5;

/** The maximum number of error bars. With more points, only some of them are drawn, since they would overlap. */
const MAX_BARS = 2000;

/**
 * Draws the error bars of one point. `value` is the point's on the axis along which the bars run, and `place` converts
 * values there to positions.
 */
export function drawErrorBars(
  canvas: ChartCanvas,
  rect: PxRect,
  seriesIndex: number,
  at: number,
  value: number,
  place: (value: number) => Point,
  isAcross?: true,
): void {
  const { values = [], errorBars = [] } = canvas.model.series[seriesIndex] ?? {};
  if (at % Math.ceil(values.length / MAX_BARS) !== 0) return;
  for (const bars of errorBars) {
    if (bars.isAcross !== isAcross) continue;
    const [plus, minus] = [bars.plus?.[at], bars.minus?.[at]];
    if (!plus && !minus) continue;
    const low = minus ? endOf(canvas, rect, place(value - minus), place(value), bars.noEndCap) : [place(value)];
    const high = plus ? endOf(canvas, rect, place(value + plus), place(value), bars.noEndCap) : [place(value)];
    canvas.stroke([...low, ...high.reverse()], bars);
  }
}

/** The points of an end cap. If the bar extends beyond the plot, it is cut off there and has no cap. */
function endOf(canvas: ChartCanvas, rect: PxRect, end: Point, point: Point, noCap: true | undefined): Point[] {
  const [x, y] = [clamp(end[0], rect.x, rect.x + rect.w), clamp(end[1], rect.y, rect.y + rect.h)];
  if (noCap || !isInside(rect, end)) return [[x, y]];
  const half = canvas.pt(HALF_CAP);
  const [across, down] = Math.abs(end[0] - point[0]) > Math.abs(end[1] - point[1]) ? [0, half] : [half, 0];
  return [
    [x - across, y - down],
    [x + across, y + down],
    [x, y],
  ];
}
