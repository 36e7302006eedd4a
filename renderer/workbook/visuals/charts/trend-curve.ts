/** The curves that trend lines follow. */
import { fitPolynomial } from "../../../../ooxml/charts/portable.ts";
import { maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import type { ChartTrend } from "../../../../shared/workbook/index.ts";

export type Point = readonly [x: number, y: number];

const same = (value: number) => value;

/** Fits a curve by least squares. Exponential and power curves are fitted to the logarithms. */
function curveThrough(
  points: readonly Point[],
  kind: string,
  { order = 2, intercept }: ChartTrend,
): ((x: number) => number) | undefined {
  const toX = kind === "log" || kind === "power" ? Math.log : same;
  const [toY, fromY] = kind === "exp" || kind === "power" ? [Math.log, Math.exp] : [same, same];
  const known = points.map(([x, y]) => [toX(x), toY(y)] as const).filter((point) => point.every(Number.isFinite));
  const start = intercept === undefined || toX !== same ? undefined : toY(intercept);
  const degree = Math.min(kind === "poly" ? order : 1, known.length - (start === undefined ? 1 : 0));
  if (degree < 1) return undefined;
  const curve = fitPolynomial(
    known.map(([x, y]) => ({ x, y })),
    degree,
    start,
  );
  return curve && ((x) => fromY(curve.valueAt(toX(x))));
}

/** The interval over which a trend line is drawn. */
export function trendReach(places: readonly number[], { forward = 0, backward = 0 }: ChartTrend = {}): Point {
  return [
    minOf(places, Number.POSITIVE_INFINITY) - Math.max(0, backward),
    maxOf(places, Number.NEGATIVE_INFINITY) + Math.max(0, forward),
  ];
}

const STEPS = 60;

/** The points of a trend line. `kind` has the names of the file format. Empty if these points have no such trend. */
export function trendCurve(points: readonly Point[], kind: string, trend: ChartTrend = {}): Point[] {
  if (kind === "movingAvg") {
    const period = Math.max(2, trend.period ?? 2);
    return points.flatMap(([x], at) =>
      at + 1 < period ? [] : [[x, sumOf(points.slice(at + 1 - period, at + 1).map(([, y]) => y)) / period] as const],
    );
  }
  const valueAt = curveThrough(points, kind, trend);
  const [from, to] = trendReach(
    points.map(([x]) => x),
    trend,
  );
  if (!valueAt || !(to > from)) return [];
  return Array.from({ length: STEPS + 1 }, (_, at) => from + ((to - from) * at) / STEPS)
    .map((x) => [x, valueAt(x)] as const)
    .filter(([, y]) => Number.isFinite(y));
}
