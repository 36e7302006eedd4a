/**
 * Tells what the lines of a cell are: a text that wraps, paragraphs, or several rows between which the table has no
 * ruling line.
 */
import { sumOf } from "../../../shared/index.ts";
import { isRunningText } from "./columns.ts";
import { drawnRowsOf } from "./drawn-rows.ts";
import { FIGURE, isClauseNumber } from "./figures.ts";
import type { Extent } from "./geometry.ts";
import {
  cellsOf,
  continuesAsWord,
  hasCells,
  isWide,
  type Line,
  linesOf,
  neededRoom,
  textOf,
  textsOf,
} from "./lines.ts";
import type { Run } from "./runs.ts";

/**
 * In em: the minimum distance between two lines of a cell, and the maximum difference in height between texts of the
 * same line.
 */
const MIN_LEADING = 0.95;
const SAME_HEIGHT = 0.25;
/** In em: the usual margins on both sides of a cell, together, and a tolerance of half a narrow letter. */
const USUAL_MARGINS = 1.2;
const TOLERANCE = 0.17;
/**
 * In em: the width of a space between two words, and the tolerance for spaces of the same width in a justified line.
 */
const SPACE = 0.3;
const EVEN = 0.3;
/** The minimum share of full lines in a justified text. Lines before long words are shorter. */
const FLUSH = 0.6;
/** Match Chinese characters with space between them, Chinese characters without it, and the space itself. */
const APART = /\p{Script=Han}\s+\p{Script=Han}/u;
const TOGETHER = /\p{Script=Han}{2}/u;
const ROOM = /(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu;
/** Match a Chinese character beside a digit or a Latin letter, without a space and with one. */
const MIXED = /\p{Script=Han}[\dA-Za-z]|[\dA-Za-z%]\p{Script=Han}/gu;
const MIXED_APART = /\p{Script=Han} [\dA-Za-z]|[\dA-Za-z%] \p{Script=Han}/gu;
/** In points: the maximum margins of a cell. If all texts end further from the sides, they are just short. */
const MAX_MARGINS = 24;
/** In em: the maximum distance between the side of a cell and a text that isn't indented. */
const MAX_PADDING = 0.6;
/** Matches a part of an account number. Unlike other numbers, these wrap. */
const PART_OF_CODE = /\d{8}/;
/**
 * Matches a complete account number, or that of a company. On a line of its own, it isn't part of the name above it.
 */
const WHOLE_CODE = /^(?=.*\d{4})[\dA-Z ]{12,}$/;
/** Matches a date with the time in the line below. */
const MOMENT = /^\d{4}([-/.])\d\d?\1\d\d?\n\d\d?:\d\d(?::\d\d)?$/;

/** A cell with text. */
export interface Cell {
  readonly runs: readonly Run[];
  /** The lines without the stretches of justified text. */
  readonly lines: readonly Line[];
  readonly width: number;
  /** The width between the margins and without the indent. 0 if the table has no ruling lines, which show it. */
  readonly room: number;
}

/**
 * The rows that the cells between two ruling lines form, each with the text of every cell. Usually, it is a single row.
 * `isWhole` says that it is one for certain. `isMixed` is explained at `sentenceOf`, and `size` is the font size of the
 * table.
 */
export function rowsOf(
  cells: readonly Cell[],
  { isWhole, isMixed, size }: { readonly isWhole: boolean; readonly isMixed: boolean; readonly size: number },
): string[][] {
  const contents = cells.map(({ lines }) => lines);
  if (isWhole) return [rowOf(cells, isMixed)];
  const drawn = drawnRowsOf(contents, size);
  if (drawn)
    return Array.from({ length: Math.max(...drawn.flat()) + 1 }, (_, row) =>
      cells.map(({ lines, width }, at) => {
        const own = lines.filter((_, index) => drawn[at]?.[index] === row);
        return sentenceOf(own, width, isMixed);
      }),
    );
  const count = pairedLineCount(contents);
  if (count > 0) return rowsAlong(contents.map(textsOf), count);
  if (!isList(cells)) return [rowOf(cells, isMixed)];
  // Between two ruling lines, there can be a whole list without further lines. It is read line by line.
  const lines = linesOf(cells.flatMap(({ runs }) => runs));
  const texts = cells.map(({ runs }) => {
    const own = new Set(runs);
    return textsAlong(lines, (run) => own.has(run));
  });
  return rowsAlong(texts, lines.length);
}

/** Arranges the texts of each cell in rows. */
function rowsAlong(texts: readonly (readonly string[])[], count: number): string[][] {
  return Array.from({ length: count }, (_, row) => texts.map((lines) => lines[row] ?? ""));
}

/** The text of each cell in a single row. */
function rowOf(cells: readonly Cell[], isMixed: boolean): string[] {
  const broken = cells.filter(({ lines, room }) => lines.some((_, at) => isBreak(lines, at, room)));
  return cells.map((cell) => {
    const { lines, room } = cell;
    if (!broken.includes(cell)) return sentenceOf(lines, room, isMixed);
    // If several cells have intended line breaks, their lines would be mixed up.
    if (broken.length > 1) return paragraphsOf(lines, room, isMixed);
    return cells.length > 2 ? sentenceOf(lines, room, isMixed) : textOf(lines);
  });
}

/**
 * The usual margins on both sides of a cell, together. They are determined from `gaps`, the distances of the texts from
 * the nearer side, since most texts are aligned with one side.
 */
export function marginsOf(gaps: readonly number[]): number {
  return 2 * Math.max(0, [...gaps].sort((one, other) => one - other)[gaps.length >> 2] ?? 0);
}

/** The distance between a cell's text and the nearer side of the cell. */
export function gapBeside(runs: readonly Run[], { left, right }: Extent): number {
  const [first, last] = [Math.min(...runs.map((run) => run.left)), Math.max(...runs.map((run) => run.right))];
  return Math.min(first - left, right - last);
}

/**
 * The part of each line that is in a certain cell. The parts are converted to text together, so that they stay aligned.
 * A cell can contain several columns without ruling lines, and the first one may be empty in some lines.
 */
function textsAlong(lines: readonly Line[], isInside: (run: Run) => boolean): string[] {
  const parts = lines.map(({ runs }) => linesOf(runs.filter(isInside)));
  const texts = textsOf(parts.flat());
  return parts.map(({ length }) => texts.splice(0, length).join("\n"));
}

/**
 * The number of lines in each cell of a row, if it is the same everywhere and one cell only contains numbers; otherwise
 * 0. Lines with the same index then belong together, even if they aren't level: numbers may be set closer than Chinese
 * text.
 */
function pairedLineCount(cells: readonly (readonly Line[])[]): number {
  const [count = 0, ...others] = new Set(cells.map((lines) => lines.length));
  return cells.length > 1 && count > 1 && others.length === 0 && cells.some(areFigures) ? count : 0;
}

/** Whether a cell contains a list of numbers, with or without a heading above them. */
export function areFigures(lines: readonly Line[]): boolean {
  if (MOMENT.test(lines.map((line) => textOf([line]).trim()).join("\n"))) return false;
  const isFigure = ({ runs }: Line) => runs.every(({ text }) => FIGURE.test(text) && !PART_OF_CODE.test(text));
  return lines.slice(lines.length > 2 ? 1 : 0).every(isFigure);
}

/**
 * Whether a row between two ruling lines actually consists of several rows, as in invoices. Complete numbers don't
 * wrap, so several lines of numbers are several rows. Several lines of text are only separate rows if none of them is
 * wrapped, unlike clauses side by side, which break at different places.
 */
function isList(cells: readonly Cell[]): boolean {
  const long = cells.filter(({ lines }) => lines.length > 1);
  // If headings and names wrap, no cell has a line in every row. In that case, two cells with several amounts are
  // sufficient.
  if (long.filter(({ lines }) => lines.length > 2 && areFigures(lines)).length > 1) return true;
  const rows = linesOf(long.flatMap(({ lines }) => lines.flatMap(({ runs }) => runs)));
  if (areStaggered(rows) && !long.some(({ lines }) => areStaggered(lines))) return false;
  if (long.length > 1 && long.some(({ lines }) => areFigures(lines))) return true;
  if (long.every(({ lines }) => lines.length < rows.length)) return false;
  if (long.some(({ lines }) => lines.filter(hasCellsOfItsOwn).length > 1)) return true;
  // If headings wrap, only one of their lines may be divided into cells, but then into several.
  if (long.some(({ lines }) => lines.some(({ runs }) => cellsOf(runs).length > 2))) return true;
  const isWrapped = ({ lines, room }: Cell) => lines.slice(0, -1).some((_, at) => !isBreak(lines, at, room));
  return long.length > 1 && !long.some(isWrapped);
}

/**
 * Whether some lines are at heights between those of others, like wrapped texts that are centred vertically in their
 * row.
 */
export function areStaggered(lines: readonly Line[]): boolean {
  return lines.some((line, at) => {
    const distance = (line.baseline - (lines[at - 1]?.baseline ?? Number.NEGATIVE_INFINITY)) / line.size;
    return SAME_HEIGHT < distance && distance < MIN_LEADING;
  });
}

/** Whether a line within a cell is divided into further cells. The gap after a clause number doesn't count. */
function hasCellsOfItsOwn(line: Line): boolean {
  const isNumbered = isClauseNumber(line.runs[0]?.text ?? "");
  return hasCells(isNumbered ? { ...line, runs: line.runs.slice(1) } : line);
}

/**
 * Reduces the gaps between the words of a justified text to single spaces, since they would otherwise look like those
 * between the cells of a list, and removes the gaps within Chinese words. In a justified line, all words are evenly
 * spaced, unlike cells.
 */
export function withoutStretches(lines: readonly Line[]): readonly Line[] {
  if (!isRunningText(lines.map(({ runs }) => runs)) && !areFlush(lines)) return lines;
  const gaps = lines.map(({ runs, size }) =>
    runs.slice(1).map((run, at) => (run.left - (runs[at]?.right ?? 0)) / size),
  );
  const telling = gaps.filter(({ length }) => length > 1);
  const areEven = telling.every((widths) => Math.max(...widths) - Math.min(...widths) < EVEN);
  const areWordsApart = telling.length > 0 && areEven;
  return lines.map((line) => {
    const text = textOf([line]);
    // In a justified line of Chinese text, there is a gap between all characters.
    const areLettersApart = APART.test(text) && !TOGETHER.test(text);
    return {
      ...line,
      runs: line.runs.map((run, at) => {
        const next = line.runs[at + 1];
        const written = areLettersApart ? { ...run, text: run.text.replace(ROOM, "") } : run;
        if (!next) return written;
        if (areLettersApart && isWide(run.text.trim().at(-1) ?? "") && isWide(next.text.trim()))
          return { ...written, right: next.left };
        return areWordsApart ? { ...written, right: Math.max(run.right, next.left - SPACE * run.size) } : written;
      }),
    };
  });
}

/**
 * Whether all lines but the last one fill a narrow cell from side to side. In a list, the last row would be as long as
 * the others.
 */
function areFlush(lines: readonly Line[]): boolean {
  const [left, right] = [Math.min(...lines.map((line) => line.left)), Math.max(...lines.map((line) => line.right))];
  const isFull = (line: Line) => line.left - left < line.size / 2 && right - line.right < line.size / 2;
  const full = lines.filter(isFull).length;
  const last = lines.at(-1);
  return last !== undefined && !isFull(last) && full > 1 && full > lines.length * FLUSH;
}

/** The indent of a cell's whole text. It is 0 for text that is centred or right-aligned. */
export function indentOf(lines: readonly Line[], edge: number): number {
  const size = Math.max(...lines.map((line) => line.size));
  const isSame = (places: readonly number[]) => Math.max(...places) - Math.min(...places) < size / 2;
  const isAligned = isSame(lines.map(({ right }) => right)) || isSame(lines.map(({ left, right }) => left + right));
  if (isAligned && !isClauseNumber(lines[0]?.runs[0]?.text ?? "")) return 0;
  return Math.max(0, Math.min(...lines.map(({ left }) => left)) - edge - MAX_PADDING * size);
}

/**
 * The part of the margins that exceeds the usual ones, in relation to the letters. The margins of a table are the same
 * for small print, so they are relatively wide there.
 */
export function extraMargins(lines: readonly Line[], margins: number): number {
  const size = Math.max(0, ...lines.map((line) => line.size));
  return Math.max(0, Math.min(margins, MAX_MARGINS) - (USUAL_MARGINS - TOLERANCE) * size);
}

/**
 * Whether a line break in a cell is intended, because the next word would have fitted into the line. In a clause, the
 * lines after the first one may be indented, and have less room.
 */
export function isBreak(lines: readonly Line[], at: number, width: number): boolean {
  const [line, next] = lines.slice(at, at + 2);
  if (!line || !next) return false;
  const left = Math.min(...lines.map((one) => one.left));
  return width - (line.right - left) > (neededRoom(textOf([next])) + USUAL_MARGINS) * next.size;
}

/** Joins the paragraphs of a cell to a single line. */
function paragraphsOf(lines: readonly Line[], width: number, isMixed: boolean): string {
  const starts = lines.flatMap((_, at) => (at === 0 || isBreak(lines, at - 1, width) ? [at] : []));
  return starts.map((start, at) => sentenceOf(lines.slice(start, starts[at + 1]), width, isMixed)).join(" ↵ ");
}

/**
 * Whether a table usually has no space between Chinese and Latin characters. Then there is none at a line break between
 * them either.
 */
export function areMixed(texts: readonly string[]): boolean {
  const countOf = (pattern: RegExp) => sumOf(texts.map((text) => text.match(pattern)?.length ?? 0));
  return countOf(MIXED) > countOf(MIXED_APART);
}

/**
 * Joins the wrapped lines of a cell. Chinese text continues without a space, unless the line break was intended. With
 * `isMixed`, the same applies to digits and Latin words in Chinese text.
 */
export function sentenceOf(lines: readonly Line[], width: number, isMixed = false): string {
  return lines.reduce((text, line, at) => {
    const words = textOf([line]);
    const before = lines[at - 1];
    const [isAfterWide, isBeforeWide] = [isWide(text.at(-1) ?? ""), isWide(words)];
    const isTogether =
      (isAfterWide && isBeforeWide) ||
      (isMixed &&
        (isAfterWide || isBeforeWide) &&
        before?.runs.at(-1)?.isBeforeSpace !== true &&
        !WHOLE_CODE.test(words));
    const isSpaceless = (isTogether && !isBreak(lines, at - 1, width)) || continuesAsWord(text, words);
    return text + (at > 0 && !isSpaceless ? " " : "") + words;
  }, "");
}
