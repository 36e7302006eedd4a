/** Positions on a page, in points: x grows to the right, and y downwards. */

/** Maps x and y as `a*x + c*y + e` and `b*x + d*y + f`. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

export const START: Matrix = [1, 0, 0, 1, 0, 0];

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export type Extent = Pick<Box, "left" | "right">;

export function matrixOf(numbers: ArrayLike<unknown>): Matrix {
  const [a, b, c, d, e, f] = Array.from(numbers, Number);
  return [a ?? 1, b ?? 0, c ?? 0, d ?? 1, e ?? 0, f ?? 0];
}

/** Combines two matrices: the second is applied to a point first, and then the first. */
export function within([a, b, c, d, e, f]: Matrix, [a2, b2, c2, d2, e2, f2]: Matrix): Matrix {
  return [a * a2 + c * b2, b * a2 + d * b2, a * c2 + c * d2, b * c2 + d * d2, a * e2 + c * f2 + e, b * e2 + d * f2 + f];
}

export function turned(angle: number): Matrix {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [cos, sin, -sin, cos, 0, 0];
}

export function placed([a, b, c, d, e, f]: Matrix, x: number, y: number): readonly [x: number, y: number] {
  return [a * x + c * y + e, b * x + d * y + f];
}

export function boxOf(matrix: Matrix, x1: number, y1: number, x2: number, y2: number): Box {
  return boxAround([placed(matrix, x1, y1), placed(matrix, x2, y1), placed(matrix, x1, y2), placed(matrix, x2, y2)]);
}

export function boxAround(points: readonly (readonly [x: number, y: number])[]): Box {
  const box = {
    left: Number.POSITIVE_INFINITY,
    top: Number.POSITIVE_INFINITY,
    right: Number.NEGATIVE_INFINITY,
    bottom: Number.NEGATIVE_INFINITY,
  };
  for (const [x, y] of points) {
    box.left = Math.min(box.left, x);
    box.top = Math.min(box.top, y);
    box.right = Math.max(box.right, x);
    box.bottom = Math.max(box.bottom, y);
  }
  return box;
}

export function holdsPoint({ left, top, right, bottom }: Box, [x, y]: readonly [x: number, y: number]): boolean {
  return left < x && x < right && top < y && y < bottom;
}

/** Whether a box is within another one, with a tolerance of one point. */
export function isWithin(box: Box, { left, top, right, bottom }: Box): boolean {
  return left - 1 < box.left && box.right < right + 1 && top - 1 < box.top && box.bottom < bottom + 1;
}
