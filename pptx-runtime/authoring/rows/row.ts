/**
 * Finds the rows and columns of a page whose entries are built alike: cards, key figures, steps, the dates of a timeline.
 * Nothing is expected of an entry except that the others have the same elements in the same places.
 */
import { maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  collectNodeInfos,
  intersectionArea,
  median,
  type NodeInfo,
  neighbours,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import {
  type Axis,
  growthOf,
  hasWords,
  isAlike,
  isEqualsSign,
  isNear,
  middleOf,
  type Part,
  partsOn,
  riseOf,
  SAME_PX,
  type Series,
  seriesIn,
  turned,
} from "./series.ts";
import { gapBetween, type Slot, slotsAround } from "./slots.ts";
import { returningLinks, turningLinks, turningSeries } from "./turning.ts";

/** The minimum distance between the two lines of a row whose entries alternate. */
const TURN_PX = 30;
/** The width of elements that belong to the whole row, relative to the distance between two entries. */
const WIDE = 1.15;
/** How far a link may be from the middle between two entries, relative to their distance. */
const BETWEEN = 0.2;

/** How much the distances of two rows differ, relative to them. */
const OTHER_DISTANCE = 0.15;
/** In px: how thick a line may be that belongs to a whole row, and how far it may end from that. */
const TOUCHING_PX = 2;
/** How much of an element lies on its entry, relative to its size. Badges stick out at an edge. */
const ATTACHED = 0.25;

export interface Row {
  readonly axis: Axis;
  /** The number of entries side by side. If there are more, they go on in the next line. */
  readonly columns: number;
  /** Whether every other line runs backwards, as in a process whose arrows turn at the end of each line. */
  readonly turns: boolean;
  /** The distance between the lines. */
  readonly lineDistance: number;
  /** Whether every other entry has its elements on the other side, as on many timelines. */
  readonly alternates: boolean;
  /** How much lower each entry is than the one before it. Negative in a row of rising steps. */
  readonly rise: number;
  /** Whether the main elements are columns of different heights on the same ground. */
  readonly isGrounded: boolean;
  /** Whether its elements could also be put together otherwise. */
  readonly isDoubtful: boolean;
  /** The distance between the middles of neighbouring entries. */
  readonly distance: number;
  /** The boxes of the entries, with all of their parts. Those of a line are level. */
  readonly entries: readonly PxRect[];
  /** The first slot has the largest elements, which all entries have. */
  readonly slots: readonly [Slot, ...Slot[]];
  /** Elements that only a single entry has, with the index of the entry. */
  readonly extras: readonly (readonly [entry: number, part: Part])[];
  /** Arrows and lines, of which each is between an entry and the next one. */
  readonly links: readonly Slot[];
  /** The index of the entry with the total of the others, if an equals sign stands beside it. */
  readonly total: number | undefined;
  /** Elements along several entries, such as the line of a timeline. */
  readonly spans: readonly Part[];
  /** The main elements of other rows that are like this one. */
  readonly peers: readonly PxRect[];
  /** All elements of the page that may belong to a row. */
  readonly around: readonly Part[];
}

/**
 * All rows, columns and grids of a page, those with the most elements first. `all` are the page's elements, and `added`
 * the boxes of those that are new.
 */
export function rowsOn(
  page: RenderSlide,
  all: readonly NodeInfo[] = collectNodeInfos(page),
  added: readonly PxRect[] = [],
): Row[] {
  const rows = [false, true].flatMap((isColumn) => {
    const { axis, parts } = partsOn(page, all, isColumn);
    const boxes = added.map((box) => turned(box, axis));
    const turning = isColumn ? [] : turningSeries(parts);
    // Read as a grid, such a process would have its entries in the wrong order.
    const others = seriesIn(parts, isColumn, boxes).filter(
      ({ mains }) =>
        !turning.some(
          (series) => mains.length === series.mains.length && mains.every((main) => series.mains.includes(main)),
        ),
    );
    const found = [...turning, ...others].map((series) => rowOf(series, parts, axis));
    return found.filter((row) => !isParted(row, parts));
  });
  return rows.sort((a, b) => sizeOf(b) - sizeOf(a) || areaOf(mainOf(b)) - areaOf(mainOf(a)));
}

/** Whether two equal elements are far apart, with something else between them, or are groups on which others lie. */
function isParted(row: Row, parts: readonly Part[]): boolean {
  const [first, last, another] = row.entries;
  if (!first || !last || another) return false;
  // Groups that overlap are entries whose lines begin at the same point. Only some of them are equally large.
  const isGroup = (part: Part | undefined) => part?.info.type === "group";
  const others = [...row.extras.map(([, part]) => part), ...row.links.flat(), ...row.spans];
  if (row.slots[0].every(isGroup) && others.some(isGroup)) return true;
  const gap = { ...first, x: rightOf(first), w: last.x - rightOf(first) };
  const own = new Set(allParts(row));
  return gap.w > first.w && parts.some((part) => !own.has(part) && intersectionArea(part.box, gap) > 0);
}

/** The number of elements that all entries of a row have. */
export function sizeOf({ slots, links }: Row): number {
  return sumOf([...slots.filter((slot) => slot.every(Boolean)), ...links].map(({ length }) => length));
}

function mainOf({ slots: [[main]] }: Row): PxRect {
  return main?.box ?? { x: 0, y: 0, w: 0, h: 0 };
}

/** The row to which these main elements belong, with everything that is built alike around them. */
export function rowOf({ mains, columns, turns = false }: Series, parts: readonly Part[], axis: Axis): Row {
  const boxes = mains.map(({ box }) => box);
  const bounds = unionRect(boxes) ?? { x: 0, y: 0, w: 0, h: 0 };
  const lines = Math.ceil(mains.length / columns);
  // In a single line, there may be a free place for a new entry.
  const distances = lines === 1 ? neighbours(boxes).map(([box, next]) => middleOf(next) - middleOf(box)) : [];
  const distance = median(distances) ?? spanOf(boxes.map(middleOf)) / Math.max(1, columns - 1);
  const lineDistance = lines > 1 ? spanOf(boxes.map(({ y }) => y)) / (lines - 1) : 0;
  // Another row of the same elements has parts of its own.
  const others = parts.filter((part) => !mains.includes(part) && mains[0] && isAlike(part, mains[0]));
  const turning = turns ? turningLinks({ mains, columns }, parts) : undefined;
  const returning = turns ? [] : returningLinks({ mains, columns }, parts);
  const near = parts.filter((part) => {
    if (mains.includes(part) || others.includes(part) || part.box.w > WIDE * distance) return false;
    if (turning?.includes(part) || returning.includes(part)) return false;
    const own = gapBetween(part.box, bounds);
    return others.every((other) => gapBetween(part.box, other.box) >= own);
  });
  const whole = withoutOtherRows(slotsAround({ mains, columns }, near, distance), mains, parts, distance);
  const isLink = (slot: Slot) =>
    !turning &&
    !slot.at(-1) &&
    slot.every((part, at) => {
      const [box, next] = [boxes[at], boxes[at + 1]];
      if (!part || !box || !next) return at === mains.length - 1 || (at + 1) % columns === 0;
      const middle = (middleOf(box) + middleOf(next)) / 2;
      const isBetween = Math.abs(middleOf(part.box) - middle) <= BETWEEN * distance;
      return !hasWords(part.info) && (isBetween || part.box.x >= rightOf(box) - SAME_PX);
    });
  const links = turning ? [turning] : [...whole.filter(isLink), ...(returning.some(Boolean) ? [returning] : [])];
  const slots = whole.filter((slot) => !links.includes(slot) && slot.filter(Boolean).length > 1);
  const all: Row["slots"] = [mains, ...slots];
  const own = boxes.map((box, at) => unionRect(all.flatMap((slot) => slot[at]?.box ?? [])) ?? box);
  const extras = whole
    .filter((slot) => !links.includes(slot) && !slots.includes(slot))
    .flatMap((slot) => slot.flatMap((part, at) => (part ? [[at, part] as const] : [])))
    .filter(([at, { box }]) => intersectionArea(box, own[at] ?? box) > ATTACHED * areaOf(box));
  const area = unionRect(own) ?? bounds;
  const spans = parts.filter(
    (part) =>
      part.box.w > WIDE * distance &&
      !returning.includes(part) &&
      (intersectionArea(part.box, area) > 0 || crosses(part.box, area)),
  );
  const alternates = lines === 1 && all.some(isByTurns);
  const isGraded = lines === 1 && growthOf(boxes) !== 0;
  // One element that is larger than those of the other entries doesn't move its entry.
  const margin = (of: (box: PxRect) => number) => median(own.map((box, at) => of(box) - of(boxes[at] ?? box))) ?? 0;
  const [left, right, above, below] = [(box: PxRect) => box.x, rightOf, (box: PxRect) => box.y, bottomOf].map(
    margin,
  ) as [number, number, number, number];
  const entries = boxes.map((box) => {
    const [x, w] = [box.x + left, box.w + right - left];
    return alternates || isGraded ? { ...area, x, w } : { x, w, y: box.y + above, h: box.h + below - above };
  });
  // If one more element is placed like those of an incomplete slot, it isn't known which of them belong together.
  const placed = new Set(whole.flat());
  const unplaced = near.filter((part) => !placed.has(part));
  const isDoubtful = whole.some(
    (slot) => !slot.every(Boolean) && slot.some((peer) => peer && unplaced.some((part) => isAlike(part, peer))),
  );
  return {
    axis,
    columns,
    turns,
    lineDistance,
    alternates,
    rise: lines === 1 && !isGraded ? riseOf(boxes) : 0,
    isGrounded: !isNear(boxes[0]?.h ?? 0, boxes.at(-1)?.h ?? 0),
    distance,
    entries,
    slots: all,
    extras,
    links,
    total: totalOf(links, mains.length),
    spans,
    peers: others.map(({ box }) => box),
    around: parts,
    isDoubtful,
  };
}

/**
 * Leaves out what only some entries seem to have beside them, and what belongs to a row with other distances, such as a
 * menu of chapters.
 */
function withoutOtherRows(
  slots: readonly Slot[],
  mains: readonly Part[],
  parts: readonly Part[],
  distance: number,
): Slot[] {
  const whole = [mains, ...slots.filter((slot) => slot.every(Boolean))];
  const isOther = (part: Part, entry: number) => {
    const own = unionRect(whole.flatMap((slot) => slot[entry]?.box ?? []));
    if (!own || gapBetween(part.box, own) === 0) return false;
    const line = parts.filter((other) => isAlike(other, part) && isNear(other.box.y, part.box.y));
    const middles = line.map(({ box }) => middleOf(box)).sort((a, b) => a - b);
    const usual = median(neighbours(middles).map(([one, next]) => next - one)) ?? distance;
    return line.length > 2 && Math.abs(usual - distance) > OTHER_DISTANCE * distance;
  };
  return slots.filter((slot) => slot.every(Boolean) || !slot.every((part, at) => !part || isOther(part, at)));
}

/** The entry beside the equals sign, which is the first or the last one. */
function totalOf(links: readonly Slot[], count: number): number | undefined {
  const signs = links.flatMap((slot) => slot.flatMap((part, at) => (part && isEqualsSign(part) ? at : [])));
  const [sign, another] = signs;
  if (another !== undefined) return undefined;
  return sign === count - 2 ? count - 1 : sign === 0 ? 0 : undefined;
}

function spanOf(values: readonly number[]): number {
  return maxOf(values, Number.NEGATIVE_INFINITY) - minOf(values, Number.POSITIVE_INFINITY);
}

/** Whether the elements of a slot are in two lines by turns. */
function isByTurns(slot: Slot): boolean {
  const levels = slot.flatMap((part) => part?.box.y ?? []);
  return (
    levels.length > 2 &&
    levels.length === slot.length &&
    levels.every((level, at) => at < 2 || isNear(level, levels[at - 2] ?? level)) &&
    Math.abs((levels[0] ?? 0) - (levels[1] ?? 0)) >= TURN_PX
  );
}

/** Whether a line lies on a box or touches it, such as one from which the entries hang. */
function crosses({ x, y, w, h }: PxRect, box: PxRect): boolean {
  const isLine = h <= TOUCHING_PX;
  return (
    isLine && y + h >= box.y - TOUCHING_PX && y <= bottomOf(box) + TOUCHING_PX && x < rightOf(box) && x + w > box.x
  );
}

/** Everything that moves with a row. */
export function allParts({ slots, extras, links, spans }: Row): Part[] {
  return [
    ...[...slots, ...links].flatMap((slot) => slot.flatMap((part) => part ?? [])),
    ...extras.map(([, part]) => part),
    ...spans,
  ];
}

/** All elements of a row, with the lines that lead to its entries. */
export function elementsIn(row: Row): NodeInfo[] {
  return allParts(row).flatMap(({ info, branch }) => (branch ? [info, branch.line] : [info]));
}

/** The elements of an entry that others have as well, the largest first. */
export function partsOf({ slots }: Row, entry: number): Part[] {
  return slots.flatMap((slot) => slot[entry] ?? []);
}
