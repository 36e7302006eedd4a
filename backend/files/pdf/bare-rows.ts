/**
 * Finds out which lines are a row of a table without lines between its rows, where cells wrap. This shows in several ways:
 * in the room between the rows, in columns that have a single line in each, and in lines that end though the next word had
 * room. Where these disagree, the rows aren't known.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { inReadingOrder } from "./columns.ts";
import { FIGURE } from "./figures.ts";
import { isWide, type Line, linesOf, neededRoom, textOf } from "./lines.ts";
import { placesOf } from "./rules.ts";

/** Lengths are in em. Some programs put less room between two rows than between the lines of a cell: the largest factor. */
export const MAX_SPREAD = 1.25;
/** How exactly programs place the lines of a text. */
const SAME = 0.12;
/** How much wider letters can be than usual, and what a cell may have left beside its longest line. */
const TOLERANCE = 0.6;
const WIDE_LETTERS = 1.2;
export const MIN_ROWS = 3;
/** Narrower columns hold numbers and single words. Alone they don't show that texts wrap. */
const MIN_TEXT = 6;
/** Where texts wrap in all columns, they are wider. Short words below each other are a list. */
const MIN_PROSE = 7;
/** Matches an item of a list. */
const ITEM = /^[•●○◦▪■□☐☑☒◆➢✓✗·–—-]\s/;

/** The lines of a column from the top. */
export type Column = readonly Line[];
/** The row of each line, column by column. */
export type Rows = readonly (readonly number[])[];

export interface Block {
  readonly columns: readonly Column[];
  /** The edges of the columns. */
  readonly xs: readonly number[];
  /** How wide the texts of each column can be. */
  readonly rooms: readonly number[];
  readonly size: number;
}

interface Text extends Block {
  /** The distance between two lines of a cell. */
  readonly leading: number;
}

/** Undefined if the lines could as well be other rows. */
export function rowsOf(block: Block): Rows | undefined {
  // Most lists have a line for each row, and no text that wraps.
  const [first = [], ...others] = block.columns;
  const isBeside = (column: Column) =>
    column.length === first.length &&
    column.every(({ baseline }, at) => Math.abs(baseline - (first[at]?.baseline ?? 0)) < SAME * block.size);
  if (others.every(isBeside)) return undefined;
  const distances = block.columns.flatMap((column) =>
    column.slice(1).map((line, at) => line.baseline - (column[at]?.baseline ?? 0)),
  );
  const closest = Math.min(...distances);
  const leadings = placesOf(distances, SAME * block.size).filter((leading) => leading < MAX_SPREAD * closest);
  const found = new Map<string, { readonly rows: Rows; readonly torn: number }>();
  for (const leading of leadings) {
    const text = { ...block, leading };
    for (const rows of [...rowsByRoom(text), ...rowsByStarts(text)])
      if (isSound(text, rows)) found.set(String(rows), { rows, torn: tornCount(text, rows) });
  }
  const [best, next] = [...found.values()].sort((one, other) => one.torn - other.torn);
  return best && (!next || 2 * best.torn < next.torn) ? best.rows : undefined;
}

/** How many lines begin a row though they could go on with the one above. */
function tornCount(block: Text, rows: Rows): number {
  return sumOf(
    block.columns.map(
      (column, at) =>
        column.filter(
          (_, index) => index > 0 && rows[at]?.[index] !== rows[at]?.[index - 1] && !isBreak(block, column, index),
        ).length,
    ),
  );
}

/** The first and last baseline of each row. */
export function extentsOf({ columns }: Block, rows: Rows): { readonly top: number; readonly bottom: number }[] {
  const inside = new Map<number, number[]>();
  for (const [at, column] of columns.entries())
    for (const [index, { baseline }] of column.entries())
      getOrCreate(inside, rows[at]?.[index] ?? 0, () => []).push(baseline);
  return [...inside]
    .sort(([one], [other]) => one - other)
    .map(([, all]) => ({ top: Math.min(...all), bottom: Math.max(...all) }));
}

const SIDES = ["top", "middle", "bottom"] as const;
type Side = (typeof SIDES)[number];

/** Where a cell stands by its first and last line. */
function placeOf(side: Side, top: number, bottom: number): number {
  return side === "top" ? top : side === "bottom" ? bottom : (top + bottom) / 2;
}

/** Rows that are further apart than the lines of their cells. */
function rowsByRoom({ columns, leading, size }: Text): Rows[] {
  const goesOn = (column: Column, at: number) =>
    (column[at]?.baseline ?? 0) - (column[at - 1]?.baseline ?? 0) < leading + SAME * size;
  const cells = columns.flatMap((column) => {
    const starts = column.flatMap((_, at) => (at === 0 || !goesOn(column, at) ? [at] : []));
    return starts.map((start, at) => ({
      top: column[start]?.baseline ?? 0,
      bottom: column[(starts[at + 1] ?? column.length) - 1]?.baseline ?? 0,
    }));
  });
  const ends: number[] = [];
  for (const { top, bottom } of cells.sort((one, other) => one.top - other.top)) {
    const last = ends.at(-1);
    if (last !== undefined && top < last + 2 * SAME * size) ends.splice(-1, 1, Math.max(last, bottom));
    else ends.push(bottom);
  }
  return [columns.map((column) => column.map(({ baseline }) => ends.findIndex((end) => baseline <= end)))];
}

/**
 * Rows by the columns in which each has a single line, such as numbers and dates. Where texts wrap in all columns, the
 * lines count that can't go on with those above them.
 */
function rowsByStarts(block: Text): Rows[] {
  const { columns, size, leading } = block;
  const near = 2 * SAME * size;
  const placesAt = (lines: readonly (Line | undefined)[]) =>
    placesOf(
      lines.flatMap((line) => line?.baseline ?? []),
      near,
    );
  const keys = columns.filter(
    (column) => column.length >= MIN_ROWS && column.every((_, at) => at === 0 || isBreak(block, column, at)),
  );
  const breaks = columns.flatMap((column) =>
    column.flatMap((_, at) => (isBreak(block, column, at) ? [{ column, at }] : [])),
  );
  const places = placesAt(keys.flat());
  const tops =
    keys.length > 0
      ? places
      : placesAt([...columns.map(([first]) => first), ...breaks.map(({ column, at }) => column[at])]);
  const bottoms =
    keys.length > 0
      ? places
      : placesAt([...breaks.map(({ column, at }) => column[at - 1]), ...columns.map((column) => column.at(-1))]);
  const byTops = columns.map((column) =>
    column.map(({ baseline }) =>
      Math.max(
        0,
        tops.findLastIndex((place) => place < baseline + near),
      ),
    ),
  );
  const byBottoms = columns.map((column) =>
    column.map(({ baseline }) => {
      const row = bottoms.findIndex((place) => baseline < place + near);
      return row < 0 ? bottoms.length - 1 : row;
    }),
  );
  const byMiddles = columns.map((column) => {
    const rows: number[] = [];
    for (const [row, place] of places.entries()) {
      const first = column[rows.length];
      if (!first || first.baseline > place + near) continue;
      const count = Math.round(1 + (2 * (place - first.baseline)) / leading);
      for (let left = count; left > 0 && rows.length < column.length; left--) rows.push(row);
    }
    while (rows.length < column.length) rows.push(places.length - 1);
    return rows;
  });
  return [byTops, byBottoms, ...(keys.length > 0 ? [byMiddles] : [])];
}

/** Whether a line of a column can't go on with the text above it. */
function isBreak({ columns, rooms, leading, size }: Text, column: Column, at: number): boolean {
  const [above, line] = [column[at - 1], column[at]];
  if (!above || !line) return false;
  if (Math.abs(line.baseline - above.baseline - leading) > SAME * size) return true;
  const [before, after] = [textOf([above]), textOf([line])];
  if (ITEM.test(after.trim())) return true;
  const [isFigure, isNext] = [FIGURE.test(before), FIGURE.test(after)];
  if (isFigure && isNext) return true;
  if (isFigure !== isNext && column.filter((one) => FIGURE.test(textOf([one]))).length * 2 > column.length) return true;
  return (
    ((rooms[columns.indexOf(column)] ?? 0) - (above.right - above.left)) / size >
    neededRoom(after) * (isWide(after.trim()) ? 1 : WIDE_LETTERS) + TOLERANCE
  );
}

function isSound(block: Text, rows: Rows): boolean {
  const { columns, rooms, size } = block;
  const cells = columns.map((column, at) => {
    const inside = new Map<number, Line[]>();
    for (const [index, line] of column.entries()) getOrCreate(inside, rows[at]?.[index] ?? 0, () => []).push(line);
    return inside;
  });
  const extents = extentsOf(block, rows);
  const areApart = extents.every(
    ({ top }, at) => top > (extents[at - 1]?.bottom ?? Number.NEGATIVE_INFINITY) + size / 2,
  );
  const hasSeveral = (_: unknown, row: number) => cells.filter((column) => column.has(row)).length > 1;
  const isRowed = extents.length >= MIN_ROWS && areApart && extents.filter(hasSeveral).length * 2 >= extents.length;
  const wrapped = rooms.filter((_, at) => [...(cells[at]?.values() ?? [])].some((lines) => lines.length > 1));
  if (!isRowed || !wrapped.some((room) => room > MIN_TEXT * size) || hasBreaks(block, rows)) return false;
  const isKey = (column: ReadonlyMap<number, readonly Line[]>) =>
    column.size === extents.length && [...column.values()].every((lines) => lines.length === 1);
  if (!cells.some(isKey)) {
    // Lists and running text side by side look alike.
    const lines = linesOf(columns.flatMap((column) => column.flatMap(({ runs }) => runs)));
    if (wrapped.some((room) => room < MIN_PROSE * size) || inReadingOrder(lines).length > 1) return false;
  }
  return SIDES.some((side) =>
    extents.slice(1).every((_, at) => {
      const places = cells.flatMap((column) => {
        const lines = column.get(at + 1);
        return lines ? [placeOf(side, lines[0]?.baseline ?? 0, lines.at(-1)?.baseline ?? 0)] : [];
      });
      return Math.max(...places) - Math.min(...places) < 2 * SAME * size;
    }),
  );
}

/** Whether a cell has lines of which one can't go on with the other. */
function hasBreaks(block: Text, rows: Rows): boolean {
  return block.columns.some((column, at) =>
    column.some(
      (_, index) => index > 0 && rows[at]?.[index] === rows[at]?.[index - 1] && isBreak(block, column, index),
    ),
  );
}
