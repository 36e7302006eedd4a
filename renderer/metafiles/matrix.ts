import type { Reader } from "./reader.ts";

/** x' = a·x + c·y + e, y' = b·x + d·y + f */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0];

export function readMatrix(data: Reader): Matrix {
  return [data.f32(), data.f32(), data.f32(), data.f32(), data.f32(), data.f32()];
}

/** Combines matrices, which are applied in this order. */
export function chain(...matrices: Matrix[]): Matrix {
  return matrices.reduce(([a, b, c, d, e, f], [A, B, C, D, E, F]) => [
    a * A + b * C,
    a * B + b * D,
    c * A + d * C,
    c * B + d * D,
    e * A + f * C + E,
    e * B + f * D + F,
  ]);
}

export function scaling(x: number, y = x): Matrix {
  return [x, 0, 0, y, 0, 0];
}

export function translation(x: number, y: number): Matrix {
  return [1, 0, 0, 1, x, y];
}

export function rotation(radians: number): Matrix {
  return [Math.cos(radians), Math.sin(radians), -Math.sin(radians), Math.cos(radians), 0, 0];
}

/** `points` has the form x0, y0, x1, y1, … */
export function mapPoints([a, b, c, d, e, f]: Matrix, points: readonly number[]): number[] {
  return points.map((value, at) =>
    at % 2 === 0 ? a * value + c * (points[at + 1] ?? 0) + e : b * (points[at - 1] ?? 0) + d * value + f,
  );
}

/** The average scale of lengths. */
export function scaleOf([a, b, c, d]: Matrix): number {
  return Math.sqrt(Math.abs(a * d - b * c));
}
