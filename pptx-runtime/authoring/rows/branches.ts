/** Finds the lines that lead from one point to several like elements, such as from a manager to the departments. */
import { groupBy } from "../../../shared/index.ts";
import { areaOf, bestBy, type NodeInfo, nodeIndex, rightOf } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";

/** In px: how far a line may end from the element to which it leads. */
const TOUCHING_PX = 4;
/** The same relative to the element's size, for equal elements. */
const SAME = 0.05;

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** A line to an element, with its ends on the page. */
export interface Branch {
  readonly line: NodeInfo;
  /** Where all of the lines meet. */
  readonly root: Point;
  readonly isFromRoot: boolean;
  /** Where the line ends on the element, relative to the size of this. */
  readonly place: Point;
}

interface Ends {
  readonly line: NodeInfo;
  readonly from: Point;
  readonly to: Point;
}

/** The branches of a page by the elements to which they lead. */
export function branchesOn(page: RenderSlide, all: readonly NodeInfo[]): Map<NodeInfo, Branch> {
  const free = all.filter(({ locked, inGroup }) => !locked && !inGroup);
  const lines = free.flatMap((info) => endsOf(info, page) ?? []);
  const others = free.filter((info) => !lines.some(({ line }) => line === info));
  const found = new Map<NodeInfo, Branch>();
  for (const isFromRoot of [true, false]) {
    const rootOf = ({ from, to }: Ends) => (isFromRoot ? from : to);
    const meeting = groupBy(lines, (ends) => `${Math.round(rootOf(ends).x)} ${Math.round(rootOf(ends).y)}`);
    for (const own of meeting.values()) {
      const branches = own.flatMap((ends) => {
        const end = isFromRoot ? ends.to : ends.from;
        const element = bestBy(
          others.filter((info) => isAtEdge(end, info)),
          (info) => areaOf(info),
        );
        if (!element) return [];
        const place = { x: (end.x - element.x) / element.w, y: (end.y - element.y) / element.h };
        return [{ element, branch: { line: ends.line, root: rootOf(ends), isFromRoot, place } }];
      });
      const [first] = branches;
      const areAlike = branches.every(({ element, branch }) => {
        const [w, h] = [element.w / (first?.element.w ?? 1), element.h / (first?.element.h ?? 1)];
        const { x = 0, y = 0 } = first?.branch.place ?? {};
        return [w - 1, h - 1, branch.place.x - x, branch.place.y - y].every((each) => Math.abs(each) <= SAME);
      });
      const isWhole = branches.length === own.length && new Set(branches.map(({ element }) => element)).size > 1;
      if (areAlike && isWhole) for (const { element, branch } of branches) found.set(element, branch);
    }
  }
  return found;
}

function endsOf(line: NodeInfo, page: RenderSlide): Ends | undefined {
  const node = nodeIndex(page).get(line.id);
  const points = (node && isShapeNode(node) && node.line?.points) || [];
  const [x, y] = points;
  const [endX, endY] = points.slice(-2);
  if (x === undefined || y === undefined || endX === undefined || endY === undefined || points.length < 4) return;
  return { line, from: onPage({ x, y }, line), to: onPage({ x: endX, y: endY }, line) };
}

/** Elbows that lead downwards are often turned. */
function onPage(point: Point, { x, y, w, h, rotation }: NodeInfo): Point {
  const angle = (rotation * Math.PI) / 180;
  const [across, down] = [point.x - w / 2, point.y - h / 2];
  return {
    x: x + w / 2 + across * Math.cos(angle) - down * Math.sin(angle),
    y: y + h / 2 + across * Math.sin(angle) + down * Math.cos(angle),
  };
}

function isAtEdge({ x, y }: Point, box: PxRect): boolean {
  const [right, bottom] = [rightOf(box), box.y + box.h];
  const isWithin = (at: number, start: number, end: number) => at >= start - TOUCHING_PX && at <= end + TOUCHING_PX;
  const isNear = (one: number, other: number) => Math.abs(one - other) <= TOUCHING_PX;
  return (
    (isWithin(x, box.x, right) && (isNear(y, box.y) || isNear(y, bottom))) ||
    (isWithin(y, box.y, bottom) && (isNear(x, box.x) || isNear(x, right)))
  );
}
