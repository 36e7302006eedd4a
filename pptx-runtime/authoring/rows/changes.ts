/**
 * Completes what agents add to a row of equal entries, and what they delete from it. A new entry is a copy of one that
 * is there, with the agent's words. What belonged to a deleted entry goes with it, and the others close the gap.
 */
import { centreInside, hasText, intersectionArea, type NodeInfo } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { withMoved } from "../drawn/edited-page.ts";
import { boxesOf } from "../drawn/sent-texts.ts";
import { placed } from "./arranging.ts";
import { type Batch, batchOf } from "./batch.ts";
import { turnedColors } from "./colors.ts";
import { completedEntries, presentTexts, recoloredShapes, replacedIcons } from "./completing.ts";
import { copyOf } from "./copies.ts";
import { drawnEntries, leavesOf } from "./joining.ts";
import { deletion, elementsOf, keptTexts, linkChanges, movedEntries, renumbered, spanChanges } from "./layout.ts";
import { type EntryNumbers, entryNumbers } from "./numbers.ts";
import { partsOf, type Row, rowsOn } from "./row.ts";
import { type Part, turned } from "./series.ts";
import { inCards, onOneLine } from "./sizes.ts";

/** The largest width of a panel for a single entry, relative to the distance between two. */
const WIDE = 1.15;

export interface RowChanges {
  /** What the agent's ops become. Those that are missing stay as they were sent. */
  readonly ops: ReadonlyMap<OpRecord, OpRecord>;
  /** Ops that run before and after those of the agent, in the engine's units. */
  readonly making: readonly OpRecord[];
  readonly shaping: readonly OpRecord[];
  readonly notices: readonly string[];
}

/** Completes a batch of ops for a page. `area` is the page's content area. */
export function rowChanges(sent: readonly OpRecord[], page: RenderSlide, area: PxRect): RowChanges {
  // The agent has drawn new entries for the places that the others have after its moves.
  const batch = batchOf(sent, withMoved(page, sent));
  const added = boxesOf(sent).flatMap(([{ op }, box]) => (op === "addElement" ? box : []));
  const rows = rowsOn(batch.page, batch.infos, added);
  // An entry that lacks elements may look like the neighbour of a row that has them all.
  const completed = rows.flatMap((row) => completedEntries(row, batch) ?? [])[0];
  const joined = new Set<OpRecord>();
  const changes = completed
    ? [completed]
    : separateRows(rows).flatMap((row) => {
        const change = changesOf(row, batch, area);
        const drawn = [...(change?.ops.keys() ?? [])];
        // What is drawn beside a row and below a column continues only one of them.
        if (!change || drawn.some((op) => joined.has(op))) return [];
        for (const op of drawn) joined.add(op);
        return change;
      });
  return {
    ops: new Map([
      ...recoloredShapes(rows, batch),
      ...presentTexts(rows, batch),
      ...changes.flatMap(({ ops }) => [...ops]),
    ]),
    making: changes.flatMap(({ making }) => making),
    shaping: [
      ...replacedIcons(rows, batch).map((icon) => deletion(icon, batch)),
      ...changes.flatMap(({ shaping }) => shaping),
    ],
    notices: changes.flatMap(({ notices }) => notices),
  };
}

/** Leaves out rows of which a row before them has an element, or a longer one has all of them. */
function separateRows(rows: readonly Row[]): Row[] {
  const infosOf = ({ slots, links }: Row) =>
    [...slots, ...links].flatMap((slot) => slot.flatMap((part) => part?.info ?? []));
  const isPart = (row: Row) =>
    rows.some((other) => {
      if (other.isDoubtful || other.columns <= row.entries.length) return false;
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

function changesOf(row: Row, batch: Batch, area: PxRect): RowChanges | undefined {
  if (row.isDoubtful) return undefined;
  const numbers = numbersOf(row, batch);
  const gone = goneEntries(row, batch, numbers);
  const left = row.entries.flatMap((_, at) => (gone.includes(at) ? [] : at));
  const added = left.length > 0 ? drawnEntries(row, left, batch) : [];
  if (left.length === 0 || gone.length + added.length === 0) return undefined;
  const joined = new Set(added.flat().map(({ op }) => op));
  const others = boxesOf(batch.sent).filter(([op]) => !joined.has(op));
  const isReplaced = (at: number) =>
    others.some(([, box]) => centreInside(turned(box, row.axis), row.entries[at] ?? box));
  // A chart, for example, may take the place of an entry.
  if (gone.some(isReplaced) || isOtherwise(row, gone, left, batch)) return undefined;
  const leftovers = gone.flatMap((at) => elementsOf(row, at)).filter(({ info }) => !batch.deleted.has(info));
  const deletions = leftovers.map(({ info }) => deletion(info, batch));
  const leftoverNotices =
    leftovers.length > 0
      ? [`What belonged to a deleted entry went with it: ${leftovers.map(({ info }) => info.id).join(", ")}.`]
      : [];
  // Entries on panels of the template have no other places.
  if (isOnTemplate(row, batch)) {
    const staying = { row, batch, entries: left.map((at) => ({ at })), numbers };
    return { ops: new Map(), making: [], shaping: [...deletions, ...renumbered(staying)], notices: leftoverNotices };
  }
  const next = { ...placed(row, left, added, batch, area), numbers };
  const copies = next.entries.flatMap(({ drawn }, index) => (drawn ? copyOf(next, drawn, index) : []));
  const texts = [...keptTexts(next), ...copies.flatMap((copy) => copy.texts)];
  const onLines = onOneLine(texts, batch.page, batch.slide);
  return {
    ops: new Map(copies.flatMap(({ ops }) => [...ops])),
    making: copies.flatMap(({ making }) => making),
    shaping: [
      ...movedEntries(next),
      ...copies.flatMap(({ shaping }) => shaping),
      ...deletions,
      ...linkChanges(next),
      ...spanChanges(next),
      ...renumbered(next),
      ...turnedColors(next),
      ...(onLines.length > 0 ? onLines : inCards(texts, batch.page, batch.slide)),
    ],
    notices: [
      ...copies.map(({ notice }) => notice),
      ...leftoverNotices,
      ...(next.isAsSent ? [] : ["The entries of the row were spaced evenly."]),
    ],
  };
}

export function numbersOf(row: Row, batch: Batch): EntryNumbers | undefined {
  return entryNumbers(row.entries.map((_, at) => leavesOf(row, at, batch).map(({ info }) => info)));
}

/**
 * The entries whose texts the batch deletes, together with the card on which they are. An agent may forget icons and
 * numbers, but an empty card can be meant for another text.
 */
function goneEntries(row: Row, batch: Batch, numbers: EntryNumbers | undefined): number[] {
  return row.entries.flatMap((_, at) => {
    const leaves = leavesOf(row, at, batch).filter(({ info }) => hasText(info) && !numbers?.infos.includes(info));
    const texts = leaves.map(({ part }) => part);
    const counted = leavesOf(row, at, batch).find(({ info }) => numbers?.infos.includes(info))?.part;
    const isGround = (part: Part) =>
      texts.length === 0 || (part !== counted && texts.some((text) => centreInside(text.box, part.box)));
    const own = [...partsOf(row, at).slice(0, 1).filter(isGround), ...texts];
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
