/** Computes where the entries of a row go, and the elements of an entry whose size changes. */
import { maxOf, minOf } from "../../../shared/index.ts";
import { bestBy, bottomOf, centreInside, intersectionArea, median, rightOf, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import { isCard } from "../drawn/free-place.ts";
import type { Row } from "./row.ts";
import { kindOf, middleOf, type Part } from "./series.ts";
import { columnOf } from "./ways.ts";

/** In px: how far a row may be from the middle of the content area and still count as centred. */
const CENTRED_PX = 4;
/** The same for an element in its entry, relative to the entry's width. */
const CENTRED = 0.1;
/** The minimum width of elements that become wider with their entry, relative to it. */
const SPANNING = 0.6;
/** The minimum width of a link that joins two entries, relative to the gap between them. */
const JOINING = 0.85;
/** How much the entries of a column may lie on each other, relative to their height. */
const OVERLAP = 0.1;
/** How much smaller the gaps between cards may become, before the cards do as well. */
const CLOSER = 0.5;

/** Where the entries of a row go, in their order. */
export interface Places {
  readonly places: readonly PxRect[];
  readonly columns: number;
}

/**
 * The places of `count` entries. `area` is where the page has its content. A grid keeps its number of lines, unless an
 * entry `isBelow` it and there is room for one more line.
 */
export function evenPlaces(row: Row, count: number, area: PxRect, isBelow = false): Places {
  const { entries, columns, lineDistance } = row;
  const line = entries.slice(0, columns);
  const lines = Math.ceil(entries.length / columns);
  const [first = area] = line;
  if (lines === 1) {
    // Steps stay below the top of the content area.
    const rise = Math.max(row.rise, Math.min(0, (area.y - first.y) / Math.max(1, count - 1)));
    const places = inLine(row, line, count, area);
    return {
      places: rise === 0 ? places : places.map((place, at) => ({ ...place, y: first.y + at * rise })),
      columns: count,
    };
  }
  const hasRoomBelow = first.y + lines * lineDistance + first.h <= bottomOf(area);
  const needed = isBelow && hasRoomBelow ? columns : Math.max(2, Math.ceil(count / lines));
  const own = needed === columns ? line : inLine(row, line, needed, area);
  const places = Array.from({ length: count }, (_, at) => ({
    ...(own[columnOf(at, { columns: needed, turns: row.turns })] ?? first),
    y: first.y + Math.floor(at / needed) * lineDistance,
  }));
  return { places, columns: needed };
}

/**
 * Places side by side. If there is enough room, more entries are as large as before. Otherwise, all entries and gaps
 * change by the same factor.
 */
function inLine(
  { distance, axis, peers, slots }: Row,
  entries: readonly PxRect[],
  count: number,
  area: PxRect,
): PxRect[] {
  const bounds = unionRect(entries) ?? area;
  const w = median(entries.map((entry) => entry.w)) ?? bounds.w;
  const gap = distance - w;
  const needed = count * w + (count - 1) * gap;
  const end = Math.max(rightOf(area), rightOf(bounds));
  if (axis.isColumn) {
    // Texts need their height, so the gaps become smaller first. The frames of texts have margins, but cards stay apart.
    const space = Math.min(gap, (end - bounds.x - count * w) / Math.max(1, count - 1));
    const isOnCards = slots[0].some((main) => main && isCard(main.info) && main.box.w >= SPANNING * w);
    const ofFirst = slots.flatMap((slot) => slot[0] ?? []);
    const edges = [bestBy(ofFirst, ({ box }) => -box.x), bestBy(ofFirst, ({ box }) => rightOf(box))];
    const hasEdge = isOnCards || edges.some((part) => part && kindOf(part.info) !== "text");
    return space >= (hasEdge ? CLOSER * gap : -OVERLAP * w)
      ? spread({ ...bounds, w: count * (w + space) - space }, count, w, space)
      : spread({ ...bounds, w: end - bounds.x }, count, w, gap);
  }
  const isCentred = Math.abs(middleOf(bounds) - middleOf(area)) <= CENTRED_PX;
  const start = isCentred ? middleOf(bounds) - needed / 2 : bounds.x;
  const hasRoom = start >= Math.min(area.x, bounds.x) && start + needed <= end;
  if (count <= entries.length) {
    // Below or above others of the same size, entries don't become larger.
    return spread(peers.length > 0 ? { ...bounds, x: start, w: needed } : bounds, count, w, gap);
  }
  const room = hasRoom ? { x: start, w: needed } : unionRect([bounds, { ...area, y: bounds.y, h: 0 }]);
  return spread({ ...bounds, ...room, y: bounds.y, h: bounds.h }, count, w, gap);
}

/** Fills a room with places whose widths and gaps have the given proportions. */
export function spread(room: PxRect, count: number, w: number, gap: number): PxRect[] {
  const by = room.w / (count * w + (count - 1) * gap);
  return Array.from({ length: count }, (_, at) => ({ ...room, x: room.x + at * by * (w + gap), w: by * w }));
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
  // The frame of a text may be larger than its entry.
  const w = Math.min(part.w, Math.max(to.w, by * part.w));
  const h = (part.h * w) / part.w || part.h;
  const offset = middleOf(part) - middleOf(from);
  const x =
    Math.abs(offset) <= CENTRED * from.w
      ? middleOf(to) + by * offset - w / 2
      : before < after
        ? to.x + by * before
        : rightOf(to) - by * after - w;
  return { x, w, y: part.y + (part.h - h) / 2, h };
}

/** Whether elements that lie beside each other in an entry would cover each other in a smaller one. */
export function wouldCover(parts: readonly Part[], from: PxRect, to: PxRect): boolean {
  const edged = parts
    .filter(({ info }) => kindOf(info) !== "text")
    .map(({ box }) => ({ box, now: placeIn(box, from, to) }));
  return edged.some((one, at) =>
    edged
      .slice(at + 1)
      .some((other) => intersectionArea(one.box, other.box) === 0 && intersectionArea(one.now, other.now) > 0),
  );
}

/** The box of an element that becomes as much smaller as its entry. */
export function scaledIn(part: PxRect, from: PxRect, to: PxRect): PxRect {
  const by = to.w / from.w;
  return { ...part, x: to.x + by * (part.x - from.x), w: by * part.w };
}

/** The same for a text or picture that keeps its distance to the icons at its sides, since these don't become narrower. */
export function placeBeside(
  part: PxRect,
  icons: readonly PxRect[],
  from: PxRect,
  to: PxRect,
  isPicture: boolean,
): PxRect {
  const box = placeIn(part, from, to, isPicture);
  if (to.w >= from.w) {
    // What begins beside an icon does so in a wider entry as well.
    const icon = icons.find((each) => rightOf(each) <= part.x && bottomOf(each) > part.y && each.y < bottomOf(part));
    const x = icon && placeIn(icon, from, to, true).x + part.x - icon.x;
    return x === undefined || isPicture ? box : { ...box, x, w: Math.max(part.w, rightOf(box) - x) };
  }
  if (isPicture) {
    // A symbol stays in the middle of its circle.
    const ground = icons.find((icon) => icon.w > part.w && centreInside(part, icon));
    const now = ground && placeIn(ground, from, to, true);
    return ground && now?.w === ground.w ? { ...box, x: part.x + now.x - ground.x } : box;
  }
  const placed = icons.map((icon) => ({ icon, now: placeIn(icon, from, to, true) }));
  const starts = placed
    .filter(({ icon }) => middleOf(icon) < part.x)
    .map(({ icon, now }) => rightOf(now) + part.x - rightOf(icon));
  const ends = placed
    .filter(({ icon }) => middleOf(icon) > rightOf(part))
    .map(({ icon, now }) => now.x + rightOf(part) - icon.x);
  const x = maxOf(starts, box.x);
  const end = minOf([...ends, rightOf(to) - (to.w / from.w) * (rightOf(from) - rightOf(part))], x + part.w);
  return starts.length + ends.length === 0 || end <= x ? box : { ...box, x, w: Math.min(end - x, part.w) };
}

/** The box of a link between two elements after these have moved. A link that joins them becomes as long as their gap. */
export function placeInGap(link: PxRect, from: readonly [PxRect, PxRect], to: readonly [PxRect, PxRect]): PxRect {
  const gapOf = ([one, next]: readonly [PxRect, PxRect]) => ({
    middle: (rightOf(one) + next.x) / 2,
    w: Math.max(1, next.x - rightOf(one)),
  });
  const [before, after] = [gapOf(from), gapOf(to)];
  const isJoining = link.w >= JOINING * before.w;
  const by = isJoining ? after.w / before.w : minOf([after.w / (link.w / JOINING)], 1);
  const w = by * link.w;
  // Arrows keep their proportions, and lines only change their length.
  const h = isJoining ? link.h : by * link.h;
  const offset = Math.min(1, after.w / before.w) * (middleOf(link) - before.middle);
  return { x: after.middle + offset - w / 2, w, y: link.y + (link.h - h) / 2, h };
}
