/**
 * Completes what agents add to a row of equal entries, and what they delete from it. A new entry is a copy of one that
 * is there, with the agent's words. What belonged to a deleted entry goes with it, and the others close the gap.
 */
import { centreInside, intersectionArea, type NodeInfo } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { withMoved, withoutDeleted } from "../drawn/edited-page.ts";
import { boxesOf } from "../drawn/sent-texts.ts";
import { isBegun, placed } from "./arranging.ts";
import { type Batch, batchOf, offsetOf, placing } from "./batch.ts";
import { branchChanges } from "./branch-lines.ts";
import { turnedColors } from "./colors.ts";
import { completedEntries, filledTexts, presentTexts, recoloredShapes } from "./completing.ts";
import { copyOf } from "./copies.ts";
import { withDeletedEarlier } from "./deleted-earlier.ts";
import { gradedSlot, levelShapes, withLeaders } from "./grades.ts";
import { replacedIcons } from "./icons.ts";
import { drawnEntries, leavesOf } from "./joining.ts";
import {
  deletion,
  elementsOf,
  isSame,
  keptTexts,
  movedEntries,
  type NewRow,
  renumbered,
  spanChanges,
} from "./layout.ts";
import { followingLinks, linkChanges, movedRows } from "./links.ts";
import { type EntryNumbers, entryNumbers } from "./numbers.ts";
import { pairsIn } from "./pairs.ts";
import { partsOf, type Row } from "./row.ts";
import { separateRowsOn } from "./separate-rows.ts";
import { hasWords, type Part, turned } from "./series.ts";
import { inCards, onOneLine } from "./sizes.ts";
import { type ValuedRow, withValues } from "./values.ts";
import { changesInGroup } from "./whole-groups.ts";

/** The largest width of a panel for a single entry, relative to the distance between two. */
const WIDE = 1.15;
const STAYED =
  "The other entries of the row stayed where they were, since it isn't clear which elements around them would have to move with them. Move each entry with everything that belongs to it, if the row should be even.";

export interface RowChanges {
  /** What the agent's ops become. Those that are missing stay as they were sent. */
  readonly ops: ReadonlyMap<OpRecord, OpRecord>;
  /** Ops that run before and after those of the agent, in the engine's units. */
  readonly making: readonly OpRecord[];
  readonly shaping: readonly OpRecord[];
  readonly notices: readonly string[];
}

/** Completes a batch of ops for a page. `area` is the page's content area. */
export function rowChanges(given: readonly OpRecord[], page: RenderSlide, area: PxRect): RowChanges {
  const changes = changesOn(given, page, area);
  if (given.some((op) => changes.ops.has(op))) return changes;
  return changesInGroup(given, page, (opened) => changesOn(given, opened, area)) ?? changes;
}

function changesOn(given: readonly OpRecord[], page: RenderSlide, area: PxRect): RowChanges {
  const moved = movedRows(given, page);
  const following = followingLinks(moved, given, page);
  const moves = [...following].map(([{ id }, box]) => ({
    op: "setTransform",
    target: { ...(given[0] && targetOf(given[0])), el: id },
    box: offsetOf(box),
  }));
  const sent = [...given, ...moves];
  const batch = withDeletedEarlier(batchOf(sent, standingPage(page, sent, moved)));
  const added = boxesOf(sent).flatMap(([{ op }, box]) => (op === "addElement" ? box : []));
  const rows = separateRowsOn(batch.page, batch.infos, { added, area }).map((row) => withLeaders(row, batch));
  const present = presentTexts(rows, batch);
  // An entry that lacks elements may look like the neighbour of a row that has them all.
  const completed = rows.flatMap((row) => completedEntries(row, batch, present) ?? [])[0];
  const recolored = recoloredShapes(rows, batch);
  const icons = replacedIcons(rows, batch, recolored);
  // A circle with an initial that replaces a photo isn't a new entry as well.
  const joined = new Set(icons.ops.keys());
  const changes = withoutValues(separateRows(rows).map(withValues)).flatMap((row) => {
    const pairs = pairsIn(row, rows);
    const change =
      (completed ? undefined : (changesOf(row, batch, area) ?? (pairs && changesOf(withValues(pairs), batch, area)))) ??
      sentLinks(row, batch);
    const drawn = [...(change?.ops.keys() ?? [])];
    // What is drawn beside a row and below a column continues only one of them.
    if (!change || drawn.some((op) => joined.has(op))) return [];
    for (const op of drawn) joined.add(op);
    return change;
  });
  const all = [...(completed ? [completed] : []), ...changes];
  return {
    ops: new Map([
      ...recolored,
      ...icons.ops,
      ...present,
      ...filledTexts(rows, batch),
      ...all.flatMap(({ ops }) => [...ops]),
    ]),
    making: all.flatMap(({ making }) => making),
    shaping: [
      ...movedLinks(following, batch),
      ...icons.shaping,
      ...all.flatMap(({ shaping }) => shaping),
      ...icons.regrouping,
    ],
    notices: all.flatMap(({ notices }) => notices),
  };
}

/**
 * The page on which a batch's new entries are compared with the others. A row in one line is found where it is even, and
 * where another entry hasn't yet got the place of a deleted one. A grid may get other columns, to which a new entry belongs.
 */
function standingPage(page: RenderSlide, sent: readonly OpRecord[], moved: readonly Row[]): RenderSlide {
  const has = (name: string) => sent.some(({ op }) => op === name);
  const areInGrid = moved.some(({ lineDistance }) => lineDistance > 0);
  return areInGrid && has("addElement") ? withoutDeleted(withMoved(page, sent), sent) : page;
}

function movedLinks(following: ReadonlyMap<NodeInfo, PxRect>, batch: Batch): OpRecord[] {
  return [...following].map(([info, box]) => placing(batch, info, box, { el: info.id }));
}

/** Leaves out rows of which a row before them has an element, or a longer one has all of them. */
function separateRows(rows: readonly Row[]): Row[] {
  const infosOf = ({ slots, links }: Row) =>
    [...slots, ...links].flatMap((slot) => slot.flatMap((part) => part?.info ?? []));
  const isPart = (row: Row) =>
    rows.some((other) => {
      // An entry of a grid's line or column is one of the grid as well, and not several.
      const mains = new Set(other.slots[0].map((main) => main?.info));
      const isOfGrid = row.entries.every((_, at) => partsOf(row, at).filter(({ info }) => mains.has(info)).length <= 1);
      const count = isOfGrid ? other.entries.length : other.columns;
      if (other.isDoubtful || count <= row.entries.length) return false;
      const infos = new Set(infosOf(other));
      return infosOf(row).every((info) => infos.has(info));
    });
  const taken = new Set<NodeInfo>();
  return rows.filter((row) => {
    const infos = infosOf(row);
    if (isPart(row)) return false;
    const isFree = !infos.some((info) => taken.has(info));
    if (isFree) for (const info of infos) taken.add(info);
    return isFree;
  });
}

/**
 * Leaves out rows that are only what differs in one entry of another row, such as its bars. Where these look like a part of
 * an entry as well, such as a bar that is as long as a month, they aren't deleted with it.
 */
function withoutValues(rows: readonly ValuedRow[]): ValuedRow[] {
  const separate = rows.filter((row) => {
    const own = row.slots.flatMap((slot) => slot.flatMap((part) => part?.info ?? []));
    const isEntry = ({ values, entries }: ValuedRow) =>
      own.every((info) => values.has(info)) &&
      new Set(own.map((info) => values.get(info))).size === 1 &&
      (entries.length > row.entries.length || !own.some(hasWords));
    return !rows.some((other) => other !== row && isEntry(other));
  });
  return separate.map((row) => {
    const shared = row.extras.filter(([, { info }]) => separate.some(({ values }) => values.has(info)));
    return { ...row, values: new Map([...row.values, ...shared.map(([at, { info }]) => [info, at] as const)]) };
  });
}

/** What an agent draws between two entries that have a link takes its place. */
function sentLinks(row: Row, batch: Batch): RowChanges | undefined {
  if (row.isDoubtful || row.links.length === 0) return undefined;
  const entries = row.entries.map((_, at) => ({ at }));
  const standing = {
    row,
    batch,
    entries,
    places: row.entries,
    columns: row.columns,
    isAsSent: true,
    numbers: undefined,
  };
  const { ops, shaping } = linkChanges(standing);
  return ops.size > 0 ? { ops, making: [], shaping, notices: [] } : undefined;
}

function changesOf(row: ValuedRow, batch: Batch, area: PxRect): RowChanges | undefined {
  if (row.isDoubtful) return undefined;
  const numbers = numbersOf(row, batch);
  const gone = goneEntries(row, batch, numbers);
  const left = row.entries.flatMap((_, at) => (gone.includes(at) ? [] : at));
  const added = drawnEntries(row, left, batch).filter((drawn) => !isBegun(row, left, drawn, batch));
  if (left.length === 0 || gone.length + added.length === 0) return undefined;
  const joined = new Set(added.flat().map(({ op }) => op));
  const others = boxesOf(batch.sent).filter(([op]) => !joined.has(op));
  const isReplaced = (at: number) =>
    others.some(([, box]) => centreInside(turned(box, row.axis), row.entries[at] ?? box));
  // A chart, for example, may take the place of an entry.
  if (gone.some(isReplaced) || isOtherwise(row, gone, left, batch)) return undefined;
  const isLeft = ({ info }: Part) => !batch.deleted.has(info);
  const [values, leftovers] = [true, false].map((isValue) =>
    gone.flatMap((at) => elementsOf(row, at)).filter((part) => isLeft(part) && row.values.has(part.info) === isValue),
  ) as [Part[], Part[]];
  const deletions = leftovers.map(({ info }) => deletion(info, batch));
  const noticesOn = (infos: readonly NodeInfo[]) =>
    infos.length > 0 ? [`What belonged to a deleted entry went with it: ${infos.map(({ id }) => id).join(", ")}.`] : [];
  // Entries on panels of the template have no other places.
  if (isOnTemplate(row, batch)) {
    const staying = { row, batch, entries: left.map((at) => ({ at })), numbers };
    return {
      ops: new Map(),
      making: [],
      shaping: [...deletions, ...renumbered(staying)],
      notices: noticesOn(leftovers.map(({ info }) => info)),
    };
  }
  const spaced = { ...placed(row, left, added, batch, area), numbers };
  // The bars that an agent draws for a new entry, or leaves of a deleted one, wouldn't move with the others.
  const isUnclear =
    values.length > 0 ||
    row.unclear.some((info) => !batch.deleted.has(info) && !batch.moved.has(info)) ||
    (row.values.size > 0 && added.length > 0 && others.length > 0);
  const mustStay = isUnclear && hasMoved(spaced);
  const next = mustStay && gone.length === 0 ? { ...placed(row, left, added, batch, area, true), numbers } : spaced;
  if (mustStay && !next.isAsSent) return { ops: new Map(), making: [], shaping: [], notices: [STAYED] };
  const copyAt = new Map(
    next.entries.flatMap(({ drawn }, index) => (drawn ? [[index, copyOf(next, drawn, index)] as const] : [])),
  );
  const copies = [...copyAt.values()];
  const nameOf = (part: Part, index: number) => copyAt.get(index)?.nameOf(part) ?? part.info.id;
  const [links, branches] = [linkChanges(next, nameOf), branchChanges(next, nameOf)];
  const texts = [...keptTexts(next), ...copies.flatMap((copy) => copy.texts)];
  const onLines = onOneLine(texts, batch.page, batch.slide);
  return {
    ops: new Map([...copies.flatMap(({ ops }) => [...ops]), ...links.ops, ...branches.ops]),
    making: copies.flatMap(({ making }) => making),
    shaping: [
      ...movedEntries(next),
      ...copies.flatMap(({ shaping }) => shaping),
      ...levelShapes(next, nameOf),
      ...deletions,
      ...links.shaping,
      ...branches.shaping,
      ...spanChanges(next),
      ...renumbered(next),
      ...turnedColors(next),
      ...(onLines.length > 0 ? onLines : inCards(texts, batch.page, batch.slide)),
      ...copies.flatMap(({ regrouping }) => regrouping),
    ],
    notices: [
      ...copies.map(({ notice }) => notice),
      ...noticesOn([
        ...leftovers.map(({ info }) => info),
        ...(gone.length > 0 ? [...links.gone, ...branches.gone] : []),
      ]),
      ...(mustStay ? [STAYED] : next.isAsSent ? [] : ["The entries of the row were spaced evenly."]),
    ],
  };
}

/** Whether entries that the row keeps get another place without the agent having moved them. */
function hasMoved({ row, entries, places, isAsSent }: NewRow): boolean {
  return (
    !isAsSent &&
    entries.some(({ at, drawn }, index) => {
      const [from, to] = [row.entries[at], places[index]];
      return !drawn && from && to && !isSame(from, to);
    })
  );
}

export function numbersOf(row: Row, batch: Batch): EntryNumbers | undefined {
  return entryNumbers(row.entries.map((_, at) => leavesOf(row, at, batch).map(({ info }) => info)));
}

/**
 * The entries whose texts the batch deletes, together with the card on which they are. An agent may forget icons and
 * numbers, but an empty card can be meant for another text. An empty level of a pyramid can't.
 */
function goneEntries(row: Row, batch: Batch, numbers: EntryNumbers | undefined): number[] {
  return row.entries.flatMap((_, at) => {
    const leaves = leavesOf(row, at, batch).filter(({ info }) => hasWords(info) && !numbers?.infos.includes(info));
    const texts = leaves.map(({ part }) => part);
    const counted = leavesOf(row, at, batch).find(({ info }) => numbers?.infos.includes(info))?.part;
    const isGround = (part: Part) =>
      texts.length === 0 || (part !== counted && texts.some((text) => centreInside(text.box, part.box)));
    const main = partsOf(row, at).slice(0, 1);
    const own = [...main.filter((part) => isGround(part) && (texts.length === 0 || !gradedSlot(row, part))), ...texts];
    return own.every(({ info }) => batch.deleted.has(info)) ? at : [];
  });
}

/** Whether the template has a panel or another decoration for each entry. */
export function isOnTemplate({ entries, axis, distance }: Row, { infos }: Batch): boolean {
  const panels = infos
    .filter((info) => info.locked && !info.inGroup)
    .map((info) => turned(info, axis))
    .filter(({ w }) => w <= WIDE * distance);
  const own = entries.map((entry) => panels.filter((panel) => intersectionArea(panel, entry) > 0));
  return own.every(({ length }) => length > 0) && new Set(own.flat()).size >= entries.length;
}

/** Whether the agent deletes an element of a kept entry instead of the one that seems to belong to a deleted entry. */
function isOtherwise(row: Row, gone: readonly number[], left: readonly number[], { deleted }: Batch): boolean {
  const isDeleted = (part: Part | undefined) => part !== undefined && deleted.has(part.info);
  return row.slots.some(
    (slot) => left.some((at) => isDeleted(slot[at])) && gone.some((at) => slot[at] && !isDeleted(slot[at])),
  );
}
