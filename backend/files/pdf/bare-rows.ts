/**
 * Finds out which lines are a row of a table without lines between its rows, where cells wrap. This shows in several
 * ways: in the room between the rows, in columns that have a single line in each, and in lines that end though the next
 * word had room. Where these disagree, the rows aren't known.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { inReadingOrder } from "./columns.ts";
import { FIGURE } from "./figures.ts";
import { textWidth, type Widths } from "./letter-widths.ts";
import { firstWordOf, isWide, type Line, linesOf, neededRoom, textOf, WORD_GOES_ON } from "./lines.ts";
import { placesOf } from "./rules.ts";

/**
 * Lengths are in em. Some programs put less room between two rows than between the lines of a cell: the largest factor.
 */
export const MAX_SPREAD = 1.25;
/** The same where Chinese lines follow those of a lower font. */
export const MAX_FONT_SPREAD = 1.4;
/** The least distance between two rows, each of which is at least as high as its letters. */
export const MIN_PITCH = 0.9;
/** How exactly programs place the lines of a text. */
const SAME = 0.12;
/** How far texts of one row can be apart in height, since their fonts begin at different heights. */
const LEVEL = 0.3;
/** How much wider letters can be than usual, and what a cell may have left beside its longest line. */
const TOLERANCE = 0.6;
const WIDE_LETTERS = 1.2;
export const MIN_ROWS = 3;
/** Narrower columns hold numbers and single words. Alone they don't show that texts wrap. */
const MIN_TEXT = 6;
/** Where texts wrap in all columns, they are wider. Short words below each other are a list. */
const MIN_PROSE = 7;
/** Matches what programs write in a Chinese font, marks included. */
const CHINESE = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;
/** Matches an item of a list. */
const ITEM = /^[•●○◦▪■□☐☑☒◆➢✓✗·–—-]\s/;

/** Match the number of an account that is too long for its cell, and what is left of it. */
const CODE = /^\d[\d ]{6,}\d$/;
const REST_OF_CODE = /^\d[\d ]*$/;
/** Matches a line with a mark at its end that may stand beyond the column. */
const CLOSING_MARK = /[，。；：、！？）》」』】”]$/;
const STARTS_SMALL = /^\p{Ll}{2}/u;
/** How likely two rows may look like one. */
const MAX_CHANCE = 0.05;
/** In em: how exactly the width of a word is known. */
const EXACT = 0.05;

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
  readonly widths: Widths;
}

interface Text extends Block {
  /** The distance between two lines of a cell. */
  readonly leading: (above: Line, line: Line) => number;
}

/** Undefined if the lines could as well be other rows. */
export function rowsOf(block: Block): Rows | undefined {
  // Most lists have a line for each row, and no text that wraps.
  const [first = [], ...others] = block.columns;
  const isBeside = (column: Column) =>
    column.length === first.length &&
    column.every(({ baseline }, at) => Math.abs(baseline - (first[at]?.baseline ?? 0)) < SAME * block.size);
  if (others.every(isBeside)) return undefined;
  const pairs = block.columns.flatMap((column) =>
    column.slice(1).flatMap((line, at) => {
      const above = column[at];
      return above ? [{ distance: line.baseline - above.baseline, fonts: fontsOf(above, line) }] : [];
    }),
  );
  const closest = Math.min(...pairs.map(({ distance }) => distance));
  const leadings = placesOf(
    pairs.map(({ distance }) => distance),
    SAME * block.size,
  ).filter((leading) => leading < MAX_SPREAD * closest);
  const closestOf = new Map<string, number>();
  for (const { distance, fonts } of pairs)
    if (distance < MAX_FONT_SPREAD * closest)
      closestOf.set(fonts, Math.min(distance, closestOf.get(fonts) ?? Number.POSITIVE_INFINITY));
  const found = new Map<string, { readonly rows: Rows; readonly torn: number }>();
  for (const usual of leadings) {
    const leading = (above: Line, line: Line) => Math.max(usual, closestOf.get(fontsOf(above, line)) ?? usual);
    const text = { ...block, leading };
    for (const rows of [...rowsByRoom(text), ...rowsByStarts(text)])
      if (isSound(text, rows)) found.set(String(rows), { rows, torn: tornCount(text, rows) });
  }
  const [best, next] = [...found.values()].sort((one, other) => one.torn - other.torn);
  if (!best) return undefined;
  const isSure = !next || 2 * best.torn < next.torn || (best.torn < next.torn && isFiner(next.rows, best.rows));
  return isSure ? best.rows : undefined;
}

/** Whether all rows of `one` lie within those of the other, so that it only tears texts that go on. */
function isFiner(one: Rows, other: Rows): boolean {
  const rowOf = new Map<number, number>();
  return one.every((column, at) =>
    column.every((row, index) => {
      const around = other[at]?.[index] ?? 0;
      return getOrCreate(rowOf, row, () => around) === around;
    }),
  );
}

/** Word processors give a line more room if it has Chinese characters, whose fonts are higher. */
function fontsOf(above: Line, line: Line): string {
  return [above, line].map((one) => CHINESE.test(textOf([one]))).join();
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
export function extentsOf(columns: readonly Column[], rows: Rows): { readonly top: number; readonly bottom: number }[] {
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
  const goesOn = (column: Column, at: number) => {
    const [above, line] = [column[at - 1], column[at]];
    return above && line && line.baseline - above.baseline < leading(above, line) + SAME * size;
  };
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
    if (last !== undefined && top < last + LEVEL * size) ends.splice(-1, 1, Math.max(last, bottom));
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
  const near = LEVEL * size;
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
      const next = column[rows.length + 1] ?? first;
      const count = Math.round(1 + (2 * (place - first.baseline)) / leading(first, next));
      for (let left = count; left > 0 && rows.length < column.length; left--) rows.push(row);
    }
    while (rows.length < column.length) rows.push(places.length - 1);
    return rows;
  });
  return [byTops, byBottoms, ...(keys.length > 0 ? [byMiddles] : [])];
}

/** Whether a line of a column can't go on with the text above it. */
function isBreak({ columns, rooms, leading, size, widths }: Text, column: Column, at: number): boolean {
  const [above, line] = [column[at - 1], column[at]];
  if (!above || !line) return false;
  if (Math.abs(line.baseline - above.baseline - leading(above, line)) > SAME * size) return true;
  const [before, after] = [textOf([above]), textOf([line])];
  if (ITEM.test(after.trim())) return true;
  const [isFigure, isNext] = [FIGURE.test(before), FIGURE.test(after)];
  if (isFigure && isNext && !isRestOfCode(before, after)) return true;
  if (isFigure !== isNext && column.filter((one) => FIGURE.test(textOf([one]))).length * 2 > column.length) return true;
  if (hadRoom(column, above, line, widths)) return true;
  return (
    ((rooms[columns.indexOf(column)] ?? 0) - (above.right - above.left)) / size >
    neededRoom(after) * (isWide(after.trim()) ? 1 : WIDE_LETTERS) + TOLERANCE
  );
}

/** Whether a line of figures can be the end of a number that wraps. Numbers of their own are as long as each other. */
export function isRestOfCode(above: string, line: string): boolean {
  return CODE.test(above.trim()) && REST_OF_CODE.test(line.trim()) && line.trim().length < above.trim().length;
}

/** Whether the first word of a line had fitted into the one above, since another line of the column is as long. */
function hadRoom(column: Column, above: Line, line: Line, widths: Widths): boolean {
  const space =
    isWide(textOf([line]).trim()) && isWide(textOf([above]).trimEnd().at(-1) ?? "")
      ? 0
      : textWidth(" ", widths) * line.size;
  // A mark at the end of a Chinese line may stand beyond it.
  const lengths = column.map((one) => one.right - one.left - (CLOSING_MARK.test(textOf([one])) ? one.size : 0));
  return above.right - above.left + space + lengthOfFirstWord(line, widths) < Math.max(...lengths) - EXACT * line.size;
}

function lengthOfFirstWord(line: Line, widths: Widths): number {
  const text = textOf([line]).trim();
  return ((line.right - line.left) * textWidth(firstWordOf(text), widths)) / textWidth(text, widths);
}

function isSound(block: Text, rows: Rows): boolean {
  const { columns, rooms, size } = block;
  const cells = columns.map((column, at) => {
    const inside = new Map<number, Line[]>();
    for (const [index, line] of column.entries()) getOrCreate(inside, rows[at]?.[index] ?? 0, () => []).push(line);
    return inside;
  });
  const extents = extentsOf(columns, rows);
  const areApart = extents.every(
    ({ top }, at) => top > (extents[at - 1]?.bottom ?? Number.NEGATIVE_INFINITY) + MIN_PITCH * size,
  );
  const hasSeveral = (_: unknown, row: number) => cells.filter((column) => column.has(row)).length > 1;
  const isRowed = extents.length >= MIN_ROWS && areApart && extents.filter(hasSeveral).length * 2 >= extents.length;
  const wrapped = rooms.filter((_, at) => [...(cells[at]?.values() ?? [])].some((lines) => lines.length > 1));
  const isKey = (column: ReadonlyMap<number, readonly Line[]>) =>
    column.size === extents.length && [...column.values()].every((lines) => lines.length === 1);
  const isWrapped =
    wrapped.some((room) => room > MIN_TEXT * size) ||
    (cells.slice(0, 1).some(isKey) && cells.some((column) => [...column.values()].some(hasCutWord)));
  if (!isRowed || !isWrapped || hasBreaks(block, rows) || hasCuts(block, rows)) return false;
  if (!cells.some(isKey)) {
    // Lists and running text side by side look alike.
    const lines = linesOf(columns.flatMap((column) => column.flatMap(({ runs }) => runs)));
    if (wrapped.some((room) => room < MIN_PROSE * size) || inReadingOrder(lines).length > 1) return false;
    const linesIn = (row: number) => cells.map((column) => column.get(row) ?? []);
    if (extents.some((_, row) => mayBeTwo(block, linesIn(row)))) return false;
  }
  return SIDES.some((side) =>
    extents.slice(1).every((_, at) => {
      const places = cells.flatMap((column) => {
        const lines = column.get(at + 1);
        return lines ? [placeOf(side, lines[0]?.baseline ?? 0, lines.at(-1)?.baseline ?? 0)] : [];
      });
      return Math.max(...places) - Math.min(...places) < LEVEL * size;
    }),
  );
}

/** Whether the lines of a cell go on within a word, as in MK- above 1085B. */
function hasCutWord(lines: readonly Line[]): boolean {
  return lines.slice(0, -1).some((line) => WORD_GOES_ON.test(textOf([line]).trim()));
}

/**
 * Whether a row could as well be two, since all its cells have a line at the same height that begins with a word for
 * which the line above had no room. In several columns at once, that is hardly by chance unless the words are long.
 */
function mayBeTwo({ columns, size, widths }: Block, cells: readonly (readonly Line[])[]): boolean {
  const filled = cells.flatMap((lines, at) => (lines.length > 0 ? [{ lines, column: columns[at] ?? [] }] : []));
  if (filled.length < 2) return false;
  return (filled[0]?.lines.slice(1) ?? []).some(({ baseline }) => {
    const chances = filled.map(({ lines, column }) => {
      const line = lines.slice(1).find((one) => Math.abs(one.baseline - baseline) < LEVEL * size);
      if (!line || (hasCapitals(column) && STARTS_SMALL.test(textOf([line]).trim()))) return 0;
      return lengthOfFirstWord(line, widths) / Math.max(...column.map(({ left, right }) => right - left));
    });
    return chances.reduce((all, chance) => all * chance) > MAX_CHANCE;
  });
}

/** Whether the texts of a column begin with capitals. In some lists, nothing has one. */
function hasCapitals(column: Column): boolean {
  return column.filter((line) => /^\p{Lu}/u.test(textOf([line]).trim())).length * 3 > column.length;
}

/** Whether a row begins within a sentence. */
function hasCuts({ columns, size }: Block, rows: Rows): boolean {
  return columns.some((column, at) => {
    const texts = column.map((line) => textOf([line]).trim());
    const areCapital = hasCapitals(column);
    return column.some((_, index) => {
      const above = column[index - 1];
      if (!above || rows[at]?.[index] === rows[at]?.[index - 1]) return false;
      const isLong = above.right - above.left > MIN_TEXT * size;
      return (
        (WORD_GOES_ON.test(texts[index - 1] ?? "") && /^\w/.test(texts[index] ?? "")) ||
        (isLong && areCapital && STARTS_SMALL.test(texts[index] ?? ""))
      );
    });
  });
}

/** Whether a cell has lines of which one can't go on with the other. */
function hasBreaks(block: Text, rows: Rows): boolean {
  return block.columns.some((column, at) =>
    column.some(
      (_, index) => index > 0 && rows[at]?.[index] === rows[at]?.[index - 1] && isBreak(block, column, index),
    ),
  );
}
