/** Finds free space on a page, which is measured on a coarse grid. */
import { groupBy } from "../../../shared/index.ts";
import type { PictureRenderNode, PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { collectNodeInfos, roomOf } from "../reading/node-infos.ts";
import { visibleRects } from "./visible-rects.ts";

const GX = 96;
const GY = 54;
const BACKDROP_MIN_SIDE_SHARE = 0.97;
/** The maximum thickness of a bar, relative to the page. */
const BAR = 0.05;
const SIDES = ["x", "y", "w", "h"] as const;

/** A rectangle in fractions of the page's width and height. */
export type BlockRegion = PxRect;

export function regionOf({ x, y, w, h }: PxRect, { widthPx, heightPx }: RenderSlide): BlockRegion {
  return { x: x / widthPx, y: y / heightPx, w: w / widthPx, h: h / heightPx };
}

/** Tells whether an element covers the whole page. It is then a background, and takes no space. */
export function isBackdrop({ w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return w >= BACKDROP_MIN_SIDE_SHARE * widthPx && h >= BACKDROP_MIN_SIDE_SHARE * heightPx;
}

/** Tells whether the background of a page is a picture, whose colours don't depend on the theme. */
export function hasPictureGround(slide: RenderSlide): boolean {
  const isPicture = (node: RenderNode) =>
    node.type === "picture" || (isShapeNode(node) && node.fill.kind === "image" && !node.text);
  return (
    slide.background.kind === "image" || slide.nodes.some((node) => isPicture(node) && isBackdrop(node.box, slide))
  );
}

/** Whether a picture reaches the edge of the page, as the drawings of templates do, and logos don't. */
function reachesEdge({ x, y, w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return x <= 1 || y <= 1 || x + w >= widthPx - 1 || y + h >= heightPx - 1;
}

/** The pages with pictures in the background or as bars. Logos aren't included. */
export function pagesWithPictureBackground(slides: readonly RenderSlide[]): number[] {
  const isBar = ({ box, decoration }: PictureRenderNode, slide: RenderSlide) =>
    box.w * box.h >= BAR * slide.widthPx * slide.heightPx || (decoration && reachesEdge(box, slide));
  const barsOf = (slide: RenderSlide) =>
    slide.nodes.flatMap((node) => (node.type === "picture" && isBar(node, slide) ? node : []));
  const alike = groupBy(slides.flatMap(barsOf), ({ dataUrl }) => dataUrl);
  // Many decks have the same bar on every page rather than in their template.
  const recurs = ({ dataUrl, box }: PictureRenderNode) =>
    (alike.get(dataUrl) ?? []).filter((other) => SIDES.every((side) => other.box[side] === box[side])).length > 1;
  return slides.flatMap((slide, index) =>
    hasPictureGround(slide) || barsOf(slide).some((bar) => bar.decoration || recurs(bar)) ? index : [],
  );
}

/** Marks the cells of the grid that are covered by rectangles. The result has an array for each row. */
export function occupancy(slide: RenderSlide, rects: readonly PxRect[], rows = GY): Uint8Array[] {
  const grid = Array.from({ length: rows }, () => new Uint8Array(GX));
  const span = (start: number, length: number, extent: number, cells: number) =>
    [
      Math.max(0, Math.floor((start / extent) * cells)),
      Math.max(0, Math.ceil(((start + length) / extent) * cells)),
    ] as const;
  for (const rect of rects) {
    if (isBackdrop(rect, slide)) continue;
    const columns = span(rect.x, rect.w, slide.widthPx, GX);
    for (const row of grid.slice(...span(rect.y, rect.h, slide.heightPx, rows))) row.fill(1, ...columns);
  }
  return grid;
}

/** The room that a new element needs, in shares of the page. */
export interface RoomNeed extends Pick<BlockRegion, "w" | "h"> {
  /** The maximum width that the element can use, relative to its height. */
  readonly widest?: number;
  /** The maximum height that the element can use. */
  readonly tallest?: number;
}

/** The part of a region's area that such an element can use. */
export function usableArea(
  { w, h }: Pick<BlockRegion, "w" | "h">,
  { widest = Number.POSITIVE_INFINITY, tallest = 1 }: RoomNeed,
  { widthPx, heightPx }: RenderSlide,
): number {
  return h > 0 ? Math.min(w, (widest * h * heightPx) / widthPx) * Math.min(h, tallest) : 0;
}

/**
 * The largest free rectangle, and the highest one if there are several. All values are zero if none has the minimum
 * size.
 */
export function largestFreeRegion(
  slide: RenderSlide,
  need: RoomNeed = { w: 0, h: 0 },
  rects: readonly PxRect[] = collectNodeInfos(slide).map(roomOf),
): BlockRegion {
  let best = { x: 0, y: 0, w: 0, h: 0 };
  let bestArea = 0;
  let heights = new Uint8Array(GX);
  for (const [row, cells] of occupancy(slide, rects).entries()) {
    heights = cells.map((isTaken, column) => (isTaken ? 0 : (heights[column] ?? 0) + 1));
    for (const rect of histogramRects(heights)) {
      const [w, h] = [rect.w / GX, rect.h / GY];
      const area = w >= need.w && h >= need.h ? usableArea({ w, h }, need, slide) : 0;
      if (area <= bestArea) continue;
      best = { x: rect.x / GX, y: (row + 1 - rect.h) / GY, w, h };
      bestArea = area;
    }
  }
  return best;
}

export function visibleFreeRegion(slide: RenderSlide): BlockRegion {
  return largestFreeRegion(slide, undefined, visibleRects(slide));
}

/** The largest rectangles below a row of column heights. They are ordered by their right edges and then by height. */
function histogramRects(heights: Uint8Array): Omit<PxRect, "y">[] {
  const rects: Omit<PxRect, "y">[] = [];
  const rising: { x: number; h: number }[] = [];
  for (let column = 0; column <= heights.length; column++) {
    const height = heights[column] ?? 0;
    let start = column;
    for (let top = rising.at(-1); top && top.h > height; top = rising.at(-1)) {
      rising.pop();
      start = top.x;
      rects.push({ x: top.x, w: column - top.x, h: top.h });
    }
    if (height > (rising.at(-1)?.h ?? 0)) rising.push({ x: start, h: height });
  }
  return rects;
}
