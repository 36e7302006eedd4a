/** Finds the place of one more entry in the rows and grids of a page. */
import { maxOf } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  bottomOf,
  centreInside,
  collectNodeInfos,
  contentArea,
  hasText,
  type NodeInfo,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { entryNumbers } from "../rows/numbers.ts";
import { pairsIn } from "../rows/pairs.ts";
import { placeIn } from "../rows/places.ts";
import { partsOf, type Row } from "../rows/row.ts";
import { separateRowsOn } from "../rows/separate-rows.ts";
import { type Axis, hasWords, turned } from "../rows/series.ts";
import { columnOf } from "../rows/ways.ts";
import { isCard, type OpenPlace } from "./free-place.ts";

/** How much smaller the entries of a grid or column may become. */
const SMALLER = { w: 0.6, h: 0.75 };
/** The smallest width of the entries of a grid that gets another column, relative to the page's width. */
const MIN_ENTRY = 0.15;
/** How much longer than those of a row the first line of a new entry may be. A longer one is a remark on the row. */
const LONGER = { by: 2, characters: 8 };
/** Matches a line that only has the number of an entry. */
const ORDINAL = /^\D{0,2}\d{1,2}\D{0,2}$/;
/** In px: how far equal places may be apart, since people draw by hand. */
const SAME_PX = 4;
const DOWN: Axis = { isColumn: true };

/**
 * The next place in a row or grid whose entries are like the new one. If there are several, it is the one with a `selected`
 * element, or else the largest. Undefined if there is no such row, or no room.
 */
export function nextInRow(
  page: RenderSlide,
  isShape: boolean,
  lines: readonly string[],
  { selected = [], area }: { readonly selected?: readonly string[] | undefined; readonly area?: PxRect } = {},
): OpenPlace | undefined {
  const all = separateRowsOn(page, undefined, { area });
  const like = all.filter((row) => isLike(row, page, isShape, lines));
  // A text for each side of a comparison is one more pair.
  const pairs = lines.length === 2 ? like.flatMap((row) => pairsIn(row, all) ?? []).slice(0, 1) : [];
  const rows = pairs.length > 0 ? pairs : selectedFirst(like, page, selected);
  const [row] = rows;
  if (!row) return undefined;
  // Where arrows lead from one entry to the next, the row makes room together with them.
  if (row.columns < row.entries.length) return row.links.length > 0 ? nextInLines(row) : nextInGrid(rows, page);
  const [first, last] = [row.entries[0], row.entries.at(-1)];
  if (!first || !last) return undefined;
  // Cards can become lower, but texts can't.
  const isOnCard = row.entries.some((entry, at) =>
    elementsOf(row, at, page).some((info) => isCard(info) && 2 * areaOf(info) > areaOf(entry)),
  );
  const least = (isOnCard ? SMALLER.h : 1) * last.w;
  const end = first.x + (row.entries.length + 1) * least;
  if (row.axis.isColumn && end > bottomOf(contentArea(page))) return undefined;
  // The frame of a text can be higher than its words. Lines that divide the entries aren't a part of the place.
  const frames = partsOf(row, row.entries.length - 1).flatMap(({ info, ends }) => (ends ? [] : turned(info, row.axis)));
  const frame = unionRect(frames) ?? last;
  return { box: turned({ ...frame, x: frame.x + row.distance }, row.axis), moved: [] };
}

/** The place behind the last entry of a process in several lines, or below the first one of its last line. */
function nextInLines(row: Row): OpenPlace | undefined {
  const { entries, columns, lineDistance, axis } = row;
  const count = entries.length;
  const inLine = entries[columnOf(count, row)];
  const last = entries.at(-1);
  if (!inLine || !last) return undefined;
  const y = last.y + (count % columns === 0 ? lineDistance : 0);
  return { box: turned({ ...last, x: inLine.x, y }, axis), moved: [] };
}

/**
 * Whether a text could be one more entry of a row. The text of a single line could only be one among others of a single
 * line, and if it is much longer than these, it is a remark on them. Beside cards, a text without one is an entry if it has
 * as many lines as each of them.
 */
function isLike(row: Row, page: RenderSlide, isShape: boolean, lines: readonly string[]): boolean {
  const entries = row.entries.map((_, at) => elementsOf(row, at, page));
  const numbers = entryNumbers(entries)?.infos ?? [];
  // The new entry gets its number by itself.
  const words = numbers.length > 0 && lines.length > 1 && ORDINAL.test(lines[0] ?? "") ? lines.slice(1) : lines;
  const written = entries.map((entry) => {
    const texts = entry.filter((info) => hasWords(info) && !numbers.includes(info));
    return texts.sort((a, b) => a.y - b.y || a.x - b.x).flatMap(({ text }) => text.trim().split("\n"));
  });
  const isOnCards = entries.flat().some((info) => hasWords(info) && isCard(info) && !numbers.includes(info));
  const most = maxOf(
    written.map(({ length }) => length),
    0,
  );
  const longest = maxOf(
    written.map(([first = ""]) => first.length),
    0,
  );
  const isWhole = words.length > 1 && written.every(({ length }) => length === words.length);
  const [first = ""] = words;
  const isAsLong = first.length <= LONGER.by * longest + LONGER.characters;
  return most > 0 && words.length > 1 === most > 1 && isAsLong && (isShape || !isOnCards || isWhole);
}

/** The rows in their order, after the one with a selected element. Of a list on a card in a row, this is the list. */
function selectedFirst(rows: readonly Row[], page: RenderSlide, selected: readonly string[]): readonly Row[] {
  const meant = rows.filter((row) =>
    row.entries.some((_, at) => elementsOf(row, at, page).some(({ id }) => selected.includes(id))),
  );
  const row = bestBy(meant, ({ entries: [first] }) => (first ? -areaOf(first) : 0));
  return row ? [row, ...rows.filter((other) => other !== row)] : rows;
}

/** The elements of an entry, also those in groups. */
function elementsOf(row: Row, entry: number, page: RenderSlide): NodeInfo[] {
  const infos = collectNodeInfos(page);
  return partsOf(row, entry).flatMap(({ info }) => [info, ...infos.filter(({ groupId }) => groupId === info.id)]);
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
      isWorthIt: w >= Math.max(SMALLER.w * first.w, MIN_ENTRY * page.widthPx),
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

/** The box of an element whose entry moves and becomes narrower or lower. Pictures keep their proportions. */
export function placedIn(info: NodeInfo, from: PxRect, to: PxRect): PxRect {
  if (info.type === "picture" && !isNear(info.w, info.h) && !fills(info, from)) return fittedIn(info, from, to);
  const isMark = !hasText(info) && isNear(info.w, info.h);
  const { x, w } = placeIn(info, from, to, isMark);
  const { x: y, w: h } = placeIn(turned(info, DOWN), turned(from, DOWN), turned(to, DOWN), isMark);
  return { x, y, w, h };
}

/** The largest box with the same proportions in the part of an entry that an element had before. */
function fittedIn(info: PxRect, from: PxRect, to: PxRect): PxRect {
  const [across, down] = [to.w / from.w, to.h / from.h];
  const [w, h] = [info.w, info.h].map((length) => length * Math.min(1, across, down)) as [number, number];
  return {
    x: to.x + across * (info.x - from.x + info.w / 2) - w / 2,
    y: to.y + down * (info.y - from.y + info.h / 2) - h / 2,
    w,
    h,
  };
}

/** Whether a picture reaches from one side of its entry to the other, or from its top to its bottom. */
export function fills(picture: PxRect, entry: PxRect): boolean {
  return (
    (isNear(picture.x, entry.x) && isNear(picture.w, entry.w)) ||
    (isNear(picture.y, entry.y) && isNear(picture.h, entry.h))
  );
}

export function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= SAME_PX;
}
