/** Keeps one arrow or line between all neighbouring entries of a row, also where an agent has drawn it itself. */
import { sumOf } from "../../../shared/index.ts";
import { bestBy, type NodeInfo, nodeIndex, rightOf } from "../../analysis/index.ts";
import { connectionSitesOf, LINE_KINDS } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { emuBox } from "../node-ops.ts";
import { type Batch, batchOf, boxNow, copying, offsetOf, placing } from "./batch.ts";
import { lineOf, middleNow } from "./joining.ts";
import { boxAt, deletion, isSame, type NewRow } from "./layout.ts";
import { placeInGap } from "./places.ts";
import { type Row, rowsOn } from "./row.ts";
import { hasWords, middleOf, type Part, SAME_PX, turned } from "./series.ts";
import { gapBetween, type Slot } from "./slots.ts";

/** In px: the maximum distance between the end of an attached line and the shape's connection site. */
const ATTACHED_PX = 2;

export interface LinkChanges {
  /** What the agent's ops become that draw a link. */
  readonly ops: ReadonlyMap<OpRecord, OpRecord>;
  readonly shaping: readonly OpRecord[];
  /** The links that are left over. */
  readonly gone: readonly NodeInfo[];
}

/** How ops name an element of a new entry. */
export type NameOf = (part: Part, index: number) => string;

interface Link {
  readonly link: Part;
  /** The index of the entry before it. */
  readonly from: number;
}

/** Keeps a link between all neighbouring entries. Those that are left over go, and new ones are copies. */
export function linkChanges(next: NewRow, nameOf: NameOf = (part) => part.info.id): LinkChanges {
  const { row, batch, places, columns, isAsSent } = next;
  const gaps = places.slice(1).flatMap((_, gap) => ((gap + 1) % columns === 0 ? [] : gap));
  const ops = new Map<OpRecord, OpRecord>();
  const gone: NodeInfo[] = [];
  const shaping = row.links.flatMap((slot, kind) => {
    const left = slot.flatMap((link, from) => (link && !batch.deleted.has(link.info) ? [{ link, from }] : []));
    const { slot: joined, ends } = joinedBy(next, left);
    const sent = new Map<number, OpRecord>();
    for (const gap of gaps) {
      const op = sentInGap(next, left, gap, [...ops.keys(), ...sent.values()]);
      if (op) sent.set(gap, op);
    }
    const open = gaps.filter((gap) => !sent.has(gap));
    const filled = filledGaps(next, left, open);
    gone.push(...left.filter((own) => ![...filled.values()].includes(own)).map(({ link }) => link.info));
    return gaps.flatMap((gap) => {
      const own = filled.get(gap);
      // In a row that alternates, the links do so as well.
      const inTurn = row.alternates ? left.find(({ from }) => (from - gap) % 2 === 0) : undefined;
      const model = own ?? inTurn ?? left.at(-1);
      if (!model) return [];
      const { info } = model.link;
      const now = [...filled].find(([, each]) => each === model)?.[0];
      const box = boxInGap(next, model, gap, joined, now);
      const attached = ends && attaching(next, ends, gap, joined, nameOf);
      const placed = (el: string) =>
        attached ? { ...attached, target: { slide: batch.slide, el } } : placing(batch, info, box, { el });
      if (own) {
        const isBetweenOthers = [0, 1].some((side) => next.entries[gap + side]?.at !== own.from + side);
        const isOpen = !(isAsSent && batch.moved.has(info)) && !isSame(box, boxNow(info, batch));
        return isOpen || (attached && isBetweenOthers) ? placed(info.id) : [];
      }
      const op = sent.get(gap);
      const clientRef = String(op?.clientRef ?? `link-${batch.page.slideId}-${info.id}-${kind}-${gap}`);
      const copy = copying(batch, info, box, clientRef);
      if (op) ops.set(op, { ...copy, offset: offsetOf(box) });
      return [...(op ? [] : [copy]), placed(`@${clientRef}`)];
    });
  });
  // What is left over is a model for new links until these are there.
  return { ops, shaping: [...shaping, ...gone.map((info) => deletion(info, batch))], gone };
}

/** The rows whose entries a batch moves. */
export function movedRows(sent: readonly OpRecord[], page: RenderSlide): Row[] {
  const { moved, infos } = batchOf(sent, page);
  return (moved.size > 0 ? rowsOn(page, infos) : []).filter(({ slots: [mains] }) =>
    mains.some((main) => main && moved.has(main.info)),
  );
}

/** The boxes of links after a batch that moves the entries beside them, but not the links themselves. */
export function followingLinks(
  rows: readonly Row[],
  sent: readonly OpRecord[],
  page: RenderSlide,
): Map<NodeInfo, PxRect> {
  const batch = batchOf(sent, page);
  const { moved, deleted } = batch;
  const following = new Map<NodeInfo, PxRect>();
  for (const row of rows) {
    for (const slot of row.links) {
      const left = slot.flatMap((link, from) => (link && !deleted.has(link.info) ? [{ link, from }] : []));
      const { slot: joined } = joinedBy({ row, batch }, left);
      for (const { link, from } of left) {
        const parts = [joined[from], joined[from + 1]];
        const isLeft = !moved.has(link.info) && parts.some((part) => part && moved.has(part.info));
        const [before, after] = parts.map((part) => part && !deleted.has(part.info) && part);
        if (!isLeft || !before || !after || following.has(link.info)) continue;
        const [place, next] = [before, after].map((part) => turned(boxNow(part.info, batch), row.axis));
        if (!place || !next || next.x < rightOf(place)) continue;
        const box = placeInGap(link.box, [before.box, after.box], [place, next]);
        following.set(link.info, turned({ ...box, y: box.y + place.y - before.box.y }, row.axis));
      }
    }
  }
  return following;
}

/** The link that stays in each gap: one of an entry that is beside the gap, or else any that is left over. */
function filledGaps({ entries }: NewRow, left: readonly Link[], gaps: readonly number[]): Map<number, Link> {
  const filled = new Map<number, Link>();
  const fill = (own: Link, gap: number | undefined) => {
    if (gap !== undefined && gaps.includes(gap) && !filled.has(gap) && ![...filled.values()].includes(own))
      filled.set(gap, own);
  };
  const placeOf = (at: number) => entries.findIndex((entry) => entry.at === at && !entry.drawn);
  for (const own of left) fill(own, placeOf(own.from));
  for (const own of left) fill(own, placeOf(own.from + 1) - 1);
  for (const own of left)
    fill(
      own,
      gaps.find((gap) => !filled.has(gap)),
    );
  return filled;
}

/**
 * The elements between which the links are: those to which they are attached, or else those whose gaps they fill best,
 * such as circles that have wider texts below them.
 */
function joinedBy({ row, batch }: Pick<NewRow, "row" | "batch">, left: readonly Link[]) {
  const attached = row.slots.flatMap((slot) => {
    const ends = attachmentOf(slot, left, batch);
    return ends ? { slot, ends } : [];
  })[0];
  if (attached) return attached;
  const lacking = (slot: Slot) =>
    sumOf(
      left.map(({ link, from }) => {
        const [before, after] = [standingAt(row, slot, from), standingAt(row, slot, from + 1)];
        return Math.abs(after.x - rightOf(before) - link.box.w) + gapBetween(link.box, before);
      }),
    );
  return { slot: bestBy(row.slots, (slot) => -lacking(slot)) ?? row.slots[0], ends: undefined };
}

/** The box of an entry's element. An agent may have deleted it already, but not the rest of the entry. */
function standingAt({ entries }: Row, slot: Slot, at: number): PxRect {
  const own = slot[at]?.box;
  const other = slot.findIndex(Boolean);
  const [box, from, to] = [slot[other]?.box, entries[other], entries[at]];
  if (own || !box || !from || !to) return own ?? to ?? { x: 0, y: 0, w: 0, h: 0 };
  return { ...box, x: box.x + to.x - from.x, y: box.y + to.y - from.y };
}

/** The box of an element along the row after the batch. */
function placeOf(next: NewRow, joined: Slot, index: number): PxRect | undefined {
  const part = joined[next.entries[index]?.at ?? 0];
  return part && turned(boxAt(next, part, part.info, index), next.row.axis);
}

/** `now` is the gap in which the link is after the batch, if it stays. */
function boxInGap(next: NewRow, { link, from }: Link, gap: number, joined: Slot, now = from): PxRect {
  const { row, batch, places, isAsSent } = next;
  // If the agent has moved the link, it is already beside other places.
  const own = isAsSent ? batch.moved.get(link.info) : undefined;
  const [before, after] = [0, 1].map((side) =>
    own ? placeOf(next, joined, now + side) : standingAt(row, joined, from + side),
  );
  const [place, following] = [gap, gap + 1].map((at) => placeOf(next, joined, at));
  if (!before || !after || !place || !following) return turned(link.box, row.axis);
  const box = placeInGap(own ? turned(own, row.axis) : link.box, [before, after], [place, following]);
  const y = (places[gap]?.y ?? 0) - ((own ? places[now] : row.entries[from])?.y ?? 0);
  return turned({ ...box, y: box.y + y }, row.axis);
}

/** Where a line is attached: at a connection site of the entry before its gap, or of the one after it. */
interface Attachment {
  readonly side: 0 | 1;
  readonly site: ReturnType<typeof connectionSitesOf>[number];
}

/** Where the links begin and end on the elements of a slot. Undefined if they aren't attached to these. */
function attachmentOf(slot: Slot, left: readonly Link[], { page }: Batch): readonly Attachment[] | undefined {
  const nodes = nodeIndex(page);
  const ends = left.map(({ link, from }) => {
    const node = nodes.get(link.info.id);
    const points = (node && isShapeNode(node) && link.info.rotation === 0 && node.line?.points) || [];
    return [points.slice(0, 2), points.slice(-2)].map(([x = Number.NaN, y = Number.NaN]) =>
      ([0, 1] as const).flatMap((side): Attachment[] => {
        const info = slot[from + side]?.info;
        const shape = info && nodes.get(info.id);
        if (!info || !shape || !isShapeNode(shape)) return [];
        const site = connectionSitesOf(shape.presetGeometry).find(
          (each) =>
            Math.abs(info.x + each.x * info.w - link.info.x - x) <= ATTACHED_PX &&
            Math.abs(info.y + each.y * info.h - link.info.y - y) <= ATTACHED_PX,
        );
        return site ? [{ side, site }] : [];
      }),
    );
  });
  // The links of a row are attached alike. Where a shape has gone, the others show how.
  const [start, end] = [0, 1].map((at) => ends.flatMap((own) => own[at] ?? [])[0]);
  return start && end && start.side !== end.side ? [start, end] : undefined;
}

/** Attaches a link to the entries beside its gap. Otherwise, it would go back to others as soon as these are moved. */
function attaching(next: NewRow, attachment: readonly Attachment[], gap: number, joined: Slot, nameOf: NameOf) {
  const ends = attachment.flatMap(({ side, site }) => {
    const index = gap + side;
    const { at = 0, drawn } = next.entries[index] ?? {};
    const part = joined[at];
    const targetId = part && (drawn ? `@${nameOf(part, index)}` : part.info.id);
    if (!part || !targetId) return [];
    const { x, y, w, h } = boxAt(next, part, part.info, index);
    const point = emuBox(next.batch.page, { x: x + site.x * w, y: y + site.y * h, w: 0, h: 0 });
    return [{ point: { x: point.x, y: point.y }, glue: { targetId, idx: site.idx } }];
  });
  const [start, end] = ends;
  return start && end
    ? { op: "setConnectorEndpoints", p1: start.point, p2: end.point, start: start.glue, end: end.glue }
    : undefined;
}

/** The agent's op that draws a link like those of the row into this gap. */
function sentInGap(
  { row, batch, entries, columns }: NewRow,
  left: readonly Link[],
  gap: number,
  taken: readonly OpRecord[],
): OpRecord | undefined {
  const nodes = nodeIndex(batch.page);
  const [before = 0, after = 0] = [entries[gap], entries[gap + 1]].map(
    (entry) => entry && (entry.drawn?.[0]?.middle ?? middleNow(row, entry.at, batch)),
  );
  const isLike = (op: OpRecord, { link }: Link) => {
    const node = nodes.get(link.info.id);
    const preset = node && isShapeNode(node) ? node.presetGeometry : undefined;
    return LINE_KINDS.has(String(op.kind)) || op.kind === preset || (op.kind === "textbox" && link.info.text !== "");
  };
  const sent = boxesOf(batch.sent).find(([op, box]) => {
    const own = turned(box, row.axis);
    const isInLine = ({ link, from }: Link) => {
      const lower = (Math.floor(gap / columns) - lineOf(row, from)) * row.lineDistance;
      return Math.abs(own.y + own.h / 2 - link.box.y - link.box.h / 2 - lower) <= SAME_PX + link.box.h / 2;
    };
    return (
      op.op === "addElement" &&
      !taken.includes(op) &&
      !hasWords({ text: textOf(op.paragraphs) }) &&
      own.w <= after - before &&
      middleOf(own) > before &&
      middleOf(own) < after &&
      left.some((each) => isLike(op, each) && isInLine(each))
    );
  });
  return sent?.[0];
}
