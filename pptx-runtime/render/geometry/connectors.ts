import { clamp } from "../../../shared/index.ts";
import type { AdjustValues } from "../../file/index.ts";
import { ADJUST_UNITS, type Point } from "./preset-frame.ts";

const CONNECTOR_RE = /^(?:line|straightConnector\d?|(?:bent|curved)Connector\d)$/;
const ELBOWED_RE = /^(?:bent|curved)Connector/;

export function isConnectorPreset(preset: string | undefined): boolean {
  return preset !== undefined && CONNECTOR_RE.test(preset);
}

/** A connector's route through its box from start to end, as x0, y0, x1, y1, …, with the flips applied. */
export function connectorPoints(
  preset: string,
  w: number,
  h: number,
  flipH: boolean,
  flipV: boolean,
  adjust?: AdjustValues,
): number[] {
  // biome-ignore format: vertices read best in rows
  const route: Point[] = ELBOWED_RE.test(preset) ? elbowRoute(preset, w, h, adjust) : [[0, 0], [w, h]];
  return route.flatMap(([x, y]) => [flipH ? w - x : x, flipV ? h - y : y]);
}

/** The digit that ends the name counts the legs. Adjust values are not clamped: an elbow may lie outside the box. */
function elbowRoute(preset: string, w: number, h: number, adjust: AdjustValues | undefined): Point[] {
  const fraction = (value: number | undefined) =>
    value !== undefined && Number.isFinite(value) ? value / ADJUST_UNITS : 0.5;
  const legs = Number(preset.at(-1)) || 2;
  const [x1, y, x2] = [w * fraction(adjust?.adj1), h * fraction(adjust?.adj2), w * fraction(adjust?.adj3)];
  // biome-ignore format: vertices read best in rows
  if (legs <= 2) return [[0, 0], [w, 0], [w, h]];
  // biome-ignore format: vertices read best in rows
  if (legs === 3) return [[0, 0], [x1, 0], [x1, h], [w, h]];
  // biome-ignore format: vertices read best in rows
  if (legs === 4) return [[0, 0], [x1, 0], [x1, y], [w, y], [w, h]];
  // biome-ignore format: vertices read best in rows
  return [[0, 0], [x1, 0], [x1, y], [x2, y], [x2, h], [w, h]];
}

/**
 * A uniform Catmull-Rom spline through a route, as six numbers (two control points and the end) for each cubic
 * segment after the first point. A route without an elbow has none.
 */
export function connectorBezier(points: readonly number[]): number[] {
  const last = points.length / 2 - 1;
  if (last < 2) return [];
  const at = (index: number, axis: number) => points[2 * clamp(index, 0, last) + axis] ?? 0;
  const tangent = (index: number, axis: number) => (at(index + 1, axis) - at(index - 1, axis)) / 6;
  const bezier: number[] = [];
  for (let end = 1; end <= last; end++) {
    const start = end - 1;
    bezier.push(at(start, 0) + tangent(start, 0), at(start, 1) + tangent(start, 1));
    bezier.push(at(end, 0) - tangent(end, 0), at(end, 1) - tangent(end, 1));
    bezier.push(at(end, 0), at(end, 1));
  }
  return bezier;
}
