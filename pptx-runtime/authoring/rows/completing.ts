/**
 * Lets what an agent adds to an entry of a row become a part of it. Agents draw an entry as its neighbours are built, one
 * part after the other, but it may have got most of its parts with the first one.
 */
import { bestBy, centreInside, hasText, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { isSameColor } from "../drawn/peer-looks.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { type Batch, boxNow, offsetOf, placing } from "./batch.ts";
import type { RowChanges } from "./changes.ts";
import { copyOf } from "./copies.ts";
import { leavesOf, lineOf } from "./joining.ts";
import { type Entry, isSame, keptTexts } from "./layout.ts";
import { partsOf, type Row } from "./row.ts";
import { hasWords, isNear, middleOf, type Part, turned } from "./series.ts";
import { barsOf, isContent, type Side } from "./shown-values.ts";
import { type EntryText, onOneLine } from "./sizes.ts";
import { linesOf } from "./words.ts";

/** How much a shape's place and size may differ from those of one that it covers, relative to its size. */
const COVERING = 0.2;
const SIDES = [
  ["x", "w"],
  ["y", "h"],
] as const;
const OPAQUE = /^#[\da-f]{6}$/i;

/** The minimum number of entries that show what one of them lacks. */
const MOST = 3;

/** An entry that lacks texts, with the index of one that has them. */
interface Incomplete {
  readonly at: number;
  readonly model: number;
  readonly lacking: readonly Part[];
}

/** The changes that make texts for a row's incomplete entries a part of these. Undefined if there are none. */
export function completedEntries(
  row: Row,
  batch: Batch,
  present: ReadonlyMap<OpRecord, OpRecord>,
): RowChanges | undefined {
  if (row.isDoubtful || batch.deleted.size > 0) return undefined;
  const written = boxesOf(batch.sent).filter(
    ([op]) => op.op === "addElement" && textOf(op.paragraphs).trim() && !present.has(op),
  );
  const entries = row.entries.map((_, at): Entry => ({ at }));
  const next = { row, batch, entries, places: row.entries, columns: row.columns, isAsSent: true, numbers: undefined };
  const copies = row.entries.flatMap((_, at) => {
    const entry = incompleteAt(row, at);
    if (!entry) return [];
    const roles = new Map(leavesOf(row, entry.model, batch).map(({ part, role }) => [part, role] as const));
    const filled = new Set<Part>();
    const drawn = written.flatMap(([op, box]) => {
      const parts = entry.lacking.filter((part) => isInPlaceOf(turned(box, row.axis), part, entry, row));
      const texts = parts.filter(({ info }) => hasText(info));
      for (const part of texts) filled.add(part);
      // An agent that fills the places one after the other has chosen one for each text.
      const role = texts.length === 1 ? texts.flatMap((part) => roles.get(part) ?? [])[0] : undefined;
      return parts.length > 0 ? { op, role, middle: 0, line: lineOf(row, at) } : [];
    });
    if (drawn.length === 0) return [];
    const lacking =
      filled.size > 0 ? entry.lacking.filter((part) => !hasText(part.info) || filled.has(part)) : entry.lacking;
    const copy = copyOf({ ...next, entries: entries.with(at, { at: entry.model, drawn }) }, drawn, at, lacking);
    return { ...copy, shaping: [...copy.shaping, ...fittedBars(row, at, copy.texts, batch)] };
  });
  if (copies.length === 0) return undefined;
  const texts = [...keptTexts(next), ...copies.flatMap((copy) => copy.texts)];
  return {
    ops: new Map(copies.flatMap(({ ops }) => [...ops])),
    making: copies.flatMap(({ making }) => making),
    shaping: [...copies.flatMap(({ shaping }) => shaping), ...onOneLine(texts, batch.page, batch.slide)],
    notices: copies.map(({ notice }) => notice),
  };
}

/** Gives the bars of an entry the lengths that fit its new texts. */
function fittedBars(row: Row, at: number, texts: readonly EntryText[], batch: Batch): OpRecord[] {
  const words = new Map(texts.map(({ role, lines = [] }) => [role, lines.join("\n")]));
  const leaves = leavesOf(row, at, batch);
  const bars = barsOf({ row, batch }, leaves, words, [], at);
  return leaves.flatMap(({ info }) => {
    const now = boxNow(info, batch);
    const box = bars.boxOf(info, now);
    return isSame(box, now) ? [] : placing(batch, info, box, { el: info.id, group: info.groupId });
  });
}

function incompleteAt(row: Row, at: number): Incomplete | undefined {
  if (row.entries.length < MOST) return undefined;
  const lacking = row.slots.filter((slot) => !slot[at] && slot.filter(Boolean).length >= row.entries.length - 1);
  const others = row.entries.flatMap((_, other) => (lacking.every((slot) => slot[other]) ? other : []));
  const model = bestBy(others, (other) => -Math.abs(other - at));
  const texts = lacking.flatMap((slot) => slot[model ?? at] ?? []).filter(({ info }) => hasText(info));
  return model === undefined || texts.length === 0 ? undefined : { at, model, lacking: texts };
}

/** Whether a box is about where an entry would have a part that it lacks, or is drawn as the ground for it. */
function isInPlaceOf(box: PxRect, part: Part, { at, model }: Incomplete, { entries }: Row): boolean {
  const [from, to] = [entries[model], entries[at]];
  if (!from || !to) return false;
  const place = { ...part.box, x: part.box.x + middleOf(to) - middleOf(from), y: part.box.y + to.y - from.y };
  return centreInside(place, box) || centreInside(box, place);
}

/** The ops that would write a text of a row a second time in the same place. They become moves of that text to its place. */
export function presentTexts(rows: readonly Row[], batch: Batch): Map<OpRecord, OpRecord> {
  const texts = rows.flatMap((row) =>
    row.entries.flatMap((entry, at) =>
      partsOf(row, at).flatMap(({ info }) => (hasText(info) ? [{ info, entry: turned(entry, row.axis) }] : [])),
    ),
  );
  const present = boxesOf(batch.sent).flatMap(([op, box]) => {
    const words = textOf(op.paragraphs).trim();
    // The entry may have moved since the agent has read the page.
    const isPresent = ({ info, entry }: (typeof texts)[number]) =>
      info.text.trim() === words && (centreInside(boxNow(info, batch), box) || centreInside(box, entry));
    const info = texts.find(isPresent)?.info;
    if (op.op !== "addElement" || op.clientRef || !words || !info || info.groupId || batch.deleted.has(info)) return [];
    const { x, y, w, h } = boxNow(info, batch);
    const target = { slide: batch.slide, el: info.id };
    return [[op, { op: "setTransform", target, box: { x, y, cx: w, cy: h } }] as const];
  });
  return new Map(present);
}

/**
 * The ops that write a text where an entry's group has an empty one. They fill that, since the copy of a group has all of
 * its elements.
 */
export function filledTexts(rows: readonly Row[], batch: Batch): Map<OpRecord, OpRecord> {
  const filled = new Map<OpRecord, OpRecord>();
  for (const row of rows) {
    const peers = row.entries
      .flatMap((_, at) => leavesOf(row, at, batch))
      .filter((leaf) => isContent(leaf, row, batch));
    for (const [at, entry] of row.entries.entries()) {
      const empty = leavesOf(row, at, batch).filter(
        ({ info, role }) => info.groupId && !hasText(info) && peers.some((peer) => peer.role === role),
      );
      for (const [op, box] of boxesOf(batch.sent)) {
        const isText = op.op === "addElement" && hasWords({ text: textOf(op.paragraphs) });
        if (!isText || filled.has(op) || !centreInside(box, turned(entry, row.axis))) continue;
        const open = empty.filter(({ info }) => ![...filled.values()].some((own) => targetOf(own).el === info.id));
        const info = bestBy(open, (leaf) => -Math.hypot(leaf.info.x - box.x, leaf.info.y - box.y))?.info;
        const target = { slide: batch.slide, el: info?.id };
        if (info) filled.set(op, { op: "setText", target, group: info.groupId, paragraphs: linesOf(op) });
      }
    }
  }
  return filled;
}

/**
 * The ops that would cover a shape of a row by an equal one, which would hide what lies on it. They become changes of the
 * shape that is there. A bar may get another length.
 */
export function recoloredShapes(rows: readonly Row[], batch: Batch): Map<OpRecord, OpRecord> {
  const { page, slide, sent, deleted } = batch;
  const nodes = nodeIndex(page);
  const plain = boxesOf(sent).filter(
    ([op]) =>
      op.op === "addElement" &&
      !op.clientRef &&
      !op.stroke &&
      (!op.fill || OPAQUE.test(String(op.fill))) &&
      textOf(op.paragraphs).trim() === "",
  );
  if (plain.length === 0) return new Map();
  const shapes = rows
    .flatMap((row) => row.slots.flat())
    .flatMap((part) => (part && !hasText(part.info) && !deleted.has(part.info) ? part.info : []));
  const bars = new Map(
    rows.flatMap((row) =>
      row.entries.flatMap((_, at) => [...barsOf({ row, batch }, leavesOf(row, at, batch), new Map(), [], at).sides]),
    ),
  );
  const changed = plain.flatMap(([op, box]): (readonly [OpRecord, OpRecord])[] => {
    const alike = shapes.filter((info) => {
      const node = nodes.get(info.id);
      return node && isShapeNode(node) && node.presetGeometry === op.kind;
    });
    const resized = alike.flatMap((info) => {
      const [side, own] = [bars.get(info), boxNow(info, batch)];
      // The ground of a bar begins where the bar does, but has another colour.
      const isMeant = typeof op.fill === "string" && isSameColor(info.fill, op.fill);
      return side && isMeant && isOtherLength(box, own, side)
        ? { info, box: { ...own, [side.start]: box[side.start], [side.length]: box[side.length] } }
        : [];
    })[0];
    if (resized) {
      const target = { slide, el: resized.info.id };
      return [[op, { op: "setTransform", target, box: offsetOf(resized.box) }]];
    }
    const info = alike.find((each) =>
      SIDES.every(([start, length]) => isCovered(boxNow(each, batch), box, start, length)),
    );
    const fill = op.fill ?? info?.fill;
    return info && fill ? [[op, { op: "setFill", target: { slide, el: info.id }, fill }]] : [];
  });
  return new Map(changed);
}

function isCovered(own: PxRect, box: PxRect, start: "x" | "y", length: "w" | "h"): boolean {
  return (
    Math.abs(box[start] - own[start]) <= COVERING * own[length] &&
    Math.abs(box[length] - own[length]) <= COVERING * own[length]
  );
}

/** Whether a box is that of a bar which would only be longer or shorter. */
function isOtherLength(box: PxRect, bar: PxRect, { start, length, across, height }: Side): boolean {
  const ends = ({ [start]: from, [length]: size }: PxRect) => [from, from + size] as const;
  const [[from, to], [itsStart, itsEnd]] = [ends(box), ends(bar)];
  return isCovered(bar, box, across, height) && (isNear(from, itsStart) || isNear(to, itsEnd));
}
