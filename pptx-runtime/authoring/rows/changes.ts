/**
 * Completes what agents add to a row of equal entries, and what they delete from it. A new entry is a copy of one that
 * is there, with the agent's words. What belonged to a deleted entry goes with it, and the others close the gap.
 */
import { groupBy } from "../../../shared/index.ts";
import {
  bestBy,
  centreInside,
  hasText,
  type NodeInfo,
  neighbours,
  rightOf,
  roomOf,
  unionRect,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { type Batch, batchOf, boxNow, copying, isPicture, membersOf, placing } from "./batch.ts";
import { type Drawn, drawnEntries, leavesOf, middleNow } from "./joining.ts";
import { type EntryNumbers, entryNumbers } from "./numbers.ts";
import { evenPlaces, placeIn, placeInGap } from "./places.ts";
import { middleOf, type Part, partsOf, type Row, rowsOn, turned } from "./row.ts";
import { type EntryText, onOneLine } from "./sizes.ts";
import { wordsFor } from "./words.ts";

/** The minimum distance between the middles of two entries, relative to their width. */
const APART = 0.6;
/** How much the distances in a row may differ, relative to the largest. */
const UNEVEN = 0.15;
/** The smallest distance between an entry and the page's edge, relative to the page, if an agent has chosen it. */
const MARGIN = 0.04;
/** In px: smaller differences can't be seen. */
const SAME_PX = 1;

export interface RowChanges {
  /** What the agent's ops become. Those that are missing stay as they were sent. */
  readonly ops: ReadonlyMap<OpRecord, OpRecord>;
  /** Ops that run before and after those of the agent, in the engine's units. */
  readonly making: readonly OpRecord[];
  readonly shaping: readonly OpRecord[];
  readonly notices: readonly string[];
}

/** An entry that the row has after the batch. */
interface Entry {
  /** Its index in the row. For a new entry, that of the one which is copied. */
  readonly at: number;
  readonly middle: number;
  readonly drawn?: readonly Drawn[];
}

/** A row with the entries that it has after the batch, from the first to the last, and with their boxes. */
interface NewRow {
  readonly row: Row;
  readonly batch: Batch;
  readonly entries: readonly Entry[];
  readonly places: readonly PxRect[];
  /** Whether the elements stay where the agent has put them. */
  readonly isAsSent: boolean;
  readonly numbers: EntryNumbers | undefined;
}

/** Completes a batch of ops for a page. `area` is the page's content area. */
export function rowChanges(sent: readonly OpRecord[], page: RenderSlide, area: PxRect): RowChanges {
  const batch = batchOf(sent, page);
  const taken = new Set<NodeInfo>();
  const rows = rowsOn(page, batch.infos).filter(({ slots, links }) => {
    const infos = [...slots, ...links].flatMap((slot) => slot.flatMap((part) => part?.info ?? []));
    const isFree = !infos.some((info) => taken.has(info));
    if (isFree) for (const info of infos) taken.add(info);
    return isFree;
  });
  const changes = rows.flatMap((row) => changesOf(row, batch, area) ?? []);
  return {
    ops: new Map(changes.flatMap(({ ops }) => [...ops])),
    making: changes.flatMap(({ making }) => making),
    shaping: changes.flatMap(({ shaping }) => shaping),
    notices: changes.flatMap(({ notices }) => notices),
  };
}

function changesOf(row: Row, batch: Batch, area: PxRect): RowChanges | undefined {
  const leaves = row.entries.map((_, at) => leavesOf(row, at, batch).map(({ info }) => info));
  const numbers = entryNumbers(leaves);
  const gone = goneEntries(row, batch, numbers);
  const left = row.entries.flatMap((_, at) => (gone.includes(at) ? [] : at));
  const added = left.length > 0 ? drawnEntries(row, left, batch) : [];
  if (left.length === 0 || gone.length + added.length === 0) return undefined;
  const entries: Entry[] = [
    ...left.map((at) => ({ at, middle: middleNow(row, at, batch) })),
    ...added.map((drawn) => {
      const middle = drawn[0]?.middle ?? 0;
      return { at: modelFor(row, left, middle, batch), middle, drawn };
    }),
  ].sort((a, b) => a.middle - b.middle);
  const room = roomFor(row, turned(area, row.isColumn), batch.page.widthPx);
  const asSent = placesAsSent(row, entries, batch, room);
  const isChosen = entries.length === 1 || gone.length <= added.length || left.some((at) => isMoved(row, at, batch));
  const isAsSent = asSent !== undefined && isChosen;
  const places = isAsSent ? asSent : evenPlaces(row, entries.length, room);
  const next: NewRow = { row, batch, entries, places, isAsSent, numbers };
  const copies = entries.flatMap((entry, place) => (entry.drawn ? copyOf(next, entry.drawn, place) : []));
  const leftovers = gone.flatMap((at) => elementsOf(row, at)).filter(({ info }) => !batch.deleted.has(info));
  return {
    ops: new Map(copies.flatMap(({ ops }) => [...ops])),
    making: copies.flatMap(({ making }) => making),
    shaping: [
      ...movedEntries(next),
      ...copies.flatMap(({ shaping }) => shaping),
      ...leftovers.map(({ info }) => deletion(info, batch)),
      ...linkChanges(next, gone),
      ...spanChanges(next),
      ...renumbered(next),
      ...onOneLine([...keptTexts(next), ...copies.flatMap(({ texts }) => texts)], batch.page, batch.slide),
    ],
    notices: [
      ...copies.flatMap(({ notices }) => notices),
      ...(leftovers.length > 0
        ? [`What belonged to a deleted entry went with it: ${leftovers.map(({ info }) => info.id).join(", ")}.`]
        : []),
      ...(isAsSent ? [] : ["The entries of the row were spaced evenly."]),
    ],
  };
}

/** The room for the entries of a row: the content area, and at both sides as near to the page's edge as the row is now. */
function roomFor({ entries, isColumn }: Row, area: PxRect, pageWidth: number): PxRect {
  const mirrored = isColumn ? [] : entries.map((entry) => ({ ...entry, x: pageWidth - rightOf(entry) }));
  return unionRect([area, ...entries, ...mirrored]) ?? area;
}

/** The parts of an entry, and what only this entry has. */
function elementsOf(row: Row, at: number): Part[] {
  return [...partsOf(row, at), ...row.extras.flatMap(([entry, part]) => (entry === at ? part : []))];
}

/**
 * The entries whose texts the batch deletes, together with the card on which they are. An agent may forget icons and
 * numbers, but an empty card can be meant for another text.
 */
function goneEntries(row: Row, batch: Batch, numbers: EntryNumbers | undefined): number[] {
  return row.entries.flatMap((_, at) => {
    const leaves = leavesOf(row, at, batch).filter(({ info }) => hasText(info) && !numbers?.infos.includes(info));
    const texts = leaves.map(({ part }) => part);
    const isGround = ({ box }: Part) => texts.length === 0 || texts.some((text) => centreInside(text.box, box));
    const own = [...partsOf(row, at).slice(0, 1).filter(isGround), ...texts];
    return own.every(({ info }) => batch.deleted.has(info)) ? at : [];
  });
}

function isMoved(row: Row, at: number, { moved }: Batch): boolean {
  const main = row.slots[0][at];
  return main !== undefined && moved.has(main.info);
}

/** The entry to copy: the nearest of those that look like most others and have all that the others have. */
function modelFor(row: Row, left: readonly number[], middle: number, batch: Batch): number {
  const lookOf = (at: number) =>
    JSON.stringify(
      leavesOf(row, at, batch).map(({ info }) => [info.type, info.fill, info.strokeColor, info.textColor]),
    );
  const looks = groupBy(left, lookOf);
  const usual = bestBy(looks.values(), ({ length }) => length) ?? left;
  const nearest = bestBy(usual.length > 1 ? usual : left, (at) => -Math.abs(middleNow(row, at, batch) - middle));
  return nearest ?? 0;
}

/**
 * The boxes of the entries where the agent has put them. Undefined if these would lie on each other or at the page's
 * edge, or if the row would be uneven and the agent hasn't moved the others.
 */
function placesAsSent(row: Row, entries: readonly Entry[], batch: Batch, room: PxRect): PxRect[] | undefined {
  const places = entries.map(({ at, middle }) => {
    const [whole, main] = [row.entries[at], row.slots[0][at]];
    if (!whole || !main) return { x: middle, y: 0, w: 0, h: 0 };
    const now = turned(boxNow(main.info, batch), row.isColumn);
    const w = whole.w + now.w - main.box.w;
    const x = middle - now.w / 2 + whole.x - main.box.x;
    return { x, w, y: whole.y + now.y - main.box.y, h: whole.h };
  });
  const distances = neighbours(entries).map(([one, next]) => next.middle - one.middle);
  const areEven = Math.min(...distances) >= (1 - UNEVEN) * Math.max(...distances);
  const areApart = distances.every((distance, at) => distance >= APART * (places[at]?.w ?? 0));
  // Below the content area, there may be a footer.
  const margin = row.isColumn ? Number.POSITIVE_INFINITY : MARGIN * batch.page.widthPx;
  const [start, end] = [Math.min(room.x, margin), Math.max(rightOf(room), batch.page.widthPx - margin)];
  const areInRoom = places.every((place) => place.x >= start && rightOf(place) <= end);
  return areApart && areInRoom && (areEven || entries.some(({ at }) => isMoved(row, at, batch))) ? places : undefined;
}

/** The box that an element of an entry gets, along the row. `place` is the one of the entry. */
function boxIn({ row, batch, isAsSent }: NewRow, info: NodeInfo, at: number, place: PxRect): PxRect {
  const own = isAsSent ? batch.moved.get(info) : undefined;
  if (own) return turned(own, row.isColumn);
  const from = row.entries[at] ?? place;
  const box = placeIn(turned(roomOf(info), row.isColumn), from, place, isPicture(info));
  // Only the agent moves entries across the row.
  return isAsSent ? { ...box, y: box.y + place.y - from.y } : box;
}

/** Moves the entries that the row keeps, unless the agent has done so. */
function movedEntries(next: NewRow): OpRecord[] {
  const { row, batch, entries, places } = next;
  return entries.flatMap(({ at, drawn }, index) => {
    const place = places[index];
    if (drawn || !place) return [];
    return elementsOf(row, at).flatMap(({ info }) => {
      const box = turned(boxIn(next, info, at, place), row.isColumn);
      if (batch.deleted.has(info) || isSame(box, boxNow(info, batch))) return [];
      const own = placing(batch, info, box, { el: info.id });
      if (isSame({ ...box, x: info.x, y: info.y }, info)) return [own];
      // A group stretches its members, such as round icons.
      const members = membersOf(info, batch).map((member) =>
        placing(batch, member, turned(boxIn(next, member, at, place), row.isColumn), { el: member.id, group: info.id }),
      );
      return [own, ...members];
    });
  });
}

function isSame(one: PxRect, other: PxRect): boolean {
  return (["x", "y", "w", "h"] as const).every((side) => Math.abs(one[side] - other[side]) < SAME_PX);
}

/** The texts of the entries that the row keeps. */
function keptTexts(next: NewRow): EntryText[] {
  const { row, batch, entries, places } = next;
  return entries.flatMap(({ at, drawn }, index) => {
    const place = places[index];
    if (drawn || !place) return [];
    return leavesOf(row, at, batch)
      .filter(({ info }) => hasText(info))
      .map(({ info, role }) => {
        const address = { el: info.id, group: info.groupId };
        return { role, info, box: turned(boxIn(next, info, at, place), row.isColumn), address };
      });
  });
}

interface Copy extends RowChanges {
  readonly texts: readonly EntryText[];
}

/** The ops that copy an entry, with the agent's words. */
function copyOf(next: NewRow, drawn: readonly Drawn[], index: number): Copy[] {
  const { row, batch, entries, places, numbers } = next;
  const { page, slide, sent } = batch;
  const at = entries[index]?.at ?? 0;
  const place = places[index];
  const model = places[entries.findIndex((entry) => entry.at === at && !entry.drawn)] ?? place;
  const [first] = drawn;
  if (!place || !model || !first) return [];
  const boxOf = (info: NodeInfo) => {
    const box = boxIn(next, info, at, model);
    return turned({ ...box, x: box.x + place.x - model.x }, row.isColumn);
  };
  const leaves = leavesOf(row, at, batch);
  const words = wordsFor(drawn, leaves, numbers, index);
  const parts = partsOf(row, at).sort((a, b) => a.depth - b.depth);
  const makers = new Map<Part | undefined, OpRecord>();
  const leafOf = ({ role }: Drawn) => leaves.find((leaf) => leaf.role === role);
  const partOf = (own: Drawn) => leafOf(own)?.part ?? parts[0];
  for (const own of drawn) {
    const part = partOf(own);
    if (!makers.has(part)) makers.set(part, own.op);
  }
  const others = boxesOf(sent).filter(([op]) => !drawn.some((own) => own.op === op));
  /** Whether the agent leaves an element out, or has drawn another one in its place. */
  const isLacking = ({ info }: Part) => {
    const members = membersOf(info, batch);
    if (members.length > 0) return false;
    return hasText(info) ? !words.has(info) : others.some(([, box]) => centreInside(box, boxOf(info)));
  };
  const nameOf = (part: Part) =>
    String(makers.get(part)?.clientRef ?? `entry-${page.slideId}-${sent.indexOf(first.op)}-${parts.indexOf(part)}`);
  const copyOfPart = (part: Part) => copying(batch, part.info, boxOf(part.info), nameOf(part));
  const lowestMade = parts.findIndex((part) => makers.has(part));
  const copied = parts.filter((part) => makers.has(part) || !isLacking(part));
  const unmade = copied.filter((part) => !makers.has(part));
  const isBelow = (part: Part) => parts.indexOf(part) < lowestMade;
  const set = copied.flatMap((part) => {
    const name = `@${nameOf(part)}`;
    const members = membersOf(part.info, batch);
    const put = (info: NodeInfo, address: { el: string; group?: string }) => {
      const paragraphs = words.get(info) ?? (hasText(info) ? [{ runs: [{ text: "" }] }] : undefined);
      const { el, ...group } = address;
      return [
        placing(batch, info, boxOf(info), address),
        ...(paragraphs ? [{ op: "setText", target: { slide, el }, ...group, paragraphs }] : []),
      ];
    };
    return [
      ...put(part.info, { el: name }),
      ...members.flatMap((member) => put(member, { el: `${name}/${member.id}`, group: name })),
    ];
  });
  const opFor = (own: Drawn): OpRecord => {
    const [leaf, part] = [leafOf(own), partOf(own)];
    if (!part) return own.op;
    if (makers.get(part) === own.op) {
      const { x, y, w, h } = boxOf(part.info);
      return { ...copyOfPart(part), offset: { x, y, cx: w, cy: h } };
    }
    // The element is a member of a group, which an earlier op has copied as a whole.
    const group = `@${nameOf(part)}`;
    const { x, y, w, h } = boxOf(leaf?.info ?? part.info);
    const absBox = { x, y, cx: w, cy: h };
    return leaf && leaf.info !== part.info
      ? { op: "setTransform", target: { slide, el: `${group}/${leaf.info.id}` }, group, absBox }
      : { op: "setTransform", target: { slide, el: group }, box: absBox };
  };
  const texts = copied.flatMap((part) => {
    const name = `@${nameOf(part)}`;
    return leaves.flatMap((leaf) => {
      const lines = leaf.part === part && words.get(leaf.info)?.map((paragraph) => textOf([paragraph]));
      const address = leaf.info === part.info ? { el: name } : { el: `${name}/${leaf.info.id}`, group: name };
      return lines ? [{ role: leaf.role, info: leaf.info, lines, box: boxOf(leaf.info), address }] : [];
    });
  });
  const kept =
    copied.length > drawn.length ? " It also has what they have besides: their icons, numbers or lines." : "";
  return [
    {
      ops: new Map(drawn.map((own) => [own.op, opFor(own)])),
      making: unmade.filter(isBelow).map(copyOfPart),
      shaping: [...unmade.filter((part) => !isBelow(part)).map(copyOfPart), ...set],
      texts,
      notices: [`ops[${sent.indexOf(first.op)}] joined a row, and was built like the entries beside it.${kept}`],
    },
  ];
}

function deletion({ id }: NodeInfo, { slide }: Batch): OpRecord {
  return { op: "deleteElement", target: { slide, el: id } };
}

/** Keeps a link between all neighbouring entries: those of deleted ones go, and new ones are copies. */
function linkChanges({ row, batch, entries, places, isAsSent }: NewRow, gone: readonly number[]): OpRecord[] {
  const { page, deleted, moved } = batch;
  return row.links.flatMap((slot, kind) => {
    const links = slot.flatMap((part) => (part && !deleted.has(part.info) ? part : []));
    const needed = Math.max(0, entries.length - 1);
    // The link behind a deleted entry goes with it, or else the one before it.
    const surplus = gone
      .flatMap((at) => [slot[at], slot[at - 1]].find((part) => part && links.includes(part)) ?? [])
      .slice(0, Math.max(0, links.length - needed));
    const left = links.filter((link) => !surplus.includes(link));
    const [model] = left.slice(-1);
    const placeOf = (link: Part, at: number) => {
      const from = slot.indexOf(link);
      const [place, after] = [places[at], places[at + 1]];
      // If the agent has moved the link, it belongs to the gap in which it is now.
      const own = isAsSent ? moved.get(link.info) : undefined;
      const [before, next] = (own ? places : row.entries).slice(from, from + 2);
      const box = own ? turned(own, row.isColumn) : link.box;
      return before && next && place && after
        ? turned(placeInGap(box, [before, next], [place, after]), row.isColumn)
        : undefined;
    };
    return [
      ...surplus.map(({ info }) => deletion(info, batch)),
      ...left.flatMap((link, at) => {
        const box = placeOf(link, at);
        const isOpen = !(isAsSent && moved.has(link.info));
        return isOpen && box && !isSame(box, boxNow(link.info, batch))
          ? placing(batch, link.info, box, { el: link.info.id })
          : [];
      }),
      ...Array.from({ length: model ? Math.max(0, needed - left.length) : 0 }, (_, more) => {
        const box = model && placeOf(model, left.length + more);
        if (!model || !box) return [];
        const clientRef = `link-${page.slideId}-${model.info.id}-${kind}-${more}`;
        return [copying(batch, model.info, box, clientRef), placing(batch, model.info, box, { el: `@${clientRef}` })];
      }).flat(),
    ];
  });
}

/** Lets lines and panels along the row end where they ended before: at the middle of an entry, or beside the last one. */
function spanChanges({ row, batch, places }: NewRow): OpRecord[] {
  const [first, last] = [row.entries[0], row.entries.at(-1)];
  const [newFirst, newLast] = [places[0], places.at(-1)];
  if (!first || !last || !newFirst || !newLast) return [];
  const follow = (x: number, from: PxRect, to: PxRect) => {
    if (x > from.x + SAME_PX && x < rightOf(from) - SAME_PX) return x + middleOf(to) - middleOf(from);
    return x <= from.x + SAME_PX ? x + to.x - from.x : x + rightOf(to) - rightOf(from);
  };
  return row.spans.flatMap(({ info, box }) => {
    const isWhole = box.x < rightOf(first) && rightOf(box) > last.x;
    if (!isWhole || batch.moved.has(info) || batch.deleted.has(info)) return [];
    const x = follow(box.x, first, newFirst);
    const place = turned({ ...box, x, w: follow(rightOf(box), last, newLast) - x }, row.isColumn);
    return isSame(place, boxNow(info, batch)) ? [] : placing(batch, info, place, { el: info.id });
  });
}

/** Counts the entries anew. */
function renumbered({ batch, entries, numbers }: NewRow): OpRecord[] {
  return entries.flatMap(({ at, drawn }, place) => {
    const info = numbers?.infos[at];
    const text = numbers?.textAt(place);
    if (!info || drawn || info.text.trim() === text || batch.deleted.has(info)) return [];
    const { id, groupId } = info;
    const target = { slide: batch.slide, el: id };
    return { op: "setText", target, ...(groupId && { group: groupId }), paragraphs: [{ runs: [{ text }] }] };
  });
}
