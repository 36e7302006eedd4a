/**
 * Chooses the place of an element that an agent adds without naming one: the next in a row of its likes, the largest
 * free part of the page, or one beside a single card that has the whole room.
 */
import { maxOf } from "../../../shared/index.ts";
import {
  areaOf,
  type BlockRegion,
  bestBy,
  bottomOf,
  centreInside,
  collectNodeInfos,
  contentArea,
  freeRoom,
  hasText,
  liesWithin,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
  type RoomNeed,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { areaBelow } from "../habits/side-column.ts";
import { isTitle } from "../habits/text-places.ts";
import { entryNumbers } from "../rows/numbers.ts";
import { placeIn } from "../rows/places.ts";
import { partsOf, type Row, rowsOn } from "../rows/row.ts";
import { type Axis, turned } from "../rows/series.ts";

/** The smallest free part that is worth using, relative to the page. A line of text needs less than a shape. */
const MIN_ROOM: RoomNeed = { w: 0.25, h: 0.14 };
const MIN_TEXT: RoomNeed = { w: 0.25, h: 0.06 };
/** The lowest position at which a title without a placeholder may end, relative to the page's height. */
const TITLE_ZONE = 0.3;
/** The gap between two cards that share a place, relative to the page's width. */
const GAP = 0.02;
/** The smallest width of a card that shares its place, relative to the page's width. */
const MIN_CARD = 0.15;
/** The share of the free room that a single card has to take for the next one to be beside it. */
const MOST = 0.45;
/** How much smaller the entries of a grid or column may become. */
const SMALLER = { w: 0.6, h: 0.75 };
/** How much longer than those of a row the first line of a new entry may be. A longer one is a remark on the row. */
const LONGER = { by: 2, characters: 8 };
/** Matches a line that only has the number of an entry. */
const ORDINAL = /^\D{0,2}\d{1,2}\D{0,2}$/;
/** In px: how far equal places may be apart, since people draw by hand. */
const SAME_PX = 4;
const DOWN: Axis = { isColumn: true };

export interface OpenPlace {
  readonly box: PxRect;
  /** The elements that make room for it, with their new boxes. */
  readonly moved: readonly { readonly id: string; readonly box: PxRect }[];
}

/** Undefined if the page has no room. `lines` is the element's text. */
export function openPlace(page: RenderSlide, isShape: boolean, lines: readonly string[]): OpenPlace | undefined {
  const next = lines.length > 0 ? nextInRow(page, isShape, lines) : undefined;
  const beside = isShape && lines.length > 0 ? besideCard : () => undefined;
  return next ?? beside(page) ?? freePlace(page, isShape ? MIN_ROOM : MIN_TEXT);
}

/** The largest free part of the page. There is none above its title. */
export function freePlace(page: RenderSlide, need = MIN_ROOM): OpenPlace | undefined {
  const { region, trimmed } = freeRoom(page, roomOn(page), need);
  // A card that fills the room isn't the ground for others.
  if (region.w === 0 || trimmed.some(({ box }) => isCard(box))) return undefined;
  return { box: contentArea(page, region), moved: trimmed.map(({ box: { id }, place }) => ({ id, box: place })) };
}

/** The page's room for content, below its title or beside it. */
export function roomOn(page: RenderSlide, template?: BlockRegion): PxRect {
  const nodes = nodeIndex(page);
  const texts = collectNodeInfos(page).filter((info) => !info.locked && hasText(info));
  const title =
    texts.find(({ id }) => isTitle(placeholderOf(nodes.get(id)) ?? "")) ??
    likeliestTitle(
      texts.filter((info) => bottomOf(info) <= TITLE_ZONE * page.heightPx),
      page,
    );
  return title ? areaBelow(title, page, template) : contentArea(page, template);
}

function nextInRow(page: RenderSlide, isShape: boolean, lines: readonly string[]): OpenPlace | undefined {
  const rows = rowsOn(page).filter((row) => isLike(row, page, isShape, lines));
  const [row] = rows;
  if (!row) return undefined;
  if (row.columns < row.entries.length) return nextInGrid(rows, page);
  const [first, last] = [row.entries[0], row.entries.at(-1)];
  if (!first || !last) return undefined;
  // Cards can become lower, but texts can't.
  const isOnCard = elementsOf(row, 0, page).some((info) => isCard(info) && 2 * areaOf(info) > areaOf(first));
  const least = (isOnCard ? SMALLER.h : 1) * last.w;
  const end = first.x + (row.entries.length + 1) * least;
  if (row.axis.isColumn && end > bottomOf(contentArea(page))) return undefined;
  // The frame of a text can be higher than its words.
  const frames = partsOf(row, row.entries.length - 1).map(({ info }) => turned(info, row.axis));
  const frame = unionRect(frames) ?? last;
  return { box: turned({ ...frame, x: frame.x + row.distance }, row.axis), moved: [] };
}

/**
 * Whether a text could be one more entry of a row. The text of a single line could only be one among others of a single
 * line, and if it is much longer than these, it is a remark on them.
 */
function isLike(row: Row, page: RenderSlide, isShape: boolean, lines: readonly string[]): boolean {
  const entries = row.entries.map((_, at) => elementsOf(row, at, page));
  const numbers = entryNumbers(entries)?.infos ?? [];
  // The new entry gets its number by itself.
  const words = numbers.length > 0 && lines.length > 1 && ORDINAL.test(lines[0] ?? "") ? lines.slice(1) : lines;
  const written = entries.map((entry) => {
    const texts = entry.filter((info) => hasText(info) && !numbers.includes(info));
    return texts.sort((a, b) => a.y - b.y || a.x - b.x).flatMap(({ text }) => text.trim().split("\n"));
  });
  const isOnCards = entries.flat().some((info) => hasText(info) && isCard(info) && !numbers.includes(info));
  const most = maxOf(
    written.map(({ length }) => length),
    0,
  );
  const longest = maxOf(
    written.map(([first = ""]) => first.length),
    0,
  );
  const [first = ""] = words;
  const isAsLong = first.length <= LONGER.by * longest + LONGER.characters;
  return most > 0 && words.length > 1 === most > 1 && isAsLong && (isShape || !isOnCards);
}

/** The elements of an entry, also those in groups. */
function elementsOf(row: Row, entry: number, page: RenderSlide): NodeInfo[] {
  const infos = collectNodeInfos(page);
  return partsOf(row, entry).flatMap(({ info }) => [info, ...infos.filter(({ groupId }) => groupId === info.id)]);
}

function isCard({ fill, strokeColor }: NodeInfo): boolean {
  return fill !== undefined || strokeColor !== undefined;
}

/** The next place in a grid. If all are taken, it gets another line, or else another column. */
function nextInGrid([row, ...others]: readonly Row[], page: RenderSlide): OpenPlace | undefined {
  const [main] = row?.slots[0] ?? [];
  if (!row || !main) return undefined;
  const isInIt = ({ slots: [[first]] }: Row) =>
    first && isNear(first.info.w, main.info.w) && isNear(first.info.h, main.info.h);
  const entries = [row, ...others]
    .filter(isInIt)
    .flatMap(({ slots: [mains], entries, axis }) =>
      entries.map((entry, at) => [mains[at]?.info.id, turned(entry, axis)] as const),
    );
  const cells = [...new Map(entries).values()].sort((a, b) => (isNear(a.y, b.y) ? a.x - b.x : a.y - b.y));
  const [first, second] = cells;
  const below = cells.find(({ y }) => first && !isNear(y, first.y));
  if (!first || !second || !below || !isNear(first.y, second.y)) return undefined;
  const columns = cells.filter(({ y }) => isNear(y, first.y)).length;
  const lines = Math.ceil(cells.length / columns);
  const step = { x: second.x - first.x, y: below.y - first.y };
  const gap = { x: step.x - first.w, y: step.y - first.h };
  const placeAt = (at: number, across: number, { w, h }: Size) => {
    const [column, line] = [at % across, Math.floor(at / across)];
    return { x: first.x + column * (w + gap.x), y: first.y + line * (h + gap.y), w, h };
  };
  if (cells.length < columns * lines) return { box: placeAt(cells.length, columns, first), moved: [] };
  const room = { w: columns * step.x - gap.x, h: bottomOf(contentArea(page)) - first.y };
  const h = Math.min(first.h, (room.h - lines * gap.y) / (lines + 1));
  const w = (room.w - columns * gap.x) / (columns + 1);
  const grown = [
    { across: columns, size: { w: first.w, h }, isWorthIt: h >= SMALLER.h * first.h },
    {
      across: columns + 1,
      size: { w, h: first.h },
      isWorthIt: w >= Math.max(SMALLER.w * first.w, MIN_CARD * page.widthPx),
    },
  ].find(({ isWorthIt }) => isWorthIt);
  if (!grown) return undefined;
  const { across, size } = grown;
  const infos = collectNodeInfos(page).filter(({ locked, inGroup }) => !locked && !inGroup);
  const entriesNow = cells.map((cell, at) => {
    const place = placeAt(at, across, size);
    return infos
      .filter((info) => centreInside(info, cell))
      .map((info) => ({ id: info.id, box: placedIn(info, cell, place) }));
  });
  const [one, next] = [placeAt(0, across, size), placeAt(cells.length, across, size)];
  const like = unionRect(entriesNow[0]?.map(({ box }) => box) ?? []) ?? one;
  return { box: { ...like, x: like.x + next.x - one.x, y: like.y + next.y - one.y }, moved: entriesNow.flat() };
}

type Size = Pick<PxRect, "w" | "h">;

/** The box of an element whose entry moves and becomes narrower or lower. */
function placedIn(info: NodeInfo, from: PxRect, to: PxRect): PxRect {
  const isMark = !hasText(info) && isNear(info.w, info.h);
  const { x, w } = placeIn(info, from, to, isMark);
  const { x: y, w: h } = placeIn(turned(info, DOWN), turned(from, DOWN), turned(to, DOWN), isMark);
  return { x, y, w, h };
}

function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= SAME_PX;
}

/** Halves the place of a card that has no likes, and most of the free room to itself. */
function besideCard(page: RenderSlide): OpenPlace | undefined {
  const room = roomOn(page);
  const nodes = nodeIndex(page);
  const infos = collectNodeInfos(page).filter(({ id, locked, inGroup }) => {
    return !locked && !inGroup && !placeholderOf(nodes.get(id));
  });
  const partsOn = (card: NodeInfo) => infos.filter((info) => info === card || liesWithin(info, card, 1));
  const cards = infos.filter(
    (info) => isCard(info) && info.rotation === 0 && centreInside(info, room) && partsOn(info).some(hasText),
  );
  const card = bestBy(cards, areaOf);
  const isAlone = !infos.some((info) => card && info !== card && isNear(info.w, card.w) && isNear(info.h, card.h));
  if (!card || !isAlone) return undefined;
  const parts = partsOn(card);
  const own = parts.map(({ id }) => nodes.get(id));
  const without = freePlace({ ...page, nodes: page.nodes.filter((node) => !own.includes(node)) });
  if (!without || areaOf(card) < MOST * areaOf(without.box)) return undefined;
  const gap = GAP * page.widthPx;
  const half = { x: card.x, y: card.y, w: (card.w - gap) / 2, h: card.h };
  if (half.w < MIN_CARD * page.widthPx) return undefined;
  return {
    box: { ...half, x: rightOf(card) - half.w },
    moved: parts.map((info) => ({ id: info.id, box: placedIn(info, card, half) })),
  };
}
