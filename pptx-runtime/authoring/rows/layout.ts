/** Moves what a page has to where it belongs in a row that has other entries, or other places, than before. */
import { bottomOf, hasText, type NodeInfo, rightOf, roomOf } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { type Batch, boxNow, isPicture, membersOf, placing } from "./batch.ts";
import { cropping, keepsProportions } from "./filling-pictures.ts";
import { fromEdge, gradedSlot, inOutline, levelBeside } from "./grades.ts";
import { type Drawn, type Leaf, leavesOf, lineOf, middleNow } from "./joining.ts";
import { type EntryNumbers, headingAt, numberedHeadings } from "./numbers.ts";
import { type Places, placeBeside, scaledIn, wouldCover } from "./places.ts";
import { partsOf, type Row } from "./row.ts";
import { hasWords, isNear, middleOf, type Part, turned } from "./series.ts";
import type { EntryText } from "./sizes.ts";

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
  const box = placedBox(next, part, info, index);
  const slot = info === part.info ? gradedSlot(next.row, part) : undefined;
  const own = next.isAsSent ? next.batch.moved.get(info) : undefined;
  const level = own ? undefined : levelBeside(next.row, part);
  if (level) return fromEdge(box, level.box, boxAlong(next, level, level.info, index));
  // An agent that gives an element another size has chosen it.
  if (!slot || (own && !isNear(turned(own, next.row.axis).h, part.box.h))) return box;
  const endAt = (end: number) => {
    const other = slot[next.entries[end]?.at ?? 0] ?? part;
    return placedBox(next, other, other.info, end);
  };
  return inOutline(next.row, slot, box, [endAt(0), endAt(next.entries.length - 1)], next.batch);
}

function placedBox(next: NewRow, part: Part, info: NodeInfo, index: number): PxRect {
  const { row, batch, entries, places, isAsSent } = next;
  const { at = 0, drawn } = entries[index] ?? {};
  const from = row.entries[at] ?? part.box;
  const place = places[index] ?? from;
  if (drawn && isAsSent) {
    // The new entry is like its model, which the agent may have changed.
    const model = entries.findIndex((entry) => entry.at === at && !entry.drawn);
    const box = placedBox(next, part, info, model);
    const { x, y } = places[model] ?? place;
    return { ...box, x: box.x + place.x - x, y: box.y + place.y - y + turnOf(row, part, at, index) };
  }
  const own = isAsSent ? batch.moved.get(info) : undefined;
  if (own) return turned(own, row.axis);
  const along = turned(roomOf(info), row.axis);
  if (place.w < from.w && !keepsProportions(info, batch) && wouldCover(partsOf(row, at), from, place)) {
    const box = scaledIn(along, from, place);
    return { ...box, y: box.y + place.y - from.y };
  }
  const isFixed = keepsProportions(info, batch) || standsForPicture(row, part, batch);
  const icons = (hasText(info) || isPicture(info, batch)) && !row.axis.isColumn ? leavesOf(row, at, batch) : [];
  const placed = placeBeside(
    along,
    icons.filter((leaf) => keepsProportions(leaf.info, batch)).map((leaf) => turned(roomOf(leaf.info), row.axis)),
    from,
    place,
    isFixed,
  );
  const lead = isFixed && !row.axis.isColumn ? textInLine(row, along, at, batch) : undefined;
  const box = lead ? { ...placed, x: placeBeside(lead, [], from, place, false).x } : placed;
  if (row.rise !== 0) return onStep(row, part, at, box, place.y - from.y);
  return { ...box, y: box.y + place.y - from.y + (isAsSent ? 0 : turnOf(row, part, at, index)) };
}

/** Whether a shape is where the other entries have a picture that keeps its proportions, such as a circle with initials. */
function standsForPicture({ slots }: Row, part: Part, batch: Batch): boolean {
  const slot = slots.find((each) => each.includes(part)) ?? [];
  return slot.some((peer) => peer?.info.type === "picture" && keepsProportions(peer.info, batch));
}

/** The text of an entry that begins where a picture above or below it does. */
function textInLine(row: Row, picture: PxRect, at: number, batch: Batch): PxRect | undefined {
  return leavesOf(row, at, batch)
    .filter(({ info }) => hasWords(info) && !info.fill && info.align !== "center")
    .map(({ info }) => turned(roomOf(info), row.axis))
    .find(
      (box) => Math.abs(box.x - picture.x) <= SAME_PX && (box.y >= bottomOf(picture) || bottomOf(box) <= picture.y),
    );
}

/** The box along the row that an element would have in the place where the agent has drawn its new entry. */
export function boxAsSent({ row, batch, entries }: NewRow, { part, info }: Leaf, index: number): PxRect {
  const { at = 0, drawn: [first] = [] } = entries[index] ?? {};
  const box = turned(boxNow(info, batch), row.axis);
  if (!first) return box;
  const lower = (first.line - lineOf(row, at)) * row.lineDistance + (index - at) * row.rise;
  const x = box.x + first.middle - middleNow(row, at, batch);
  return { ...box, x, y: box.y + lower + turnOf(row, part, at, index) };
}

/** The box of an element whose entry has become a lower or higher step. */
function onStep({ slots, isGrounded }: Row, part: Part, at: number, box: PxRect, lower: number): PxRect {
  const [mains] = slots;
  // In a group, a heading at the top only moves.
  const isOnGround = isNear(bottomOf(box), bottomOf(part.box));
  if (isGrounded && mains[at] === part && isOnGround) return { ...box, y: box.y + lower, h: box.h - lower };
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
  const other = slot.find((each, place) => each && (place - at) % 2 !== 0);
  const [own, peer] = [slot[at], other].map((each) => each && turned(roomOf(each.info), axis));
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
      const own = [placing(batch, info, box, { el: info.id }), ...cropping(batch, info, box, { el: info.id })];
      if (isSame({ ...box, x: info.x, y: info.y }, info)) return own;
      // A group stretches its members, such as round icons.
      const members = membersOf(info, batch).flatMap((member) => {
        const [place, address] = [boxAt(next, part, member, index), { el: member.id, group: info.id }];
        return [placing(batch, member, place, address), ...cropping(batch, member, place, address)];
      });
      return [...own, ...members];
    });
  });
}

export function isSame(one: PxRect, other: PxRect): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(one[side] - other[side]) < SAME_PX);
}

/** The texts of the entries that the row keeps. */
export function keptTexts(next: NewRow): EntryText[] {
  const { row, batch, entries } = next;
  return entries.flatMap(({ at, drawn }, index) =>
    (drawn ? [] : leavesOf(row, at, batch))
      .filter(({ info }) => hasWords(info) && !batch.deleted.has(info))
      .map(({ info, part, role }) => {
        const address = { el: info.id, group: info.groupId };
        return { role, info, box: boxAt(next, part, info, index), address };
      }),
  );
}

export function deletion({ id }: NodeInfo, { slide }: Batch): OpRecord {
  return { op: "deleteElement", target: { slide, el: id } };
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

/** The headings of the entries if these are counted in them. */
export function headingsIn(row: Row, batch: Batch): NodeInfo[] | undefined {
  return numberedHeadings(row.entries.map((_, at) => leavesOf(row, at, batch).map(({ info }) => info)));
}

/** Counts the entries anew. */
export function renumbered({
  row,
  batch,
  entries,
  numbers,
}: Pick<NewRow, "row" | "batch" | "entries" | "numbers">): OpRecord[] {
  const headings = numbers ? undefined : headingsIn(row, batch);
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
