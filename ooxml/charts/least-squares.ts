import { maxOf, sumOf } from "../../shared/index.ts";

export interface Sample {
  x: number;
  y: number;
}

interface Polynomial {
  /** The coefficients by the powers of x. */
  coefficients: number[];
  valueAt(x: number): number;
}

/**
 * The polynomial that lies closest to the points by least squares, and through `start` at 0 where that is given; absent
 * where the points leave it open. It is solved about the middle of the points, and in units of their reach: powers of
 * years would drown each other.
 */
export function fitPolynomial(points: readonly Sample[], degree: number, start?: number): Polynomial | undefined {
  const xs = points.map(({ x }) => x);
  const center = start === undefined ? mean(xs) : 0;
  const reach = largest(xs.map((x) => x - center));
  const powers = Array.from({ length: degree + 1 }, (_, power) => power).filter(
    (power) => power > 0 || start === undefined,
  );
  const rows = points.map(({ x, y }) => {
    const t = (x - center) / reach;
    return { terms: powers.map((power) => t ** power), y: y - (start ?? 0) };
  });
  const solved = solve(
    powers.map((_, i) => [
      ...powers.map((_, j) => mean(rows.map(({ terms }) => (terms[i] ?? 0) * (terms[j] ?? 0)))),
      mean(rows.map(({ terms, y }) => (terms[i] ?? 0) * y)),
    ]),
  );
  if (!solved?.every(Number.isFinite)) return undefined;
  const scaled = start === undefined ? solved : [start, ...solved];
  const valueAt = (x: number) => scaled.reduceRight((sum, factor) => (sum * (x - center)) / reach + factor);
  // Multiplied out from the highest power down.
  let coefficients: number[] = [];
  for (const factor of scaled.toReversed()) {
    const [constant = 0, ...rest] = [0, ...coefficients].map(
      (value, power) => (value - center * (coefficients[power] ?? 0)) / reach,
    );
    coefficients = [constant + factor, ...rest];
  }
  // Coefficients that only result from rounding errors are left out.
  const [farthest, highest] = [largest(xs), largest(points.map(({ y }) => y))];
  const counts = (value: number, power: number) => Math.abs(value) * farthest ** power > 1e-9 * highest;
  return { coefficients: coefficients.map((value, power) => (counts(value, power) ? value : 0)), valueAt };
}

/** Rounding leaves less of equations that say the same, and cubes of years hardly more of different ones. */
const MIN_PIVOT = 1e-13;

/** Gaussian elimination of equations whose last entry is the right side; nothing where they don't settle it. */
function solve(equations: number[][]): number[] | undefined {
  const size = equations.length;
  for (let column = 0; column < size; column++) {
    const pivots = equations.slice(column).map((row) => Math.abs(row[column] ?? 0));
    const best = column + pivots.indexOf(largest(pivots));
    const [pivot, other] = [equations[best], equations[column]];
    const head = pivot?.[column] ?? 0;
    if (!pivot || !other || !(Math.abs(head) > MIN_PIVOT)) return undefined;
    equations[best] = other;
    equations[column] = pivot.map((value) => value / head);
    for (const [at, row] of equations.entries()) {
      const factor = row[column] ?? 0;
      if (at !== column) equations[at] = row.map((value, k) => value - factor * (equations[column]?.[k] ?? 0));
    }
  }
  return equations.map((row) => row[size] ?? 0);
}

function largest(values: readonly number[]): number {
  return maxOf(values.map(Math.abs), 0);
}

function mean(values: readonly number[]): number {
  return sumOf(values) / values.length;
}
