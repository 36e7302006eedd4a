/** Keeps windows within the displays. If the work area isn't known, the functions return the rectangle unchanged. */
import type { Rectangle } from "@quorvel/desktop";
import { clamp } from "../../shared/index.ts";

export const MIN_WINDOW_WIDTH = 800;
export const MIN_WINDOW_HEIGHT = 640;
/** The tolerance for rounding errors of window frames and fractional display scales. */
const OVERSIZE_TOLERANCE_PX = 2;
const VISIBILITY_OVERLAP_PX = 100;

export function clampToWorkArea(rect: Rectangle, area: Rectangle | undefined): Rectangle {
  if (!area) return rect;
  const width = clamp(rect.width, Math.min(MIN_WINDOW_WIDTH, area.width), area.width);
  const height = clamp(rect.height, Math.min(MIN_WINDOW_HEIGHT, area.height), area.height);
  return {
    x: clamp(rect.x, area.x + VISIBILITY_OVERLAP_PX - width, area.x + area.width - VISIBILITY_OVERLAP_PX),
    y: clamp(rect.y, area.y + VISIBILITY_OVERLAP_PX - height, area.y + area.height - VISIBILITY_OVERLAP_PX),
    width,
    height,
  };
}

export function exceedsWorkArea(rect: Rectangle, area: Rectangle | undefined): boolean {
  if (!area) return false;
  const excess = Math.max(rect.width - area.width, rect.height - area.height, area.x - rect.x, area.y - rect.y);
  return excess > OVERSIZE_TOLERANCE_PX;
}

export function isBoundsVisible(rect: Rectangle, areas: readonly Rectangle[] | undefined): boolean {
  const overlaps = (area: Rectangle, edge: "x" | "y", size: "width" | "height") =>
    Math.min(rect[edge] + rect[size], area[edge] + area[size]) - Math.max(rect[edge], area[edge]) >
    VISIBILITY_OVERLAP_PX;
  return areas?.some((area) => overlaps(area, "x", "width") && overlaps(area, "y", "height")) ?? true;
}

export function sameRect(a: Rectangle, b: Rectangle): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}

export function describeRect({ x, y, width, height }: Rectangle): string {
  return `${width}x${height}@${x},${y}`;
}
