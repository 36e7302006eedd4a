/** The curve of a trendline, and the label beside it. */
import { fitPolynomial, fmtDataLabel, type Sample } from "../../../ooxml/charts/portable.ts";
import { roundTo, sumOf } from "../../../shared/index.ts";
import type { ChartTrendline } from "../../file/index.ts";
import type { Values } from "./series-values.ts";

export interface Trend {
  yAt(x: number): number;
  equation(numFmt?: string): string;
  rSquared: number;
}

type Fit = ChartTrendline["fit"];

/** Whether x and y are fitted by their logarithms. A moving average is no curve. */
const SCALES: Record<Fit, { logX?: true; logY?: true } | undefined> = {
  movingAvg: undefined,
  linear: {},
  poly: {},
  log: { logX: true },
  exp: { logY: true },
  power: { logX: true, logY: true },
};
const SUPERSCRIPTS = ["", "", "²", "³", "⁴", "⁵", "⁶"];

/**
 * Fits a trendline to its points. Undefined if there are too few of them, or if the curve needs logarithms of values
 * without one.
 */
export function fitTrend({ fit, order, intercept }: ChartTrendline, samples: readonly Sample[]): Trend | undefined {
  const scales = SCALES[fit];
  if (!scales) return undefined;
  const { logX, logY } = scales;
  const toX = (x: number) => (logX ? Math.log(x) : x);
  const toY = (y: number) => (logY ? Math.log(y) : y);
  const points = samples.map(({ x, y }) => ({ x: toX(x), y: toY(y) }));
  const start = intercept === undefined || logX ? undefined : toY(intercept);
  const polynomial = fitPolynomial(points, fit === "poly" ? order : 1, start);
  if (!polynomial) return undefined;
  const { coefficients, valueAt } = polynomial;
  const middle = mean(points.map(({ y }) => y));
  const residue = sumOf(points.map(({ x, y }) => (y - valueAt(x)) ** 2));
  const spread = sumOf(points.map(({ y }) => (y - middle) ** 2));
  return {
    yAt: (x) => (logY ? Math.exp(valueAt(toX(x))) : valueAt(toX(x))),
    equation: (numFmt) => `y = ${writeCurve(fit, coefficients, (value) => writeNumber(value, numFmt))}`,
    rSquared: spread > 0 ? 1 - residue / spread : 1,
  };
}

/** The values that are there, over `xs` or the positions of the points, counted from one. */
export function samplesOf(values: Values, xs: Values = []): Sample[] {
  return values.flatMap((y, at) => (y === undefined ? [] : { x: xs[at] ?? at + 1, y }));
}

/**
 * The moving average: the mean of each point and those before it, beginning with the first point that has enough of
 * them.
 */
export function movingAverage(samples: readonly Sample[], period: number): Sample[] {
  let sum = 0;
  return samples.flatMap(({ x, y }, at) => {
    sum += y - (samples[at - period]?.y ?? 0);
    return at < period - 1 ? [] : { x, y: sum / period };
  });
}

function mean(values: readonly number[]): number {
  return sumOf(values) / values.length;
}

/**
 * Formats a number. Without a format, it gets five digits, of which at most four are decimals, as in other programs.
 */
export function writeNumber(value: number, numFmt?: string): string {
  if (numFmt) return fmtDataLabel(value, numFmt);
  const size = Math.abs(value);
  if (size >= 1e6 || (size > 0 && size < 1e-4)) return fmtDataLabel(value, "0E+00");
  return String(size >= 1e5 ? Math.round(value) : roundTo(Number(value.toPrecision(5)), 4));
}

function writeCurve(fit: Fit, coefficients: readonly number[], write: (value: number) => string): string {
  const [first = 0, second = 0] = coefficients;
  if (fit === "exp") return `${write(Math.exp(first))}e^${write(second)}x`;
  if (fit === "power") return `${write(Math.exp(first))}x^${write(second)}`;
  const variable = (power: number) => (fit === "log" ? "ln(x)" : `x${SUPERSCRIPTS[power]}`);
  const terms = coefficients.map((value, power) => ({ value, text: power === 0 ? "" : variable(power) })).reverse();
  return terms
    .filter(({ value }, at) => value !== 0 || at === 0)
    .map(({ value, text }, at) => {
      const sign = at === 0 ? (value < 0 ? "-" : "") : value < 0 ? " - " : " + ";
      const figure = write(Math.abs(value));
      return sign + (text && figure === "1" ? text : figure + text);
    })
    .join("");
}
