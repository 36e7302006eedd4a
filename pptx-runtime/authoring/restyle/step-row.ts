/**
 * Spreads steps evenly after one was removed or added. A step is a round or square mark, such as a circle with a number
 * or an icon, together with the texts that belong to it. The marks keep their proportions.
 */
import { groupBy, maxOf, minOf } from "../../../shared/index.ts";
import {
  areaOf,
  type BlockRegion,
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
import { EVEN_PX, rowRoom } from "./row-room.ts";

/** A distance between two marks of at least this many usual ones is the place of a removed step. */
const HOLE = 1.5;
/** The distance of two steps, in shares of their width, from which on there was another between them. */
const FAR = 3;

export function isEvenSided({ w, h }: PxRect): boolean {
  return Math.abs(w - h) <= EVEN_PX;
}

/**
 * The marks of a page's only row of steps, from left to right. Undefined if there are several rows, or things between the
 * steps, such as arrows, which wouldn't move with them.
 */
export function detectedSteps(topLevel: readonly NodeInfo[]): NodeInfo[] | undefined {
  const marks = topLevel.filter((info) => info.type !== "text" && isEvenSided(info));
  // An icon in a circle is a part of the mark.
  const outer = marks.filter(
    (mark) => !marks.some((other) => areaOf(other) > areaOf(mark) && centreInside(mark, other)),
  );
  const rows = [...groupBy(outer, ({ y, w }) => `${Math.round(y)} ${Math.round(w)}`).values()]
    .map((row) => row.sort((a, b) => a.x - b.x))
    .filter((row) => row.length > 1 && partsOf(topLevel, row).every((parts) => parts.some(hasText)));
  const [row, another] = rows;
  if (!row || another) return undefined;
  const parts = partsOf(topLevel, row).flat();
  const bounds = unionRect([...row, ...parts]);
  const isBetween = (info: NodeInfo) =>
    info.w <= distanceIn(row) && !row.includes(info) && !parts.includes(info) && bounds && centreInside(info, bounds);
  return topLevel.some(isBetween) ? undefined : row;
}

/** Moves the marks, together with their texts, to equal distances. The outer ones stay if one between was removed. */
export function spreadingOps(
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
  // Two steps at the ends of a row would look as if something were missing between them.
  const inset = marks.length === 2 && distance >= FAR * w ? room.w / 4 - w / 2 : 0;
  const next = marks.length > 1 ? (room.w - w - 2 * inset) / (marks.length - 1) : distance;
  return marks.flatMap((mark, at) =>
    (steps[at] ?? []).map((part) => {
      const width = Math.min(part.w, next);
      const height = isEvenSided(part) ? width : part.h;
      const offset = (middleOf(part) - middleOf(mark)) * Math.min(1, next / distance);
      const x = room.x + before + inset + at * next + offset - width / 2;
      return moveOp(page, part, { x, y: part.y + (part.h - height) / 2, w: width, h: height });
    }),
  );
}

function middleOf({ x, w }: PxRect): number {
  return x + w / 2;
}

/** The usual distance between the middles of marks side by side. A single mark has its own width. */
function distanceIn(marks: readonly NodeInfo[]): number {
  const distances = neighbours(marks).map(([mark, next]) => middleOf(next) - middleOf(mark));
  return distances.length > 0 ? minOf(distances, Number.POSITIVE_INFINITY) : (marks[0]?.w ?? 0);
}

/** What belongs to each mark: what lies on it, and what other marks have at the same place beside them as well. */
function partsOf(topLevel: readonly NodeInfo[], marks: readonly NodeInfo[]): NodeInfo[][] {
  const distance = distanceIn(marks);
  const near = marks.map((mark) =>
    topLevel.filter(
      (info) =>
        !marks.includes(info) &&
        info.w <= distance + EVEN_PX &&
        Math.abs(middleOf(info) - middleOf(mark)) < distance / 2 - EVEN_PX,
    ),
  );
  const isAlike = (one: number, other: number) => Math.abs(one - other) <= EVEN_PX;
  return marks.map((mark, at) =>
    (near[at] ?? []).filter((info) => {
      const isRepeated = marks.some(
        (other, place) =>
          other !== mark &&
          near[place]?.some(
            (peer) =>
              isAlike(peer.y - other.y, info.y - mark.y) &&
              (isAlike(peer.x - other.x, info.x - mark.x) ||
                isAlike(middleOf(peer) - middleOf(other), middleOf(info) - middleOf(mark))),
          ),
      );
      return centreInside(info, mark) || isRepeated;
    }),
  );
}
