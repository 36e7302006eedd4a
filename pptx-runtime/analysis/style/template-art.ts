/** Finds a template's drawings on its pages: bands, badges, pictures, and other shapes where text may go. */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { solidHex6 } from "../reading/node-colors.ts";
import { holdsPoint } from "../rectangles.ts";
import { isFaint } from "../space/content-area.ts";
import { isBackdrop } from "../space/free-region.ts";
import { visibleRects } from "../space/visible-rects.ts";

const LINE_PX = 4;
/**
 * The length of a line that divides an area, and the distance from the edge within which it is only a margin. Both are
 * relative to the area.
 */
const [PARTING, BESIDE] = [0.4, 0.1];
/** The contrast between a shape and the page below which text can cross the shape's edge. */
const PALE_CONTRAST = 1.25;
/** The number of sampled points along each side of an area. */
const SPOTS = 12;

/** The page without all that is its own. */
export function templateOf(page: RenderSlide): RenderSlide {
  return { ...page, nodes: page.nodes.filter(({ decoration }) => decoration) };
}

/** The share of a place on which the template has drawn, other than faintly or over the whole page. */
export function drawnShare(
  page: RenderSlide,
  { x, y, w, h }: PxRect,
  counts: (node: RenderNode) => boolean = () => true,
): number {
  const template = templateOf(page);
  const nodes = template.nodes.filter((node) => !isFaint(node) && !isPale(node, page) && counts(node));
  const drawn = visibleRects({ ...template, nodes }).filter((rect) => !isBackdrop(rect, page));
  const isDrawnOn = (_: unknown, at: number) => {
    const [column, row] = [at % SPOTS, Math.floor(at / SPOTS)];
    const [atX, atY] = [x + (w * (column + 0.5)) / SPOTS, y + (h * (row + 0.5)) / SPOTS];
    return drawn.some((rect) => holdsPoint(rect, atX, atY));
  };
  return Array.from({ length: SPOTS ** 2 }, isDrawnOn).filter(Boolean).length / SPOTS ** 2;
}

/** Whether a line from top to bottom parts the place in two. */
export function isParted(page: RenderSlide, { x, y, w, h }: PxRect): boolean {
  return templateOf(page).nodes.some(({ box }) => {
    const common = Math.min(y + h, box.y + box.h) - Math.max(y, box.y);
    return box.w <= LINE_PX && common >= PARTING * h && box.x > x + BESIDE * w && box.x < x + (1 - BESIDE) * w;
  });
}

function isPale(node: RenderNode, { background }: RenderSlide): boolean {
  const color = isShapeNode(node) && !node.stroke && !node.line ? solidHex6(node.fill) : undefined;
  const ground = background.kind === "none" ? "#FFFFFF" : solidHex6(background);
  return color !== undefined && ground !== undefined && contrastRatio(color, ground) < PALE_CONTRAST;
}
