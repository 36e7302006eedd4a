/** Computes with rectangles. */
import { maxOf, minOf, RADIANS_PER_DEGREE } from "../../shared/index.ts";
import type { PxRect, RenderSlide } from "../render/index.ts";

export type Edge = "left" | "right" | "top" | "bottom";

export const rightOf = ({ x, w }: PxRect): number => x + w;
export const bottomOf = ({ y, h }: PxRect): number => y + h;
export const areaOf = ({ w, h }: PxRect): number => w * h;

export function pageRect({ widthPx, heightPx }: RenderSlide): PxRect {
  return { x: 0, y: 0, w: widthPx, h: heightPx };
}

/** The upright box around a rectangle that is turned about its middle. */
export function turnedBounds({ x, y, w, h }: PxRect, degrees: number): PxRect {
  if (degrees % 180 === 0) return { x, y, w, h };
  const angle = degrees * RADIANS_PER_DEGREE;
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const [width, height] = [w * cos + h * sin, w * sin + h * cos];
  return { x: x + (w - width) / 2, y: y + (h - height) / 2, w: width, h: height };
}

/** The bounding box of a rectangle that is rotated about the middle of another. */
export function turnedAbout(rect: PxRect, pivot: PxRect, degrees: number): PxRect {
  if (degrees === 0) return rect;
  const angle = degrees * RADIANS_PER_DEGREE;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [x, y] = [pivot.x + pivot.w / 2, pivot.y + pivot.h / 2];
  const [dx, dy] = [rect.x + rect.w / 2 - x, rect.y + rect.h / 2 - y];
  const middle = { x: x + dx * cos - dy * sin, y: y + dx * sin + dy * cos };
  return turnedBounds({ ...rect, x: middle.x - rect.w / 2, y: middle.y - rect.h / 2 }, degrees);
}

/** The intersection of two rectangles, if it has an area. */
export function intersectionRect(a: PxRect, b: PxRect): PxRect | undefined {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  const [w, h] = [Math.min(rightOf(a), rightOf(b)) - x, Math.min(bottomOf(a), bottomOf(b)) - y];
  return w > 0 && h > 0 ? { x, y, w, h } : undefined;
}

export function intersectionArea(a: PxRect, b: PxRect): number {
  const common = intersectionRect(a, b);
  return common ? areaOf(common) : 0;
}

/** The intersection, if it is large enough to be relevant. */
export function deepIntersection(a: PxRect, b: PxRect, minDepth: number, minArea: number): PxRect | undefined {
  const common = intersectionRect(a, b);
  return common && Math.min(common.w, common.h) >= minDepth && areaOf(common) >= minArea ? common : undefined;
}

/** The distance between two rectangles, on the axis on which it is larger. 0 if they touch. */
export function rectGap(a: PxRect, b: PxRect): number {
  return Math.max(0, a.x - rightOf(b), b.x - rightOf(a), a.y - bottomOf(b), b.y - bottomOf(a));
}

export function unionRect(rects: readonly PxRect[]): PxRect | undefined {
  if (rects.length === 0) return undefined;
  const x = minOf(
    rects.map((rect) => rect.x),
    Infinity,
  );
  const y = minOf(
    rects.map((rect) => rect.y),
    Infinity,
  );
  return { x, y, w: maxOf(rects.map(rightOf), -Infinity) - x, h: maxOf(rects.map(bottomOf), -Infinity) - y };
}

/** The distance by which `inner` is outside of each edge of `outer`. Negative values are inside. */
export function overshoots(inner: PxRect, outer: PxRect): Record<Edge, number> {
  return {
    left: outer.x - inner.x,
    right: rightOf(inner) - rightOf(outer),
    top: outer.y - inner.y,
    bottom: bottomOf(inner) - bottomOf(outer),
  };
}

export function liesWithin(inner: PxRect, outer: PxRect, slack: number): boolean {
  const { left, right, top, bottom } = overshoots(inner, outer);
  return Math.max(left, right, top, bottom) <= slack;
}

/** The edges count as inside. */
export function holdsPoint(rect: PxRect, x: number, y: number): boolean {
  return x >= rect.x && x <= rightOf(rect) && y >= rect.y && y <= bottomOf(rect);
}

export function centreInside(inner: PxRect, outer: PxRect): boolean {
  return holdsPoint(outer, inner.x + inner.w / 2, inner.y + inner.h / 2);
}
