/**
 * Measures a row of cards or steps: the distance between them, their area, and the places that removed ones have left
 * at its ends.
 */
import { maxOf, minOf } from "../../../shared/index.ts";
import {
  type BlockRegion,
  centreInside,
  collectNodeInfos,
  editable,
  intersectionArea,
  neighbours,
  pageRect,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";

/** In px: the maximum difference between sizes or distances that count as equal. */
export const EVEN_PX = 2;
/** The content area, relative to the page, if the deck's own isn't known. */
const WITHIN_MARGINS: BlockRegion = { x: 0.05, y: 0.05, w: 0.9, h: 0.9 };
/** The maximum distance by which a row may extend beyond the content area, relative to the page's width. */
const LEEWAY = 0.02;

export function middleOf({ x, w }: PxRect): number {
  return x + w / 2;
}

/**
 * The usual distance between the middles of elements side by side, in one or several rows. For a single element, it is
 * its width.
 */
export function distanceIn(row: readonly PxRect[]): number {
  const middles = row.map(middleOf).sort((a, b) => a - b);
  const distances = neighbours(middles)
    .map(([one, next]) => next - one)
    .filter((distance) => distance > EVEN_PX);
  return distances.length > 0 ? minOf(distances, Number.POSITIVE_INFINITY) : (row[0]?.w ?? 0);
}

/** The area over which a row is spread. `w` and `gap` are those of most of its cards. */
export function rowRoom(
  slide: RenderSlide,
  cards: readonly PxRect[],
  { w, gap }: { readonly w: number; readonly gap: number },
  content?: BlockRegion,
): PxRect {
  const row = rowBounds(slide, cards, content ?? WITHIN_MARGINS);
  return content ? withLostPlaces(slide, row, w, gap, content) : row;
}

/**
 * The area of a row. If a card was added to a full row, it is outside the page. The row then ends with the other cards,
 * or with the deck's content area.
 */
function rowBounds(slide: RenderSlide, cards: readonly PxRect[], content: BlockRegion): PxRect {
  const { widthPx } = slide;
  const bounds = unionRect(cards) ?? pageRect(slide);
  const isOnPage = (rect: PxRect) => rect.x >= -EVEN_PX && rightOf(rect) <= widthPx + EVEN_PX;
  if (isOnPage(bounds)) return bounds;
  const others = cards.filter(isOnPage);
  const x = bounds.x >= -EVEN_PX ? bounds.x : minOf([content.x * widthPx, ...others.map((card) => card.x)], widthPx);
  const end = Math.min(rightOf(bounds), maxOf([rightOf(content) * widthPx, ...others.map(rightOf)], 0));
  return { ...bounds, x, w: end - x };
}

/**
 * The area of a row, including the places that removed cards have left at its ends. Such a place is as wide as a card,
 * empty, and within the deck's content area.
 */
function withLostPlaces(slide: RenderSlide, row: PxRect, w: number, gap: number, content: BlockRegion): PxRect {
  const others = collectNodeInfos(slide).filter(
    (info) => editable(info) && !centreInside(row, info) && !centreInside(info, row),
  );
  const isFree = (place: PxRect) =>
    place.x >= (content.x - LEEWAY) * slide.widthPx &&
    rightOf(place) <= (rightOf(content) + LEEWAY) * slide.widthPx &&
    others.every((other) => intersectionArea(other, place) === 0);
  const ends = [row.x - gap - w, rightOf(row) + gap].map((x) => ({ ...row, x, w }));
  const lost = ends.find(isFree);
  return lost ? withLostPlaces(slide, unionRect([row, lost]) ?? row, w, gap, content) : row;
}
