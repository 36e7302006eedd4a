/** Motion paths. Their points are fractions of the slide's size, counted from the element's own place. */
import type { Point } from "../../editor/index.ts";

const TOKEN = /[MLCZ]|-?(?:\d+(?:\.\d+)?|\.\d+)(?:e-?\d+)?/gi;
const CURVE_POINTS = 16;
const ORIGIN: Point = { x: 0, y: 0 };

export function parseMotionPath(text: string): Point[] {
  const tokens = (text.toUpperCase().match(TOKEN) ?? []).reverse();
  const isNumberNext = () => /\d/.test(tokens.at(-1) ?? "");
  const number = () => (isNumberNext() ? Number(tokens.pop()) : 0);
  const point = () => ({ x: number(), y: number() });
  const points: Point[] = [];
  let start = ORIGIN;
  let command: string | undefined;
  while (tokens.length > 0) {
    if (!isNumberNext()) command = tokens.pop();
    if (command === "M") {
      start = point();
      points.push(start);
      command = "L";
    } else if (command === "L") points.push(point());
    else if (command === "C") points.push(...curve(points.at(-1) ?? ORIGIN, point(), point(), point()));
    else if (command === "Z") {
      points.push(start);
      command = undefined;
    } else tokens.pop();
  }
  return points.length > 0 ? points : [ORIGIN];
}

function curve(a: Point, b: Point, c: Point, d: Point): Point[] {
  return Array.from({ length: CURVE_POINTS }, (_, index) => {
    const t = (index + 1) / CURVE_POINTS;
    const u = 1 - t;
    const on = (axis: "x" | "y") => u ** 3 * a[axis] + 3 * u * t * (u * b[axis] + t * c[axis]) + t ** 3 * d[axis];
    return { x: on("x"), y: on("y") };
  });
}

export function pointAlongPath(points: readonly Point[], fraction: number): Point {
  const segments = points.map((to, index) => {
    const from = points[index - 1] ?? to;
    return { from, to, length: Math.hypot(to.x - from.x, to.y - from.y) };
  });
  let left = Math.max(fraction, 0) * segments.reduce((sum, { length }) => sum + length, 0);
  for (const { from, to, length } of segments) {
    if (left <= length) {
      const share = length && left / length;
      return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
    }
    left -= length;
  }
  return points.at(-1) ?? ORIGIN;
}
