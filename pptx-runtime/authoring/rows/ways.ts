/** The directions in which the entries of a row follow each other, also where it turns at the end of a line. */
import type { PxRect } from "../../render/index.ts";

/** The direction from an entry to the next one. */
export type Way = "right" | "left" | "down";

/** The angles, in degrees clockwise, by which an arrow to the right is turned to point in each direction. */
const ANGLES: Record<Way, number> = { right: 0, down: 90, left: 180 };

/** The direction from the entry with this index to the next one. */
export function wayFrom(
  index: number,
  { columns, turns }: { readonly columns: number; readonly turns?: boolean },
): Way {
  if (!turns) return "right";
  if ((index + 1) % columns === 0) return "down";
  return isBackwards(index, columns) ? "left" : "right";
}

function isBackwards(index: number, columns: number): boolean {
  return Math.floor(index / columns) % 2 === 1;
}

/** The column in which the entry with this index is. */
export function columnOf(
  index: number,
  { columns, turns }: { readonly columns: number; readonly turns?: boolean },
): number {
  const column = index % columns;
  return turns && isBackwards(index, columns) ? columns - 1 - column : column;
}

/** The degrees by which an arrow is turned to point in another direction. */
export function angleBetween(from: Way, to: Way): number {
  return (ANGLES[to] - ANGLES[from] + 360) % 360;
}

/** Turns a box so that the way leads to the right, or turns it back. */
export function along({ x, y, w, h }: PxRect, way: Way): PxRect {
  if (way === "down") return { x: y, y: x, w: h, h: w };
  return { x: way === "left" ? -x - w : x, y, w, h };
}
