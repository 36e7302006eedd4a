/** Moves what a page has to where it belongs in a row that has other entries, or other places, than before. */
import { sumOf } from "../../../shared/index.ts";
import { bestBy, bottomOf, hasText, type NodeInfo, rightOf, roomOf } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { type Batch, boxNow, copying, isPicture, membersOf, placing } from "./batch.ts";
import { type Drawn, leavesOf } from "./joining.ts";
import { type EntryNumbers, headingAt, numberedHeadings } from "./numbers.ts";
import { type Places, placeBeside, placeInGap } from "./places.ts";
import { partsOf, type Row } from "./row.ts";
import { isNear, middleOf, type Part, turned } from "./series.ts";
import type { EntryText } from "./sizes.ts";
import type { Slot } from "./slots.ts";

/** In px: smaller differences can't be seen. */
const SAME_PX = 1;

/** An entry that a row has after the batch. */
export interface Entry {
  /** Its index in the row. For a new entry, that of the one which is copied. */
  readonly at: number;
  /** The ops that draw it, if it is new. */
  readonly drawn?: readonly Drawn[] | undefined;
}

/** A row with the entries that it has after the batch, in their order, and with their places. */
export interface NewRow extends Places {
  readonly row: Row;
  readonly batch: Batch;
  readonly entries: readonly Entry[];
  /** Whether the elements stay where the agent has put them. */
  readonly isAsSent: boolean;
  readonly numbers: EntryNumbers | undefined;
}

/** The parts of an entry, and what only this entry has. */
export function elementsOf(row: Row, at: number): Part[] {
  return [...partsOf(row, at), ...row.extras.flatMap(([entry, part]) => (entry === at ? part : []))];
}

/**
 * The box on the page that an element gets in the entry with this index. `info` is the part itself, or a member of the
 * group which the part is.
 */
export function boxAt(next: NewRow, part: Part, info: NodeInfo, index: number): PxRect {
  return turned(boxAlong(next, part, info, index), next.row.axis);
}

function boxAlong(next: NewRow, part: Part, info: NodeInfo, index: number): PxRect {
  const { row, batch, entries, places, isAsSent } = next;
  const { at = 0, drawn } = entries[index] ?? {};
  const from = row.entries[at] ?? part.box;
  const place = places[index] ?? from;
  if (drawn && isAsSent) {
    // The new entry is like its model, which the agent may have changed.
    const model = entries.findIndex((entry) => entry.at === at && !entry.drawn);
    const box = boxAlong(next, part, info, model);
    const { x, y } = places[model] ?? place;
    return { ...box, x: box.x + place.x - x, y: box.y + place.y - y + turnOf(row, part, at, index) };
  }
  const own = isAsSent ? batch.moved.get(info) : undefined;
  if (own) return turned(own, row.axis);
  const icons = (hasText(info) || isPicture(info)) && !row.axis.isColumn ? leavesOf(row, at, batch) : [];
  const box = placeBeside(
    turned(roomOf(info), row.axis),
    icons.filter((leaf) => isPicture(leaf.info)).map((leaf) => turned(roomOf(leaf.info), row.axis)),
    from,
    place,
    isPicture(info),
  );
  if (row.rise !== 0) return onStep(row, part, at, box, place.y - from.y);
  return { ...box, y: box.y + place.y - from.y + (isAsSent ? 0 : turnOf(row, part, at, index)) };
}

/** The box of an element whose entry has become a lower or higher step. */
function onStep({ slots, isGrounded }: Row, part: Part, at: number, box: PxRect, lower: number): PxRect {
  const [mains] = slots;
  if (isGrounded && mains[at] === part) return { ...box, y: box.y + lower, h: box.h - lower };
  // The words below the columns stay level.
  const [first, second] = slots.find((slot) => slot[at] === part) ?? mains;
  const isLevel = first !== undefined && second !== undefined && isNear(first.box.y, second.box.y);
  return isLevel ? box : { ...box, y: box.y + lower };
}

/** How far a part moves to the other side of a row whose entries alternate, if its entry gets another place in it. */
function turnOf({ slots, alternates, axis }: Row, part: Part, at: number, index: number): number {
  // In a column, the elements at the left often mirror those at the right, so that each entry keeps its side.
  if (!alternates || axis.isColumn || (index - at) % 2 === 0) return 0;
  const slot = slots.find((each) => each[at] === part) ?? slots[0];
  const [own, peer] = [slot[at]?.box, slot.find((each, place) => each && (place - at) % 2 !== 0)?.box];
  if (!own || !peer) return 0;
  // Texts of different heights end at the same line above the middle, and begin at the same line below it.
  return peer.y < own.y ? bottomOf(peer) - bottomOf(own) : peer.y - own.y;
}

/** Moves the entries that the row keeps, unless the agent has done so. */
export function movedEntries(next: NewRow): OpRecord[] {
  const { row, batch, entries } = next;
  return entries.flatMap(({ at, drawn }, index) => {
    if (drawn) return [];
    return elementsOf(row, at).flatMap((part) => {
      const { info } = part;
      const box = boxAt(next, part, info, index);
      if (batch.deleted.has(info) || isSame(box, boxNow(info, batch))) return [];
      const own = placing(batch, info, box, { el: info.id });
      if (isSame({ ...box, x: info.x, y: info.y }, info)) return [own];
      // A group stretches its members, such as round icons.
      const members = membersOf(info, batch).map((member) =>
        placing(batch, member, boxAt(next, part, member, index), { el: member.id, group: info.id }),
      );
      return [own, ...members];
    });
  });
}

function isSame(one: PxRect, other: PxRect): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(one[side] - other[side]) < SAME_PX);
}

/** The texts of the entries that the row keeps. */
export function keptTexts(next: NewRow): EntryText[] {
  const { row, batch, entries } = next;
  return entries.flatMap(({ at, drawn }, index) =>
    (drawn ? [] : leavesOf(row, at, batch))
      .filter(({ info }) => hasText(info) && !batch.deleted.has(info))
      .map(({ info, part, role }) => {
        const address = { el: info.id, group: info.groupId };
        return { role, info, box: boxAt(next, part, info, index), address };
      }),
  );
}

export function deletion({ id }: NodeInfo, { slide }: Batch): OpRecord {
  return { op: "deleteElement", target: { slide, el: id } };
}

/** Keeps a link between all neighbouring entries. Those that are left over go, and new ones are copies. */
export function linkChanges(next: NewRow): OpRecord[] {
  const { row, batch, entries, places, columns, isAsSent } = next;
  const { page, deleted, moved } = batch;
  const gaps = places.slice(1).flatMap((_, gap) => ((gap + 1) % columns === 0 ? [] : gap));
  return row.links.flatMap((slot, kind) => {
    const left = slot.flatMap((link, from) => (link && !deleted.has(link.info) ? [{ link, from }] : []));
    const open = new Set(gaps);
    const filled = new Map<(typeof left)[number], number>();
    const fill = (own: (typeof left)[number], gap: number | undefined) => {
      if (gap === undefined || filled.has(own) || !open.delete(gap)) return;
      filled.set(own, gap);
    };
    for (const own of left) fill(own, own.from);
    for (const own of left) fill(own, [...open][0]);
    // Links are between the elements whose gap they fill best, such as circles that have wider texts below them.
    const lacking = (parts: Slot) =>
      sumOf(
        left.map(({ link, from }) => {
          const [before, after] = [parts[from]?.box, parts[from + 1]?.box];
          return before && after ? Math.abs(after.x - rightOf(before) - link.box.w) : Number.POSITIVE_INFINITY;
        }),
      );
    const joined = bestBy(row.slots, (parts) => -lacking(parts)) ?? row.slots[0];
    const joinedAt = (index: number) => {
      const part = joined[entries[index]?.at ?? 0];
      return part && boxAlong(next, part, part.info, index);
    };
    const boxIn = ({ link, from }: (typeof left)[number], gap: number) => {
      // If the agent has moved the link, it belongs to the gap in which it is now.
      const own = isAsSent ? moved.get(link.info) : undefined;
      const [before, after] = own ? [joinedAt(from), joinedAt(from + 1)] : [joined[from]?.box, joined[from + 1]?.box];
      const [place, following] = [joinedAt(gap), joinedAt(gap + 1)];
      if (!before || !after || !place || !following) return turned(link.box, row.axis);
      const box = placeInGap(own ? turned(own, row.axis) : link.box, [before, after], [place, following]);
      const y = (places[gap]?.y ?? 0) - ((own ? places : row.entries)[from]?.y ?? 0);
      return turned({ ...box, y: box.y + y }, row.axis);
    };
    const model = [...filled.keys()].at(-1);
    return [
      ...left.flatMap((own) => {
        const gap = filled.get(own);
        const { info } = own.link;
        if (gap === undefined) return deletion(info, batch);
        const box = boxIn(own, gap);
        const isOpen = !(isAsSent && moved.has(info)) && !isSame(box, boxNow(info, batch));
        return isOpen ? placing(batch, info, box, { el: info.id }) : [];
      }),
      ...[...open].flatMap((gap) => {
        // In a row that alternates, the links do so as well.
        const own = row.alternates ? ([...filled.keys()].find(({ from }) => (from - gap) % 2 === 0) ?? model) : model;
        if (!own) return [];
        const { info } = own.link;
        const clientRef = `link-${page.slideId}-${info.id}-${kind}-${gap}`;
        const box = boxIn(own, gap);
        return [copying(batch, info, box, clientRef), placing(batch, info, box, { el: `@${clientRef}` })];
      }),
    ];
  });
}

/** Lets lines and panels along the row end where they ended before: at the middle of an entry, or beside the last one. */
export function spanChanges({ row, batch, places, columns }: NewRow): OpRecord[] {
  const [first, last] = [row.entries[0], row.entries[row.columns - 1]];
  const [newFirst, newLast] = [places[0], places[Math.min(columns, places.length) - 1]];
  if (!first || !last || !newFirst || !newLast) return [];
  const follow = (x: number, from: PxRect, to: PxRect) => {
    if (x > from.x + SAME_PX && x < rightOf(from) - SAME_PX) return x + middleOf(to) - middleOf(from);
    return x <= from.x + SAME_PX ? x + to.x - from.x : x + rightOf(to) - rightOf(from);
  };
  return row.spans.flatMap(({ info, box }) => {
    const isWhole = box.x < rightOf(first) && rightOf(box) > last.x;
    if (!isWhole || batch.moved.has(info) || batch.deleted.has(info)) return [];
    const x = follow(box.x, first, newFirst);
    const end = follow(rightOf(box), last, newLast);
    // What already reaches a new last entry only has to extend beyond it as far as it begins before the first one.
    const needed = Math.max(rightOf(box), middleOf(newLast) + middleOf(newFirst) - x);
    const isLongEnough = rightOf(box) >= middleOf(newLast);
    const place = turned({ ...box, x, w: (isLongEnough ? Math.min(end, needed) : end) - x }, row.axis);
    return isSame(place, boxNow(info, batch)) ? [] : placing(batch, info, place, { el: info.id });
  });
}

/** Counts the entries anew. */
export function renumbered({
  row,
  batch,
  entries,
  numbers,
}: Pick<NewRow, "row" | "batch" | "entries" | "numbers">): OpRecord[] {
  const headings = numbers
    ? undefined
    : numberedHeadings(row.entries.map((_, at) => leavesOf(row, at, batch).map(({ info }) => info)));
  return entries.flatMap(({ at, drawn }, place) => {
    const heading = headings?.[at];
    const info = numbers?.infos[at] ?? heading;
    const text = heading ? headingAt(heading, place) : numbers?.textAt(place);
    if (!info || drawn || info.text.trim() === text || batch.deleted.has(info)) return [];
    // The agent may have given a heading other words.
    if (heading && batch.sent.some((op) => op.op === "setText" && targetOf(op).el === info.id)) return [];
    const { id, groupId } = info;
    const target = { slide: batch.slide, el: id };
    return { op: "setText", target, ...(groupId && { group: groupId }), paragraphs: [{ runs: [{ text }] }] };
  });
}
