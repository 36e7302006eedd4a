/**
 * Chooses the place and the size of an element that an agent adds without naming them: the next place in a row of its
 * likes, one beside a single card, or free room. There, it is as large as the deck's cards, or as its text needs.
 */
import { type BlockRegion, bestBy, bottomOf, centreInside, hasText, rightOf } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { rowChanges } from "../rows/changes.ts";
import { isReadFromRight } from "../rows/series.ts";
import { openedGroups } from "../rows/whole-groups.ts";
import { cardHeight } from "./card-texts.ts";
import { closingLine, freePlace, type OpenPlace, ownElements, roomFor } from "./free-place.ts";
import { heightLikeDeckCards } from "./like-cards.ts";
import { textHeight } from "./neighbour-sizes.ts";
import { nextInRow } from "./next-in-row.ts";
import type { PageLook } from "./open-looks.ts";
import { paragraphsOf, textOf } from "./sent-texts.ts";
import { besideCard, type Extent, GAP, isFree, type Surface, sharedPlace, singleLike } from "./single-card.ts";

/** The number of new cards for which the page's width has room, if the deck has no cards. */
const IN_ROW = 3;
/** The smallest width of a place in free room, relative to the page's. */
const MIN_WIDTH = 0.25;
/** The smallest room for a line of text, relative to the page. */
const LINE = { w: 0.25, h: 0.06 };
/** The width of a place below everything else, relative to that of the room. */
const WHOLE = 0.95;
/** In px: the distance at which two edges should be in line. Free room is measured about as coarsely. */
const UNEVEN_PX = 16;

interface DeckPage {
  readonly page: RenderSlide;
  readonly house: PageLook;
  /** The deck's area for content, and whether it was measured on painted pages. */
  readonly area?: BlockRegion | undefined;
  readonly isMeasured?: boolean;
  /** The ids of the elements that the person has selected, whose row the new one continues. */
  readonly selected?: readonly string[];
}

/** Undefined if the page has no room. */
export function openPlace(op: OpRecord, { page, house, area, isMeasured, selected }: DeckPage): OpenPlace | undefined {
  const text = textOf(op.paragraphs).trim();
  const isShape = op.kind !== "textbox";
  const texts = ownElements(page).flatMap((info) => (hasText(info) ? info.text : []));
  const surface = { page, room: roomFor(page, area, isMeasured), isFromRight: isReadFromRight([text, ...texts]) };
  const next = text ? nextOn(surface, isShape, text.split("\n"), selected) : undefined;
  if (next && (isFree(next.box, surface.room, ownElements(page)) || isTakenIn(op, next, surface))) return next;
  const single = isShape && text ? singleLike(op, surface) : undefined;
  const extent = isShape
    ? extentOfShape(op, house, surface)
    : { w: surface.room.w, heightAt: (w: number) => textHeight(op, w, page) };
  const likeSingle = single?.card ? extentOfShape(op, { ...house, cards: { headed: [single.card] } }, surface) : extent;
  const least = isShape ? undefined : LINE;
  return (
    (single && besideCard(single.box, likeSingle, surface)) ??
    inFreeRoom(extent, surface, single?.box) ??
    (single && sharedPlace(single.box, surface)) ??
    // On a full page, the element may be smaller, or lie outside the deck's area for content.
    freePlace(page, least, surface.room) ??
    freePlace(page, least)
  );
}

/** The next place in a row of the page, or else in one that is a group. */
function nextOn(
  { page, room: area }: Surface,
  isShape: boolean,
  lines: readonly string[],
  selected?: readonly string[],
): OpenPlace | undefined {
  const own = nextInRow(page, isShape, lines, { selected, area });
  if (own) return own;
  const inGroups = openedGroups(page).flatMap(
    (opened) => nextInRow(opened.page, isShape, lines, { selected, area }) ?? [],
  );
  return inGroups.find(({ moved }) => moved.length === 0);
}

/** Whether the row makes room for a new entry, for which there is none yet. */
function isTakenIn(op: OpRecord, { box: { x, y, w, h }, moved }: OpenPlace, { page, room }: Surface): boolean {
  return moved.length > 0 || rowChanges([{ ...op, offset: { x, y, cx: w, cy: h } }], page, room).ops.size > 0;
}

/** Shapes are as wide as the deck's cards, or such that a row of them fills the room. */
function extentOfShape(op: OpRecord, house: PageLook, { page, room }: Surface): Extent {
  const usual = (room.w - (IN_ROW - 1) * GAP * page.widthPx) / IN_ROW;
  if (!textOf(op.paragraphs).trim()) return { w: usual, heightAt: (w) => w / 2 };
  const isHeaded = paragraphsOf(op).length > 1;
  return {
    w: (isHeaded ? house.cards?.headed?.[0]?.box.w : undefined) ?? usual,
    heightAt: (w, most) => heightLikeDeckCards(op, w, most, house, page) ?? cardHeight(op, w, house, page),
  };
}

/**
 * A place in the largest free part of the room that can hold the element: above the line that closes the page if
 * possible, and not on a `single` card.
 */
function inFreeRoom(
  { w, heightAt }: Extent,
  { page, room, isFromRight }: Surface,
  single: PxRect | undefined,
): OpenPlace | undefined {
  const inShares = (size: Pick<PxRect, "w" | "h">) => ({ w: size.w / page.widthPx, h: size.h / page.heightPx });
  const least = { w: Math.min(w, MIN_WIDTH * page.widthPx), h: heightAt(room.w, 0) };
  const usual = { w: Math.min(w, room.w), h: heightAt(Math.min(w, room.w), room.h) };
  for (const end of [closingLine(page)?.y ?? [], bottomOf(room)].flat()) {
    const above = { ...room, h: end - room.y };
    // Texts that have to give way keep their width, if they can.
    const places = [least, { ...least, w: WHOLE * room.w }, usual].flatMap(
      (need) => freePlace(page, inShares(need), above) ?? [],
    );
    const [easy] = places;
    for (const free of easy?.moved.length ? places.slice(1).concat(easy) : places) {
      if (single && centreInside(free.box, single)) continue;
      const box = inLine(free.box, { page, room });
      const width = [Math.min(w, box.w), box.w].find((each) => heightAt(each, box.h) <= box.h);
      if (width === undefined) continue;
      const x = isFromRight ? rightOf(box) - width : box.x;
      return { ...free, box: { ...box, x, w: width, h: heightAt(width, box.h) } };
    }
  }
  return undefined;
}

/** Moves the edges of a free part to those of the elements around it, since it was measured coarsely. */
function inLine(box: PxRect, { page, room }: Pick<Surface, "page" | "room">): PxRect {
  const standing = [room, ...ownElements(page)];
  const nearest = (at: number, sides: readonly number[]) =>
    bestBy(
      sides.filter((side) => Math.abs(side - at) <= UNEVEN_PX),
      (side) => -Math.abs(side - at),
    ) ?? at;
  const x = nearest(
    box.x,
    standing.map((each) => each.x),
  );
  const y = nearest(
    box.y,
    standing.map((each) => each.y),
  );
  return { x, y, w: nearest(rightOf(box), [rightOf(room)]) - x, h: bottomOf(box) - y };
}
