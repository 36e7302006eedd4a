/**
 * Finds what lies in line with the entries of a row, but differs from one to the next in its size or place across the row:
 * the bars of a schedule, the ticks of a matrix, the dots on a scale.
 */
import { maxOf } from "../../../shared/index.ts";
import { bestBy, bottomOf, median, type NodeInfo, neighbours, rightOf, unionRect } from "../../analysis/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { Row } from "./row.ts";
import { hasWords, isNear, kindOf, middleOf, type Part, SAME_PX } from "./series.ts";
import type { Slot } from "./slots.ts";

/** The minimum share of the entries that have such elements. */
const MOST = 0.5;
/** How far equal places may be apart, relative to the distance between two entries, where these are close together. */
const SLACK = 0.12;

/** A row of which it is known what else has to move with its entries. */
export interface ValuedRow extends Row {
  /** The elements that differ from one entry to the next, with the index of their entry. They are extras as well. */
  readonly values: ReadonlyMap<NodeInfo, number>;
  /** Elements along some of the entries, of which it isn't known where they belong once these have other places. */
  readonly unclear: readonly NodeInfo[];
}

/** What belongs to each entry, and what lies among these elements without belonging to a single entry. */
interface Values {
  readonly own: readonly (readonly [entry: number, part: Part])[];
  readonly unclear: readonly Part[];
}

/** A stretch along the row, in entries: the middle of the first one is at 0, and that of the next one at 1. */
interface Stretch {
  readonly start: number;
  readonly end: number;
}

/** The row with what differs from one entry to the next, so that it moves with them. */
export function withValues(row: Row): ValuedRow {
  const { own, unclear } = valuesOf(row);
  const [first, last] = [row.entries[0], row.entries[row.columns - 1]];
  // What begins or ends between the entries, such as a bracket over two of them, says something about these.
  const isPartial = ({ box }: Part) => first && last && !(box.x < rightOf(first) && rightOf(box) > last.x);
  const open = [...unclear, ...row.spans.filter(isPartial)].map(({ info }) => info);
  const values = new Map(own.map(([entry, { info }]) => [info, entry]));
  if (own.length === 0) return { ...row, values, unclear: open };
  const withoutThem = (slot: Slot) => slot.map((part) => (part && values.has(part.info) ? undefined : part));
  const [mains, ...slots] = row.slots.map(withoutThem);
  // Lines through the bars alone, such as those of the months, are as long for any number of tasks.
  const area = unionRect([mains ?? [], ...slots].flatMap((slot) => slot.flatMap((part) => part?.box ?? [])));
  const isAcross = ({ box }: Part) => area && box.y <= bottomOf(area) && bottomOf(box) >= area.y;
  const offsets = own.map(([entry, { box }]) => {
    const { x, w } = row.entries[entry] ?? box;
    return { before: x - box.x, after: rightOf(box) - x - w };
  });
  const [before, after] = (["before", "after"] as const).map((side) =>
    maxOf(
      offsets.map((each) => each[side]),
      0,
    ),
  ) as [number, number];
  return {
    ...row,
    entries: row.entries.map((entry) => ({ ...entry, x: entry.x - before, w: entry.w + before + after })),
    slots: [mains ?? row.slots[0], ...slots.filter((slot) => slot.some(Boolean))],
    links: row.links.map(withoutThem).filter((slot) => slot.some(Boolean)),
    extras: [...row.extras, ...own],
    spans: row.spans.filter(isAcross),
    values,
    unclear: open,
  };
}

function valuesOf(row: Row): Values {
  const none = { own: [], unclear: [] };
  if (row.lineDistance > 0 || row.turns) return none;
  const mains = row.slots[0].flatMap((main) => main?.box ?? []);
  const links = new Set(row.links.flat());
  const placed = new Set([...row.slots.flat(), ...links]);
  const taken = new Set(
    [...row.slots.filter((slot) => slot.every(Boolean)).flat(), ...row.extras.map(([, part]) => part)].map(
      (part) => part?.info,
    ),
  );
  // Elements like the main ones may be a row of their own, or figures at the ends of bars.
  const isInOtherRow = ({ box }: Part) =>
    row.peers.includes(box) && row.peers.filter(({ y }) => isNear(y, box.y)).length > MOST * mains.length;
  const free = row.around.filter((part) => !taken.has(part.info) && !isInOtherRow(part));
  const [first] = mains;
  const distance = median(neighbours(mains).map(([one, next]) => middleOf(next) - middleOf(one))) ?? 0;
  if (!first || distance <= SAME_PX) return none;
  const slack = Math.min(SAME_PX / distance, SLACK);
  const stretchOf = (box: PxRect): Stretch => ({
    start: placeAlong(box.x, mains, distance),
    end: placeAlong(rightOf(box), mains, distance),
  });
  const near = free.map((part) => ({ part, ...stretchOf(part.box) }));
  const series: (typeof near)[] = [];
  for (const each of near.filter(({ start, end }) => end - start <= 1 + slack && end > -1 && start < mains.length)) {
    const like = series.find(([other]) => {
      if (!other || kindOf(other.part.info) !== kindOf(each.part.info)) return false;
      const [before, after] = [each.start - other.start, each.end - other.end];
      const isInPlace = (offset: number) => Math.abs(offset - Math.round(offset)) <= slack;
      // A thin bar, or a dot, is in line with the middle of its entry as a thick bar is.
      const isAsLong = Math.abs(after - before) <= slack;
      return isAsLong ? isInPlace(before) : !hasWords(each.part.info) && isInPlace((before + after) / 2);
    });
    if (like) like.push(each);
    else series.push([each]);
  }
  const values = series
    .filter((own) => {
      const entries = new Set(own.map(({ start }) => Math.round(start - (own[0]?.start ?? 0))));
      return entries.size >= Math.max(2, MOST * mains.length) && !own.every(({ part }) => placed.has(part));
    })
    .flat();
  if (values.length === 0) return none;
  const border = borderBetween(stretchOf(first), values, slack);
  if (border === undefined) return { own: [], unclear: values.map(({ part }) => part) };
  const bounds = unionRect([...mains, ...values.map(({ part }) => part.box)]) ?? first;
  // The second bar of each task may look like a link to the next one, but the last task has one as well.
  const isLink = (part: Part) => links.has(part) && !values.some((value) => value.part === part);
  const inRow = near
    .filter(({ part }) => !isLink(part))
    .filter(({ part: { box } }) => box.y < bottomOf(bounds) && bottomOf(box) > bounds.y)
    .map(({ part, start, end }) => {
      const from = Math.floor(start + slack - border);
      return { part, from, to: Math.max(from, Math.ceil(end - slack - border) - 1) };
    })
    .filter(({ from, to }) => to >= 0 && from < mains.length);
  const isWhole = ({ from, to }: { from: number; to: number }) => from <= 0 && to >= mains.length - 1;
  return {
    own: inRow.flatMap(({ part, from, to }) => (from === to ? [[from, part] as const] : [])),
    unclear: inRow.flatMap((each) => (each.from === each.to || isWhole(each) ? [] : each.part)),
  };
}

function placeAlong(x: number, mains: readonly PxRect[], distance: number): number {
  const middles = mains.map(middleOf);
  const after = middles.findIndex((middle) => middle > x);
  const [before, next] = [middles[after - 1], middles[after]];
  if (before !== undefined && next !== undefined) return after - 1 + (x - before) / (next - before);
  const end = after === 0 ? 0 : middles.length - 1;
  return end + (x - (middles[end] ?? 0)) / distance;
}

/** Where the first entry begins: in the widest gap that all entries have between their elements. Undefined without one. */
function borderBetween(main: Stretch, values: readonly Stretch[], slack: number): number | undefined {
  const offsets = values.map(({ start, end }) => {
    const offset = start - main.start;
    const from = offset - Math.floor(offset + slack);
    return { from, to: from + end - start };
  });
  const sorted = [{ from: 0, to: main.end - main.start }, ...offsets].sort((a, b) => a.from - b.from);
  const wrapped = Math.max(0, ...sorted.map(({ to }) => to - 1));
  const gaps = [...sorted.slice(1), { from: 1 }].map(({ from }, at) => {
    const start = Math.max(wrapped, ...sorted.slice(0, at + 1).map(({ to }) => Math.min(1, to)));
    return { start, length: from - start };
  });
  const widest = bestBy(gaps, ({ length }) => length);
  return widest && widest.length >= -slack ? main.start + widest.start + widest.length / 2 - 1 : undefined;
}
