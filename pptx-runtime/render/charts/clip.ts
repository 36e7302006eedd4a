/**
 * Cuts off lines and areas at the edges of the plot. Values can be beyond the fixed end of an axis, and a node has no
 * clip region.
 */
import type { Point } from "../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../shared/index.ts";
import type { PxRect } from "../tree/index.ts";

/** A tolerance in pixels, since a value at the end of an axis may be plotted slightly beyond it. */
const TOLERANCE = 1e-6;

export function isInside(rect: PxRect, [x, y]: Point): boolean {
  return Math.max(rect.x - x, x - rect.x - rect.w, rect.y - y, y - rect.y - rect.h) <= TOLERANCE;
}

/** The parts of a line that are inside the rectangle. */
export function clipLine(rect: PxRect, points: readonly Point[]): Point[][] {
  let stretch: Point[] = [];
  const stretches = [stretch];
  for (const point of withCrossings(rect, points)) {
    if (isInside(rect, point)) {
      stretch.push(point);
    } else if (stretch.length > 0) {
      stretch = [];
      stretches.push(stretch);
    }
  }
  return stretches.filter(({ length }) => length >= 2);
}

/** An area's outline, running along the rectangle's top and bottom where it would leave them. */
export function clipArea(rect: PxRect, outline: readonly Point[]): Point[] {
  return withCrossings(rect, outline).map(([x, y]) => [x, clamp(y, rect.y, rect.y + rect.h)]);
}

/** The points, and between them those at which the line crosses a side of the rectangle or its extension. */
function withCrossings(rect: PxRect, points: readonly Point[]): Point[] {
  return points.flatMap((to, at) => {
    const from = points[at - 1];
    return !from || (isInside(rect, from) && isInside(rect, to)) ? [to] : [...crossings(rect, from, to), to];
  });
}

function crossings({ x, y, w, h }: PxRect, [fromX, fromY]: Point, [toX, toY]: Point): Point[] {
  const [dx, dy] = [toX - fromX, toY - fromY];
  return [(x - fromX) / dx, (x + w - fromX) / dx, (y - fromY) / dy, (y + h - fromY) / dy]
    .filter((share) => share > 0 && share < 1)
    .sort((a, b) => a - b)
    .map((share) => [fromX + share * dx, fromY + share * dy]);
}
