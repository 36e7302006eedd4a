/** Computes where the entries of a row go, and the elements of an entry whose size changes. */
import { minOf } from "../../../shared/index.ts";
import { median, rightOf, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import { middleOf, type Row } from "./row.ts";

/** In px: how far an element may be from the middle of its entry and still count as centred. */
const CENTRED_PX = 4;
/** The minimum width of elements that become wider with their entry, relative to it. */
const SPANNING = 0.6;
/** In px: the minimum gap between the entries of a column. */
const MIN_GAP_PX = 4;

/**
 * The boxes of `count` entries in the place of a row. `area` is where the page has its content. If there is enough room,
 * more entries are as large as before. Otherwise, all entries and gaps change by the same factor.
 */
export function evenPlaces({ entries, distance, isColumn, isInGrid }: Row, count: number, area: PxRect): PxRect[] {
  const bounds = unionRect(entries) ?? area;
  const w = median(entries.map((entry) => entry.w)) ?? bounds.w;
  const gap = distance - w;
  const needed = count * w + (count - 1) * gap;
  const at = (x: number, by: number, space = by * gap) =>
    Array.from({ length: count }, (_, place) => ({ ...bounds, x: x + place * (by * w + space), w: by * w }));
  const end = Math.max(rightOf(area), rightOf(bounds));
  if (isColumn) {
    const space = Math.min(gap, (end - bounds.x - count * w) / Math.max(1, count - 1));
    return space >= Math.min(gap, MIN_GAP_PX) ? at(bounds.x, 1, space) : at(bounds.x, (end - bounds.x) / needed);
  }
  if (isInGrid && count <= entries.length) return at(bounds.x, 1);
  const isCentred = Math.abs(middleOf(bounds) - middleOf(area)) <= CENTRED_PX;
  const start = isCentred ? middleOf(bounds) - needed / 2 : bounds.x;
  const hasRoom = start >= Math.min(area.x, bounds.x) && start + needed <= end;
  if (count > entries.length && hasRoom) return at(start, 1);
  const room = count > entries.length ? (unionRect([bounds, { ...area, y: bounds.y, h: 0 }]) ?? bounds) : bounds;
  return at(room.x, room.w / needed);
}

/**
 * The box of an element after its entry has changed its width. Texts and strips that span the entry keep their distances
 * from its sides. Anything smaller keeps its size and the side at which it is, and so do icons and pictures.
 */
export function placeIn(part: PxRect, from: PxRect, to: PxRect, isPicture = false): PxRect {
  const by = Math.min(1, to.w / from.w);
  const [before, after] = [part.x - from.x, rightOf(from) - rightOf(part)];
  if (part.w >= SPANNING * from.w && !isPicture)
    return { ...part, x: to.x + by * before, w: to.w - by * (before + after) };
  const w = Math.min(part.w, to.w);
  const h = (part.h * w) / part.w || part.h;
  const x =
    Math.abs(before - after) <= 2 * CENTRED_PX
      ? middleOf(to) - w / 2
      : before < after
        ? to.x + by * before
        : rightOf(to) - by * after - w;
  return { x, w, y: part.y + (part.h - h) / 2, h };
}

/** The box of a link after the gap in which it is has changed. */
export function placeInGap(link: PxRect, from: readonly [PxRect, PxRect], to: readonly [PxRect, PxRect]): PxRect {
  const gapOf = ([one, next]: readonly [PxRect, PxRect]) => ({
    middle: (rightOf(one) + next.x) / 2,
    w: next.x - rightOf(one),
  });
  const [before, after] = [gapOf(from), gapOf(to)];
  const by = before.w > 0 ? minOf([after.w / before.w], 1) : 1;
  const [w, h] = [by * link.w, by * link.h];
  const x = after.middle + by * (middleOf(link) - before.middle) - w / 2;
  // A line between two entries isn't an arrow that would be squashed.
  return link.w === 0 ? { ...link, x } : { x, w, y: link.y + (link.h - h) / 2, h };
}
