/**
 * Lists the areas that are visibly taken: without the empty lower part of a frameless text box, or shapes in the page's
 * colour.
 */
import { maxOf, minOf } from "../../../shared/index.ts";
import type { PxRect, RenderFill, RenderNode, RenderSlide, ShapeRenderNode } from "../../render/index.ts";
import { edgesOf, outlineRings } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { turnedBounds } from "../rectangles.ts";

type Point = readonly [x: number, y: number];

const BANDS = 16;

export interface VisibleRect extends PxRect {
  /** The id of the render node. */
  readonly id: string;
}

export function visibleRects({ nodes, background }: RenderSlide): VisibleRect[] {
  const rectsOf = (node: RenderNode, originX: number, originY: number): VisibleRect[] => {
    const [x, y] = [originX + node.box.x, originY + node.box.y];
    if (node.type === "group") return node.children.flatMap((child) => rectsOf(child, x, y));
    const h = visibleHeight(node, background);
    if (h <= 0) return [];
    const whole = { x: 0, y: 0, w: node.box.w, h: node.box.rotationDeg === 0 ? h : node.box.h };
    const rects = isWedge(node) ? bands(node) : [turnedBounds(whole, node.box.rotationDeg)];
    return rects.map((rect) => ({ ...rect, id: node.id, x: x + rect.x, y: y + rect.y }));
  };
  return nodes.flatMap((node) => rectsOf(node, 0, 0));
}

/** A template's slanted or curved shape leaves much of its box free. */
function isWedge(node: RenderNode): node is ShapeRenderNode {
  return isShapeNode(node) && Boolean(node.decoration && node.pathData) && node.box.rotationDeg === 0;
}

/** The area that a slanted shape covers, cut into horizontal bands. */
export function bands(node: ShapeRenderNode): PxRect[] {
  const edges = outlineRings(node).flatMap(edgesOf);
  const height = node.box.h / BANDS;
  return Array.from({ length: BANDS }, (_, band) => band * height).flatMap((top) => {
    const xs = edges.flatMap(([from, to]) => crossings(from, to, top, top + height));
    const x = minOf(xs, Number.POSITIVE_INFINITY);
    return xs.length > 0 ? [{ x, y: top, w: maxOf(xs, x) - x, h: height }] : [];
  });
}

/** The points at which an edge enters and leaves a band. */
function crossings([x0, y0]: Point, [x1, y1]: Point, top: number, bottom: number): number[] {
  const [low, high] = [Math.max(top, Math.min(y0, y1)), Math.min(bottom, Math.max(y0, y1))];
  if (low > high) return [];
  if (y0 === y1) return [x0, x1];
  return [low, high].map((y) => x0 + ((x1 - x0) * (y - y0)) / (y1 - y0));
}

/** Tells whether a shape has the same fill as the background. */
export function isPaintedAs(shape: ShapeRenderNode, background: RenderFill): boolean {
  const { fill } = shape;
  if (fill.kind !== "solid" || background.kind !== "solid") return false;
  return paintsFillAlone(shape) && fill.color.toUpperCase() === background.color.toUpperCase();
}

function paintsFillAlone({ fillOverlay, stroke, line }: ShapeRenderNode): boolean {
  return !fillOverlay && !stroke && !line;
}

function visibleHeight(node: RenderNode, background: RenderFill): number {
  const { h } = node.box;
  if (!isShapeNode(node)) return h;
  const { text } = node;
  const textHeight =
    text?.anchor === "top" && text.lines.length > 0
      ? Math.min(h, text.contentHeight + text.insets.t + text.insets.b)
      : undefined;
  if (isPaintedAs(node, background)) return textHeight ?? 0;
  return node.fill.kind === "none" && paintsFillAlone(node) ? (textHeight ?? h) : h;
}
