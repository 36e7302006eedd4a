/**
 * Lets what an agent adds to an entry of a row become a part of it. Agents draw an entry as its neighbours are built, one
 * part after the other, but it may have got most of its parts with the first one.
 */
import { bestBy, centreInside, hasText, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { type Batch, boxNow } from "./batch.ts";
import type { RowChanges } from "./changes.ts";
import { copyOf } from "./copies.ts";
import { leavesOf, lineOf } from "./joining.ts";
import { type Entry, keptTexts } from "./layout.ts";
import { partsOf, type Row } from "./row.ts";
import { hasWords, middleOf, type Part, turned } from "./series.ts";
import { onOneLine } from "./sizes.ts";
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
    const drawn = written
      .filter(([, box]) => entry?.lacking.some((part) => isInPlaceOf(turned(box, row.axis), part, entry, row)))
      .map(([op]) => ({ op, role: undefined, middle: 0, line: lineOf(row, at) }));
    if (!entry || drawn.length === 0) return [];
    return copyOf({ ...next, entries: entries.with(at, { at: entry.model, drawn }) }, drawn, at, entry.lacking);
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
    const peers = row.entries.flatMap((_, at) => leavesOf(row, at, batch)).filter(({ info }) => hasWords(info));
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
 * shape that is there.
 */
export function recoloredShapes(rows: readonly Row[], batch: Batch): Map<OpRecord, OpRecord> {
  const { page, slide, sent, deleted } = batch;
  const nodes = nodeIndex(page);
  const shapes = rows
    .flatMap((row) => row.slots.flat())
    .flatMap((part) => (part && !hasText(part.info) && !deleted.has(part.info) ? part.info : []));
  const covered = boxesOf(sent).flatMap(([op, box]) => {
    const isPlain =
      op.op === "addElement" &&
      !op.clientRef &&
      !op.stroke &&
      (!op.fill || OPAQUE.test(String(op.fill))) &&
      textOf(op.paragraphs).trim() === "";
    const isCovered = (info: NodeInfo) => {
      const [node, own] = [nodes.get(info.id), boxNow(info, batch)];
      const isSame = SIDES.every(
        ([start, length]) =>
          Math.abs(box[start] - own[start]) <= COVERING * own[length] &&
          Math.abs(box[length] - own[length]) <= COVERING * own[length],
      );
      return node && isShapeNode(node) && node.presetGeometry === op.kind && isSame;
    };
    const info = isPlain ? shapes.find(isCovered) : undefined;
    const fill = op.fill ?? info?.fill;
    return info && fill ? [[op, { op: "setFill", target: { slide, el: info.id }, fill }] as const] : [];
  });
  return new Map(covered);
}
