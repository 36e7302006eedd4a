/**
 * Evens out a row of cards, so that they have the same top, height and width, with equal gaps. Elements on the cards
 * move with them.
 */

import { clamp, isOneOf, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  type BlockRegion,
  bestBy,
  bottomOf,
  centreInside,
  collectNodeInfos,
  editable,
  findNodeInfo,
  hasText,
  intersectionArea,
  median,
  type NodeInfo,
  neighbours,
  nodeIndex,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { moveOp, type PageAt } from "../node-ops.ts";
import { gridWithGap } from "./card-grid.ts";
import { linkOps, linksIn, trunkOps } from "./row-links.ts";
import { EVEN_PX, rowRoom } from "./row-room.ts";
import { detectedSteps, isEvenSided, isMark, partsOf, stepOps } from "./step-row.ts";

/** The minimum size of cards, and the area in which they are, relative to the page. */
const CARD = { minW: 0.12, minH: 0.1, minTop: 0.12, maxBottom: 0.9 };
const ROW = { centreSpread: 0.1, fewest: 2, most: 6, scorePerCard: 10_000 };
/** The minimum ratio between the sizes of a row's cards. Larger differences are intentional. */
const ALIKE = 0.7;
const GAP = { minPx: 8, maxPx: 48, defaultShare: 0.018 };
const RIDER_MAX_WIDTH = 1.05;
/**
 * The minimum width of an element that spans its card, relative to the card. Its margins on both sides must be the
 * same.
 */
const SPANNING_SHARE = 0.6;
const QUOTED_CHARS = 12;

/** Evens out the cards with these ids, or else a row that is detected. `content` is the deck's content area. */
export function buildCardReflowOps(
  slide: RenderSlide,
  slideIndex: number,
  cardIds: readonly string[] = [],
  content?: BlockRegion,
): OpRecord[] {
  const infos = collectNodeInfos(slide).filter(editable);
  const topLevel = infos.filter(({ inGroup }) => !inGroup);
  const page = { slide, slideIndex };
  const named = cardIds.length > 0 ? namedCards(topLevel, cardIds) : undefined;
  const grid = named?.every(isMark) ? undefined : gridWithGap(topLevel, named ?? cardsOn(slide, topLevel));
  if (grid) return placingOps(page, infos, grid.cards, grid.places);
  const cards = named ?? detectedRow(slide, topLevel, content);
  if (cards && !cards.every(isMark)) return evenOps(page, infos, cards, content);
  const steps = stepOps(page, topLevel, cards ?? detectedSteps(topLevel), content);
  if (!steps) throw new GuidedError("no parallel card set was detected; provide cardIds from read_slide.");
  return steps;
}

/** The ops for a page's uneven row of cards. Empty if there is none, or if it can't be evened out safely. */
export function buildUnevenRowOps(page: PageAt): OpRecord[] {
  const infos = collectNodeInfos(page.slide).filter(editable);
  const topLevel = infos.filter(({ inGroup }) => !inGroup);
  try {
    const cards = detectedRow(page.slide, topLevel);
    if (!cards || cards.every(isEvenSided) || isEven(cards) || linksIn(topLevel, cards).length > 0) return [];
    return outerParts(topLevel, cards).flat().length > 0 ? [] : evenOps(page, infos, cards);
  } catch (error) {
    if (error instanceof GuidedError) return [];
    throw error;
  }
}

/** Evens out the cards of a row, and moves the links between them. */
function evenOps(
  page: PageAt,
  infos: readonly NodeInfo[],
  cards: readonly NodeInfo[],
  content?: BlockRegion,
): OpRecord[] {
  const topLevel = infos.filter(({ inGroup }) => !inGroup);
  const links = linksIn(topLevel, cards);
  const places = evenPlaces(page.slide, cards, links, content);
  return [
    ...placingOps(page, infos, cards, places),
    ...linkOps(page, links, cards, places),
    ...trunkOps(page, topLevel, cards, places),
  ];
}

/** Tells whether a row's cards are equal and have equal gaps. */
function isEven(cards: readonly NodeInfo[]): boolean {
  const gaps = neighbours(cards).map(([card, next]) => next.x - rightOf(card));
  const measures = [gaps, cards.map(({ y }) => y), cards.map(({ w }) => w), cards.map(({ h }) => h)];
  return measures.every((measure) => maxOf(measure, -Infinity) - minOf(measure, Infinity) <= EVEN_PX);
}

/** The elements that belong to each card, but are above or below it, such as the box of its heading. */
function outerParts(topLevel: readonly NodeInfo[], cards: readonly NodeInfo[]): NodeInfo[][] {
  return partsOf(topLevel, cards).map((parts) =>
    parts.filter((part) => !cards.some((card) => centreInside(part, card))),
  );
}

/**
 * The new boxes of a row's cards, from left to right. With `content`, the row also fills the places of removed cards.
 */
function evenPlaces(
  slide: RenderSlide,
  cards: readonly NodeInfo[],
  links: readonly NodeInfo[],
  content?: BlockRegion,
): PxRect[] {
  const usualWidth = median(cards.map((card) => card.w)) ?? 0;
  const isInterlocked = interlock(slide, cards);
  const gaps = neighbours(cards)
    .map(([card, next]) => next.x - rightOf(card))
    .filter((gap) => (isInterlocked ? gap < usualWidth / 2 : gap > 0 && gap < usualWidth));
  const usualGap = median(gaps) ?? (isInterlocked ? 0 : GAP.defaultShare * slide.widthPx);
  const bounds = rowRoom(slide, cards, { w: usualWidth, gap: usualGap }, content);
  const isOwn = isInterlocked || links.length > 0;
  const gap = isOwn ? Math.round(usualGap) : clamp(Math.round(usualGap), GAP.minPx, GAP.maxPx);
  const w = Math.floor((bounds.w - gap * (cards.length - 1)) / cards.length);
  if (w <= 0) throw new GuidedError("the card row is too narrow to distribute safely.");
  const h = maxOf(
    cards.map((card) => card.h),
    0,
  );
  return cards.map((_, place) => ({ x: bounds.x + place * (w + gap), y: bounds.y, w, h }));
}

/** Moves each card to its place, together with the elements on it. */
function placingOps(
  page: PageAt,
  infos: readonly NodeInfo[],
  cards: readonly NodeInfo[],
  places: readonly PxRect[],
): OpRecord[] {
  const width = places[0]?.w ?? 0;
  const parts = outerParts(
    infos.filter(({ inGroup }) => !inGroup),
    cards,
  );
  const beside = infos.filter((info) => !cards.includes(info) && !parts.flat().includes(info));
  const texts = beside.filter(hasText).map((rider) => ({ rider, carrier: carrierOf(rider, cards) }));
  const others = beside
    .filter((info) => !info.inGroup && !hasText(info))
    .map((rider) => ({ rider, carrier: cards.find((card) => carries(card, rider)) }));
  // Texts in a group move together with it.
  const carried = new Set(others.flatMap(({ rider, carrier }) => (carrier ? rider.id : [])));
  const riders = [...texts.filter(({ rider }) => !carried.has(rider.groupId ?? "")), ...others];
  return cards.flatMap((card, at) => {
    const { x, y } = places[at] ?? card;
    const ride = (rider: NodeInfo) => {
      const size = fittedSize(rider, card, width);
      const w = size.w ?? rider.w;
      const left = isCentred(rider, card) ? (width - w) / 2 : rider.x - card.x;
      return moveOp(page, rider, {
        ...size,
        x: clamp(x + left, x, Math.max(x, x + width - w)),
        y: rider.y + y - card.y,
      });
    };
    return [
      moveOp(page, card, places[at] ?? {}),
      ...(parts[at] ?? []).map(ride),
      ...riders.filter(({ carrier }) => carrier === card).map(({ rider }) => ride(rider)),
    ];
  });
}

/** Tells whether the cards are arrows, the tip of each reaching into the next one. */
function interlock(slide: RenderSlide, cards: readonly NodeInfo[]): boolean {
  const nodes = nodeIndex(slide);
  return cards.every(({ id }) => {
    const node = nodes.get(id);
    return node !== undefined && isShapeNode(node) && isOneOf(node.presetGeometry, ["chevron", "homePlate"]);
  });
}

/** The cards with these ids, from left to right, and each only once. */
function namedCards(topLevel: readonly NodeInfo[], ids: readonly string[]): NodeInfo[] {
  const cards = ids.map((id) => {
    const card = findNodeInfo(topLevel, id);
    if (!card) throw new GuidedError("every cardId must identify a top-level editable element on the target page.");
    return card;
  });
  return [...new Set(cards)].sort(byPlace);
}

function cardsOn(slide: RenderSlide, topLevel: readonly NodeInfo[]): NodeInfo[] {
  const { widthPx, heightPx } = slide;
  const candidates = topLevel.filter((info) => {
    const isLarge = info.w >= CARD.minW * widthPx && info.h >= CARD.minH * heightPx;
    const isInBody = info.y >= CARD.minTop * heightPx && bottomOf(info) <= CARD.maxBottom * heightPx;
    return isLarge && isInBody && isCard(slide, info);
  });
  // A text box on a card belongs to it, and must not be placed beside it like another card.
  return candidates.filter(
    (info) => !hasText(info) || !candidates.some((other) => areaOf(other) > areaOf(info) && centreInside(info, other)),
  );
}

/** The largest set of like cards side by side, from left to right. */
function detectedRow(slide: RenderSlide, topLevel: readonly NodeInfo[], content?: BlockRegion): NodeInfo[] | undefined {
  const { heightPx } = slide;
  const cards = cardsOn(slide, topLevel);
  const middle = ({ y, h }: NodeInfo) => y + h / 2;
  const rows = cards
    .map((card) =>
      cards
        .filter((other) => Math.abs(middle(other) - middle(card)) <= ROW.centreSpread * heightPx)
        .filter((other) => isAlike(other.w, card.w) && isAlike(other.h, card.h))
        .sort(byPlace),
    )
    .filter(({ length }) => length >= ROW.fewest && length <= ROW.most)
    .filter((row) => standsFreely(slide, row, topLevel, content));
  return bestBy(rows, (row) => ROW.scorePerCard * row.length + sumOf(row.map(areaOf)));
}

function byPlace(a: NodeInfo, b: NodeInfo): number {
  return a.x - b.x;
}

function isAlike(one: number, other: number): boolean {
  return Math.min(one, other) >= ALIKE * Math.max(one, other);
}

/**
 * Tells whether a shape has a visible edge, as cards do. Columns of running text have none, and circles are parts of
 * diagrams.
 */
function isCard(slide: RenderSlide, { id, type }: NodeInfo): boolean {
  const node = nodeIndex(slide).get(id);
  if (type === "group") return true;
  if (!node || !isShapeNode(node) || node.presetGeometry === "ellipse") return false;
  return node.fill.kind !== "none" || node.stroke !== undefined;
}

/** Tells whether a row can be evened out safely: its cards don't overlap, and only links are between them. */
function standsFreely(
  slide: RenderSlide,
  row: readonly NodeInfo[],
  topLevel: readonly NodeInfo[],
  content?: BlockRegion,
): boolean {
  if (!interlock(slide, row) && neighbours(row).some(([card, next]) => next.x < rightOf(card))) return false;
  const bounds = unionRect(row);
  const links = linksIn(topLevel, row);
  const own = [...row, ...links];
  const others = topLevel.filter((info) => !own.includes(info) && !row.some((card) => centreInside(info, card)));
  const places = evenPlaces(slide, row, links, content);
  return others.every((other) => {
    const isHit = row.some((card, at) => {
      return intersectionArea(other, places[at] ?? card) > 0 && intersectionArea(other, card) === 0;
    });
    return !isHit && !(bounds && centreInside(other, bounds));
  });
}

/** Tells whether an element moves with a card. Lines between cards, and elements that span several, stay in place. */
function carries(card: NodeInfo, rider: NodeInfo): boolean {
  return centreInside(rider, card) && rider.w <= RIDER_MAX_WIDTH * card.w;
}

function isCentred(rider: NodeInfo, card: NodeInfo): boolean {
  return Math.abs(rider.x + rider.w / 2 - card.x - card.w / 2) <= EVEN_PX;
}

/**
 * The new size of an element that spans its card: a strip or line keeps its margins, and a picture its proportions.
 */
function fittedSize(rider: NodeInfo, card: NodeInfo, width: number): Partial<PxRect> {
  const { w, h } = rider;
  if (hasText(rider)) {
    // A text that fills its card keeps its distance from both edges. A short one keeps its width if it still fits.
    const isShort = 2 * w <= card.w || width <= card.w;
    return isShort && rider.x - card.x + w <= width ? {} : { w: Math.max(w + width - card.w, width / 2) };
  }
  const spansCard = w >= SPANNING_SHARE * card.w && isCentred(rider, card);
  if (rider.type === "shape" && spansCard && !isEvenSided(rider)) return { w: Math.max(1, w + width - card.w) };
  const wanted = spansCard ? (w * width) / card.w : Math.min(w, width);
  return wanted < w ? { w: wanted, h: (h * wanted) / w } : {};
}

/** The card with which a text moves, if any. */
function carrierOf(rider: NodeInfo, cards: readonly NodeInfo[]): NodeInfo | undefined {
  const [card, another] = cards.filter((each) => centreInside(rider, each));
  const named = `text "${rider.text.slice(0, QUOTED_CHARS)}"`;
  if (another)
    throw new GuidedError(
      `${named} sits across more than one card; move the cards with execute_slide_script instead of reflowing them.`,
    );
  if (card && rider.w > RIDER_MAX_WIDTH * card.w) {
    throw new GuidedError(`${named} is wider than the card it overlaps; reflowing would misplace it.`);
  }
  return card;
}
