/** Fits a table into a region: its text size, column widths and row heights. */
import { clamp, EMU_PER_PT, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import type { EmuRect } from "../../file/index.ts";
import { HeuristicMetrics } from "../../render/portable.ts";

const MIN_PT = 9;
/** The minimum size in points that is easy to read. Only tables that need a page to themselves go below it. */
const EASY_PT = 12;
/** In ems: the room at the end of a line that may stay empty because a word wraps. */
const WRAP_EMS = 1.5;
/** The factor by which a word may be wider than estimated, depending on its letters and the font. */
const WRAP_SLACK = 1.15;
const METRICS = new HeuristicMetrics();
/** In ems: the difference between the widths of a percent sign and of the letter that represents it in the estimate. */
const PERCENT_EMS = 0.35;
/** In ems: the width up to which a cell's text counts as short, such as a date, a sum or a name. */
const SHORT_EMS = 7;
/** The minimum size to which a table's text shrinks so that short cells stay on one line, relative to its full size. */
const UNBROKEN = 0.7;
const LINE_HEIGHT = 1.2;
/** The insets of a cell on both sides together, in points. */
const CELL_INSETS = { x: 14.4, y: 7.2 };
/** In ems: the minimum and maximum text width that count when the columns share the table's width. */
const COLUMN_EMS = { least: 4, most: 20 };
/**
 * The factor by which rows may grow into free space. In a table that is stretched further, rows no longer look related.
 */
const AIRY = 1.5;
/**
 * The minimum height of a table, relative to the available height. A lower one would look lost, and gets larger text.
 */
const LOOSE = 0.75;

interface FittedTable {
  readonly fontSize: number;
  /** In EMU, like the other lengths here. */
  readonly colWidths: number[];
  readonly rowHeights: number[];
  readonly offset: EmuRect;
}

interface TableSizes {
  readonly wantedPt: number;
  /** The largest text size, for a table that leaves much of its room free. */
  readonly maxPt?: number;
  /** The height of rows with one line, in ems. */
  readonly rowEms?: number | undefined;
}

export function fitTable(
  texts: readonly (readonly string[])[],
  room: EmuRect,
  { wantedPt, maxPt = wantedPt, rowEms }: TableSizes,
): FittedTable {
  const fits = (pt: number) => {
    const colWidths = columnWidths(texts, room.cx, pt);
    return colWidths && sumOf(rowHeightsAt(pt, colWidths)) <= room.cy ? colWidths : undefined;
  };
  const rowHeightsAt = (pt: number, colWidths: readonly number[]) => texts.map((row) => rowHeight(row, colWidths, pt));
  const isLoose = (pt: number) => {
    const widths = columnWidths(texts, room.cx, pt);
    return (
      widths &&
      sumOf(rowHeightsAt(pt, widths)) <= LOOSE * room.cy &&
      texts.every((row) => lineCount(row, widths, pt) === 1)
    );
  };
  // On a small page, the wanted size may be less than the usual minimum.
  const minPt = Math.min(MIN_PT, wantedPt);
  let fontSize = Math.max(minPt, maxPt);
  while (fontSize > wantedPt && !isLoose(fontSize)) fontSize--;
  const unbrokenPt = Math.max(minPt, UNBROKEN * fontSize);
  const isUnbroken = (pt: number) => fits(pt) && widthsFor(texts, room.cx, pt, unbrokenEms);
  const whole = Array.from({ length: Math.floor(fontSize - unbrokenPt) + 1 }, (_, less) => fontSize - less);
  fontSize = whole.find(isUnbroken) ?? fontSize;
  while (fontSize > minPt && !fits(fontSize)) fontSize--;
  const equal = (texts[0] ?? []).map((_, __, { length }) => Math.floor(room.cx / length));
  const colWidths = columnWidths(texts, room.cx, fontSize) ?? equal;
  const needed = evenedOut(rowHeightsAt(fontSize, colWidths), room.cy);
  const airy = rowEms ? (rowEms * fontSize * EMU_PER_PT) / minOf(needed, Number.POSITIVE_INFINITY) : AIRY;
  const growth = clamp(room.cy / sumOf(needed), 1, Math.max(1, airy));
  const rowHeights = needed.map((height) => Math.floor(height * growth));
  return { fontSize, colWidths, rowHeights, offset: { ...room, cx: sumOf(colWidths), cy: sumOf(rowHeights) } };
}

/** Gives all rows below the header the same height, if there is room for that. */
function evenedOut([header = 0, ...rows]: readonly number[], most: number): number[] {
  const tallest = maxOf(rows, 0);
  return [header, ...(header + rows.length * tallest <= most ? rows.map(() => tallest) : rows)];
}

/**
 * Widths at which each column holds its cells on one line, or else the short ones, or at least its longest word. Columns
 * with much text share the rest. Undefined if the words don't fit.
 */
function columnWidths(texts: readonly (readonly string[])[], width: number, pt: number): number[] | undefined {
  for (const minEms of [emsOf, unbrokenEms, longestWordEms]) {
    const widths = widthsFor(texts, width, pt, minEms);
    if (widths) return widths;
  }
  return undefined;
}

function widthsFor(
  texts: readonly (readonly string[])[],
  width: number,
  pt: number,
  minEms: (text: string) => number,
): number[] | undefined {
  const longest = (measure: (text: string) => number) =>
    (texts[0] ?? []).map((_, col) =>
      maxOf(
        texts.map((row) => measure(row[col] ?? "")),
        0,
      ),
    );
  const least = longest(minEms).map((ems) => (ems * WRAP_SLACK * pt + CELL_INSETS.x) * EMU_PER_PT);
  const spare = width - sumOf(least);
  if (spare < 0) return undefined;
  const weights = longest(emsOf).map((ems) => clamp(ems, COLUMN_EMS.least, COLUMN_EMS.most));
  return least.map((word, col) => Math.floor(word + (spare * (weights[col] ?? 0)) / sumOf(weights)));
}

function unbrokenEms(text: string): number {
  const ems = emsOf(text);
  return ems <= SHORT_EMS ? Math.max(ems, 1) : longestWordEms(text);
}

/** Text without spaces between its words can break anywhere. */
function longestWordEms(text: string): number {
  return maxOf(text.split(/[\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+/u).map(emsOf), 1);
}

/** The size, in EMU, at which a table is easy to read: its words aren't broken, and no cell has more than two lines. */
export function easyTableSize(texts: readonly (readonly string[])[], wantedPt: number) {
  const pt = Math.min(wantedPt, EASY_PT);
  const columns = (texts[0] ?? []).map((_, col) => texts.map((row) => row[col] ?? ""));
  const widths = columns.map((cells) => {
    const half = maxOf(cells.map(emsOf), 0) / 2;
    return maxOf([half + WRAP_EMS, ...cells.map(unbrokenEms)], 0) * pt + CELL_INSETS.x;
  });
  const colWidths = widths.map((width) => width * EMU_PER_PT);
  return { cx: sumOf(colWidths), cy: sumOf(texts.map((row) => rowHeight(row, colWidths, pt))) };
}

/** The height in EMU of a table whose rows have one line each and as much air as the deck's own, or else as is useful. */
export function airyHeight(rows: number, pt: number, rowEms?: number): number {
  const low = pt * LINE_HEIGHT + CELL_INSETS.y;
  return rows * (rowEms ? Math.max(low, rowEms * pt) : AIRY * low) * EMU_PER_PT;
}

function rowHeight(row: readonly string[], colWidths: readonly number[], pt: number): number {
  return (lineCount(row, colWidths, pt) * pt * LINE_HEIGHT + CELL_INSETS.y) * EMU_PER_PT;
}

function lineCount(row: readonly string[], colWidths: readonly number[], pt: number): number {
  const lines = row.map((text, col) => {
    const width = (colWidths[col] ?? 0) / EMU_PER_PT - CELL_INSETS.x;
    return Math.ceil((emsOf(text) * WRAP_SLACK * pt) / Math.max(pt, width));
  });
  return maxOf(lines, 1);
}

/** The width of a line of bold type. */
export function emsOf(text = ""): number {
  const percents = text.split("%").length - 1;
  return METRICS.measure(text, { fontFamily: "", fontSizePx: 1, bold: true, italic: false }) + percents * PERCENT_EMS;
}
