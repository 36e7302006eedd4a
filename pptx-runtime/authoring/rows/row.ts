/**
 * Finds the rows and columns of a page whose entries are built alike: cards, key figures, steps, the dates of a timeline.
 * Nothing is expected of an entry except that the others have the same elements in the same places.
 */
import { sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  centreInside,
  collectNodeInfos,
  hasText,
  intersectionArea,
  median,
  type NodeInfo,
  neighbours,
  nodeIndex,
  rightOf,
  roomOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { placeholderOf } from "../habits/page-frame.ts";

/** In px: how far equal places may be apart, since people draw by hand. */
const SAME_PX = 4;
/** How much the distances in a row may differ, relative to the usual one. */
const UNEVEN = 0.15;
/** The width of elements that belong to the whole row, relative to the distance between two entries. */
const WIDE = 1.15;

/** An element with its box. In a column, the sides of the box are exchanged, so that all entries are side by side. */
export interface Part {
  readonly info: NodeInfo;
  readonly box: PxRect;
  /** Its place among the page's elements, from the lowest to the highest. */
  readonly depth: number;
}

/** The elements with the same place in all entries, in the order of these. Some entries may lack it. */
export type Slot = readonly (Part | undefined)[];

export interface Row {
  readonly isColumn: boolean;
  /** Whether there are other rows of the same elements, with which the entries are in line. */
  readonly isInGrid: boolean;
  /** The distance between the middles of neighbouring entries. */
  readonly distance: number;
  /** The boxes of the entries, with all of their parts. */
  readonly entries: readonly PxRect[];
  /** The first slot has the largest elements, which all entries have. */
  readonly slots: readonly [Slot, ...Slot[]];
  /** Elements that only a single entry has, with the index of the entry. */
  readonly extras: readonly (readonly [entry: number, part: Part])[];
  /** Arrows and lines, of which each is between an entry and the next one. */
  readonly links: readonly Slot[];
  /** Elements along several entries, such as the line of a timeline. */
  readonly spans: readonly Part[];
}

export function middleOf({ x, w }: PxRect): number {
  return x + w / 2;
}

/** Exchanges the sides of a box in a column, or of a box that was exchanged before. */
export function turned({ x, y, w, h }: PxRect, isColumn: boolean): PxRect {
  return isColumn ? { x: y, y: x, w: h, h: w } : { x, y, w, h };
}

/** All rows and columns of a page, those with the most elements first. `all` are the page's elements. */
export function rowsOn(page: RenderSlide, all: readonly NodeInfo[] = collectNodeInfos(page)): Row[] {
  const nodes = nodeIndex(page);
  const infos = all.filter(({ id, locked, inGroup }) => !locked && !inGroup && !placeholderOf(nodes.get(id)));
  const rows = [false, true].flatMap((isColumn) => {
    const parts = infos.map((info, depth) => ({ info, box: turned(roomOf(info), isColumn), depth }));
    return seriesIn(parts).flatMap((mains) => rowOf(mains, parts, isColumn) ?? []);
  });
  return rows.sort((a, b) => sizeOf(b) - sizeOf(a) || areaOf(mainOf(b)) - areaOf(mainOf(a)));
}

function sizeOf({ slots, links }: Row): number {
  return sumOf([...slots, ...links].map((slot) => slot.filter(Boolean).length));
}

function mainOf({ slots: [[main]] }: Row): PxRect {
  return main?.box ?? { x: 0, y: 0, w: 0, h: 0 };
}

/** Equal elements side by side at even distances. */
function seriesIn(parts: readonly Part[]): Part[][] {
  const series: Part[][] = [];
  for (const part of parts) {
    const own = series.find(([first]) => first && isAlike(first, part) && isNear(first.box.y, part.box.y));
    if (own) own.push(part);
    else series.push([part]);
  }
  return series
    .map((row) => row.sort((a, b) => a.box.x - b.box.x))
    .filter((row) => {
      const distances = neighbours(row).map(([one, next]) => middleOf(next.box) - middleOf(one.box));
      const usual = median(distances) ?? 0;
      return usual > SAME_PX && distances.every((distance) => Math.abs(distance - usual) <= UNEVEN * usual);
    });
}

function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= SAME_PX;
}

/** Whether two elements are of the same kind and size. The frames of texts may be as high as their words. */
function isAlike({ info: one, box: a }: Part, { info: other, box: b }: Part): boolean {
  const isWritten = hasText(one);
  if (one.type !== other.type || isWritten !== hasText(other)) return false;
  const isPlain = isWritten && !one.fill && !other.fill;
  const isSized = isNear(one.w, other.w) && isNear(one.h, other.h);
  return isPlain ? one.fontSizePx === other.fontSizePx && (isNear(one.w, other.w) || isNear(a.h, b.h)) : isSized;
}

function rowOf(mains: readonly Part[], parts: readonly Part[], isColumn: boolean): Row | undefined {
  const [first, second] = mains;
  if (!first || !second) return undefined;
  const distance = (middleOf(mains.at(-1)?.box ?? first.box) - middleOf(first.box)) / (mains.length - 1);
  // Another row of the same elements has parts of its own.
  const others = parts.filter((part) => !mains.includes(part) && isAlike(part, first));
  const bounds = unionRect(mains.map(({ box }) => box)) ?? first.box;
  const near = parts.filter((part) => {
    if (mains.includes(part) || others.includes(part) || part.box.w > WIDE * distance) return false;
    const own = gapBetween(part.box, bounds);
    return others.every((other) => gapBetween(part.box, other.box) >= own);
  });
  const found: (Part | undefined)[][] = [];
  for (const part of near) {
    const entry = entryOf(part.box, mains, distance);
    if (entry === undefined) continue;
    const slot = found.find(
      (each) => !each[entry] && each.some((peer, at) => peer && isInSamePlace(peer, mains[at], part, mains[entry])),
    );
    if (slot) slot[entry] = part;
    else found.push(mains.map((_, at) => (at === entry ? part : undefined)));
  }
  const isLink = (slot: Slot) =>
    slot.slice(0, -1).every(Boolean) &&
    !slot.at(-1) &&
    slot.every(
      (part, at) => !part || (!hasText(part.info) && part.box.x >= rightOf(mains[at]?.box ?? part.box) - SAME_PX),
    );
  const links = found.filter(isLink);
  const slots = found.filter((slot) => !links.includes(slot) && slot.filter(Boolean).length > 1);
  const extras = found
    .filter((slot) => !links.includes(slot) && !slots.includes(slot))
    .flatMap((slot) => slot.flatMap((part, at) => (part ? [[at, part] as const] : [])))
    .filter(([at, part]) => centreInside(part.box, mains[at]?.box ?? part.box));
  const all: Row["slots"] = [mains, ...slots];
  const entries = mains.map((main, at) => unionRect(all.flatMap((slot) => slot[at]?.box ?? [])) ?? main.box);
  const whole = unionRect(entries) ?? bounds;
  const spans = parts.filter(
    ({ box }) => box.w > WIDE * distance && (intersectionArea(box, whole) > 0 || crosses(box, whole)),
  );
  return { isColumn, isInGrid: others.length > 0, distance, entries, slots: all, extras, links, spans };
}

/** Whether a line without a height lies on a box. */
function crosses({ x, y, w, h }: PxRect, box: PxRect): boolean {
  return h === 0 && y > box.y && y < bottomOf(box) && x < rightOf(box) && x + w > box.x;
}

/** The distance between two boxes across the row. */
function gapBetween(one: PxRect, other: PxRect): number {
  return Math.max(0, one.y - bottomOf(other), other.y - bottomOf(one));
}

/** The index of the entry to which a box belongs. What is just between two entries follows the first of them. */
function entryOf(box: PxRect, mains: readonly Part[], distance: number): number | undefined {
  const at = mains.findIndex((main) => {
    const offset = middleOf(box) - middleOf(main.box);
    return offset > -distance / 2 + SAME_PX && offset <= distance / 2 + SAME_PX;
  });
  return at < 0 ? undefined : at;
}

function isInSamePlace(one: Part, itsMain: Part | undefined, other: Part, otherMain: Part | undefined): boolean {
  if (!itsMain || !otherMain || one.info.type !== other.info.type || hasText(one.info) !== hasText(other.info))
    return false;
  const isLevel = isNear(one.box.y, other.box.y) || isNear(one.box.y + one.box.h / 2, other.box.y + other.box.h / 2);
  const places = (part: Part, main: Part) => [
    part.box.x - main.box.x,
    middleOf(part.box) - middleOf(main.box),
    rightOf(part.box) - rightOf(main.box),
  ];
  const its = places(one, itsMain);
  return isLevel && places(other, otherMain).some((place, side) => isNear(place, its[side] ?? 0));
}

/** The elements of an entry that others have as well, the largest first. */
export function partsOf({ slots }: Row, entry: number): Part[] {
  return slots.flatMap((slot) => slot[entry] ?? []);
}
