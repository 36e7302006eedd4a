/** Keeps one arrow or line between all neighbouring entries of a row, also where an agent has drawn it itself. */
import { sumOf } from "../../../shared/index.ts";
import { bestBy, hasText, type NodeInfo, nodeIndex, rightOf } from "../../analysis/index.ts";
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
import { hasWords, isEqualsSign, middleOf, type Part, SAME_PX, turned } from "./series.ts";
import { gapBetween, type Slot } from "./slots.ts";
import { along, angleBetween, wayFrom } from "./ways.ts";

/** In px: the maximum distance between the end of an attached line and the shape's connection site. */
const ATTACHED_PX = 2;
const PLUS = "+";
/** How far from the middle between two entries an agent may draw their link, relative to the distance between these. */
const BETWEEN = 0.3;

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
  const { row, batch, isAsSent } = next;
  const ops = new Map<OpRecord, OpRecord>();
  const gone: NodeInfo[] = [];
  const shaping = kindsOfLinks(next).flatMap(({ slot, gaps, models, isReturning }, kind) => {
    const left = slot.flatMap((link, from) => (link && !batch.deleted.has(link.info) ? [{ link, from }] : []));
    const likes = left.length > 0 ? left : models;
    const { slot: joined, ends } = joinedBy(next, likes);
    if (isReturning && !ends) return [];
    const sent = new Map<number, OpRecord>();
    for (const gap of gaps) {
      const op = sentInGap(next, likes, gap, [...ops.keys(), ...sent.values()]);
      if (op) sent.set(gap, op);
    }
    const open = gaps.filter((gap) => !sent.has(gap));
    const filled = filledGaps(next, left, open);
    gone.push(...left.filter((own) => ![...filled.values()].includes(own)).map(({ link }) => link.info));
    return gaps.flatMap((gap) => {
      const own = filled.get(gap);
      // In a row that alternates, the links do so as well.
      const inTurn = row.alternates
        ? left.find(({ from }) => (from - gap) % 2 === 0)
        : left.findLast((each) => angleTo(next, each, gap) === 0);
      const model = own ?? inTurn ?? likes.at(-1);
      if (!model) return [];
      const { info } = model.link;
      const now = [...filled].find(([, each]) => each === model)?.[0];
      const box = boxInGap(next, model, gap, joined, now);
      const attached = ends && attaching(next, ends, gap, joined, nameOf);
      const angle = angleTo(next, model, gap);
      const placed = (el: string) =>
        attached ? { ...attached, target: { slide: batch.slide, el } } : turning(batch, info, box, angle, el);
      if (own) {
        const isBetweenOthers = [0, 1].some((side) => {
          const { at, drawn } = next.entries[gap + side] ?? {};
          return drawn !== undefined || at !== own.from + side;
        });
        const isOpen = !(isAsSent && batch.moved.has(info)) && (angle !== 0 || !isSame(box, boxNow(info, batch)));
        return isOpen || (attached && isBetweenOthers) ? placed(info.id) : [];
      }
      const op = sent.get(gap);
      const clientRef = String(op?.clientRef ?? `link-${batch.page.slideId}-${info.id}-${kind}-${gap}`);
      const copy = copying(batch, info, box, clientRef);
      if (op) ops.set(op, { ...copy, offset: offsetOf(box) });
      const target = { slide: batch.slide, el: `@${clientRef}` };
      const sign = left.length > 0 ? [] : [{ op: "setText", target, paragraphs: [{ runs: [{ text: PLUS }] }] }];
      return [...(op ? [] : [copy]), placed(target.el), ...sign];
    });
  });
  // What is left over is a model for new links until these are there.
  return { ops, shaping: [...shaping, ...gone.map((info) => deletion(info, batch))], gone };
}

/** Links that are alike. */
interface LinkKind {
  readonly slot: Slot;
  /** The gaps in which they belong. */
  readonly gaps: readonly number[];
  /** Others that are copied if there are none yet. */
  readonly models: readonly Link[];
  /** Whether they lead from the end of a line back to the beginning of the next one. */
  readonly isReturning?: boolean;
}

/**
 * The links of each kind with the gaps in which they belong: all between neighbours of a line, or those from the end of
 * a line to the next one, or both if the row turns. In a sum, the equals sign stays beside the total.
 */
function kindsOfLinks({ row, entries, places, columns }: NewRow) {
  const isLineEnd = (at: number, length: number) => !row.turns && (at + 1) % length === 0;
  const all = places.slice(1).map((_, gap) => gap);
  const total = entries.findIndex(({ at, drawn }) => at === row.total && !drawn);
  return row.links.flatMap((slot): LinkKind[] => {
    const isReturning = slot.every((part, at) => !part || isLineEnd(at, row.columns));
    const gaps = all.filter((gap) => isLineEnd(gap, columns) === isReturning);
    if (row.total === undefined) return [{ slot, gaps, models: [], isReturning }];
    const isBesideTotal = (gap: number) => gap === Math.max(0, total - 1) && total >= 0;
    // Where nothing was added up yet, the first plus sign is written like the equals sign.
    const models = slot.flatMap((link, from) => (link && hasText(link.info) ? [{ link, from }] : []));
    return [false, true].map((isEquals) => ({
      slot: slot.map((part) => (part && isEqualsSign(part) === isEquals ? part : undefined)),
      gaps: gaps.filter((gap) => isBesideTotal(gap) === isEquals),
      models: isEquals ? [] : models,
    }));
  });
}

/** The degrees by which a link is turned to lead through another gap. */
function angleTo({ row, columns }: Pick<NewRow, "row" | "columns">, { from }: Pick<Link, "from">, gap: number): number {
  return angleBetween(wayFrom(from, row), wayFrom(gap, { columns, turns: row.turns }));
}

/** The op that gives a link its box on the page after it was turned. */
function turning(batch: Batch, info: NodeInfo, box: PxRect, angle: number, el: string): OpRecord {
  if (angle === 0) return placing(batch, info, box, { el });
  const rotation = (info.rotation + angle) % 360;
  const { w, h } = rotation % 180 === 0 ? box : { w: box.h, h: box.w };
  return placing(batch, { ...info, rotation, w, h }, box, { el });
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
        const way = wayFrom(from, row);
        const [place, next] = [before, after].map((part) => along(turned(boxNow(part.info, batch), row.axis), way));
        if (!place || !next || next.x < rightOf(place)) continue;
        const [own, one, other] = [link.box, before.box, after.box].map((box) => along(box, way)) as Three;
        const box = placeInGap(own, [one, other], [place, next]);
        const level = levelIn(row);
        const y = box.y + level(place) - level(one);
        following.set(link.info, turned(along({ ...box, y }, way), row.axis));
      }
    }
  }
  return following;
}

type Three = [PxRect, PxRect, PxRect];

/** How to measure the level of an entry. In a row that turns, entries become narrower beside links that lead down. */
function levelIn({ turns }: Row): (box: PxRect) => number {
  return ({ y, h }) => (turns ? y + h / 2 : y);
}

/** The link that stays in each gap: one of an entry that is beside the gap, or else any that is left over. */
function filledGaps(next: NewRow, left: readonly Link[], gaps: readonly number[]): Map<number, Link> {
  const { row, entries } = next;
  const filled = new Map<number, Link>();
  const fill = (own: Link, gap: number | undefined) => {
    if (gap !== undefined && gaps.includes(gap) && !filled.has(gap) && ![...filled.values()].includes(own))
      filled.set(gap, own);
  };
  const placeOf = (at: number) => entries.findIndex((entry) => entry.at === at && !entry.drawn);
  if (row.turns) {
    // Arrows stay as they point.
    const isInWay = (own: Link, gap: number) => angleTo(next, own, gap) === 0 && !filled.has(gap);
    for (const own of left) if (isInWay(own, own.from)) fill(own, own.from);
    for (const own of left)
      fill(
        own,
        gaps.find((gap) => isInWay(own, gap)),
      );
  } else {
    for (const own of left) fill(own, placeOf(own.from));
    for (const own of left) fill(own, placeOf(own.from + 1) - 1);
  }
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
        const way = wayFrom(from, row);
        const [own, before, after] = [link.box, standingAt(row, slot, from), standingAt(row, slot, from + 1)].map(
          (box) => along(box, way),
        ) as Three;
        return Math.abs(after.x - rightOf(before) - own.w) + gapBetween(own, before);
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
  const { row, batch, places, columns, isAsSent } = next;
  // If the agent has moved the link, it is already beside other places.
  const own = isAsSent ? batch.moved.get(link.info) : undefined;
  const way = wayFrom(gap, { columns, turns: row.turns });
  const itsWay = own ? wayFrom(now, { columns, turns: row.turns }) : wayFrom(from, row);
  const [before, after] = [0, 1].map((side) => {
    const box = own ? placeOf(next, joined, now + side) : standingAt(row, joined, from + side);
    return box && along(box, itsWay);
  });
  const [place, following] = [gap, gap + 1].map((at) => {
    const box = placeOf(next, joined, at);
    return box && along(box, way);
  });
  if (!before || !after || !place || !following) return turned(link.box, row.axis);
  const level = levelIn(row);
  const [start, to] = [(own ? places[now] : row.entries[from]) ?? link.box, places[gap] ?? link.box];
  const box = placeInGap(along(own ? turned(own, row.axis) : link.box, itsWay), [before, after], [place, following]);
  const y = box.y + level(along(to, way)) - level(along(start, itsWay));
  return turned(along({ ...box, y }, way), row.axis);
}

/** Where a line is attached: at a connection site of the entry before its gap, or of the one after it. */
interface Attachment {
  readonly side: 0 | 1;
  readonly site: ReturnType<typeof connectionSitesOf>[number];
  /** The index of the entry before the link that shows it. */
  readonly from: number;
}

/** Where the links begin and end on the elements of a slot. Undefined if they aren't attached to these. */
function attachmentOf(slot: Slot, left: readonly Link[], { page }: Batch): readonly Attachment[] | undefined {
  const nodes = nodeIndex(page);
  const ends = left.map(({ link, from }) =>
    (link.ends ?? []).map((point) =>
      ([0, 1] as const).flatMap((side): Attachment[] => {
        const info = slot[from + side]?.info;
        const shape = info && nodes.get(info.id);
        if (!info || !shape || !isShapeNode(shape)) return [];
        const site = connectionSitesOf(shape.presetGeometry).find(
          (each) =>
            Math.abs(info.x + each.x * info.w - point.x) <= ATTACHED_PX &&
            Math.abs(info.y + each.y * info.h - point.y) <= ATTACHED_PX,
        );
        return site ? [{ side, site, from }] : [];
      }),
    ),
  );
  // The links of a row are attached alike. Where a shape has gone, the others show how.
  const [start, end] = [0, 1].map((at) => ends.flatMap((own) => own[at] ?? [])[0]);
  return start && end && start.side !== end.side ? [start, end] : undefined;
}

/** Attaches a link to the entries beside its gap. Otherwise, it would go back to others as soon as these are moved. */
function attaching(next: NewRow, attachment: readonly Attachment[], gap: number, joined: Slot, nameOf: NameOf) {
  const ends = attachment.flatMap(({ side, site: its, from }) => {
    const index = gap + side;
    const { at = 0, drawn } = next.entries[index] ?? {};
    const part = joined[at];
    const targetId = part && (drawn ? `@${nameOf(part, index)}` : part.info.id);
    if (!part || !targetId) return [];
    const site = siteAfter(its, angleTo(next, { from }, gap), part, next.batch);
    const { x, y, w, h } = boxAt(next, part, part.info, index);
    const point = emuBox(next.batch.page, { x: x + site.x * w, y: y + site.y * h, w: 0, h: 0 });
    return [{ point: { x: point.x, y: point.y }, glue: { targetId, idx: site.idx } }];
  });
  const [start, end] = ends;
  return start && end
    ? { op: "setConnectorEndpoints", p1: start.point, p2: end.point, start: start.glue, end: end.glue }
    : undefined;
}

/** The connection site where a link ends that is turned about the shape, such as the lower one instead of the right one. */
function siteAfter(site: Attachment["site"], angle: number, { info }: Part, { page }: Batch): Attachment["site"] {
  const node = nodeIndex(page).get(info.id);
  if (angle === 0 || !node || !isShapeNode(node)) return site;
  const [right, down] = [site.x - 0.5, site.y - 0.5];
  const [x, y] = { 90: [-down, right], 180: [-right, -down], 270: [down, -right] }[angle] ?? [right, down];
  const sites = connectionSitesOf(node.presetGeometry);
  return bestBy(sites, (each) => -Math.hypot(each.x - 0.5 - (x ?? 0), each.y - 0.5 - (y ?? 0))) ?? site;
}

/** The agent's op that draws a link like those of the row into this gap. */
function sentInGap(next: NewRow, left: readonly Link[], gap: number, taken: readonly OpRecord[]): OpRecord | undefined {
  const { row, batch, entries, columns } = next;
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
      (row.turns
        ? isOnWay(next, gap, own) && left.some((each) => isLike(op, each))
        : own.w <= after - before &&
          middleOf(own) > before &&
          middleOf(own) < after &&
          left.some((each) => isLike(op, each) && isInLine(each)))
    );
  });
  return sent?.[0];
}

/** Whether an agent has drawn a box between two entries of a row that turns, where these are before they are spaced. */
function isOnWay({ row, batch, entries }: NewRow, gap: number, box: PxRect): boolean {
  const [first] = row.entries;
  const [from, to] = [gap, gap + 1].map((index) => {
    const { at = 0, drawn: [own] = [] } = entries[index] ?? {};
    const line = own?.line ?? lineOf(row, at);
    const x = own?.middle ?? middleNow(row, at, batch);
    return { x, y: (first ? first.y + first.h / 2 : 0) + line * row.lineDistance };
  });
  if (!from || !to) return false;
  const far = Math.hypot(middleOf(box) - (from.x + to.x) / 2, box.y + box.h / 2 - (from.y + to.y) / 2);
  return far <= BETWEEN * Math.hypot(to.x - from.x, to.y - from.y);
}
