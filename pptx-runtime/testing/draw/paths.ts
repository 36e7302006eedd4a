import { Path2D } from "@napi-rs/canvas";
import type { ShapeGeometry } from "../../pptx-render/index.ts";
import type { Size } from "./surface.ts";

export function rectPath({ w, h }: Size): Path2D {
  return polygonPath([0, 0, w, 0, w, h, 0, h]);
}

export function ellipsePath({ w, h }: Size, centerX = w / 2, centerY = h / 2): Path2D {
  const path = new Path2D();
  path.ellipse(centerX, centerY, Math.abs(w) / 2, Math.abs(h) / 2, 0, 0, 2 * Math.PI);
  return path;
}

export function polylinePath(points: readonly number[]): Path2D {
  return new Path2D(points.length < 2 ? "" : `M ${points.join(" ")}`);
}

export function polygonPath(points: readonly number[]): Path2D {
  const path = polylinePath(points);
  path.closePath();
  return path;
}

/** `bezier` holds two control points and an end point for each segment after the first of `points`. */
export function curvePath(points: readonly number[], bezier: readonly number[]): Path2D {
  return new Path2D(`M ${points[0]} ${points[1]} C ${bezier.join(" ")}`);
}

/** Of a shape or of a picture's clip; nothing where neither states one. */
export function outlinePath(
  { pathData, polygonPoints, cornerRadiusPx }: ShapeGeometry,
  size: Size,
): Path2D | undefined {
  if (pathData) return new Path2D(pathData);
  if (polygonPoints) return polygonPath(polygonPoints);
  if (!cornerRadiusPx) return undefined;
  const path = new Path2D();
  path.roundRect(0, 0, size.w, size.h, Math.abs(cornerRadiusPx));
  return path;
}
