/** Evening out a row of cards: one top, one height, equal widths and equal gaps. What lies on them rides along. */

import { clamp, isOneOf, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  bottomOf,
  centreInside,
  collectNodeInfos,
  editable,
  findNodeInfo,
  hasText,
  median,
  type NodeInfo,
  neighbours,
  rightOf,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { moveOp } from "../node-ops.ts";

/** In shares of the page. */
const CARD = { minW: 0.12, minH: 0.1, minTop: 0.12, maxBottom: 0.9 };
const ROW = { centreSpread: 0.1, fewest: 2, most: 6, scorePerCard: 10_000 };
const GAP = { leastPx: 8, mostPx: 48, defaultShare: 0.018 };
const RIDER_MAX_WIDTH = 1.05;
/** A strip or a picture of at least this share of its card's width spans the card. */
const SPANNING_SHARE = 0.95;
const QUOTED_CHARS = 12;

/** Without ids, the row is detected. */
export function buildCardReflowOps(
  slide: RenderSlide,
  slideIndex: number,
  cardIds: readonly string[] = [],
): OpRecord[] {
  const infos = collectNodeInfos(slide).filter(editable);
  const topLevel = infos.filter(({ inGroup }) => !inGroup);
  const cards = (cardIds.length > 0 ? namedCards(topLevel, cardIds) : detectedRow(slide, topLevel)).toSorted(
    (a, b) => a.x - b.x,
  );

  const left = minOf(
    cards.map(({ x }) => x),
    Infinity,
  );
  const top = minOf(
    cards.map(({ y }) => y),
    Infinity,
  );
  const height = maxOf(
    cards.map(({ h }) => h),
    0,
  );
  const gaps = neighbours(cards)
    .map(([card, next]) => next.x - rightOf(card))
    .filter((gap) => gap > 0);
  const gap = clamp(Math.round(median(gaps) ?? GAP.defaultShare * slide.widthPx), GAP.leastPx, GAP.mostPx);
  const width = Math.floor((maxOf(cards.map(rightOf), left) - left - gap * (cards.length - 1)) / cards.length);
  if (width <= 0) throw new GuidedError("the card row is too narrow to distribute safely.");

  const texts = infos
    .filter((info) => hasText(info) && !cards.includes(info))
    .map((rider) => ({ rider, carrier: carrierOf(rider, cards, width) }));
  const others = topLevel
    .filter((info) => !hasText(info) && !cards.includes(info))
    .map((rider) => ({ rider, carrier: cards.find((card) => carries(card, rider)) }));
  // A group takes its texts along.
  const carried = new Set(others.flatMap(({ rider, carrier }) => (carrier ? rider.id : [])));
  const riders = [...texts.filter(({ rider }) => !carried.has(rider.groupId ?? "")), ...others];
  const page = { slide, slideIndex };
  return cards.flatMap((card, place) => {
    const x = left + place * (width + gap);
    const ride = (rider: NodeInfo) => {
      const size = fittedSize(rider, card, width);
      const [w, moved] = [size.w ?? rider.w, rider.x + x - card.x];
      return moveOp(page, rider, {
        ...size,
        x: clamp(moved, x, Math.max(x, x + width - w)),
        y: rider.y + top - card.y,
      });
    };
    return [
      moveOp(page, card, { x, y: top, w: width, h: height }),
      ...riders.filter(({ carrier }) => carrier === card).map(({ rider }) => ride(rider)),
    ];
  });
}

/** A card that is named twice counts once. */
function namedCards(topLevel: readonly NodeInfo[], ids: readonly string[]): NodeInfo[] {
  const cards = ids.map((id) => {
    const card = findNodeInfo(topLevel, id);
    if (!card) throw new GuidedError("every cardId must identify a top-level editable element on the target page.");
    return card;
  });
  return [...new Set(cards)];
}

function detectedRow({ widthPx, heightPx }: RenderSlide, topLevel: readonly NodeInfo[]): NodeInfo[] {
  const candidates = topLevel.filter((info) => {
    const isLarge = info.w >= CARD.minW * widthPx && info.h >= CARD.minH * heightPx;
    const isInBody = info.y >= CARD.minTop * heightPx && bottomOf(info) <= CARD.maxBottom * heightPx;
    return isOneOf(info.type, ["group", "shape", "text"]) && isLarge && isInBody;
  });
  // A text box that lies on a card belongs to it. As a card of its own it would be pulled off and set beside it.
  const cards = candidates.filter(
    (info) => !hasText(info) || !candidates.some((other) => areaOf(other) > areaOf(info) && centreInside(info, other)),
  );
  const middle = ({ y, h }: NodeInfo) => y + h / 2;
  const rows = cards
    .map((card) => cards.filter((other) => Math.abs(middle(other) - middle(card)) <= ROW.centreSpread * heightPx))
    .filter(({ length }) => length >= ROW.fewest && length <= ROW.most);
  const best = bestBy(rows, (row) => ROW.scorePerCard * row.length + sumOf(row.map(areaOf)));
  if (!best) throw new GuidedError("no parallel card set was detected; provide cardIds from read_slide.");
  return best;
}

/** Lines between the cards, and what spans several, stay where they are. */
function carries(card: NodeInfo, rider: NodeInfo): boolean {
  return centreInside(rider, card) && rider.w <= RIDER_MAX_WIDTH * card.w;
}

/** What spans its card goes on doing so: a strip changes its length, and a picture keeps its proportions. */
function fittedSize(rider: NodeInfo, card: NodeInfo, width: number): Partial<PxRect> {
  const { w, h } = rider;
  const spansCard = w >= SPANNING_SHARE * card.w;
  const wanted = spansCard ? (w * width) / card.w : Math.min(w, width);
  if (hasText(rider) || wanted === w) return {};
  if (rider.type === "shape" && spansCard) return { w: wanted };
  return wanted < w ? { w: wanted, h: (h * wanted) / w } : {};
}

/** The card with which a text moves, if any. */
function carrierOf(rider: NodeInfo, cards: readonly NodeInfo[], newWidth: number): NodeInfo | undefined {
  const [card, another] = cards.filter((each) => centreInside(rider, each));
  const named = `text "${rider.text.slice(0, QUOTED_CHARS)}"`;
  if (another)
    throw new GuidedError(
      `${named} sits across more than one card; move the cards with execute_slide_script instead of reflowing them.`,
    );
  if (card && rider.w > Math.min(RIDER_MAX_WIDTH * card.w, newWidth)) {
    throw new GuidedError(`${named} is wider than the card it overlaps; reflowing would misplace it.`);
  }
  return card;
}
