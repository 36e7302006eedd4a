import { maxOf, sumOf } from "../../shared/index.ts";

export interface Sample {
  x: number;
  y: number;
}

interface Polynomial {
  /** The coefficients in the order of the powers of x. */
  coefficients: number[];
  valueAt(x: number): number;
}

/**
 * Fits a polynomial to the points by least squares. With `start`, its value at 0 is fixed. Undefined if the points
 * don't determine it. For the computation, the points are centred and scaled: the powers of years would otherwise be
 * too large for exact results.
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
  // Converts the polynomial back to the original scale, beginning with the highest power.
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

/**
 * The smallest pivot. Dependent equations leave smaller values as rounding errors, and independent ones with cubes of
 * years barely larger ones.
 */
const MIN_PIVOT = 1e-13;

/**
 * Solves linear equations by Gaussian elimination. The last entry of each is its right side. Undefined if there is no
 * unique solution.
 */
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
