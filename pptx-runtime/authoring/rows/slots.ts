/** Finds the elements that the entries of a row have in the same places around their main ones. */
import { minOf } from "../../../shared/index.ts";
import { bestBy, bottomOf, rightOf } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import { kindOf, middleOf, type Part, SAME_PX, type Series } from "./series.ts";

/** How far equal places may be apart along the row, relative to the distance between two entries. */
const ALONG = 0.06;

/** The elements with the same place in all entries, in the order of these. Some entries may lack it. */
export type Slot = readonly (Part | undefined)[];

/** `near` are the elements that may belong to an entry. */
export function slotsAround({ mains, columns }: Series, near: readonly Part[], distance: number): Slot[] {
  const boxes = mains.map(({ box }) => box);
  const found: (Part | undefined)[][] = [];
  const differenceTo = (slot: Slot, part: Part, entry: number) =>
    minOf(
      slot.flatMap((peer, at) => {
        const [its, own] = [boxes[at], boxes[entry]];
        return peer && its && own ? differenceOf(peer, its, part, own, distance) : [];
      }),
      Number.POSITIVE_INFINITY,
    );
  // In a grid, the first line shows whether an element belongs to the entry above or below it.
  for (const part of near.toSorted((a, b) => a.box.y - b.box.y)) {
    const entries = entriesAt(part.box, boxes, distance);
    const known = entries.filter((at) => found.some((slot) => differenceTo(slot, part, at) < Number.POSITIVE_INFINITY));
    const entry = bestBy(known.length > 0 ? known : entries, (at) => -gapBetween(part.box, boxes[at] ?? part.box));
    if (entry === undefined) continue;
    const slot = bestBy(
      found.filter((each) => !each[entry] && differenceTo(each, part, entry) < Number.POSITIVE_INFINITY),
      (each) => -differenceTo(each, part, entry),
    );
    if (slot) slot[entry] = part;
    else found.push(mains.map((_, at) => (at === entry ? part : undefined)));
  }
  const whole = withStandIns(found, boxes);
  return columns === mains.length ? joinedTurns(inStep(whole, mains, near), mains) : whole;
}

/** Adds what stands for an element that an entry lacks, such as a circle with initials in the place of a photo. */
function withStandIns(slots: readonly Slot[], mains: readonly PxRect[]): Slot[] {
  const standsFor = (part: Part, at: number, slot: Slot) =>
    slot.some((peer, other) => {
      const [from, to] = [mains[other], mains[at]];
      if (!peer || !from || !to) return false;
      const place = { ...peer.box, x: peer.box.x + to.x - from.x, y: peer.box.y + to.y - from.y };
      return (["x", "y", "w", "h"] as const).every((side) => Math.abs(place[side] - part.box[side]) <= SAME_PX);
    });
  const taken = new Set<Slot>();
  const joined = slots.map((slot) => {
    if (taken.has(slot) || 2 * slot.filter(Boolean).length < mains.length) return slot;
    return slots.reduce((own, other) => {
      const isStandIn =
        other !== slot &&
        !taken.has(other) &&
        other.every((part, at) => !part || (!own[at] && standsFor(part, at, slot)));
      if (!isStandIn) return own;
      taken.add(other);
      return own.map((part, at) => part ?? other[at]);
    }, slot);
  });
  return joined.filter((_, at) => !taken.has(slots[at] ?? []));
}

/**
 * Puts elements in their order if there is one for each entry, as far from it as the others are from theirs. Lines below
 * the entries, for example, may be nearer to the next one, so that the last would be left over.
 */
function inStep(slots: readonly Slot[], mains: readonly Part[], near: readonly Part[]): Slot[] {
  const placed = new Set(slots.flat());
  const isLike = (one: Part, other: Part) =>
    kindOf(one.info) === kindOf(other.info) &&
    [one.box.y - other.box.y, one.box.w - other.box.w, one.box.h - other.box.h].every(
      (difference) => Math.abs(difference) <= SAME_PX,
    );
  const open = near.filter((part) => !placed.has(part));
  const whole = open
    .filter((part, at) => open.findIndex((other) => isLike(other, part)) === at)
    .flatMap((part): Slot[] => {
      const slot = near.filter((other) => isLike(other, part)).sort((a, b) => a.box.x - b.box.x);
      const offsets = slot.map(({ box }, at) => box.x - (mains[at]?.box.x ?? 0));
      const isEven = offsets.every((offset) => offset >= 0 && Math.abs(offset - (offsets[0] ?? 0)) <= SAME_PX);
      return slot.length === mains.length && isEven ? [slot] : [];
    });
  const moved = new Set(whole.flat());
  const others = slots.map((slot) => slot.map((part) => (part && moved.has(part) ? undefined : part)));
  return [...others.filter((slot) => slot.some(Boolean)), ...whole];
}

/** Makes one slot of two that the entries have by turns, such as the texts above and below a timeline. */
function joinedTurns(slots: readonly Slot[], mains: readonly Part[]): Slot[] {
  const isTurn = (slot: Slot, turn: number) => slot.some(Boolean) && slot.every((part, at) => !part || at % 2 === turn);
  // An agent may have deleted one of the elements before the rest of its entry.
  const areAll = (...pair: Slot[]) => pair.flat().filter(Boolean).length >= mains.length - 1;
  const joined = new Map<Slot, Slot>();
  for (const first of mains.length > 2 ? slots.filter((slot) => isTurn(slot, 0)) : []) {
    const open = slots.filter((slot) => isTurn(slot, 1) && ![...joined.values()].includes(slot));
    const second = bestBy(
      open.filter((slot) => areAll(first, slot) && differenceBetween(first, slot, mains) <= SAME_PX),
      (slot) => -sizeDifference(first.find(Boolean), slot.find(Boolean)),
    );
    if (second) joined.set(first, second);
  }
  const left = slots.filter((slot) => !joined.has(slot) && ![...joined.values()].includes(slot));
  return [...left, ...[...joined].map(([first, second]) => first.map((part, at) => part ?? second[at]))];
}

/** How differently the elements of two slots are placed along the row. */
function differenceBetween(one: Slot, other: Slot, mains: readonly Part[]): number {
  const [first, second] = [one, other].map((slot) => {
    const at = slot.findIndex(Boolean);
    return { part: slot[at], main: mains[at]?.box };
  });
  return first?.part && first.main && second?.part && second.main
    ? differenceAlong(first.part, first.main, second.part, second.main)
    : Number.POSITIVE_INFINITY;
}

function sizeDifference(one: Part | undefined, other: Part | undefined): number {
  return one && other ? Math.abs(one.info.w - other.info.w) + Math.abs(one.info.h - other.info.h) : 0;
}

/** The distance between two boxes across the row. */
export function gapBetween(one: PxRect, other: PxRect): number {
  return Math.max(0, one.y - bottomOf(other), other.y - bottomOf(one));
}

/** The entries with which a box is in line. What is just between two entries follows the first of them. */
function entriesAt(box: PxRect, mains: readonly PxRect[], distance: number): number[] {
  const middle = middleOf(box);
  return mains.flatMap((main, at) => {
    const own = middleOf(main);
    const [before, next] = [mains[at - 1], mains[at + 1]];
    const start = before && before.x < main.x ? (own + middleOf(before)) / 2 : own - distance / 2;
    const end = next && next.x > main.x ? (own + middleOf(next)) / 2 : own + distance / 2;
    return middle > start + SAME_PX && middle <= end + SAME_PX ? at : [];
  });
}

/** How differently two elements are placed and sized in their entries. Infinite if they don't correspond. */
function differenceOf(one: Part, itsMain: PxRect, other: Part, otherMain: PxRect, distance: number): number {
  const along = differenceAlong(one, itsMain, other, otherMain);
  const levels = ({ box }: Part, from: number) => [box.y - from, box.y + box.h / 2 - from];
  const across = (from: number, its: number) =>
    levels(one, from).map((level, at) => Math.abs(level - (levels(other, its)[at] ?? 0)));
  // An arrow between two lines is in the same place on the page, and other elements in that beside their entry.
  const level = Math.min(...across(0, 0), ...across(itsMain.y, otherMain.y));
  const isSame = along <= Math.max(SAME_PX, ALONG * distance) && level <= SAME_PX;
  const size = Math.abs(one.box.w - other.box.w) + Math.abs(one.box.h - other.box.h);
  return isSame ? along + level + size : Number.POSITIVE_INFINITY;
}

/** The same along the row, at the sides or the middles that are nearest. */
function differenceAlong(one: Part, itsMain: PxRect, other: Part, otherMain: PxRect): number {
  if (kindOf(one.info) !== kindOf(other.info)) return Number.POSITIVE_INFINITY;
  const places = ({ box }: Part, main: PxRect) => [
    box.x - main.x,
    middleOf(box) - middleOf(main),
    rightOf(box) - rightOf(main),
  ];
  const its = places(one, itsMain);
  return Math.min(...places(other, otherMain).map((place, side) => Math.abs(place - (its[side] ?? 0))));
}
