import type { PxRect, ShapeGeometry } from "../render/portable.ts";
import { boundsOfPoints, cornersOf } from "./bounds.ts";
import type { CanvasPlatform, Size } from "./surface.ts";

/** A path, with what a canvas cannot tell about it. */
export interface Figure {
  readonly path: Path2D;
  /** The figure's bounds. They are calculated on demand, since only effects need them. */
  bounds(): PxRect;
  /** The unit vector to the right of an open line, which has no inside. */
  readonly normal?: { readonly x: number; readonly y: number };
}

const NUMBER_RE = /-?\d*\.?\d+(?:e-?\d+)?/g;
/** Matches the radii, the angle and the flags of an arc, which come before its end point. */
const ARC_HEAD_RE = /A(?:\s+\S+){5}/g;

export function rectFigure(platform: CanvasPlatform, { w, h }: Size, x = 0, y = 0): Figure {
  return polygonFigure(platform, cornersOf({ x, y, w, h }));
}

export function ellipseFigure(platform: CanvasPlatform, { w, h }: Size, centerX = w / 2, centerY = h / 2): Figure {
  const path = platform.createPath();
  path.ellipse(centerX, centerY, Math.abs(w) / 2, Math.abs(h) / 2, 0, 0, 2 * Math.PI);
  path.closePath();
  return { path, bounds: () => ({ x: centerX - w / 2, y: centerY - h / 2, w, h }) };
}

export function polygonFigure(platform: CanvasPlatform, points: readonly number[]): Figure {
  const { path, bounds } = lineFigure(platform, points);
  path.closePath();
  return { path, bounds };
}

/**
 * The figure of a line. `bezier` has two control points and an end point for each segment after the first of `points`.
 */
export function lineFigure(platform: CanvasPlatform, points: readonly number[], bezier?: readonly number[]): Figure {
  const path = platform.createPath();
  const [startX = 0, startY = 0] = points;
  const [endX = 0, endY = 0] = points.slice(-2);
  if (points.length >= 2) path.moveTo(startX, startY);
  if (bezier?.length) {
    for (let at = 0; at + 5 < bezier.length; at += 6) {
      const [x1 = 0, y1 = 0, x2 = 0, y2 = 0, x = 0, y = 0] = bezier.slice(at, at + 6);
      path.bezierCurveTo(x1, y1, x2, y2, x, y);
    }
  } else {
    for (let at = 2; at + 1 < points.length; at += 2) path.lineTo(points[at] ?? 0, points[at + 1] ?? 0);
  }
  const length = Math.hypot(endX - startX, endY - startY) || 1;
  return {
    path,
    bounds: () => boundsOfPoints([...points, ...(bezier ?? [])]),
    normal: { x: (startY - endY) / length, y: (endX - startX) / length },
  };
}

/** The figure of SVG path data. Its bounds include the box, since an arc can extend beyond its end points. */
export function svgFigure(platform: CanvasPlatform, pathData: string, { w, h }: Size): Figure {
  const numbers = () => pathData.replace(ARC_HEAD_RE, "").match(NUMBER_RE)?.map(Number) ?? [];
  return { path: platform.createPath(pathData), bounds: () => boundsOfPoints([0, 0, w, h].concat(numbers())) };
}

/** The closed outline of a shape or of a picture's clip, or else its box. */
export function buildClipPath(platform: CanvasPlatform, geometry: ShapeGeometry, size: Size): Figure {
  const { pathData, polygonPoints, cornerRadiusPx = 0 } = geometry;
  if (pathData) return svgFigure(platform, pathData, size);
  if (polygonPoints) return polygonFigure(platform, polygonPoints);
  const { w, h } = size;
  const radius = Math.min(cornerRadiusPx, w / 2, h / 2);
  if (radius <= 0) return rectFigure(platform, size);
  const path = platform.createPath();
  path.roundRect(0, 0, w, h, radius);
  return { path, bounds: () => ({ x: 0, y: 0, w, h }) };
}
