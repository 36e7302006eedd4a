/**
 * Spreads steps evenly after one was removed or added. A step is a mark, such as a circle with a number, an icon or a
 * photograph, together with the texts that belong to it. The marks keep their proportions.
 */
import { groupBy, maxOf } from "../../../shared/index.ts";
import {
  areaOf,
  type BlockRegion,
  bestBy,
  centreInside,
  hasText,
  type NodeInfo,
  neighbours,
  pageRect,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import { moveOp, type PageAt } from "../node-ops.ts";
import { gridWithGap } from "./card-grid.ts";
import { linkOps, linksIn, trunkOps } from "./row-links.ts";
import { distanceIn, EVEN_PX, middleOf, rowRoom } from "./row-room.ts";

/** The minimum distance between two marks between which a step was removed, relative to the usual distance. */
const HOLE = 1.5;

export function isEvenSided({ w, h }: PxRect): boolean {
  return Math.abs(w - h) <= EVEN_PX;
}

/** Tells whether an element is round, square or a picture, and must not be stretched. */
export function isMark(info: NodeInfo): boolean {
  return info.type === "picture" || isEvenSided(info);
}

/**
 * The marks of a page's steps, in one or several rows. Empty if there are none, or if there are elements between them
 * that wouldn't move with them.
 */
export function detectedSteps(topLevel: readonly NodeInfo[]): NodeInfo[] {
  const marks = topLevel.filter((info) => info.type !== "text" && isMark(info));
  // An icon in a circle is a part of the mark.
  const outer = marks.filter(
    (mark) => !marks.some((other) => areaOf(other) > areaOf(mark) && centreInside(mark, other)),
  );
  const sizes = [...groupBy(outer, ({ w }) => Math.round(w)).values()].map((alike) => {
    const parts = partsOf(topLevel, alike);
    return alike.filter((_, at) => parts[at]?.some(hasText));
  });
  const [steps = [], another] = sizes.filter(({ length }) => length > 1);
  const own = [...steps, ...partsOf(topLevel, steps).flat(), ...linksIn(topLevel, steps)];
  const bounds = unionRect(own);
  const isBetween = (info: NodeInfo) =>
    info.w <= distanceIn(steps) && !own.includes(info) && bounds && centreInside(info, bounds);
  return another || topLevel.some(isBetween) ? [] : steps.sort((a, b) => a.x - b.x);
}

/** The ops that spread steps evenly. If there are several rows, the steps only move up to fill the gap. */
export function stepOps(
  page: PageAt,
  topLevel: readonly NodeInfo[],
  marks: readonly NodeInfo[],
  content?: BlockRegion,
): OpRecord[] | undefined {
  const [first] = marks;
  if (!first) return undefined;
  if (marks.some(({ y }) => Math.abs(y - first.y) > first.h)) return gridOps(page, topLevel, marks);
  return spreadingOps(page, topLevel, marks, content);
}

function gridOps(page: PageAt, topLevel: readonly NodeInfo[], marks: readonly NodeInfo[]): OpRecord[] | undefined {
  const parts = new Map(partsOf(topLevel, marks).map((own, at) => [marks[at], own]));
  const grid = gridWithGap(topLevel, marks, [...parts.values()].flat());
  return grid?.cards.flatMap((mark, at) => {
    const { x, y } = grid.places[at] ?? mark;
    return [mark, ...(parts.get(mark) ?? [])].map((part) =>
      moveOp(page, part, { x: part.x + x - mark.x, y: part.y + y - mark.y }),
    );
  });
}

/**
 * Moves the marks, together with their texts, so that they have equal distances. If a mark between others was removed,
 * the outer marks stay.
 */
function spreadingOps(
  page: PageAt,
  topLevel: readonly NodeInfo[],
  marks: readonly NodeInfo[],
  content?: BlockRegion,
): OpRecord[] {
  const distance = distanceIn(marks);
  const steps = partsOf(topLevel, marks).map((parts, at) => [...marks.slice(at, at + 1), ...parts]);
  const reach = (lengthOf: (part: NodeInfo, mark: NodeInfo) => number) =>
    maxOf(
      marks.flatMap((mark, at) => (steps[at] ?? []).map((part) => lengthOf(part, mark))),
      0,
    );
  const before = reach((part, mark) => middleOf(mark) - part.x);
  const w = before + reach((part, mark) => rightOf(part) - middleOf(mark));
  const { y, h } = unionRect(steps.flat()) ?? pageRect(page.slide);
  const columns = marks.map((mark) => ({ x: middleOf(mark) - before, y, w, h }));
  const isWhole =
    marks.length > 1 && neighbours(marks).every(([mark, next]) => middleOf(next) - middleOf(mark) < HOLE * distance);
  const room = rowRoom(page.slide, columns, { w, gap: distance - w }, isWhole ? content : undefined);
  // If there were only two steps, at the ends of the row, a third one would seem to be missing between them.
  const inset = marks.length === 2 ? Math.max(0, room.w / 4 - w / 2) : 0;
  const next = marks.length > 1 ? (room.w - w - 2 * inset) / (marks.length - 1) : distance;
  const placeOf = (part: NodeInfo, mark: NodeInfo, at: number) => {
    const width = Math.min(part.w, next);
    const height = part.h * (isMark(part) ? Math.min(1, next / part.w) : 1);
    const offset = (middleOf(part) - middleOf(mark)) * Math.min(1, next / distance);
    const x = room.x + before + inset + at * next + offset - width / 2;
    return { x, y: part.y + (part.h - height) / 2, w: width, h: height };
  };
  const places = marks.map((mark, at) => placeOf(mark, mark, at));
  return [
    ...marks.flatMap((mark, at) => (steps[at] ?? []).map((part) => moveOp(page, part, placeOf(part, mark, at)))),
    ...linkOps(page, linksIn(topLevel, marks), marks, places),
    ...trunkOps(page, topLevel, marks, places),
  ];
}

/**
 * The elements that belong to each mark: those on it, and those beside it that most other marks have in the same
 * position.
 */
export function partsOf(topLevel: readonly NodeInfo[], marks: readonly NodeInfo[]): NodeInfo[][] {
  const distance = distanceIn(marks);
  // A mark that was added between two others is nearer to them than their texts are wide.
  const widest = maxOf(
    neighbours(marks).map(([mark, next]) => middleOf(next) - middleOf(mark)),
    distance,
  );
  const near = marks.map((mark) =>
    topLevel.filter(
      (info) =>
        !marks.includes(info) &&
        info.w <= widest + EVEN_PX &&
        Math.abs(middleOf(info) - middleOf(mark)) < distance / 2 - EVEN_PX,
    ),
  );
  const isAlike = (one: number, other: number) => Math.abs(one - other) <= EVEN_PX;
  const repeats = (info: NodeInfo, mark: NodeInfo) =>
    marks.filter(
      (other, place) =>
        other !== mark &&
        near[place]?.some(
          (peer) =>
            isAlike(peer.y - other.y, info.y - mark.y) &&
            (isAlike(peer.x - other.x, info.x - mark.x) ||
              isAlike(middleOf(peer) - middleOf(other), middleOf(info) - middleOf(mark))),
        ),
    ).length;
  // A text between two rows is near the marks of both.
  const owners = new Map(
    [...new Set(near.flat())].map((info) => {
      const among = marks.filter((_, at) => near[at]?.includes(info));
      return [info, bestBy(among, (mark) => (centreInside(info, mark) ? marks.length : repeats(info, mark)))];
    }),
  );
  return marks.map((mark, at) =>
    (near[at] ?? []).filter(
      (info) => owners.get(info) === mark && (centreInside(info, mark) || repeats(info, mark) > 0),
    ),
  );
}
