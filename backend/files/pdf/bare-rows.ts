/**
 * Forms the rows of a table that has no ruling lines between them, and whose cells wrap. There are several signs: rows
 * can be further apart than lines, a column can have a single line in each row, and lines can end although the next
 * word would have fitted. If these signs contradict each other, the rows remain unknown. Unless stated otherwise,
 * lengths are in em, that is, multiples of the font size.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { inReadingOrder } from "./columns.ts";
import { FIGURE } from "./figures.ts";
import { textWidth, type Widths } from "./letter-widths.ts";
import { firstWordOf, isWide, type Line, linesOf, neededRoom, textOf, WORD_GOES_ON } from "./lines.ts";
import { placesOf } from "./rules.ts";

/**
 * The maximum distance between two lines of a cell, relative to the smallest one in the table. It exceeds 1
 * considerably, since some programs put rows closer together than the lines of a cell.
 */
export const MAX_SPREAD = 1.25;
/** The same for lines with different fonts, since those of Chinese characters are higher. */
export const MAX_FONT_SPREAD = 1.4;
/** The minimum distance between two rows. If they were closer, their letters would touch. */
export const MIN_PITCH = 0.9;
/** The tolerance for lines at the same height, and for equal distances between lines. */
const SAME = 0.12;
/**
 * The maximum difference in height between texts that are level in their row. Different fonts begin at different
 * heights.
 */
const LEVEL = 0.3;
/**
 * Reserves for deciding whether a word would have fitted into a line: the room that a cell may have beside its longest
 * line, and the factor by which letters may be wider than usual.
 */
const TOLERANCE = 0.6;
const WIDE_LETTERS = 1.2;
export const MIN_ROWS = 3;
/** The minimum width of a column that shows that texts wrap. Narrower ones contain numbers and single words. */
const MIN_TEXT = 6;
/** The minimum width of columns if texts wrap in all of them. Short words below each other are a list. */
const MIN_PROSE = 7;
/** Matches a character that programs write in a Chinese font, such as a Chinese punctuation mark. */
const CHINESE = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;
/** Matches the beginning of a list item. */
const ITEM = /^[•●○◦▪■□☐☑☒◆➢✓✗·–—-]\s/;

/** Match an account number that is too long for its cell, and the part of it that is in the next line. */
const CODE = /^\d[\d ]{6,}\d$/;
const REST_OF_CODE = /^\d[\d ]*$/;
/** Matches a line that ends with a closing punctuation mark, which may be beyond the edge of the column. */
const CLOSING_MARK = /[，。；：、！？）》」』】”]$/;
const STARTS_SMALL = /^\p{Ll}{2}/u;
/** The maximum probability that two rows look like a single one by chance. */
const MAX_CHANCE = 0.05;
/** The tolerance for the calculated width of a word. */
const EXACT = 0.05;

/** The lines of a column from the top. */
export type Column = readonly Line[];
/** The index of the row to which each line belongs, column by column. */
export type Rows = readonly (readonly number[])[];

export interface Block {
  readonly columns: readonly Column[];
  /** The edges of the columns. */
  readonly xs: readonly number[];
  /** The maximum width of the texts in each column. */
  readonly rooms: readonly number[];
  readonly size: number;
  readonly widths: Widths;
}

interface Text extends Block {
  /** The distance between two lines of a cell. */
  readonly leading: (above: Line, line: Line) => number;
}

/** Returns the rows. Undefined if the lines could just as well form other rows. */
export function rowsOf(block: Block): Rows | undefined {
  // If the lines of all columns are at the same heights, it is most likely a list in which no text wraps.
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

/**
 * Whether each row of `one` is within a single row of `other`. Then `one` only differs by separating lines that could
 * belong together.
 */
function isFiner(one: Rows, other: Rows): boolean {
  const rowOf = new Map<number, number>();
  return one.every((column, at) =>
    column.every((row, index) => {
      const around = other[at]?.[index] ?? 0;
      return getOrCreate(rowOf, row, () => around) === around;
    }),
  );
}

/**
 * Identifies which of two lines have Chinese characters. Word processors make such lines higher, because their fonts
 * are.
 */
function fontsOf(above: Line, line: Line): string {
  return [above, line].map((one) => CHINESE.test(textOf([one]))).join();
}

/** The number of lines that begin a new row, although they could continue the line above. */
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

/**
 * The height at which a cell is aligned with the others of its row. `top` and `bottom` are its first and last
 * baselines.
 */
function placeOf(side: Side, top: number, bottom: number): number {
  return side === "top" ? top : side === "bottom" ? bottom : (top + bottom) / 2;
}

/** Forms rows by distance: rows are further apart than the lines of their cells. */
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
 * Forms rows by the columns in which each row has a single line, such as numbers and dates. If there are none, rows
 * begin with the lines that can't continue the line above. There are several results, since cells may be aligned at the
 * top, at the bottom or in the middle.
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

/** Whether a line of a column can't be the continuation of the line above. */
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

/**
 * Whether a line of digits can be the end of a number that began in the line above. Separate numbers usually have the
 * same length.
 */
export function isRestOfCode(above: string, line: string): boolean {
  return CODE.test(above.trim()) && REST_OF_CODE.test(line.trim()) && line.trim().length < above.trim().length;
}

/**
 * Whether the first word of a line would have fitted into the line above, judging by the longest line of the column.
 */
function hadRoom(column: Column, above: Line, line: Line, widths: Widths): boolean {
  const space =
    isWide(textOf([line]).trim()) && isWide(textOf([above]).trimEnd().at(-1) ?? "")
      ? 0
      : textWidth(" ", widths) * line.size;
  // A punctuation mark at the end of a Chinese line may be beyond the edge of the column, and isn't counted.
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
    // Without a column that has a single line in each row, lists and running text side by side look like a table.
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

/** Whether a line of a cell ends within a word, as in MK- above 1085B. */
function hasCutWord(lines: readonly Line[]): boolean {
  return lines.slice(0, -1).some((line) => WORD_GOES_ON.test(textOf([line]).trim()));
}

/**
 * Whether a row may actually be two rows. This is possible if all cells have a line at the same height whose first word
 * doesn't fit into the line above. Usually, these lines are just wrapped. But if the words are long, this can also
 * happen by chance where a new row begins. With every further column, it is less likely.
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

/** Whether most texts of a column begin with a capital letter. In some lists, none does. */
function hasCapitals(column: Column): boolean {
  return column.filter((line) => /^\p{Lu}/u.test(textOf([line]).trim())).length * 3 > column.length;
}

/** Whether any row begins in the middle of a sentence or a word. */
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

/** Whether any cell has a line that can't be the continuation of the line above. */
function hasBreaks(block: Text, rows: Rows): boolean {
  return block.columns.some((column, at) =>
    column.some(
      (_, index) => index > 0 && rows[at]?.[index] === rows[at]?.[index - 1] && isBreak(block, column, index),
    ),
  );
}
