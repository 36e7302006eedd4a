/** Converts each table to text: a line for each row, in which the lines of a cell are joined. */
import { getOrCreate } from "../../../shared/index.ts";
import {
  areMixed,
  type Cell,
  extraMargins,
  gapBeside,
  indentOf,
  marginsOf,
  rowsOf,
  withoutStretches,
} from "./cells.ts";
import { isRunningText } from "./columns.ts";
import { splitRunAt } from "./cutting.ts";
import { FIGURE, YEAR } from "./figures.ts";
import type { Extent } from "./geometry.ts";
import { cellAt, columnOf, type Grid } from "./grids.ts";
import { groupsOf } from "./group-headings.ts";
import type { PlacesIn } from "./letter-places.ts";
import { areRightToLeft, isWide, type Line, linesOf, textOf } from "./lines.ts";
import { NEAR } from "./rules.ts";
import type { Run } from "./runs.ts";
import { isTight } from "./stacks.ts";
import { withWholeFigures } from "./torn-figures.ts";

/** In em: the maximum distance between the line below the headings and the first row. */
const MAX_PITCH = 3;
const MAX_HEADING_ROWS = 3;
/**
 * In em: the maximum width of a cell that has no room for two Chinese characters side by side, so that its text must be
 * vertical.
 */
const MAX_UPRIGHT_WIDTH = 2.4;
/** In em: the maximum difference between lines of the same length. It is less than a digit. */
const SAME_LENGTH = 0.5;

/**
 * Replaces the runs inside each table by a single run with the table's text. `words` are complete words of the
 * document, by which words that are split between two lines are recognised.
 */
export function withTables(
  runs: readonly Run[],
  all: readonly Grid[],
  words: ReadonlySet<string>,
  placesIn: PlacesIn,
): readonly Run[] {
  const free = runs.filter((run) => all.every((grid) => cellAt(grid, run) === undefined));
  const grids = all.filter(
    (grid) => grid.areWhole || (!isPartOfRows(grid, runs, free) && !areHeadingsOnly(grid, runs, free)),
  );
  return grids.reduce<readonly Run[]>((others, grid) => {
    const inside = new Map<number, Run[]>();
    const outside: Run[] = [];
    for (const run of others.flatMap((one) => cutAt(one, grid, placesIn))) {
      const cell = run.isBlock && run.text.includes("\n") ? undefined : cellAt(grid, run);
      if (cell === undefined) outside.push(run);
      else getOrCreate(inside, cell, () => []).push(run);
    }
    const columns = grid.xs.length - 1;
    const isTable = new Set([...inside.keys()].map((cell) => cell % columns)).size > 1;
    if (!isTable) return others;
    const merged = withGroups(grid, inside);
    return [...outside, { ...tableOf(merged.grid, merged.inside, words), baseline: endOf(grid, grids) }];
  }, runs);
}

/**
 * Whether the rows of a table extend beyond its ruling lines. Many budgets only have lines around their figures, many
 * statements only above their totals, and some lists have remarks beside them. Such rows are read line by line.
 * Otherwise, the figures would be separated from their names, and the remarks from their rows.
 */
function isPartOfRows(grid: Grid, runs: readonly Run[], free: readonly Run[]): boolean {
  const [left = 0, right = 0, top = 0, bottom = 0] = [grid.xs[0], grid.xs.at(-1), grid.ys[0], grid.ys.at(-1)];
  // Some invoices have vertical text in the margin, one letter per line, which doesn't belong to the rows.
  const isLevel = ({ text }: Run) => !isWide(text.trim()) || [...text.trim()].length > 1;
  const beside = free.filter((run) => isLevel(run) && top < run.baseline && run.baseline < bottom + NEAR);
  const [names = [], remarks = []] = [
    linesOf(beside.filter((run) => run.right < left + NEAR)),
    linesOf(beside.filter((run) => run.left > right - NEAR)),
  ].map((lines) => (isRunningText(lines.map((line) => line.runs)) ? [] : lines));
  if (names.length + remarks.length === 0) return false;
  const rows = linesOf(runs.filter((run) => cellAt(grid, run) !== undefined));
  const isIn = (lines: readonly Line[]) => (line: Line) =>
    lines.some(({ baseline }) => Math.abs(baseline - line.baseline) < line.size / 4);
  const named = rows.filter(isIn(names)).length;
  if (named > 1 && named * 2 > rows.length) return true;
  // If most texts wrap, they would be mixed up when read line by line.
  return remarks.length > 0 && rows.length < 2 * grid.ys.length && remarks.every(isIn(rows));
}

/** Merges the cells in the first row that belong to the same heading. */
function withGroups(grid: Grid, inside: ReadonlyMap<number, readonly Run[]>): { grid: Grid; inside: typeof inside } {
  if (grid.isBare || grid.areWhole) return { grid, inside };
  const width = grid.xs.length - 1;
  const start = Math.min(...[...inside.keys()].map((cell) => cell - (cell % width)));
  const columns = Array.from({ length: width }, (_, at) => {
    const [above = 0, below = 0] = [grid.cells[start + at], grid.cells[start + at + width]];
    return {
      left: grid.xs[at] ?? 0,
      right: grid.xs[at + 1] ?? 0,
      above: above === start + at ? (inside.get(above) ?? []) : [],
      below: below === start + at + width ? (inside.get(below) ?? []) : [],
    };
  });
  const isInside = ([first, end]: readonly [number, number]) =>
    grid.cells.slice(start + first, start + end).every((cell) => start + first <= cell && cell < start + end);
  const groups = groupsOf(columns);
  const moved = new Map(
    (groups.every(isInside) ? groups : []).flatMap(([first, end]) =>
      Array.from({ length: end - first }, (_, at) => [start + first + at, start + first] as const),
    ),
  );
  const groupOf = (cell: number) => moved.get(cell) ?? cell;
  const merged = new Map<number, Run[]>();
  for (const [cell, runs] of inside) getOrCreate(merged, groupOf(cell), () => []).push(...runs);
  return { grid: { ...grid, cells: grid.cells.map(groupOf) }, inside: merged };
}

/**
 * Whether a table only has lines around its headings, and none around its rows. Then the headings are also written at
 * their positions, because otherwise nothing would show which cells of a row are empty.
 */
function areHeadingsOnly(grid: Grid, runs: readonly Run[], free: readonly Run[]): boolean {
  const [left = 0, right = 0, bottom = 0] = [grid.xs[0], grid.xs.at(-1), grid.ys.at(-1)];
  const headings = runs.filter((run) => cellAt(grid, run) !== undefined);
  const hasFigures = headings.some(({ text }) => FIGURE.test(text) && !YEAR.test(text.trim()));
  if (hasFigures || grid.ys.length > MAX_HEADING_ROWS + 1) return false;
  let above = bottom;
  for (const line of linesOf(free.filter((run) => run.baseline > bottom && left < run.right && run.left < right))) {
    if (line.baseline - above > MAX_PITCH * line.size) return false;
    const columns = new Set(line.runs.map((run) => columnOf(grid.xs, run)));
    if (columns.size > 1) return line.runs.some(({ text }) => FIGURE.test(text));
    above = line.baseline;
  }
  return false;
}

/**
 * The baseline for the text of a table: its bottom, or that of a shorter table on its right. The table that is further
 * left is thus read first.
 */
function endOf({ xs, ys }: Grid, grids: readonly Grid[]): number {
  const [right = 0, top = 0, bottom = 0] = [xs.at(-1), ys[0], ys.at(-1)];
  const isBeside = (other: Grid) =>
    right - NEAR < (other.xs[0] ?? 0) && top < (other.ys.at(-1) ?? 0) && (other.ys[0] ?? 0) < bottom;
  return Math.min(bottom, ...grids.filter(isBeside).map((other) => other.ys.at(-1) ?? bottom));
}

/** Splits a run that crosses a ruling line. */
function cutAt(run: Run, grid: Grid, placesIn: PlacesIn): readonly Run[] {
  const { xs, ys } = grid;
  const isBeside = run.baseline < (ys[0] ?? 0) || run.baseline > (ys.at(-1) ?? 0) + run.size;
  if (isBeside) return [run];
  const rule = xs.slice(1, -1).find((x) => x > run.left + run.size / 2 && x < run.right - run.size / 2);
  if (rule === undefined) return [run];
  if (cellAt(grid, { ...run, right: rule }) === cellAt(grid, { ...run, left: rule })) return [run];
  const [before, after] = splitRunAt(run, rule, placesIn) ?? [];
  return before && after ? [before, ...cutAt(after, grid, placesIn)] : [run];
}

/**
 * Whether a text may be vertical, with one Chinese character per line, such as 购买方信息 in invoices. The digits in it are
 * upright or rotated.
 */
function isStack(runs: readonly Run[]): boolean {
  const letters = [...runs].sort((one, other) => one.baseline - other.baseline);
  const isLetter = ({ text, isBlock, isTurned }: Run) => !isBlock && (isTurned || [...text.trim()].length === 1);
  const wide = letters.filter(({ text }) => isWide(text.trim()));
  return (
    letters.every(isLetter) &&
    wide.length * 2 > letters.length &&
    letters.every(({ baseline, size }, at) => at === 0 || baseline - (letters[at - 1]?.baseline ?? 0) > size / 2)
  );
}

/** Joins vertical text into one word, placed in the first line of the cells beside it. */
function uprightWord(runs: readonly Run[], others: readonly Run[]): Run[] {
  const letters = [...runs].sort((one, other) => one.baseline - other.baseline);
  const [first, last] = [letters[0], letters.at(-1)];
  if (!first || !last) return [];
  const beside = others
    .map((run) => run.baseline)
    .filter((at) => at > first.baseline - first.size && at < last.baseline);
  const text = letters.map((letter) => letter.text.trim()).join("");
  return [{ ...first, text, baseline: Math.min(last.baseline, ...beside) }];
}

/** The table as text: a line for each row, with " | " between the cells. */
function tableOf(grid: Grid, written: ReadonlyMap<number, readonly Run[]>, words: ReadonlySet<string>): Run {
  const { xs, ys, cells, isBare, areWhole } = grid;
  const width = xs.length - 1;
  const sidesOf = sidesIn(grid);
  const margins = marginsOf([...written].map(([cell, runs]) => gapBeside(runs, sidesOf(cell))));
  const inside = withWholeTexts(grid, written, { words, margins, sidesOf });
  const runs = [...inside.values()].flat();
  const size = runs[0]?.size ?? 0;
  const isRightToLeft = areRightToLeft(runs);
  const isMixed = areMixed([...inside.values()].flatMap((texts) => linesOf(texts).map((line) => textOf([line]))));
  const cellOf = (cell: number): Cell => {
    const [texts, { left, right }] = [inside.get(cell) ?? [], sidesOf(cell)];
    const lines = withoutStretches(linesOf(texts));
    const room = isBare ? 0 : right - left - indentOf(lines, left) - extraMargins(lines, margins);
    return { runs: texts, lines, width: right - left, room };
  };
  const rows: string[] = [];
  for (let start = 0; start < cells.length; start += width) {
    const filled = cells.slice(start, start + width).filter((cell, at) => cell === start + at && inside.has(cell));
    if (filled.length === 0) continue;
    const isWhole = areWhole?.[start / width] === true;
    for (const texts of rowsOf(filled.map(cellOf), { isWhole, isMixed, size })) {
      const row = Array.from({ length: width }, (_, column) => texts[filled.indexOf(start + column)] ?? "");
      rows.push((isRightToLeft ? row.reverse() : row).join(" | ").replace(/( \|\s*)+$/, ""));
    }
  }
  const [left = 0, right = 0, bottom = 0] = [xs[0], xs.at(-1), ys.at(-1)];
  return { text: rows.join("\n"), left, right, baseline: bottom, size, isBlock: true };
}

/** Returns the sides of each cell, which may extend over several columns. */
function sidesIn({ xs, cells }: Grid): (cell: number) => Extent {
  const width = xs.length - 1;
  const lastColumns = new Map<number, number>();
  for (const [at, cell] of cells.entries()) lastColumns.set(cell, Math.max(at % width, lastColumns.get(cell) ?? 0));
  return (cell) => ({ left: xs[cell % width] ?? 0, right: xs[(lastColumns.get(cell) ?? 0) + 1] ?? 0 });
}

/** Joins vertical texts, and the words and figures that were split between two lines. */
function withWholeTexts(
  { xs, isBare }: Grid,
  written: ReadonlyMap<number, readonly Run[]>,
  table: {
    readonly words: ReadonlySet<string>;
    readonly margins: number;
    readonly sidesOf: (cell: number) => Extent;
  },
): ReadonlyMap<number, readonly Run[]> {
  const { words, margins, sidesOf } = table;
  const columns = xs.length - 1;
  const widthOf = (cell: number) => sidesOf(cell).right - sidesOf(cell).left;
  const upright = uprightCellsIn(written, columns, widthOf);
  const level = [...written].flatMap(([cell, runs]) => (upright.has(cell) ? [] : runs));
  const rooms = Array.from({ length: isBare ? columns : 0 }, (_, column) =>
    fullLength([...written].flatMap(([cell, runs]) => (cell % columns === column ? linesOf(runs) : []))),
  );
  return new Map(
    [...written].map(([cell, runs]) => {
      const whole = upright.has(cell)
        ? uprightWord(runs, level)
        : withWholeFigures(runs, { width: widthOf(cell), margins, room: rooms[cell % columns], words });
      return [cell, whole] as const;
    }),
  );
}

/** The cells with vertical text. */
function uprightCellsIn(
  written: ReadonlyMap<number, readonly Run[]>,
  columns: number,
  widthOf: (cell: number) => number,
): ReadonlySet<number> {
  const rowOf = (cell: number) => Math.floor(cell / columns);
  const several = [...written].filter(([, runs]) => runs.length > 1);
  const stacks = new Map(several.filter(([, runs]) => isStack(runs)));
  const rowsOfTexts = new Set(several.flatMap(([cell]) => (stacks.has(cell) ? [] : [rowOf(cell)])));
  // In a wide cell, single characters below each other may also be a list with one character for each row. The cells
  // beside it are then lists as well.
  const upright = [...stacks].filter(([cell, runs]) => {
    const isNarrow = runs.every(({ size }) => widthOf(cell) < MAX_UPRIGHT_WIDTH * size);
    return isNarrow || isTight(runs) || (runs.length > 2 && !rowsOfTexts.has(rowOf(cell)));
  });
  return new Set(upright.map(([cell]) => cell));
}

/**
 * The maximum length of the lines in a column. It is only known if different texts end at the same length, because they
 * have no more room.
 */
function fullLength(lines: readonly Line[]): number | undefined {
  const lengths = new Map(lines.map((line) => [textOf([line]), line.right - line.left]));
  const [longest = 0, next = 0] = [...lengths.values()].sort((one, other) => other - one);
  return longest - next < SAME_LENGTH * (lines[0]?.size ?? 0) ? longest : undefined;
}
