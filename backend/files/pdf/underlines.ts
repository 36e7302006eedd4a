/**
 * Determines the extent of each text, including its underline and the spaces after it. Contracts and forms have both in
 * the blanks of their sentences. Blanks below each other would otherwise look like the gap between two columns, or like
 * a table with ruling lines.
 */
import { getOrCreate } from "../../../shared/index.ts";
import type { Box } from "./geometry.ts";
import type { PlacesIn } from "./letter-places.ts";
import { type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/** In em: the maximum distance between the baseline and an underline. The lines of tables are lower. */
const MAX_DISTANCE = 0.25;
/** In em: the maximum distance between an underline or a space and the text beside it. */
const TOUCHING = 0.1;
/**
 * In points: the maximum gap between the pieces of an underline. Programs underline a text and the spaces beside it
 * separately.
 */
const MAX_GAP = 0.5;
/** The minimum number of other lines that show that a line is between the rows of a table. */
const MIN_BORDERS = 2;

/** Returns the runs with their extent in `reach`, and the lines of the page that aren't underlines. */
export function withUnderlines(
  runs: readonly Run[],
  rules: readonly Box[],
  placesIn: PlacesIn,
): { runs: Run[]; rules: Box[] } {
  const { rows, columns } = rulesOf(rules, MAX_GAP);
  const levels = new Map<number, Rule[]>();
  for (const row of rows) getOrCreate(levels, Math.floor(row.at), () => []).push(row);
  const starts = new Map<number, number[]>();
  for (const { left, baseline } of runs) getOrCreate(starts, Math.round(baseline), () => []).push(left);
  const linesBelow = ({ left, right, baseline, size }: Run) => {
    const underlines: Rule[] = [];
    for (let level = Math.floor(baseline); level <= baseline + MAX_DISTANCE * size; level++)
      for (const row of levels.get(level) ?? []) {
        const isBelow = baseline < row.at && row.at < baseline + MAX_DISTANCE * size;
        if (isBelow && row.from < right + TOUCHING * size && left - TOUCHING * size < row.to) underlines.push(row);
      }
    return underlines;
  };
  const below = runs.map(linesBelow);
  const near = new Set(below.flat());
  const others = rows.filter((row) => !near.has(row));
  // If other lines with the same ends aren't below a text, all of them are between the rows of a table.
  const isBorder = (row: Rule) => others.filter((other) => hasSameEnds(row, other)).length >= MIN_BORDERS;
  const found = new Set([...near].filter((row) => !isBorder(row)));
  const underlined = runs.map((run, at) => {
    const { left, right, baseline, size } = run;
    const underlines = (below[at] ?? []).filter((row) => found.has(row));
    const end = placesIn(run).at(-1)?.spaceEnd ?? right;
    const isBeforeNext =
      end > right && starts.get(Math.round(baseline))?.some((next) => Math.abs(next - end) < TOUCHING * size);
    if (underlines.length === 0 && !isBeforeNext) return run;
    const from = Math.min(left, ...underlines.map((row) => row.from));
    const to = Math.max(isBeforeNext ? end : right, ...underlines.map((row) => row.to));
    return { ...run, reach: { from, to } };
  });
  // A line that meets the side of a cell is the border of the cell, however close the text is.
  const isSide = (row: Rule) => columns.some((column) => reaches(row, column.at) && reaches(column, row.at));
  const lines = [...found].filter((row) => !isSide(row));
  const isUnderline = ({ left, top, right, bottom }: Box) =>
    right - left > bottom - top &&
    lines.some((row) => {
      const distance = (top + bottom) / 2 - row.at;
      return 0 <= distance && distance <= MAX_GAP && row.from <= left && right <= row.to;
    });
  return { runs: underlined, rules: rules.filter((rule) => !isUnderline(rule)) };
}

function hasSameEnds(one: Rule, other: Rule): boolean {
  return Math.abs(one.from - other.from) < MAX_GAP && Math.abs(one.to - other.to) < MAX_GAP;
}
