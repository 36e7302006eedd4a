/** Evens out a row that is uneven, or that has lost an entry at one of its ends. */
import { maxOf, minOf } from "../../../shared/index.ts";
import {
  bestBy,
  centreInside,
  editable,
  findNodeInfo,
  intersectionArea,
  median,
  type NodeInfo,
  neighbours,
  nodeIndex,
  pageRect,
  rightOf,
  roomOf,
  unionRect,
} from "../../analysis/index.ts";
import { GuidedError, type OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import type { PageAt } from "../node-ops.ts";
import { type Batch, batchOf, isPicture, membersOf, placing } from "./batch.ts";
import { branchChanges } from "./branch-lines.ts";
import { isOnTemplate, numbersOf } from "./changes.ts";
import { boxAt, keptTexts, movedEntries, type NewRow, renumbered, spanChanges } from "./layout.ts";
import { linkChanges } from "./links.ts";
import { type Places, spread } from "./places.ts";
import { allParts, type Row, rowOf, rowsOn, sizeOf } from "./row.ts";
import { middleOf, type Part, partsOn, type Series, turned } from "./series.ts";
import { onOneLine } from "./sizes.ts";
import { turningSeries } from "./turning.ts";
import { withValues } from "./values.ts";
import { columnOf } from "./ways.ts";

/** The minimum ratio between the sizes of a row's cards. Larger differences are intentional. */
const ALIKE = 0.7;
/** How far the middles of a row's cards may be from the same level, relative to the page's height. */
const LEVEL = 0.1;
/** By how much neighbours may lie on each other, relative to their width. Arrows reach into the next one. */
const OVERLAP = 0.15;
/** The gap between cards that are too far apart to tell the usual one, relative to the page's width. */
const GAP = 0.018;
/** How far the row may extend beyond the content area, relative to the page's width. */
const LEEWAY = 0.02;
/** In px: the maximum difference between sizes or places that count as equal. */
const EVEN_PX = 4;

/** The ops for the row of these elements, or else for the page's clearest row. `area` is the page's content area. */
export function reflowOps({ slide, slideIndex }: PageAt, ids: readonly string[], area: PxRect): OpRecord[] {
  const batch = { ...batchOf([], slide), slide: slideIndex };
  const even = rowsOn(slide, batch.infos);
  // Cards that are a part of larger entries aren't a row of their own.
  const uneven = unevenRows(batch).filter((row) =>
    even.every((other) => other.entries.length < row.entries.length || !sharesElements(row, other)),
  );
  const rows = [...even, ...uneven];
  const row = ids.length > 0 ? namedRow(batch, ids) : bestBy(rows, sizeOf);
  if (!row) throw new GuidedError("no parallel card set was detected; provide cardIds from read_slide.");
  // An agent may ask for what is done already. Its answer then says that the page is fine.
  const isDone =
    isOnTemplate(row, batch) ||
    (even.includes(row) &&
      row.entries.every((entry) => isOnPage(entry, turned(pageRect(batch.page), row.axis))) &&
      !hasLostPlace(row, batch, area));
  return isDone
    ? row.slots[0].flatMap((main) => (main ? standing(main.info, batch) : []))
    : evenedOut(row, batch, area);
}

function standing(info: NodeInfo, batch: Batch): OpRecord {
  return placing(batch, info, roomOf(info), { el: info.id });
}

/** Whether all elements of a row lie on its cards. */
function consistsOfCards({ slots: [mains, ...others], links }: Row): boolean {
  const isOnCard = (part: Part | undefined, at: number) => !part || centreInside(part.box, mains[at]?.box ?? part.box);
  return links.length === 0 && others.every((slot) => slot.every(isOnCard));
}

/** Whether a row of cards ends before the content area does, although there is room for one more. */
function hasLostPlace(row: Row, batch: Batch, area: PxRect): boolean {
  const { entries, columns, axis } = row;
  if (axis.isColumn || columns < entries.length || !consistsOfCards(row)) return false;
  const w = entries[0]?.w ?? 0;
  return (
    roomWithLost(row, batch, { w, gap: row.distance - w }, turned(area, axis)).w >
    (unionRect(entries)?.w ?? 0) + EVEN_PX
  );
}

/** The ops for a page's uneven row of cards, if there is one that consists of nothing else. */
export function unevenRowOps({ slide, slideIndex }: PageAt): OpRecord[] {
  const batch = { ...batchOf([], slide), slide: slideIndex };
  const row = bestBy(unevenRows(batch).filter(consistsOfCards), sizeOf);
  return row && withValues(row).unclear.length === 0 ? evenedOut(row, batch) : [];
}

function sharesElements({ slots: [mains] }: Row, { slots }: Row): boolean {
  return mains.some((main) => slots.some((slot) => slot.some((part) => part?.info === main?.info)));
}

function namedRow({ page, infos }: Batch, ids: readonly string[]): Row {
  const { axis, parts } = partsOn(page, infos, false);
  const mains = ids.map((id) => {
    const info = findNodeInfo(infos, id);
    const part = parts.find((each) => each.info === info);
    if (!part) throw new GuidedError("every cardId must identify a top-level editable element on the target page.");
    return part;
  });
  const turning = turningSeries(parts).find(
    (series) => series.mains.length === new Set(mains).size && mains.every((main) => series.mains.includes(main)),
  );
  return rowOf(turning ?? inOrder([...new Set(mains)]), parts, axis);
}

/** Rows of cards that are uneven in size or distance, but in about the same line, and grids that lack a card. */
function unevenRows({ page, infos }: Batch): Row[] {
  const { axis, parts } = partsOn(page, infos, false);
  const nodes = nodeIndex(page);
  const cards = parts.filter(({ info }) => {
    const node = nodes.get(info.id);
    // Running text has no visible edge.
    const hasEdge = node && isShapeNode(node) && (node.fill.kind !== "none" || node.stroke !== undefined);
    return info.type === "group" || info.type === "picture" || hasEdge;
  });
  const levelOf = ({ y, h }: PxRect) => y + h / 2;
  const found = cards.flatMap(({ box }) => {
    const alike = cards.filter((other) => isAlike(other.box.w, box.w) && isAlike(other.box.h, box.h));
    const level = alike.filter((other) => Math.abs(levelOf(other.box) - levelOf(box)) <= LEVEL * page.heightPx);
    return [alike, level].map(inOrder);
  });
  const idsOf = ({ mains }: Series) => mains.map(({ info }) => info.id).join();
  // The last line of a process that turns ends where its arrows do.
  const turning = new Set(turningSeries(parts).flatMap(({ mains }) => mains));
  return [...new Map(found.map((series) => [idsOf(series), series])).values()].flatMap((series) => {
    const { mains, columns } = series;
    const isLine = columns === mains.length;
    const areApart = neighbours(mains).every(([{ box }, next]) => next.box.x >= rightOf(box) - OVERLAP * box.w);
    if (mains.length < 2 || (isLine && !areApart) || isEven(mains) || mains.some((main) => turning.has(main)))
      return [];
    const row = rowOf(series, parts, axis);
    const own = allParts(row);
    const bounds = unionRect(row.entries);
    // Other things between the cards wouldn't move with them.
    return parts.some((part) => !own.includes(part) && bounds && centreInside(part.box, bounds)) ? [] : row;
  });
}

function isAlike(one: number, other: number): boolean {
  return Math.min(one, other) >= ALIKE * Math.max(one, other);
}

/** Whether cards are equal, and have equal gaps. */
function isEven(cards: readonly Part[]): boolean {
  const boxes = cards.map(({ box }) => box);
  const gaps = neighbours(boxes).map(([box, next]) => next.x - rightOf(box));
  const measures = [gaps, boxes.map(({ y }) => y), boxes.map(({ w }) => w), boxes.map(({ h }) => h)];
  return measures.every((measure) => maxOf(measure, -Infinity) - minOf(measure, Infinity) <= EVEN_PX);
}

/** Cards in the order in which they are read: as a grid, from which one may have been removed, or as a line. */
function inOrder(cards: readonly Part[]): Series {
  const { xs, cells } = cellsOf(cards.map(({ box }) => box));
  const inCells = cells.flatMap((cell) => cards.find(({ box }) => isAt(box, cell)) ?? []);
  const isGrid = xs.length > 1 && cells.length > xs.length && inCells.length === cards.length;
  return isGrid && cards.length >= cells.length - 1
    ? { mains: inCells, columns: xs.length }
    : { mains: cards.toSorted((a, b) => a.box.x - b.box.x), columns: cards.length };
}

function isAt(box: PxRect, cell: Pick<PxRect, "x" | "y">): boolean {
  return Math.abs(box.x - cell.x) <= EVEN_PX && Math.abs(box.y - cell.y) <= EVEN_PX;
}

/** The corners of all cells of the grid in which boxes are, line by line. */
function cellsOf(boxes: readonly PxRect[]) {
  const [xs, ys] = (["x", "y"] as const).map((side) =>
    boxes
      .map((box) => box[side])
      .sort((a, b) => a - b)
      .filter((start, at, all) => at === 0 || start - (all[at - 1] ?? 0) > EVEN_PX),
  ) as [number[], number[]];
  return { xs, cells: ys.flatMap((y) => xs.map((x) => ({ x, y }))) };
}

function evenedOut(given: Row, batch: Batch, area?: PxRect): OpRecord[] {
  const row = withValues(given);
  if (row.unclear.length > 0)
    throw new GuidedError(
      `it isn't clear with which entry these elements would have to move: ${row.unclear.map(({ id }) => id).join(", ")}. Move each entry with everything that belongs to it.`,
    );
  const entries = row.entries.map((_, at) => ({ at }));
  const numbers = numbersOf(row, batch);
  const next: NewRow = { row, batch, entries, isAsSent: false, numbers, ...placesOf(row, batch, area) };
  const mains = row.slots[0].flatMap((main) => main ?? []);
  const h = maxOf(
    mains.map(({ box }) => box.h),
    0,
  );
  const ops = [
    ...movedEntries(next),
    ...mains.flatMap((main, at) => {
      if (row.axis.isColumn || h - main.box.h <= EVEN_PX || isPicture(main.info, batch)) return [];
      // In a group, the panel becomes as high as the group.
      return [main.info, ...membersOf(main.info, batch)].map((info) => {
        const box = boxAt(next, main, info, at);
        const isWhole = main.box.h - info.h <= EVEN_PX;
        return placing(batch, info, isWhole ? { ...box, h } : box, { el: info.id, group: info.groupId });
      });
    }),
    ...linkChanges(next).shaping,
    ...branchChanges(next).shaping,
    ...spanChanges(next),
    ...renumbered(next),
    ...onOneLine(keptTexts(next), batch.page, batch.slide),
  ];
  return ops.length > 0 ? ops : mains.map(({ info }) => standing(info, batch));
}

function placesOf(row: Row, batch: Batch, area: PxRect | undefined): Places {
  const { entries, columns, axis, slots } = row;
  if (columns < entries.length) {
    const { cells } = cellsOf(slots[0].flatMap((main) => main?.box ?? []));
    const places = entries.map((entry, at) => {
      const [cell, main] = [cells[at - (at % columns) + columnOf(at, row)], slots[0][at]?.box];
      return cell && main ? { ...entry, x: entry.x + cell.x - main.x, y: entry.y + cell.y - main.y } : entry;
    });
    return { places, columns };
  }
  const size = median(entries.map(({ w }) => w)) ?? 0;
  const gaps = neighbours(entries).map(([entry, next]) => next.x - rightOf(entry));
  const gap = median(gaps.filter((each) => each < size / 2)) ?? GAP * batch.page.widthPx;
  const room = roomWithLost(row, batch, { w: size, gap }, area && turned(area, axis));
  return { places: spread(room, entries.length, size, gap), columns };
}

/** Whether no entry begins before the page or ends after it. */
function isOnPage(entry: PxRect, page: PxRect): boolean {
  return entry.x >= -EVEN_PX && rightOf(entry) <= rightOf(page) + EVEN_PX;
}

/** The room of a row on its page, with the places that entries have left at its ends. */
function roomWithLost(
  { entries, axis, spans }: Row,
  { page, infos }: Batch,
  { w, gap }: { readonly w: number; readonly gap: number },
  area: PxRect | undefined,
): PxRect {
  const whole = turned(pageRect(page), axis);
  const bounds = unionRect(entries) ?? whole;
  if (!isOnPage(bounds, whole)) {
    const room = unionRect([...(area ? [area] : []), ...entries.filter((entry) => isOnPage(entry, whole))]) ?? whole;
    // The end that is on the page stays where it is.
    const x = bounds.x >= -EVEN_PX && bounds.x < rightOf(room) ? bounds.x : room.x;
    const end = rightOf(bounds) <= rightOf(whole) + EVEN_PX && rightOf(bounds) > x ? rightOf(bounds) : rightOf(room);
    return { ...bounds, x, w: end - x };
  }
  // A row in the middle of the page is complete.
  if (!area || Math.abs(middleOf(bounds) - middleOf(area)) <= EVEN_PX) return bounds;
  const others = infos
    .filter((info) => editable(info) && !spans.some((span) => span.info === info))
    .map((info) => turned(info, axis));
  const isFree = (place: PxRect) =>
    place.x >= area.x - LEEWAY * page.widthPx &&
    rightOf(place) <= rightOf(area) + LEEWAY * page.widthPx &&
    others.every((other) => intersectionArea(other, place) === 0);
  const withLost = (room: PxRect): PxRect => {
    const ends = [room.x - gap - w, rightOf(room) + gap].map((x) => ({ ...room, x, w }));
    const lost = ends.find(isFree);
    return lost ? withLost(unionRect([room, lost]) ?? room) : room;
  };
  return withLost(bounds);
}
