/** Finds equal elements at even distances, which may be the main ones of a row's entries. */
import {
  areaOf,
  bestBy,
  bottomOf,
  centreInside,
  hasText,
  layoutOf,
  median,
  type NodeInfo,
  neighbours,
  nodeIndex,
  RIGHT_TO_LEFT,
  rightOf,
  roomOf,
} from "../../analysis/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { type Branch, branchesOn } from "./branches.ts";

/** How far equal places may be apart, since people draw by hand. */
export const SAME_PX = 10;
/** How much the sizes of equal elements may differ, relative to them and in px. */
const ALIKE = 0.06;
const SMALL_PX = 4;
/** How much the distances in a row may differ, relative to the usual one. */
const UNEVEN = 0.15;
/** By how much one entry may be higher than the others, relative to these. */
const HIGHER = 0.25;

/** The direction in which the entries of a row follow each other. */
export interface Axis {
  readonly isColumn: boolean;
  /** The width of a page that is read from the right. */
  readonly fromRightPx?: number | undefined;
}

/** An element with its box along the row: in a column, or from the right, it is turned to be read from the left. */
export interface Part {
  readonly info: NodeInfo;
  readonly box: PxRect;
  /** Its place among the page's elements, from the lowest to the highest. */
  readonly depth: number;
  /** The line that leads to it from the point where those to the others begin. */
  readonly branch?: Branch | undefined;
  /** The name of its geometry, if it is a shape. */
  readonly preset?: string | undefined;
  /** Where a line begins and ends on the page. */
  readonly ends?: readonly Point[] | undefined;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** The main elements of a row's entries, in the order in which they are read. */
export interface Series {
  readonly mains: readonly Part[];
  readonly columns: number;
  /** Whether every other line runs backwards. */
  readonly turns?: boolean;
}

export function middleOf({ x, w }: PxRect): number {
  return x + w / 2;
}

/** Turns a box of the page to lie along the row, or one along the row back to the page. */
export function turned({ x, y, w, h }: PxRect, { isColumn, fromRightPx }: Axis): PxRect {
  if (isColumn) return { x: y, y: x, w: h, h: w };
  return { x: fromRightPx === undefined ? x : fromRightPx - x - w, y, w, h };
}

export function isReadFromRight(texts: readonly string[]): boolean {
  return 2 * texts.filter((text) => RIGHT_TO_LEFT.test(text)).length > texts.length;
}

/** The elements that may belong to a row. */
export function partsOn(page: RenderSlide, all: readonly NodeInfo[], isColumn: boolean) {
  const nodes = nodeIndex(page);
  const isFromRight = isReadFromRight(all.filter(hasText).map(({ text }) => text));
  const axis: Axis = { isColumn, fromRightPx: isFromRight ? page.widthPx : undefined };
  const placeOf = ({ id }: NodeInfo) => placeholderOf(nodes.get(id));
  const places = all.map(placeOf);
  // Some programs save all texts of a page as titles.
  const isOnlyOne = (place: string | undefined) =>
    place !== undefined && places.indexOf(place) === places.lastIndexOf(place);
  const branches = branchesOn(page, all);
  const lines = new Set([...branches.values()].map(({ line }) => line));
  const parts = all
    .filter((info) => !lines.has(info))
    .filter((info) => !info.locked && !info.inGroup && !isFooterType(placeOf(info)) && !isOnlyOne(placeOf(info)))
    .map((info, depth): Part => {
      const node = nodes.get(info.id);
      const preset = node && isShapeNode(node) ? node.presetGeometry : undefined;
      const box = turned(seenBox(info, node), axis);
      return { info, box, depth, branch: branches.get(info), preset, ends: endsOf(info, node) };
    });
  return { axis, parts };
}

/** Elbow connectors are often turned by 90 degrees. */
function endsOf({ x, y, w, h, rotation }: NodeInfo, node: RenderNode | undefined): Point[] | undefined {
  const points = node && isShapeNode(node) ? node.line?.points : undefined;
  if (!points || points.length < 4) return undefined;
  const angle = (rotation / 180) * Math.PI;
  return [points.slice(0, 2), points.slice(-2)].map(([px = 0, py = 0]) => {
    const [right, down] = [px - w / 2, py - h / 2];
    return {
      x: x + w / 2 + right * Math.cos(angle) - down * Math.sin(angle),
      y: y + h / 2 + right * Math.sin(angle) + down * Math.cos(angle),
    };
  });
}

/** The frames of plain texts are often much higher than their words. */
function seenBox(info: NodeInfo, node: RenderNode | undefined): PxRect {
  const [room, layout] = [roomOf(info), layoutOf(node)];
  if (kindOf(info) !== "text" || !layout || info.rotation !== 0) return room;
  const h = Math.min(room.h, layout.contentHeight + layout.insets.t + layout.insets.b);
  const above = { top: 0, middle: 0.5, bottom: 1 }[layout.anchor];
  return { ...room, y: room.y + above * (room.h - h), h };
}

/**
 * Equal elements at even distances: side by side, in a grid, or by turns in two lines. `added` are boxes of new elements,
 * for which a place may have been left free.
 */
export function seriesIn(parts: readonly Part[], isColumn: boolean, added: readonly PxRect[] = []): Series[] {
  const kinds = linesIn(parts);
  const series = kinds
    .flat()
    .map((line) => withLarger(line, parts))
    .filter((line) => isEven(line) || isEvenWith(added, line))
    .map((line) => inOneLine(withTotal(line, parts)));
  return [
    ...series,
    ...(isColumn ? [] : stepsIn(parts)),
    ...levelsIn(parts),
    ...kinds.flatMap((kind) => (isColumn ? undefined : gridOf(kind, parts)) ?? byTurns(kind) ?? []),
  ];
}

/** The lines of equal elements on a page, with those of the same kind together. */
export function linesIn(parts: readonly Part[]): Part[][][] {
  const lines = groupAlike(parts, (part, first) => isAlike(first, part) && isNear(first.box.y, part.box.y));
  return groupAlike(lines.map(alongRow), ([part], [first]) => first && part && isAlike(first, part));
}

/** Puts each item into the first group whose first item is like it. */
function groupAlike<Item>(
  items: readonly Item[],
  isLike: (item: Item, first: Item) => boolean | undefined,
): [Item, ...Item[]][] {
  const groups: [Item, ...Item[]][] = [];
  for (const item of items) {
    const own = groups.find(([first]) => isLike(item, first));
    if (own) own.push(item);
    else groups.push([item]);
  }
  return groups;
}

/** The line together with an element that is set off by being higher than the others, or raised. */
function withLarger(line: readonly Part[], parts: readonly Part[]): readonly Part[] {
  const [first] = line;
  if (!first || line.length < 2 || kindOf(first.info) === "text") return line;
  const larger = parts.filter((part) => {
    const { info, box } = part;
    const isAsWide = Math.abs(box.w - first.box.w) <= ALIKE * first.box.w;
    const more = box.h - first.box.h;
    const isLevel = Math.abs(box.y + box.h / 2 - first.box.y - first.box.h / 2) <= HIGHER * first.box.h;
    return (
      !line.includes(part) &&
      kindOf(info) === kindOf(first.info) &&
      isAsWide &&
      isLevel &&
      more > 0 &&
      more <= HIGHER * first.box.h
    );
  });
  const whole = alongRow([...line, ...larger]);
  return larger.length === 1 && isEven(whole) ? whole : line;
}

/** The line together with the total behind it, which may be larger than what is added up. */
function withTotal(line: readonly Part[], parts: readonly Part[]): readonly Part[] {
  const [before, last] = line.slice(-2);
  if (!before || !last || kindOf(last.info) === "text") return line;
  const distance = middleOf(last.box) - middleOf(before.box);
  const isNext = ({ box }: Part, to: PxRect) =>
    box.x >= rightOf(to) - SAME_PX &&
    box.x <= rightOf(to) + distance &&
    centreInside({ ...last.box, y: box.y, h: box.h }, last.box);
  const sign = parts.find((part) => isEqualsSign(part) && isNext(part, last.box));
  const behind = sign ? parts.filter((part) => isNext(part, sign.box) && part.box.h >= last.box.h) : [];
  const total = bestBy(behind, ({ box }) => areaOf(box));
  return total ? [...line, total] : line;
}

function inOneLine(mains: readonly Part[]): Series {
  return { mains, columns: mains.length };
}

function alongRow(parts: readonly Part[]): Part[] {
  return parts.toSorted((a, b) => a.box.x - b.box.x);
}

export function isEven(line: readonly Part[]): boolean {
  return areEven(neighbours(line).map(([one, next]) => middleOf(next.box) - middleOf(one.box)));
}

/** Whether a line is even except for one free place, in which a new element goes. */
function isEvenWith(added: readonly PxRect[], line: readonly Part[]): boolean {
  const pairs = neighbours(line).map(([{ box }, next]) => ({ box, next: next.box, middle: middleOf(box) }));
  const widest = bestBy(pairs, ({ next, middle }) => middleOf(next) - middle);
  if (!widest || line.length < 3) return false;
  const free = { ...widest.box, x: (widest.box.x + widest.next.x) / 2 };
  const isFilled = added.some((box) => centreInside(free, box) || centreInside(box, free));
  const distances = pairs.flatMap(({ next, middle }, at) => {
    const distance = middleOf(next) - middle;
    return pairs[at] === widest ? [distance / 2, distance / 2] : distance;
  });
  return isFilled && areEven(distances);
}

export function areEven(distances: readonly number[]): boolean {
  const usual = median(distances) ?? 0;
  return usual > SAME_PX && distances.every((distance) => Math.abs(distance - usual) <= UNEVEN * usual);
}

/** Elements that rise or fall evenly from one to the next: of the same size, or as columns on the same ground. */
function stepsIn(parts: readonly Part[]): Series[] {
  const kinds = groupAlike(
    parts,
    ({ info, box }, first) =>
      kindOf(first.info) === kindOf(info) &&
      isNear(first.box.w, box.w) &&
      (isNear(first.box.h, box.h) || isNear(bottomOf(first.box), bottomOf(box))),
  );
  return evenSeries(kinds, riseOf);
}

function evenSeries(kinds: readonly (readonly Part[])[], changeOf: (boxes: readonly PxRect[]) => number): Series[] {
  return kinds
    .map(alongRow)
    .filter((mains) => isEven(mains) && changeOf(mains.map(({ box }) => box)) !== 0)
    .map(inOneLine);
}

/** How much higher or lower each box begins than the one before it. Zero if the boxes don't rise or fall evenly. */
export function riseOf(boxes: readonly PxRect[]): number {
  const rises = neighbours(boxes).map(([box, next]) => next.y - box.y);
  const [first = 0] = rises;
  return rises.length > 1 && areEven(rises.map((rise) => Math.sign(first) * rise)) ? (median(rises) ?? 0) : 0;
}

/** Elements in line that become evenly larger or smaller, such as the levels of a pyramid. */
function levelsIn(parts: readonly Part[]): Series[] {
  const kinds = groupAlike(
    parts.filter(({ info }) => kindOf(info) !== "text"),
    ({ info, box }, first) =>
      kindOf(first.info) === kindOf(info) &&
      isNear(first.box.w, box.w) &&
      isNear(first.box.y + first.box.h / 2, box.y + box.h / 2),
  );
  return evenSeries(kinds, growthOf);
}

/** How much larger each box is than the one before it, across the row. Zero if they don't grow evenly around a line. */
export function growthOf(boxes: readonly PxRect[]): number {
  const [first] = boxes;
  const areInLine = boxes.every(({ y, h }) => first && isNear(y + h / 2, first.y + first.h / 2));
  return areInLine ? -2 * riseOf(boxes) : 0;
}

/** Lines of equal elements below each other. The last one may be shorter. */
function gridOf(kind: readonly (readonly Part[])[], parts: readonly Part[]): Series | undefined {
  const lines = kind.toSorted(([a], [b]) => (a?.box.y ?? 0) - (b?.box.y ?? 0));
  const [first = []] = lines;
  const isAligned = (line: readonly Part[], at: number) =>
    (line.length === first.length || (at === lines.length - 1 && line.length < first.length)) &&
    line.every(({ box }, column) => isNear(box.x, first[column]?.box.x ?? 0));
  const distances = neighbours(lines).map(([[one], [next]]) => (next?.box.y ?? 0) - (one?.box.y ?? 0));
  const isGrid = lines.length > 1 && isEven(first) && lines.every(isAligned) && areEven(distances);
  // Lists on panels of their own, as before and after a change, don't continue each other.
  const isOnPanels = parts.some(({ box }) => {
    const inside = lines.flat().filter((main) => main.box !== box && centreInside(main.box, box)).length;
    return inside > 1 && inside < lines.flat().length;
  });
  return isGrid && !isOnPanels ? { mains: lines.flat(), columns: first.length } : undefined;
}

/** Elements that are in one line and another by turns. */
function byTurns(kind: readonly (readonly Part[])[]): Series | undefined {
  const mains = alongRow(kind.flat());
  const isInTurn = mains.every((main, at) => at < 2 || isNear(main.box.y, mains[at - 2]?.box.y ?? 0));
  return kind.length === 2 && mains.length > 2 && isInTurn && isEven(mains) ? inOneLine(mains) : undefined;
}

/** Whether a text says something. A symbol or an arrow doesn't. */
export function hasWords({ text }: Pick<NodeInfo, "text">): boolean {
  return /[\p{L}\p{N}]/u.test(text);
}

/** Whether an element stands before or behind the total of a sum. */
export function isEqualsSign({ info, preset }: Part): boolean {
  return preset === "mathEqual" || /^\s*[=＝≈]\s*$/u.test(info.text);
}

export function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= SAME_PX;
}

/** Whether two elements are of the same kind and size. The frames of texts may be as high as their words. */
export function isAlike({ info: one, box: a }: Part, { info: other, box: b }: Part): boolean {
  if (kindOf(one) !== kindOf(other)) return false;
  const isSized = (size: number, its: number) => Math.abs(size - its) <= Math.max(SMALL_PX, ALIKE * size);
  return kindOf(one) === "text"
    ? one.fontSizePx === other.fontSizePx && (isSized(one.w, other.w) || isSized(a.h, b.h))
    : isSized(one.w, other.w) && isSized(one.h, other.h);
}

/** Programs differ in whether a text without a fill is a shape. */
export function kindOf(info: NodeInfo): string {
  if (!hasText(info)) return info.type;
  return info.fill || info.strokeColor ? "card" : "text";
}
