/** Recognises what agents draw for a row by its likeness to the entries that the row has. */
import { minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  hasText,
  intersectionArea,
  type NodeInfo,
  neighbours,
  nodeIndex,
  unionRect,
} from "../../analysis/index.ts";
import { LINE_KINDS } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf, boxOf, textOf } from "../drawn/sent-texts.ts";
import { type Batch, boxNow, membersOf } from "./batch.ts";
import { entryNumbers } from "./numbers.ts";
import type { Row } from "./row.ts";
import { growthOf, hasWords, middleOf, type Part, turned } from "./series.ts";

/** How far the sides of like elements may differ: in px, and relative to their length. */
const ALIKE = { px: 6, share: 0.08 };
/** The minimum distance between a new entry and the others, relative to their usual distance. */
const APART = 0.4;
/** The same for a new entry that is drawn as a shape with its text. */
const SHIFTED = 0.12;
/** The minimum share that a shape and its text have in common. */
const ON_SHAPE = 0.5;

/** An element of an entry. `part` is the element itself, or the group that it is in. */
export interface Leaf {
  readonly info: NodeInfo;
  readonly part: Part;
  /** The same for the corresponding elements of all entries. */
  readonly role: string;
}

/** An op that draws an element of a new entry. */
export interface Drawn {
  readonly op: OpRecord;
  /** The role of the elements that it is like. Undefined if it stands for a whole entry, or for all its texts. */
  readonly role: string | undefined;
  /** Whether it is a shape with a text, and as large as an entry or its main element. */
  readonly isWhole?: boolean;
  /** The middle of the new entry along the row, and the line in which it is. */
  readonly middle: number;
  readonly line: number;
}

export function leavesOf(row: Row, entry: number, batch: Batch): Leaf[] {
  return row.slots.flatMap((slot, at) => {
    const part = slot[entry];
    const members = part ? membersOf(part.info, batch) : [];
    if (!part) return [];
    return (members.length > 0 ? members : [part.info]).map((info, member) => ({
      info,
      part,
      role: `${at}/${member}`,
    }));
  });
}

/** The middle of an entry along the row, after the batch. */
export function middleNow(row: Row, entry: number, batch: Batch): number {
  const main = row.slots[0][entry]?.info;
  return main ? middleOf(turned(boxNow(main, batch), row.axis)) : 0;
}

/** The ops for each new entry of a row. `left` are the indexes of the entries that it keeps. */
export function drawnEntries(row: Row, left: readonly number[], batch: Batch): Drawn[][] {
  const taken = left.map((entry) => ({ at: entry, line: lineOf(row, entry), middle: middleNow(row, entry, batch) }));
  const distances = neighbours(taken).flatMap(([one, next]) =>
    one.line === next.line ? next.middle - one.middle : [],
  );
  const usual = minOf([row.distance, ...distances], row.distance);
  const isBeside = (one: Place, other: Place, apart = APART) =>
    one.line === other.line && Math.abs(one.middle - other.middle) <= apart * usual;
  const entries: Drawn[][] = [];
  for (const op of batch.sent) {
    const drawn = likeEntry(op, row, left, batch);
    // Beside a full row, a new entry can only be drawn partly on the last one.
    const apart = drawn?.isWhole ? SHIFTED : APART;
    const covered = drawn && taken.find((place) => isBeside(place, drawn, apart));
    if (!drawn || (covered && !isOtherEntry(drawn, row, covered.at, batch))) continue;
    const own = entries.find(([other]) => other && isBeside(other, drawn));
    if (own) own.push(drawn);
    else entries.push([drawn]);
  }
  // A line alone is a separator, for example, and no entry.
  return entries.filter((own) => !own.every(({ op }) => isLine(op)));
}

function isLine({ kind }: OpRecord): boolean {
  return LINE_KINDS.has(String(kind));
}

type Place = Pick<Drawn, "line" | "middle">;

/**
 * Whether a whole entry with other words was drawn on one that is there. It takes the place of that, which moves on. A text
 * without a shape is one if it has as many lines.
 */
function isOtherEntry({ op, isWhole }: Drawn, row: Row, at: number, batch: Batch): boolean {
  const words = textOf(op.paragraphs).trim();
  const entries = row.entries.map((_, entry) => leavesOf(row, entry, batch).map(({ info }) => info));
  const numbers = entryNumbers(entries)?.infos ?? [];
  const written = (entries[at] ?? []).flatMap((info) =>
    hasWords(info) && !numbers.includes(info) ? info.text.trim() : [],
  );
  const count = written.join("\n").split("\n").length;
  const isEntry = isWhole || words.split("\n").length === count;
  return isEntry && hasWords({ text: words }) && written.length > 0 && !written.includes(words);
}

export function lineOf({ columns }: Row, entry: number): number {
  return Math.floor(entry / columns);
}

function likeEntry(op: OpRecord, row: Row, left: readonly number[], batch: Batch): Drawn | undefined {
  const sent = op.op === "addElement" ? boxOf(op) : undefined;
  if (!sent) return undefined;
  const drawn = turned(sent, row.axis);
  const { isColumn } = row.axis;
  const isWritten = textOf(op.paragraphs).trim() !== "";
  // Agents may draw a circle and its number one after the other.
  const isWrittenOn = boxesOf(batch.sent).some(
    ([other, box]) => other !== op && textOf(other.paragraphs).trim() !== "" && isOnlyTextOn(box, sent),
  );
  const lastLine = lineOf(row, row.entries.length - 1);
  const likenesses = left.flatMap((entry) => {
    const leaves = leavesOf(row, entry, batch)
      .filter(({ info }) => isDrawnLine(info, batch) === isLine(op))
      .map((leaf) => ({ leaf, box: turned(boxNow(leaf.info, batch), row.axis) }));
    const texts = leaves.filter(({ leaf }) => hasText(leaf.info));
    const boxes = (of: typeof leaves) => unionRect(of.map((each) => each.box)) ?? [];
    const wholes = isWritten ? [leaves, texts].flatMap(boxes).map((whole) => ({ leaf: undefined, box: whole })) : [];
    const offset = middleNow(row, entry, batch);
    const line = lineOf(row, entry);
    // In a grid, a new line may begin below the last one.
    const lines = row.lineDistance > 0 && line === lastLine ? [line, line + 1] : [line];
    const between = [0.5, -0.5];
    // A new step is higher than the last one, or between two. If it is a copy of one, it isn't larger.
    const steps = (row.rise === 0 ? [] : [1, ...between]).flatMap((step) =>
      [0, step * row.rise].map((more) => ({ y: -step * row.rise, h: more, own: line })),
    );
    // The next level of a pyramid is larger than the last one, or smaller than the first.
    const growth = row.slots.map((slot) => growthOf(slot.flatMap((part) => part?.box ?? []))).find(Boolean) ?? 0;
    const levels = (growth === 0 ? [] : [1, -1, ...between]).map((level) => ({
      y: (level * growth) / 2,
      h: -level * growth,
      own: line,
    }));
    const lower = lines.map((own) => ({ y: -(own - line) * row.lineDistance, h: 0, own }));
    return [...lower, ...steps, ...levels].flatMap(({ y, h, own }) => {
      const box = { ...drawn, y: drawn.y + y, h: drawn.h + h };
      return [...leaves, ...wholes].flatMap((other) => {
        const isText = op.kind === "textbox" && other.leaf !== undefined && hasText(other.leaf.info);
        const difference = differenceOf(box, other.box, isText ? (isColumn ? "w" : "h") : undefined);
        // A text may stand for the shape on which the texts are, but an empty shape is no text.
        const isMain = other.leaf === undefined || other.leaf.part === row.slots[0][entry];
        const isWhole = isWritten && isMain && op.kind !== "textbox";
        const isOther = !isWritten && other.leaf !== undefined && hasText(other.leaf.info) && !isWrittenOn;
        const middle = offset + (isText && isColumn ? box.x - other.box.x : middleOf(box) - middleOf(other.box));
        return difference === undefined || isOther
          ? []
          : [{ op, role: other.leaf?.role, isWhole, middle, line: own, difference }];
      });
    });
  });
  return bestBy(likenesses, ({ difference }) => -difference);
}

/** Whether a text is about as large as the shape on which it is. */
function isOnlyTextOn(text: PxRect, shape: PxRect): boolean {
  return intersectionArea(text, shape) >= ON_SHAPE * Math.max(areaOf(text), areaOf(shape));
}

function isDrawnLine({ id }: NodeInfo, { page }: Batch): boolean {
  const node = nodeIndex(page).get(id);
  return node !== undefined && isShapeNode(node) && node.line !== undefined;
}

/**
 * How much two boxes differ in size and in their places across the row. Undefined if they aren't alike. One side may be
 * `open`, since the frame of a text is as high as its words.
 */
function differenceOf(one: PxRect, other: PxRect, open: "w" | "h" | undefined): number | undefined {
  const sides = ["y", "w", "h"] as const;
  const differences = sides.map((side) => Math.abs(one[side] - other[side]));
  const isWithin = sides.every((side, at) => {
    const most = ALIKE.px + (side === "y" ? 0 : ALIKE.share * other[side]);
    return side === open || (differences[at] ?? 0) <= most;
  });
  return isWithin ? sumOf(differences) : undefined;
}
