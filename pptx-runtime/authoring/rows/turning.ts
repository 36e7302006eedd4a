/**
 * Processes in several lines that turn at the end of each: every other line runs backwards, and an arrow leads down from
 * the last step of a line to the one below it.
 */
import { bestBy, bottomOf, neighbours, rightOf } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import {
  areEven,
  hasWords,
  isEven,
  isNear,
  linesIn,
  middleOf,
  type Part,
  type Point,
  SAME_PX,
  type Series,
} from "./series.ts";
import type { Slot } from "./slots.ts";
import { along, columnOf, type Way, wayFrom } from "./ways.ts";

/** In px: the maximum distance between the end of a line and the side of the shape to which it is attached. */
const TOUCHING_PX = 2;

/** The processes of a page that turn, with their entries in the order of the arrows. */
export function turningSeries(parts: readonly Part[]): Series[] {
  return linesIn(parts).flatMap((lines) => turningAlong(lines, parts) ?? []);
}

/** Undefined if no arrows show that the lines turn. */
function turningAlong(lines: readonly (readonly Part[])[], parts: readonly Part[]): Series | undefined {
  const sorted = lines.toSorted(([a], [b]) => (a?.box.y ?? 0) - (b?.box.y ?? 0));
  const [first = []] = sorted;
  const columns = first.length;
  const distances = neighbours(sorted).map(([[one], [next]]) => (next?.box.y ?? 0) - (one?.box.y ?? 0));
  const mains = sorted.flatMap((line, at) => (at % 2 === 0 ? line : line.toReversed()));
  const areFull = sorted.slice(0, -1).every(({ length }) => length === columns);
  const areAligned = mains.every(({ box }, at) =>
    isNear(box.x, first[columnOf(at, { columns, turns: true })]?.box.x ?? Number.NaN),
  );
  if (sorted.length < 2 || columns < 2 || !areFull || !areAligned || !isEven(first) || !areEven(distances))
    return undefined;
  const links = turningLinks({ mains, columns }, parts);
  const isLinkedDown = (at: number) => wayFrom(at, { columns, turns: true }) !== "down" || links[at] !== undefined;
  // Arrows below other columns as well join the cards of each column.
  const areOthersFree = sorted.slice(1).every((line, at) =>
    line.every((below) => {
      const above = sorted[at]?.find(({ box }) => isNear(box.x, below.box.x));
      const turn = mains[(at + 1) * columns];
      return !above || below === turn || linkBetween(above.box, below.box, "down", parts) === undefined;
    }),
  );
  const areLinked = mains.slice(1).every((_, at) => isLinkedDown(at)) && links.filter(Boolean).length >= columns;
  return areLinked && areOthersFree ? { mains, columns, turns: true } : undefined;
}

/** The arrow or line from each entry to the next one. */
export function turningLinks({ mains, columns }: Series, parts: readonly Part[]): Slot {
  const others = parts.filter((part) => !mains.includes(part));
  return mains.map(({ box }, at) => {
    const next = mains[at + 1];
    return next && linkBetween(box, next.box, wayFrom(at, { columns, turns: true }), others);
  });
}

function linkBetween(from: PxRect, to: PxRect, way: Way, parts: readonly Part[]): Part | undefined {
  const [before, after] = [along(from, way), along(to, way)];
  const gap = (rightOf(before) + after.x) / 2;
  const between = parts.filter(({ info, box }) => {
    const own = along(box, way);
    const isInGap = own.x >= rightOf(before) - SAME_PX && rightOf(own) <= after.x + SAME_PX;
    const level = own.y + own.h / 2;
    return !hasWords(info) && isInGap && level >= before.y && level <= bottomOf(before);
  });
  return bestBy(between, ({ box }) => -Math.abs(middleOf(along(box, way)) - gap));
}

/** The lines that lead from the last entry of each line of a grid back to the first one of the next. */
export function returningLinks({ mains, columns }: Series, parts: readonly Part[]): Slot {
  return mains.map((main, at) => {
    const next = (at + 1) % columns === 0 ? mains[at + 1] : undefined;
    return (
      next &&
      parts.find(({ ends: [start, end] = [] }) => {
        if (!start || !end) return false;
        return [main, next].every(({ info }) => isOnSide(start, info) !== isOnSide(end, info));
      })
    );
  });
}

/** Whether a point is in the middle of one of a box's sides, where lines are attached. */
function isOnSide({ x, y }: Point, box: PxRect): boolean {
  const [right, down] = [Math.abs(x - middleOf(box)), Math.abs(y - box.y - box.h / 2)];
  const isNearTo = (distance: number, other: number) => Math.abs(distance - other) <= TOUCHING_PX;
  return (isNearTo(right, 0) && isNearTo(down, box.h / 2)) || (isNearTo(right, box.w / 2) && isNearTo(down, 0));
}
