/** How large a table's text can be in a region, and how wide and high that makes its columns and rows. */
import { clamp, EMU_PER_PT, maxOf, sumOf } from "../../../shared/index.ts";
import type { EmuRect } from "../../file/index.ts";
import { HeuristicMetrics } from "../../render/portable.ts";

const LEAST_PT = 9;
const LINE_HEIGHT = 1.2;
/** What a cell keeps free around its text, in points. */
const CELL_INSETS = { x: 14.4, y: 7.2 };
/** A column's share of the width follows its longest text between these, in ems. */
const COLUMN_EMS = { least: 4, most: 20 };
/** Rows with room to spare grow by this much at most: a table stretched over the page falls apart. */
const AIRY = 1.5;

interface FittedTable {
  readonly fontSize: number;
  /** In EMU, as all of these. */
  readonly colWidths: number[];
  readonly rowHeights: number[];
  readonly offset: EmuRect;
}

export function fitTable(texts: readonly (readonly string[])[], room: EmuRect, wantedPt: number): FittedTable {
  const fits = (pt: number) => {
    const colWidths = columnWidths(texts, room.cx, pt);
    return colWidths && sumOf(rowHeightsAt(pt, colWidths)) <= room.cy ? colWidths : undefined;
  };
  const rowHeightsAt = (pt: number, colWidths: readonly number[]) => texts.map((row) => rowHeight(row, colWidths, pt));
  let fontSize = Math.max(LEAST_PT, wantedPt);
  while (fontSize > LEAST_PT && !fits(fontSize)) fontSize--;
  const equal = (texts[0] ?? []).map((_, __, { length }) => Math.floor(room.cx / length));
  const colWidths = columnWidths(texts, room.cx, fontSize) ?? equal;
  const needed = rowHeightsAt(fontSize, colWidths);
  const growth = clamp(room.cy / sumOf(needed), 1, AIRY);
  const rowHeights = needed.map((height) => Math.floor(height * growth));
  return { fontSize, colWidths, rowHeights, offset: { ...room, cx: sumOf(colWidths), cy: sumOf(rowHeights) } };
}

/** Each column holds its longest word, and what is left goes to those with much to say. None when the words don't fit. */
function columnWidths(texts: readonly (readonly string[])[], width: number, pt: number): number[] | undefined {
  const longest = (measure: (text: string) => number) =>
    (texts[0] ?? []).map((_, col) =>
      maxOf(
        texts.map((row) => measure(row[col] ?? "")),
        0,
      ),
    );
  const least = longest(longestWordEms).map((ems) => (ems * pt + CELL_INSETS.x) * EMU_PER_PT);
  const spare = width - sumOf(least);
  if (spare < 0) return undefined;
  const weights = longest(emsOf).map((ems) => clamp(ems, COLUMN_EMS.least, COLUMN_EMS.most));
  return least.map((word, col) => Math.floor(word + (spare * (weights[col] ?? 0)) / sumOf(weights)));
}

/** Text without spaces between its words can break anywhere. */
function longestWordEms(text: string): number {
  return maxOf(text.split(/[\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]+/u).map(emsOf), 1);
}

/** The least height, in EMU, that so many rows can have. */
export function leastTableHeight(rowCount: number): number {
  return rowCount * (LEAST_PT * LINE_HEIGHT + CELL_INSETS.y) * EMU_PER_PT;
}

function rowHeight(row: readonly string[], colWidths: readonly number[], pt: number): number {
  const lines = row.map((text, col) => {
    const width = (colWidths[col] ?? 0) / EMU_PER_PT - CELL_INSETS.x;
    return Math.ceil((emsOf(text) * pt) / Math.max(pt, width));
  });
  return (maxOf(lines, 1) * pt * LINE_HEIGHT + CELL_INSETS.y) * EMU_PER_PT;
}

function emsOf(text = ""): number {
  return new HeuristicMetrics().measure(text, { fontFamily: "", fontSizePx: 1, bold: true, italic: false });
}
