/** Finds the place beside a card that has no likes on its page, which may have to make room. */
import { maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  bottomOf,
  centreInside,
  hasText,
  intersectionArea,
  layoutOf,
  liesWithin,
  type NodeInfo,
  nodeIndex,
  rightOf,
  unionRect,
  unwrappedLines,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { type CardModel, hasHeading, singleCards } from "./card-models.ts";
import { isCard, type OpenPlace, ownElements } from "./free-place.ts";
import { placedIn } from "./next-in-row.ts";
import { paragraphsOf } from "./sent-texts.ts";

/** The gap between two cards, relative to the page's width. */
export const GAP = 0.02;
/** The smallest width of a card that shares its place, relative to the page's width. */
const MIN_CARD = 0.15;
/** How much lower a single card may become, so that another one has room below it. */
const LOWER = 0.75;
/** How far above the room for content a card may begin, relative to the page's height. */
const ABOVE = 0.05;
/** In px: how far a card may leave the area for content, since people draw by hand. */
const LEEWAY_PX = 4;

/** A page with its room for content. */
export interface Surface {
  readonly page: RenderSlide;
  readonly room: PxRect;
  readonly isFromRight: boolean;
}

/** An element's usual width, and its height at any width. The height is at most `most` if that is possible. */
export interface Extent {
  readonly w: number;
  readonly heightAt: (w: number, most: number) => number;
}

/**
 * The only element of a page that could be the first of a row with the new one: the largest card, or another shape of the
 * same kind.
 */
export function singleLike(op: OpRecord, { page, room }: Surface): { box: PxRect; card?: CardModel } | undefined {
  const isHeaded = paragraphsOf(op).length > 1;
  // A panel that holds the title as well is the ground for the whole page.
  const isBelowTitle = ({ box }: CardModel) => box.y >= room.y - ABOVE * page.heightPx && centreInside(box, room);
  const cards = singleCards(page).filter((card) => isBelowTitle(card) && hasHeading(card) === isHeaded);
  const card = bestBy(cards, ({ box }) => areaOf(box));
  if (card) return { box: card.box, card };
  const nodes = nodeIndex(page);
  const [shape, another] = ownElements(page).filter((info) => {
    const node = nodes.get(info.id);
    return hasText(info) && node && isShapeNode(node) && node.presetGeometry === op.kind && centreInside(info, room);
  });
  return shape && !another && isCard(shape) ? { box: shape } : undefined;
}

/**
 * A place of the same size behind a card, or else below it. If there is only room for two lower ones, the card
 * becomes lower.
 */
export function besideCard(
  box: PxRect,
  { heightAt }: Extent,
  { page, room, isFromRight }: Surface,
): OpenPlace | undefined {
  const gap = GAP * page.widthPx;
  const [parts, others] = partsOn(box, page);
  // The card may begin higher than the room.
  const whole = unionRect([room, box]) ?? room;
  const holdsBoth = (h: number) => heightAt(box.w, h) <= h && parts.every((info) => textHeightOf(info, page) <= h);
  const place = [
    { ...box, x: isFromRight ? box.x - gap - box.w : rightOf(box) + gap },
    { ...box, y: bottomOf(box) + gap },
  ].find((each) => isFree(each, whole, others));
  if (place) return holdsBoth(box.h) ? { box: place, moved: [] } : undefined;
  const column = { ...box, h: bottomOf(whole) - box.y };
  const end = minOf(
    others.filter((info) => intersectionArea(info, column) > 0).map(({ y }) => y - gap),
    bottomOf(whole),
  );
  const lower = { ...box, h: (end - box.y - gap) / 2 };
  if (lower.h < LOWER * box.h || !holdsBoth(lower.h)) return undefined;
  return {
    box: { ...lower, y: bottomOf(lower) + gap },
    moved: parts.map((info) => ({ id: info.id, box: placedIn(info, box, lower) })),
  };
}

/** The elements of a page that lie on a card, the card itself among them, and all others. */
function partsOn(card: PxRect, page: RenderSlide): [parts: NodeInfo[], others: NodeInfo[]] {
  const own = ownElements(page);
  const parts = own.filter((info) => liesWithin(info, card, 1));
  return [parts, own.filter((info) => !parts.includes(info))];
}

/** The height that an element's text needs after its card has got the width `by` times as large. */
function textHeightOf({ id, w }: NodeInfo, page: RenderSlide, by = 1): number {
  const words = layoutOf(nodeIndex(page).get(id));
  if (!words) return 0;
  const { lines, insets, contentHeight } = words;
  const room = by * w - insets.l - insets.r;
  const widths = unwrappedLines(lines).map((runs) => sumOf(runs.map(({ widthPx }) => widthPx)));
  const count = by === 1 ? lines.length : sumOf(widths.map((width) => Math.max(1, Math.ceil(width / room))));
  // A text may begin lower than it has to.
  return 2 * Math.min(insets.t, insets.b) + (contentHeight * count) / Math.max(1, lines.length);
}

/** Divides the place of a card and the room beside it, if there is no other. */
export function sharedPlace(box: PxRect, { page, room, isFromRight }: Surface): OpenPlace | undefined {
  const gap = GAP * page.widthPx;
  const [parts, others] = partsOn(box, page);
  const level = others.filter(({ y, h }) => y < bottomOf(box) && y + h > box.y);
  const start = maxOf(
    level.map((info) => rightOf(info) + gap).filter((x) => x <= box.x),
    Math.min(room.x, box.x),
  );
  const end = minOf(
    level.map(({ x }) => x - gap).filter((x) => x >= rightOf(box)),
    Math.max(rightOf(room), rightOf(box)),
  );
  const w = Math.min(box.w, ((isFromRight ? rightOf(box) - start : end - box.x) - gap) / 2);
  const isHeld = parts.every((info) => textHeightOf(info, page, w / box.w) <= box.h);
  if (w < MIN_CARD * page.widthPx || !isHeld) return undefined;
  const own = { ...box, w, x: isFromRight ? rightOf(box) - w : box.x };
  return {
    box: { ...own, x: isFromRight ? own.x - gap - w : rightOf(own) + gap },
    moved: parts.map((info) => ({ id: info.id, box: placedIn(info, box, own) })),
  };
}

export function isFree(place: PxRect, room: PxRect, others: readonly NodeInfo[]): boolean {
  return liesWithin(place, room, LEEWAY_PX) && others.every((info) => intersectionArea(info, place) === 0);
}
