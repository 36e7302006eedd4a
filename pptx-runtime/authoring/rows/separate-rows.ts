/** Tells rows apart that stand above each other, such as four figures above two quotes. */
import { areaOf, collectNodeInfos, type NodeInfo, rightOf } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { type Row, rowOf, rowsOn } from "./row.ts";
import { type Part, partsOn } from "./series.ts";
import { gapBetween } from "./slots.ts";

/** The fewest elements whose even distances aren't a chance. */
const LEAST = 3;
/** Matches words, unlike the number of an entry. */
const LETTER = /\p{L}/u;

/**
 * The rows of a page, those with the most elements first. None has the elements of another one, whose entries are more, in
 * those of its own. Texts beside the content area, such as a column with the deck's chapters, have rows of their own.
 */
export function separateRowsOn(
  page: RenderSlide,
  infos: readonly NodeInfo[] = collectNodeInfos(page),
  { added = [], area }: { readonly added?: readonly PxRect[]; readonly area?: PxRect | undefined } = {},
): Row[] {
  const isAside = (info: NodeInfo) =>
    area !== undefined && LETTER.test(info.text) && (rightOf(info) <= area.x || info.x >= rightOf(area));
  const sides = [infos.filter((info) => !isAside(info)), infos.filter(isAside)];
  const separate = sides.flatMap((own) => (own.length > 0 ? rowsAmong(page, own, added) : []));
  const mainArea = ({ slots: [[main]] }: Row) => (main ? areaOf(main.box) : 0);
  // A grid of labels and figures begins with the same label as their column, in which the bars aren't links.
  return separate.sort(
    (a, b) => countOf(b) - countOf(a) || mainArea(b) - mainArea(a) || a.links.length - b.links.length,
  );
}

function rowsAmong(page: RenderSlide, infos: readonly NodeInfo[], added: readonly PxRect[]): Row[] {
  const rows = rowsOn(page, infos, added);
  return rows.map((row) => {
    const others = new Set(rows.filter((other) => isBeside(other, row)).flatMap(elementsOf));
    if (others.size === 0) return row;
    const { axis, parts } = partsOn(page, infos, row.axis.isColumn);
    const own = parts.filter(({ info }) => !others.has(info));
    const mains = row.slots[0].flatMap((main) => own.find(({ info }) => info === main?.info) ?? []);
    return mains.length === row.entries.length ? rowOf({ ...row, mains }, own, axis) : row;
  });
}

/**
 * The number of elements that all entries have, and of those between them. Labels and figures with bars between them look
 * like a grid with links, but are no larger than the column that they are.
 */
function countOf({ slots, links }: Row): number {
  return [...slots.filter((slot) => slot.every(Boolean)), ...links].flat().filter(Boolean).length;
}

/** Whether a row stands above or below the main elements of another one, which has taken several of its entries for one. */
function isBeside(other: Row, row: Row): boolean {
  const [mains] = row.slots;
  const isInOneLine = ({ entries, columns }: Row) => entries.length === columns;
  if (other.axis.isColumn !== row.axis.isColumn || !isInOneLine(other) || !isInOneLine(row)) return false;
  if (other.entries.length <= row.entries.length || other.entries.length < LEAST) return false;
  const isApart = (part: Part | undefined) => mains.every((main) => part && main && gapBetween(part.box, main.box) > 0);
  const taken = row.entries.map((_, at) => {
    const own = new Set(row.slots.flatMap((slot) => slot[at]?.info ?? []));
    return other.slots[0].filter((part) => part && own.has(part.info)).length;
  });
  return other.slots.every((slot) => slot.every(isApart)) && taken.some((count) => count > 1);
}

function elementsOf({ slots, links }: Row): NodeInfo[] {
  return [...slots, ...links].flatMap((slot) => slot.flatMap((part) => part?.info ?? []));
}
