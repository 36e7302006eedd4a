/**
 * Finds what shows a value in the entries of a row besides their words, such as a number of stars or the length of a bar.
 * A new entry has the looks of its neighbour, but not its values.
 */
import { maxOf, minOf, sumOf } from "../../../shared/index.ts";
import { hasText, type NodeInfo, neighbours, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Batch } from "./batch.ts";
import { gradedSlot } from "./grades.ts";
import { type Drawn, type Leaf, leavesOf } from "./joining.ts";
import type { NewRow } from "./layout.ts";
import type { Row } from "./row.ts";
import { hasWords, turned } from "./series.ts";

/** The least number of equal shapes that rate an entry, and how far they are apart at most, relative to their size. */
const MARKS = { count: 3, distance: 2.2 };
/** Signs that rate, answer or compare. Others, such as an aeroplane, are icons. */
const VALUE_SIGNS = /^[\s★☆⭐✓✔✗✘✕✖×√☑☒●○◐◯■□▲▼△▽↑↓↗↘→+\-–—−/]+$/u;
/** How far the same ends may be apart, since people draw by hand. In px. */
const SAME_PX = 3;
/** How far a length may be from the one that fits its figure, relative to the longest. */
const INEXACT = 0.03;
/** The least length of the ground on which a bar lies, relative to its height, and the least height of the bar on it. */
const GROUND = { length: 4, filled: 0.5 };

/**
 * Whether an element says something that may differ from entry to entry. Signs do so if they rate the entries, or if others
 * have words in their place.
 */
export function isContent({ info, role }: Leaf, row: Row, batch: Batch): boolean {
  if (hasWords(info) || !hasText(info)) return hasText(info);
  const texts = row.entries
    .flatMap((_, entry) => leavesOf(row, entry, batch))
    .flatMap((leaf) => (leaf.role === role && hasText(leaf.info) ? leaf.info.text.trim() : []));
  const areEqual = new Set(texts).size === 1;
  return !areEqual && (texts.some((text) => hasWords({ text })) || texts.every((text) => VALUE_SIGNS.test(text)));
}

/** A side of the page along which bars may lie. */
const SIDES = [
  { start: "x", length: "w", across: "y", height: "h" },
  { start: "y", length: "h", across: "x", height: "w" },
] as const;
export type Side = (typeof SIDES)[number];

/** A bar whose length differs from entry to entry, while one of its ends is in the same place. */
interface Bar {
  readonly leaf: Leaf;
  readonly side: Side;
  readonly isFromEnd: boolean;
  /** The longest that it can be. */
  readonly whole: number | undefined;
  /** The length that fits the figure of the new entry. */
  readonly fitting: number | undefined;
}

export interface Bars {
  /** The side of the page along which each of them lies. */
  readonly sides: ReadonlyMap<NodeInfo, Side>;
  /** The boxes in the new entry of the bars that are copied, whose places are `boxOf`. */
  boxOf(info: NodeInfo, box: PxRect): PxRect;
  /** Tells the agent which of the copied elements are bars that still have the length of another entry. */
  noticeOn(copied: readonly Leaf[], boxOf: (leaf: Leaf) => PxRect): string;
}

/**
 * The bars among the elements of an entry. `texts` are the new words for each role, and `at` is the entry if it is in the
 * row, with which it is compared.
 */
export function barsOf(
  { row, batch }: Pick<NewRow, "row" | "batch">,
  leaves: readonly Leaf[],
  texts: ReadonlyMap<string, string>,
  drawn: readonly Drawn[] = [],
  at = -1,
): Bars {
  const entries = row.entries
    .map((entry, index) => ({ box: turned(entry, row.axis), leaves: leavesOf(row, index, batch) }))
    .toSpliced(at, at < 0 ? 0 : 1);
  const figures = new Map([...texts].map(([role, text]) => [role, figureIn(text)]));
  const bars = leaves.flatMap((leaf) => barOf(leaf, leaves, row, entries, figures) ?? []);
  const sentLength = ({ leaf, side }: Bar) => {
    const offset = drawn.find(({ role }) => role === leaf.role)?.op.offset;
    const sent = Number((offset as Record<string, unknown> | undefined)?.[side.length === "w" ? "cx" : "cy"]);
    return sent > 0 ? sent : undefined;
  };
  const lengthOf = (bar: Bar) => sentLength(bar) ?? bar.fitting;
  return {
    sides: new Map(bars.map(({ leaf, side }) => [leaf.info, side] as const)),
    boxOf(info, box) {
      const bar = bars.find(({ leaf }) => leaf.info === info);
      const own = bar && lengthOf(bar);
      if (!bar || own === undefined) return box;
      const { start, length } = bar.side;
      // The entries may have become narrower.
      const by = sentLength(bar) ? 1 : box[length] / info[length];
      const size = by * Math.min(own, bar.whole ?? own);
      return { ...box, [length]: size, [start]: box[start] + (bar.isFromEnd ? box[length] - size : 0) };
    },
    noticeOn(copied, boxOf) {
      const open = bars.filter((bar) => copied.includes(bar.leaf) && lengthOf(bar) === undefined);
      const told = open.map(({ leaf, side: { length }, whole }) => {
        const box = boxOf(leaf);
        const by = box[length] / leaf.info[length];
        const most = whole ? `, of at most ${Math.round(by * whole)}` : "";
        return ` Its bar ${placeName(box)} still shows the value of the entry beside it: set its ${length === "w" ? "width" : "height"}${most}, to the new entry's own value.`;
      });
      return told.join("");
    },
  };
}

/** Tells the agent where a new entry has as many stars or dots as the one beside it, if the entries differ in them. */
export function marksNotice(row: Row, batch: Batch, leaves: readonly Leaf[], boxOf: (leaf: Leaf) => PxRect): string {
  const isMark = ({ info }: Leaf) => info.type === "shape" && !hasText(info) && areSame([info.w, info.h]);
  const entries = row.entries.map((_, at) => leavesOf(row, at, batch).filter(isMark));
  const sizes = [...new Set(leaves.filter(isMark).map(({ info }) => Math.round(info.w)))];
  return sizes
    .map((size) => {
      const isAlike = ({ info }: Leaf) => areSame([info.w, size]);
      const marks = entries.map((entry) => entry.filter(isAlike).map(({ info }) => info));
      const areInLines = marks.every((own) =>
        SIDES.some(({ start, across }) => {
          const places = own.map((info) => info[start]).sort((a, b) => a - b);
          const areNear = neighbours(places).every(([one, next]) => next - one <= MARKS.distance * size);
          return areNear && areSame(own.map((info) => info[across]));
        }),
      );
      // What matters is which of them are filled, and not whether each entry has a colour of its own.
      const patterns = marks.map((own) => own.map(({ fill }) => own.findIndex((other) => other.fill === fill)).join());
      const isRating = areInLines && marks.some(({ length }) => length >= MARKS.count) && new Set(patterns).size > 1;
      const place = isRating ? unionRect(leaves.filter((leaf) => isMark(leaf) && isAlike(leaf)).map(boxOf)) : undefined;
      return place
        ? ` Its marks ${placeName(place)} still show the value of the entry beside it: let as many be there, or be filled, as fit the new entry.`
        : "";
    })
    .join("");
}

/** How answers name a place on the page. */
export function placeName({ x, y, w, h }: PxRect): string {
  return `at ${Math.round(x)},${Math.round(y)} in ${Math.round(w)}×${Math.round(h)}`;
}

interface Standing {
  readonly box: PxRect;
  readonly leaves: readonly Leaf[];
}

function barOf(
  leaf: Leaf,
  own: readonly Leaf[],
  row: Row,
  entries: readonly Standing[],
  newFigures: ReadonlyMap<string, number | undefined>,
): Bar | undefined {
  const { info, part, role } = leaf;
  // The levels of a pyramid and rising steps have the sizes of their places.
  if (!info.fill || info.type === "picture" || row.rise !== 0 || gradedSlot(row, part)) return undefined;
  const peers = entries.flatMap((entry) => {
    const peer = entry.leaves.find((other) => other.role === role)?.info;
    return peer ? [{ ...entry, peer }] : [];
  });
  for (const side of SIDES) {
    const { start, length, height } = side;
    const lengths = peers.map(({ peer }) => peer[length]);
    const starts = peers.map(({ peer, box }) => peer[start] - box[start]);
    const ends = starts.map((from, at) => from + (lengths[at] ?? 0));
    const isFromEnd = !areSame(starts);
    const isBar = !areSame(lengths) && areSame(peers.map(({ peer }) => peer[height])) && (!isFromEnd || areSame(ends));
    if (!isBar) continue;
    const ground = own.find((other) => isGround(other, info, side, entries))?.info;
    const byFigure = [...newFigures].flatMap(([text, figure]) => {
      const figures = peers.map((entry) =>
        figureIn(entry.leaves.find((other) => other.role === text)?.info.text ?? ""),
      );
      const unit = unitOf(lengths, figures);
      return unit === undefined ? [] : { fitting: figure === undefined ? undefined : unit * figure };
    })[0];
    if (byFigure || ground) return { leaf, side, isFromEnd, whole: ground?.[length], fitting: byFigure?.fitting };
  }
  return undefined;
}

function areSame(places: readonly number[]): boolean {
  return maxOf(places, Number.NEGATIVE_INFINITY) - minOf(places, Number.POSITIVE_INFINITY) <= SAME_PX;
}

/** Whether a bar lies on an element that is as long in all entries, and shows the whole. */
function isGround({ info, role }: Leaf, bar: NodeInfo, side: Side, entries: readonly Standing[]): boolean {
  const { start, length, across, height } = side;
  const middle = bar[across] + bar[height] / 2;
  const isUnder =
    info !== bar &&
    !hasText(info) &&
    info[start] <= bar[start] + SAME_PX &&
    info[start] + info[length] >= bar[start] + bar[length] - SAME_PX &&
    info[across] <= middle &&
    info[across] + info[height] >= middle;
  const isLong = info[length] >= GROUND.length * info[height] && bar[height] >= GROUND.filled * info[height];
  const peers = entries.flatMap(({ leaves }) => leaves.filter((leaf) => leaf.role === role));
  return isUnder && isLong && peers.length === entries.length && areSame(peers.map((peer) => peer.info[length]));
}

/** The length for a figure of one, if all lengths fit their figures. */
function unitOf(lengths: readonly number[], figures: readonly (number | undefined)[]): number | undefined {
  const known = figures.flatMap((figure) => figure ?? []);
  const unit = sumOf(lengths) / sumOf(known);
  const most = Math.max(SAME_PX, INEXACT * maxOf(lengths, 0));
  const areFitting = lengths.every((length, at) => Math.abs(length - unit * (figures[at] ?? 0)) <= most);
  return known.length === lengths.length && areFitting ? unit : undefined;
}

/** The percentage in a text, or else its only figure. */
function figureIn(text: string): number | undefined {
  const figures = text.replace(/(?<=\d),(?=\d{3})/g, "").match(/\d+(?:\.\d+)?(?:\s*[%％])?/g) ?? [];
  const percentages = figures.filter((figure) => /[%％]/.test(figure));
  const [figure, another] = percentages.length > 0 ? percentages : figures;
  return figure === undefined || another !== undefined ? undefined : Number.parseFloat(figure);
}
