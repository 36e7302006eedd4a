/** Finds what a page shows at a point, as far as that can be told without painting it. */
import { mixColors } from "../../../ooxml/drawing/portable.ts";
import { getOrCreate, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { RenderFill, ShapeRenderNode } from "../../render/index.ts";
import { hexAlpha, insideRings, outlineRings } from "../../render/portable.ts";
import { holdsPoint } from "../rectangles.ts";
import type { Layer } from "./entries.ts";

/** A gradient counts as its middle stop. */
export function solidColor(fill: RenderFill): string | undefined {
  if (fill.kind === "solid") return fill.color;
  return fill.kind === "gradient" ? fill.stops[Math.floor(fill.stops.length / 2)]?.color : undefined;
}

export function opaqueColor(fill: RenderFill): string | undefined {
  const color = solidColor(fill);
  return color && hexAlpha(color) >= 1 ? color : undefined;
}

/** The colour of a background. Without one, a page is white. */
export function pageColor(background: RenderFill): string | undefined {
  return background.kind === "none" ? "#FFFFFF" : opaqueColor(background);
}

export function isRectangular({ polygonPoints, pathData, presetGeometry }: ShapeRenderNode): boolean {
  return !polygonPoints && !pathData && presetGeometry !== "ellipse";
}

const outlines = new WeakMap<ShapeRenderNode, ReturnType<typeof outlineRings>>();

/** Tells whether a point is within a shape's outline, in pixels of the shape before its rotation. */
export function isInOutline(shape: ShapeRenderNode, x: number, y: number): boolean {
  const rings = getOrCreate(outlines, shape, () => outlineRings(shape));
  return insideRings(rings, x, y);
}

/** Whether a layer covers a point. For a rotated layer, the point is rotated back around its centre. */
export function coversPoint(layer: Layer, x: number, y: number): boolean {
  const { shape } = layer;
  const { w, h, rotationDeg } = (shape ?? layer.node).box;
  const angle = rotationDeg * RADIANS_PER_DEGREE;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [dx, dy] = [x - layer.x - layer.w / 2, y - layer.y - layer.h / 2];
  const [ownX, ownY] = [w / 2 + dx * cos + dy * sin, h / 2 + dy * cos - dx * sin];
  if (!holdsPoint({ x: 0, y: 0, w, h }, ownX, ownY)) return false;
  if (!shape) return true;
  if (isFreeform(layer)) return isInOutline(shape, ownX, ownY);
  const { polygonPoints = [], cornerRadiusPx: radius = 0 } = shape;
  if (polygonPoints.length >= 6) return pointInPolygon(polygonPoints, ownX, ownY);
  if (shape.presetGeometry === "ellipse") return Math.hypot((2 * ownX) / w - 1, (2 * ownY) / h - 1) <= 1;
  const intoCorner = (at: number, extent: number) => Math.max(0, radius - at, at - (extent - radius));
  return Math.hypot(intoCorner(ownX, w), intoCorner(ownY, h)) <= radius;
}

/**
 * The colour of layers on top of a background. The topmost layer is first. Undefined for pictures, patterns and the
 * like.
 */
export function colorBeneath(
  layers: readonly Layer[],
  x: number,
  y: number,
  background: string | undefined,
): string | undefined {
  for (const [index, layer] of layers.entries()) {
    const fill = layer.shape?.fill;
    if (layer.node.type === "group" || fill?.kind === "none" || !coversPoint(layer, x, y)) continue;
    const color = fill && solidColor(fill);
    if (!color || hexAlpha(color) >= 1) return color;
    const beneath = colorBeneath(layers.slice(index + 1), x, y, background);
    return beneath && mixColors(color, hexAlpha(color), beneath);
  }
  return background;
}

type Ground = RenderFill["kind"] | "picture" | "other";

/** The kind of background that is visible at a point, even through a translucent shape. */
function groundKind(layers: readonly Layer[], x: number, y: number, background: RenderFill): Ground {
  const top = layers.find((layer) => {
    const fill = layer.shape?.fill;
    if (layer.node.type === "group" || fill?.kind === "none" || !coversPoint(layer, x, y)) return false;
    const color = fill && solidColor(fill);
    return !color || hexAlpha(color) >= 1;
  });
  if (!top) return background.kind;
  return top.shape?.fill.kind ?? (top.node.type === "picture" ? "picture" : "other");
}

/** Tells whether the background has different colours. These can only be determined from the rendered page. */
export function isOnUneven(layers: readonly Layer[], x: number, y: number, background: RenderFill): boolean {
  return ["picture", "image", "gradient", "pattern"].includes(groundKind(layers, x, y, background));
}

/**
 * Tells whether a layer is a freeform. Its box hardly shows where it paints: a wave on a master may span half the page
 * without touching any text.
 */
export function isFreeform({ shape }: Layer): boolean {
  return Boolean(shape?.pathData ?? shape?.fillPathData) && !shape?.presetGeometry;
}

/** Tells whether a point is in a polygon, by the even-odd rule. */
export function pointInPolygon(points: readonly number[], x: number, y: number): boolean {
  let isInside = false;
  let [fromX = 0, fromY = 0] = points.slice(-2);
  for (let at = 0; at + 1 < points.length; at += 2) {
    const [toX = 0, toY = 0] = [points[at], points[at + 1]];
    if (fromY > y !== toY > y && x < toX + ((fromX - toX) * (y - toY)) / (fromY - toY)) isInside = !isInside;
    [fromX, fromY] = [toX, toY];
  }
  return isInside;
}
