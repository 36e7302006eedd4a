/** Finds what is at a point of the slide, or within a rectangle. */
import { isMirrored, textBounds } from "../../../../pptx-runtime/paint/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { boundsOfFrames, frameOnSlide, intoFrame, isShape, type Point } from "../../editor/index.ts";

const TEXT_MARGIN_PX = 4;

function ownPoint(slide: RenderSlide, node: RenderNode, at: Point): Point {
  return intoFrame(frameOnSlide(slide, node.sourceId) ?? node.box, at);
}

function holds({ x, y, w, h }: PxRect, point: Point, margin = 0): boolean {
  return point.x >= x - margin && point.x < x + w + margin && point.y >= y - margin && point.y < y + h + margin;
}

export function cellAt(slide: RenderSlide, node: RenderNode, at: Point) {
  if (node.type !== "table") return undefined;
  const point = ownPoint(slide, node, at);
  const cell = node.cells.find((candidate) => holds(candidate, point));
  return cell && { sourceId: node.sourceId, row: cell.row, col: cell.col };
}

/**
 * Tells whether a point is on an element's text. Tables and text boxes count as a whole, and other shapes only where
 * they have words.
 */
export function isOnText(slide: RenderSlide, node: RenderNode, at: Point): boolean {
  const point = ownPoint(slide, node, at);
  if (node.type === "table") return holds({ ...node.box, x: 0, y: 0 }, point, -TEXT_MARGIN_PX);
  if (!isShape(node)) return false;
  if (node.txBox || node.placeholder) return holds({ ...node.box, x: 0, y: 0 }, point, -TEXT_MARGIN_PX);
  const written = node.text && textBounds(node.text);
  // The words of a mirrored shape aren't mirrored.
  const mirrored = isMirrored(frameOnSlide(slide, node.sourceId) ?? node.box);
  const textPoint = mirrored ? { x: node.box.w - point.x, y: point.y } : point;
  return written ? holds(written, textPoint, TEXT_MARGIN_PX) : false;
}

/** The rounding error of turned boxes, in pixels. */
const ROUNDING = 0.01;

/** The ids of the elements that are completely within a rectangle. Those of the template don't count. */
export function elementsWithin({ x, y, w, h }: PxRect, nodes: readonly RenderNode[]): string[] {
  return nodes
    .filter(({ decoration, background }) => !decoration && !background)
    .filter(({ box }) => {
      const drawn = boundsOfFrames([box]);
      const [right, bottom] = [drawn.x + drawn.w - x - w, drawn.y + drawn.h - y - h];
      return drawn.x >= x - ROUNDING && drawn.y >= y - ROUNDING && right <= ROUNDING && bottom <= ROUNDING;
    })
    .map(({ sourceId }) => sourceId);
}
