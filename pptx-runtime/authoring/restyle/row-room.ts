/** Finds the room of a row of cards or steps: what it takes up, and what removed ones left at its ends. */
import { maxOf, minOf } from "../../../shared/index.ts";
import {
  type BlockRegion,
  centreInside,
  collectNodeInfos,
  editable,
  intersectionArea,
  pageRect,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";

/** The difference in px up to which things count as even. */
export const EVEN_PX = 2;
/** The place for content, in shares of the page, if it isn't known. */
const WITHIN_MARGINS: BlockRegion = { x: 0.05, y: 0.05, w: 0.9, h: 0.9 };
/** In shares of the page's width: how far a row may reach beyond the place for content. */
const LEEWAY = 0.02;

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
 * The area of a row. A card that was added to a full row is off the page, so the row then ends where the others did, or
 * where the deck's content does.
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
 * A row's area together with the places that removed cards left at its ends. These are within the deck's place for
 * content, as wide as a card, and empty.
 */
function withLostPlaces(slide: RenderSlide, row: PxRect, w: number, gap: number, content: BlockRegion): PxRect {
  const others = collectNodeInfos(slide).filter((info) => editable(info) && !centreInside(row, info));
  const isFree = (place: PxRect) =>
    place.x >= (content.x - LEEWAY) * slide.widthPx &&
    rightOf(place) <= (rightOf(content) + LEEWAY) * slide.widthPx &&
    others.every((other) => intersectionArea(other, place) === 0);
  const ends = [row.x - gap - w, rightOf(row) + gap].map((x) => ({ ...row, x, w }));
  const lost = ends.find(isFree);
  return lost ? withLostPlaces(slide, unionRect([row, lost]) ?? row, w, gap, content) : row;
}
