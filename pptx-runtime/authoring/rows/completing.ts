/**
 * Lets what an agent adds to an entry of a row become a part of it. Agents draw an entry as its neighbours are built, one
 * part after the other, but it may have got most of its parts with the first one.
 */
import { bestBy, centreInside, hasText, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { type Batch, boxNow } from "./batch.ts";
import type { RowChanges } from "./changes.ts";
import { copyOf } from "./copies.ts";
import { lineOf } from "./joining.ts";
import { type Entry, keptTexts } from "./layout.ts";
import type { Row } from "./row.ts";
import { middleOf, type Part, turned } from "./series.ts";
import { onOneLine } from "./sizes.ts";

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
export function completedEntries(row: Row, batch: Batch): RowChanges | undefined {
  if (row.isDoubtful || batch.deleted.size > 0) return undefined;
  const written = boxesOf(batch.sent).filter(
    ([{ op, paragraphs }]) => op === "addElement" && textOf(paragraphs).trim(),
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
  const texts = rows
    .flatMap((row) => row.slots.flat())
    .flatMap((part) => (part && hasText(part.info) ? part.info : []));
  const present = boxesOf(batch.sent).flatMap(([op, box]) => {
    const words = textOf(op.paragraphs).trim();
    const info = texts.find((text) => text.text.trim() === words && centreInside(boxNow(text, batch), box));
    if (op.op !== "addElement" || op.clientRef || !words || !info || info.groupId || batch.deleted.has(info)) return [];
    const { x, y, w, h } = boxNow(info, batch);
    const target = { slide: batch.slide, el: info.id };
    return [[op, { op: "setTransform", target, box: { x, y, cx: w, cy: h } }] as const];
  });
  return new Map(present);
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

/**
 * The icons that new entries have from their neighbours, and for which the agent now draws something else. Icons that all
 * entries share stay, since they may be the ground for a number.
 */
export function replacedIcons(rows: readonly Row[], { page, sent, deleted }: Batch): NodeInfo[] {
  const nodes = nodeIndex(page);
  const imageOf = ({ id }: NodeInfo) => {
    const node = nodes.get(id);
    return node?.type === "picture" ? node.dataUrl : undefined;
  };
  const drawn = boxesOf(sent).filter(([{ op, paragraphs }]) => op !== "addElement" || textOf(paragraphs).trim());
  const replaced = rows.flatMap(({ slots }) =>
    slots.flatMap((slot) => {
      const icons = slot.flatMap((part) => (part && imageOf(part.info) ? part.info : []));
      const isCopy = (icon: NodeInfo) => icons.filter((other) => imageOf(other) === imageOf(icon)).length === 2;
      const isCovered = (icon: NodeInfo) => drawn.some(([, box]) => centreInside(box, icon) && centreInside(icon, box));
      return icons.length > 2 ? icons.filter((icon) => !deleted.has(icon) && isCopy(icon) && isCovered(icon)) : [];
    }),
  );
  return [...new Set(replaced)];
}
