/** Decides where the entries of a row go after some were added or deleted: where the agent has put them, or evenly. */
import { groupBy, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  bestBy,
  bottomOf,
  hasText,
  median,
  type NodeInfo,
  neighbours,
  rightOf,
  roomOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import { isCard } from "../drawn/free-place.ts";
import { isSameColor } from "../drawn/peer-looks.ts";
import { textOf } from "../drawn/sent-texts.ts";
import { type Batch, boxNow } from "./batch.ts";
import { hasColorsByTurns, lookOf } from "./colors.ts";
import { type Drawn, leavesOf, lineOf, middleNow } from "./joining.ts";
import type { Entry, NewRow } from "./layout.ts";
import { evenPlaces, type Places } from "./places.ts";
import { elementsIn, partsOf, type Row } from "./row.ts";
import { isNear, middleOf, type Part, turned } from "./series.ts";

/** The minimum distance between the middles of two entries, relative to their width. */
const APART = 0.6;
/** How much the distances in a row may differ, relative to the largest. */
const UNEVEN = 0.15;
/** The smallest distance between an entry and the page's edge, relative to the page, if an agent has chosen it. */
const MARGIN = 0.04;
/** In px: the minimum gap between a row and other elements beside it. */
const GAP_PX = 16;
/** The same for words of the template, which are small and have margins of their own. */
const TEXT_GAP_PX = 8;
const LETTER = /\p{L}/u;

/** The box of an element before and after the batch. */
type Pair = [before: PxRect, now: PxRect];

/** An entry in the place where it is after the batch, before the row is evened out. */
interface Standing {
  readonly line: number;
  readonly middle: number;
  /** Its index in the row, unless it is new. */
  readonly at?: number;
  readonly drawn?: readonly Drawn[];
}

/**
 * The places of the entries that the row keeps, and of those that the agent has `added`. If they have `toStay`, they are
 * only spaced evenly where the new ones would lie on others.
 */
export function placed(
  row: Row,
  left: readonly number[],
  added: readonly (readonly Drawn[])[],
  batch: Batch,
  area: PxRect,
  toStay = false,
): Omit<NewRow, "numbers"> {
  // What is drawn on an entry comes before it.
  const drawnOrder = [
    ...added.map((drawn): Standing => ({ drawn, line: drawn[0]?.line ?? 0, middle: drawn[0]?.middle ?? 0 })),
    ...left.map((at): Standing => ({ at, line: lineOf(row, at), middle: middleNow(row, at, batch) })),
  ].sort((a, b) => a.line - b.line || (row.turns && a.line % 2 === 1 ? b.middle - a.middle : a.middle - b.middle));
  const standing = withTotalAtEnd(row, drawnOrder);
  const entries = standing.map(
    (own, index): Entry => ({ at: own.at ?? modelFor(row, left, index, own, batch), drawn: own.drawn }),
  );
  const frame = frameOf(row, batch);
  const room = frame ?? roomFor(row, entries.length, turned(area, row.axis), batch);
  const areMoved = left.some((at) => isMoved(row, at, batch));
  const isChosen = entries.length === 1 || left.length + added.length >= row.entries.length || areMoved || toStay;
  const isInOrder = standing.every((own, at) => own === drawnOrder[at]);
  const sent =
    isChosen && isInOrder ? placesAsSent(row, entries, standing, batch, toStay ? undefined : room) : undefined;
  const isWithin = ({ x, w }: PxRect) => !frame || (x >= frame.x - GAP_PX && x + w <= rightOf(frame) + GAP_PX);
  const asSent = areMoved || toStay || sent?.every(isWithin) ? sent : undefined;
  const isBelow = standing.some(({ line }) => line > lineOf(row, row.entries.length - 1));
  const places = asSent
    ? { places: asSent, columns: row.lineDistance > 0 ? row.columns : entries.length }
    : evenPlaces(row, entries.length, room, isBelow);
  return { row, batch, entries, isAsSent: asSent !== undefined, ...(asSent ? places : asBefore(row, entries, places)) };
}

/**
 * Whether an agent only draws the number or the icon of an entry whose words are there already, in other type than those of
 * the row. A whole entry would then be one too many.
 */
export function isBegun(row: Row, left: readonly number[], drawn: readonly Drawn[], batch: Batch): boolean {
  const [first, near] = [drawn[0], left.at(-1)];
  const isEven = row.lineDistance === 0 && !row.alternates && row.rise === 0;
  if (!first || near === undefined || !isEven || drawn.some(({ op }) => LETTER.test(textOf(op.paragraphs))))
    return false;
  const own = new Set(elementsIn(row));
  const shift = first.middle - middleNow(row, near, batch);
  const standing = batch.infos.filter(
    (info) => !own.has(info) && !info.inGroup && !info.locked && !batch.deleted.has(info),
  );
  const boxesIn = (infos: readonly NodeInfo[]) =>
    infos.filter(({ text }) => LETTER.test(text)).map((info) => turned(boxNow(info, batch), row.axis));
  const others = boxesIn(standing);
  return boxesIn(leavesOf(row, near, batch).map(({ info }) => info)).some((box) =>
    others.some((other) => isNear(middleOf(other), middleOf(box) + shift) && isNear(other.y, box.y)),
  );
}

/** Entries in one line stay on their level, and a total keeps its width relative to that of the others. */
function asBefore(row: Row, entries: readonly Entry[], { places, columns }: Places): Places {
  const [first, second] = places;
  if (row.lineDistance > 0 || row.rise !== 0 || !first) return { places, columns };
  const own = entries.map(({ at }) => row.entries[at] ?? first);
  const level = places.map((place, index) => ({ ...place, y: own[index]?.y ?? place.y }));
  if (row.total === undefined || !second) return { places: level, columns };
  const gap = second.x - rightOf(first);
  const room = (unionRect(places) ?? first).w - (places.length - 1) * gap;
  const by = room / sumOf(own.map(({ w }) => w));
  let x = first.x;
  return {
    places: level.map((place, index) => {
      const wide = { ...place, x, w: by * (own[index]?.w ?? place.w) };
      x = rightOf(wide) + gap;
      return wide;
    }),
    columns,
  };
}

/** Nothing is added behind the total of a sum, or before one with which the sum begins. */
function withTotalAtEnd({ total, entries }: Row, standing: readonly Standing[]): readonly Standing[] {
  const own = standing.find(({ at }) => at !== undefined && at === total);
  if (!own) return standing;
  const others = standing.filter((each) => each !== own);
  return total === entries.length - 1 ? [...others, own] : [own, ...others];
}

/**
 * The room of a row that begins and ends where a shape above or below it does, such as the pillars between a roof and its
 * base. Undefined for other rows.
 */
function frameOf(row: Row, batch: Batch): PxRect | undefined {
  const bounds = unionRect(row.entries);
  if (!bounds || row.axis.isColumn || row.columns < 2) return undefined;
  const own = new Set(elementsIn(row));
  const isFlush = batch.infos
    .filter((info) => !info.inGroup && !info.locked && !own.has(info) && (isCard(info) || info.type === "picture"))
    .map((info) => turned(boxNow(info, batch), row.axis))
    .some((box) => isNear(box.x, bounds.x) && isNear(rightOf(box), rightOf(bounds)));
  return isFlush ? bounds : undefined;
}

/**
 * The room for `count` entries of a row: the content area and what the row takes up beyond it, but not beyond other
 * elements beside it. A column may also end below that area, if there is nothing. What follows a column, such as a line
 * at the foot of the page, doesn't look like one more entry.
 */
function roomFor(row: Row, count: number, area: PxRect, { page, infos }: Batch): PxRect {
  const { entries, axis, peers } = row;
  const bounds = unionRect(entries) ?? area;
  const whole = unionRect([area, bounds, ...peers]) ?? area;
  const own = new Set(elementsIn(row));
  const beside = infos
    .filter((info) => !info.inGroup && !info.locked && !own.has(info))
    .map((info) => turned(roomOf(info), axis))
    .filter((box) => box.y < bottomOf(bounds) && bottomOf(box) > bounds.y);
  const before = beside.filter((box) => rightOf(box) <= bounds.x).map(rightOf);
  const after = beside.filter((box) => box.x >= rightOf(bounds)).map(({ x }) => x);
  const lowest = axis.isColumn ? lowestEnd(row, bounds, infos, page.heightPx) : rightOf(whole);
  const x = Math.min(bounds.x, maxOf([whole.x, ...before.map((end) => end + GAP_PX)], whole.x));
  const size = median(entries.map(({ w }) => w)) ?? 0;
  const gapBefore = (start: number) =>
    axis.isColumn ? Math.max(GAP_PX, (start - bounds.x - count * size) / count) : GAP_PX;
  const end = Math.max(
    rightOf(bounds),
    minOf([Math.max(lowest, rightOf(whole)), ...after.map((start) => start - gapBefore(start))], page.widthPx),
  );
  return { ...whole, x, w: end - x };
}

/** Where a column must end: at the page's margin, or above words of the template, such as the company's name. */
function lowestEnd({ axis }: Row, bounds: PxRect, infos: readonly NodeInfo[], height: number): number {
  const words = infos
    .filter((info) => info.locked && hasText(info))
    .map((info) => turned(roomOf(info), axis))
    .filter((box) => box.x >= rightOf(bounds) && box.y < bottomOf(bounds) && bottomOf(box) > bounds.y);
  return minOf(
    words.map(({ x }) => x - TEXT_GAP_PX),
    (1 - MARGIN) * height,
  );
}

/** Where a column may begin: at the page's margin, or below what stands above it. */
function highestStart(row: Row, { page, infos }: Batch): number {
  const bounds = unionRect(row.entries);
  const own = new Set(elementsIn(row));
  const above = infos
    .filter((info) => !info.inGroup && !own.has(info))
    .map((info) => turned(roomOf(info), row.axis))
    .filter((box) => bounds && rightOf(box) <= bounds.x && box.y < bottomOf(bounds) && bottomOf(box) > bounds.y);
  return maxOf(
    above.map((box) => rightOf(box) + TEXT_GAP_PX),
    MARGIN * page.heightPx,
  );
}

/** The visible box of an element along the row, after the batch. */
function seenNow({ info, box }: Part, { axis }: Row, batch: Batch): PxRect {
  const [before, now] = [roomOf(info), boxNow(info, batch)].map((each) => turned(each, axis)) as Pair;
  const [x, y] = [box.x + now.x - before.x, box.y + now.y - before.y];
  return { x, y, w: box.w + now.w - before.w, h: box.h + now.h - before.h };
}

function isMoved(row: Row, at: number, { moved }: Batch): boolean {
  const main = row.slots[0][at];
  return main !== undefined && moved.has(main.info);
}

/** The entry to copy: the nearest of those that have the colour which was sent, or else look like most others. */
function modelFor(row: Row, left: readonly number[], index: number, { middle, drawn = [] }: Standing, batch: Batch) {
  const sent = drawn.flatMap(({ op }) => (typeof op.fill === "string" ? op.fill : []));
  const isInColor = (at: number) =>
    leavesOf(row, at, batch).some(({ info }) => sent.some((fill) => isSameColor(info.fill, fill)));
  const isByTurns = row.alternates || hasColorsByTurns(row, batch);
  const isPart = (at: number) => at !== row.total;
  const among = [isPart, isInColor, (at: number) => isByTurns && (at - index) % 2 === 0].reduce(
    (kept, isRight) => (kept.some(isRight) ? kept.filter(isRight) : kept),
    left,
  );
  const distanceTo = (at: number) =>
    row.lineDistance > 0 ? Math.abs(at - index) : Math.abs(middleNow(row, at, batch) - middle);
  // Of two looks that are as usual, the new entry has that of its neighbour.
  const nearest = among.toSorted((a, b) => distanceTo(a) - distanceTo(b));
  const usual = bestBy(groupBy(nearest, (at) => lookOf(row, at, batch)).values(), ({ length }) => length) ?? nearest;
  return (usual.length > 1 ? usual : nearest)[0] ?? 0;
}

/**
 * The boxes of the entries where the agent has put them. Undefined if these would lie on each other or at the page's
 * edge, or if the row would be uneven and the agent hasn't moved the others. A grid is only left to agents that do so.
 * Without a `room`, the entries only have to be apart.
 */
function placesAsSent(
  row: Row,
  entries: readonly Entry[],
  standing: readonly Standing[],
  batch: Batch,
  room: PxRect | undefined,
): PxRect[] | undefined {
  // Agents move an entry along the row, and leave it on its side.
  if (row.alternates && entries.some(({ at, drawn }, index) => !drawn && (index - at) % 2 !== 0)) return undefined;
  const areMoved = entries.some(({ at, drawn }) => !drawn && isMoved(row, at, batch));
  // An agent that makes room may also move the parts of an entry closer together.
  const extents = entries.map(({ at }, index) => {
    const own = unionRect(partsOf(row, at).map((part) => seenNow(part, row, batch)));
    const x = (own?.x ?? 0) + (standing[index]?.middle ?? 0) - middleNow(row, at, batch);
    return { start: x, end: x + (own?.w ?? 0) };
  });
  const places = entries.map(({ at }, index) => {
    const { line = 0, middle = 0 } = standing[index] ?? {};
    const [whole, main] = [row.entries[at], row.slots[0][at]];
    if (!whole || !main) return { x: middle, y: 0, w: 0, h: 0 };
    const [before, now] = [roomOf(main.info), boxNow(main.info, batch)].map((box) => turned(box, row.axis)) as Pair;
    const w = whole.w + now.w - before.w;
    const x = middle - now.w / 2 + whole.x - before.x;
    const y = whole.y + now.y - before.y + (line - lineOf(row, at)) * row.lineDistance;
    return { x, w, y, h: whole.h };
  });
  if (row.lineDistance > 0) return areMoved ? places : undefined;
  if (row.rise !== 0) return undefined;
  const distances = neighbours(standing).map(([one, next]) => next.middle - one.middle);
  const areEven = Math.min(...distances) >= (1 - UNEVEN) * Math.max(...distances);
  const areApart = distances.every((distance, at) => distance >= APART * (places[at]?.w ?? 0));
  if (!room) return areApart ? places : undefined;
  // Below the content area, there may be a footer.
  const { isColumn } = row.axis;
  const margin = MARGIN * batch.page.widthPx;
  const start = Math.min(room.x, isColumn ? highestStart(row, batch) : margin);
  const end = isColumn ? rightOf(room) : Math.max(rightOf(room), batch.page.widthPx - margin);
  const areInRoom = extents.every((own) => own.start >= start && own.end <= end);
  return areApart && areInRoom && (areEven || areMoved) ? places : undefined;
}
