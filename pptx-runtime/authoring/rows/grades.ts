/** Keeps the outline of rows whose elements grow evenly from one entry to the next, such as pyramids and funnels. */
import { bottomOf, intersectionArea, nodeIndex, rightOf, roomOf, unionRect } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import type { Batch } from "./batch.ts";
import type { NewRow } from "./layout.ts";
import { elementsIn, type Row } from "./row.ts";
import { growthOf, isNear, middleOf, type Part, partsOn, turned } from "./series.ts";
import type { Slot } from "./slots.ts";

/** The elements that grow from one entry to the next, of which `part` is one. */
export function gradedSlot({ slots }: Row, part: Part): Slot | undefined {
  const slot = slots.find((each) => each.includes(part));
  return slot?.every(Boolean) && growthOf(slot.flatMap((each) => each?.box ?? [])) !== 0 ? slot : undefined;
}

/**
 * The row with the lines that lead from its levels to the texts beside them. They end in line with each other, but each
 * begins where its level does, so that they aren't alike.
 */
export function withLeaders(row: Row, { page, infos }: Batch): Row {
  const levels = levelsOf(row);
  if (!levels) return row;
  // Some of these lines may seem to be in the same place beside their levels.
  const [mains, ...others] = row.slots;
  const texts = others.filter((slot) => slot.every((part) => !part?.ends));
  const own = new Set(elementsIn({ ...row, slots: [mains, ...texts] }));
  const lines = partsOn(page, infos, row.axis.isColumn).parts.filter(({ info, ends }) => ends && !own.has(info));
  const leaders = levels.flatMap((level) => {
    const isBeside = ({ box }: Part) =>
      middleOf(box) > level.box.x && middleOf(box) < rightOf(level.box) && !isOn(box, level.box);
    const beside = lines.filter(isBeside);
    return beside.length === 1 ? beside : [];
  });
  const areInLine = [bottomOf, ({ y }: PxRect) => y].some((end) =>
    leaders.every(({ box }) => isNear(end(box), end(leaders[0]?.box ?? box))),
  );
  return leaders.length === levels.length && areInLine ? { ...row, slots: [mains, ...texts, leaders] } : row;
}

/** The levels of a row that grow evenly. */
function levelsOf(row: Row): readonly Part[] | undefined {
  const slot = row.slots.find(([first]) => first && gradedSlot(row, first));
  return slot?.flatMap((part) => part ?? []);
}

/** The level from which a line leads to a text. Undefined for other elements, such as equal lines below the texts. */
export function levelBeside(row: Row, line: Part): Part | undefined {
  const slot = line.ends ? row.slots.find((each) => each.includes(line)) : undefined;
  const areEqual = slot?.every((part) => part && isNear(part.box.h, line.box.h));
  return slot && !areEqual ? levelsOf(row)?.[slot.indexOf(line)] : undefined;
}

/** The box of a line that begins as far from the edge of its level as before, and ends where it did. */
export function fromEdge(line: PxRect, level: PxRect, now: PxRect): PxRect {
  const isBehind = line.y + line.h / 2 > level.y + level.h / 2;
  const y = isBehind ? Math.min(bottomOf(line), line.y + bottomOf(now) - bottomOf(level)) : line.y;
  const end = isBehind ? bottomOf(line) : Math.max(line.y, bottomOf(line) + now.y - level.y);
  return { ...line, y, h: end - y };
}

/**
 * Gives levels the shapes of their new places. If only the first or the last one has another shape, such as the point of a
 * pyramid, it belongs to that end of the row. `nameOf` tells how ops name an element of the entry with an index.
 */
export function levelShapes(
  { row, batch, entries }: NewRow,
  nameOf: (part: Part, index: number) => string,
): OpRecord[] {
  const levels = levelsOf(row) ?? [];
  const presets = levels.map(({ preset }) => preset);
  const [first, second] = presets;
  const [before, last] = presets.slice(-2);
  const tip = first !== second ? 0 : last !== before ? levels.length - 1 : undefined;
  const others = presets.filter((_, at) => at !== tip);
  const isNew = entries.some(({ drawn }) => drawn);
  if (tip === undefined || levels.length < 3 || !isNew || new Set(others).size > 1) return [];
  const nodes = nodeIndex(batch.page);
  return entries.flatMap(({ at, drawn }, index) => {
    const isTip = index === (tip === 0 ? 0 : entries.length - 1);
    const [own, model] = [levels[at], levels[isTip ? tip : tip === 0 ? 1 : 0]];
    if (!own || !model?.preset || own.preset === model.preset) return [];
    const target = { slide: batch.slide, el: drawn ? `@${nameOf(own, index)}` : own.info.id };
    const node = nodes.get(model.info.id);
    const adjust = node && isShapeNode(node) ? node.adjust : undefined;
    return [
      { op: "setShapeGeometry", target, prst: model.preset },
      ...(adjust && Object.keys(adjust).length > 0 ? [{ op: "setShapeAdjust", target, adjust }] : []),
    ];
  });
}

/**
 * A box with the size that the outline has at its place. `ends` are the places of the row's first and last element. If
 * the row becomes longer or shorter, the outline goes on as before. Where it stays as long, or there is no room for larger
 * elements, the first and the last one keep their sizes.
 */
export function inOutline(
  row: Row,
  slot: Slot,
  box: PxRect,
  ends: readonly [PxRect, PxRect],
  { infos }: Pick<Batch, "infos">,
): PxRect {
  const [first, last] = [slot[0]?.box ?? box, slot.at(-1)?.box ?? box];
  // The box of a trapezoid is as wide as its longer side.
  const edge = (each: PxRect) => (last.h > first.h ? rightOf(each) : each.x);
  const [start, end] = ends.map(edge) as [number, number];
  const sizedAt = (place: PxRect, length: number): PxRect => {
    const h = first.h + ((last.h - first.h) * (edge(place) - start)) / (length || 1);
    return { ...place, h, y: first.y + (first.h - h) / 2 };
  };
  const standing = infos.filter(({ locked, inGroup }) => !locked && !inGroup);
  const room = unionRect(standing.map((info) => turned(roomOf(info), row.axis)));
  // Lines that lead from the levels to texts give way.
  const others = row.slots.flatMap((each) =>
    each === slot ? [] : each.flatMap((part) => (part && !part.ends ? part.box : [])),
  );
  const isFree = ({ x, w, y, h }: PxRect) =>
    h > 0 &&
    (!room || (y >= room.y && y + h <= bottomOf(room))) &&
    others.every((other) => isOn(other, first) || intersectionArea({ ...other, x, w }, { x, w, y, h }) === 0);
  const length = edge(last) - edge(first);
  const isAsLong = Math.abs(end - edge(last)) < last.w / 2;
  return sizedAt(box, !isAsLong && isFree(sizedAt(ends[1], length)) ? length : end - start);
}

/** Whether an element lies in the middle of the outline, such as a text on each level. */
function isOn(other: PxRect, level: PxRect): boolean {
  return isNear(other.y + other.h / 2, level.y + level.h / 2);
}
