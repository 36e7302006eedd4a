/** Keeps the outline of rows whose elements grow evenly from one entry to the next, such as pyramids and funnels. */
import { bottomOf, intersectionArea, rightOf, roomOf, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Batch } from "./batch.ts";
import type { Row } from "./row.ts";
import { growthOf, isNear, type Part, turned } from "./series.ts";
import type { Slot } from "./slots.ts";

/** The elements that grow from one entry to the next, of which `part` is one. */
export function gradedSlot({ slots }: Row, part: Part): Slot | undefined {
  const slot = slots.find((each) => each.includes(part));
  return slot?.every(Boolean) && growthOf(slot.flatMap((each) => each?.box ?? [])) !== 0 ? slot : undefined;
}

/**
 * A box with the size that the outline has at its place. `ends` are the places of the row's first and last element. If
 * the row becomes longer or shorter, the outline goes on as before. Where it stays as long, or there is no room for larger
 * elements, the first and the last one keep their sizes.
 */
export function inOutline(
  row: Row,
  slot: Slot,
  box: PxRect,
  ends: readonly [PxRect, PxRect],
  { infos }: Pick<Batch, "infos">,
): PxRect {
  const [first, last] = [slot[0]?.box ?? box, slot.at(-1)?.box ?? box];
  // The box of a trapezoid is as wide as its longer side.
  const edge = (each: PxRect) => (last.h > first.h ? rightOf(each) : each.x);
  const [start, end] = ends.map(edge) as [number, number];
  const sizedAt = (place: PxRect, length: number): PxRect => {
    const h = first.h + ((last.h - first.h) * (edge(place) - start)) / (length || 1);
    return { ...place, h, y: first.y + (first.h - h) / 2 };
  };
  const standing = infos.filter(({ locked, inGroup }) => !locked && !inGroup);
  const room = unionRect(standing.map((info) => turned(roomOf(info), row.axis)));
  const others = row.slots.flatMap((each) => (each === slot ? [] : each.flatMap((part) => part?.box ?? [])));
  const isFree = ({ x, w, y, h }: PxRect) =>
    h > 0 &&
    (!room || (y >= room.y && y + h <= bottomOf(room))) &&
    others.every((other) => isOn(other, first) || intersectionArea({ ...other, x, w }, { x, w, y, h }) === 0);
  const length = edge(last) - edge(first);
  const isAsLong = Math.abs(end - edge(last)) < last.w / 2;
  return sizedAt(box, !isAsLong && isFree(sizedAt(ends[1], length)) ? length : end - start);
}

/** Whether an element lies in the middle of the outline, such as a text on each level. */
function isOn(other: PxRect, level: PxRect): boolean {
  return isNear(other.y + other.h / 2, level.y + level.h / 2);
}
