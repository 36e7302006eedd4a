/** Draws trendlines through the points of a series, with their equations. */
import type { Sample } from "../../../../ooxml/charts/portable.ts";
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp, maxOf, minOf } from "../../../../shared/index.ts";
import type { ChartTrendline } from "../../../file/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas } from "../canvas.ts";
import { clipLine } from "../clip.ts";
import { fitTrend, movingAverage, type Trend, writeNumber } from "../trend-fit.ts";

/** The number of segments of a curve, which are enough to make it look smooth. */
const STEPS = 60;
const LINE_HEIGHT = 1.2;
/** The gap between a curve and its equation, in font sizes. */
const LABEL_GAP = 0.4;
const FIT_NAMES: Record<ChartTrendline["fit"], string> = {
  exp: "指数",
  linear: "线性",
  log: "对数",
  movingAvg: "移动平均",
  poly: "多项式",
  power: "乘幂",
};

/** A trendline's name. One without a name is called by its kind, as in the chart's own program. */
export function trendName({ name, fit }: ChartTrendline, seriesName: string): string {
  return name ?? `${FIT_NAMES[fit]} (${seriesName})`;
}

/** Draws the trendlines of a series. `place` converts a sample to its position in the plot. */
export function drawTrendlines(
  canvas: ChartCanvas,
  rect: PxRect,
  seriesIndex: number,
  samples: readonly Sample[],
  place: (sample: Sample) => Point,
): void {
  for (const line of canvas.model.series[seriesIndex]?.trendlines ?? []) {
    const trend = fitTrend(line, samples);
    const course = courseOf(line, trend, samples).map(place);
    const stretches = clipLine(
      rect,
      course.filter((point) => point.every(Number.isFinite)),
    );
    for (const stretch of stretches) canvas.stroke(stretch, line);
    const end = stretches.at(-1)?.at(-1);
    if (trend && end) drawLabel(canvas, line, trend, end);
  }
}

function courseOf(line: ChartTrendline, trend: Trend | undefined, samples: readonly Sample[]): Sample[] {
  const { fit, period, backward = 0, forward = 0 } = line;
  if (fit === "movingAvg") return movingAverage(samples, period);
  if (!trend) return [];
  const xs = samples.map(({ x }) => x);
  const [from, to] = [minOf(xs, Infinity) - backward, maxOf(xs, -Infinity) + forward];
  return Array.from({ length: STEPS + 1 }, (_, step) => {
    const x = from + ((to - from) * step) / STEPS;
    return { x, y: trend.yAt(x) };
  });
}

/** Draws the label above the end of the curve. */
function drawLabel(canvas: ChartCanvas, { label }: ChartTrendline, trend: Trend, [x, y]: Point): void {
  if (!label) return;
  const style = canvas.textStyle(label);
  const figures = [
    label.equation && trend.equation(label.numFmt),
    label.rSquared && `R² = ${writeNumber(trend.rSquared, label.numFmt)}`,
  ];
  const lines = label.text?.split("\n") ?? figures.filter((line) => line !== undefined);
  const height = (LINE_HEIGHT * lines.length + LABEL_GAP) * style.fontSizePx;
  const { x: across, y: down } = label.movedBy ?? { x: 0, y: 0 };
  const right = clamp(x + across * canvas.w, canvas.widest(lines, style), canvas.w);
  const top = clamp(y - height + down * canvas.h, canvas.frameTop, canvas.h - height);
  for (const [index, line] of lines.entries()) {
    canvas.label(line, [right, top + index * LINE_HEIGHT * style.fontSizePx], style, "end");
  }
}
