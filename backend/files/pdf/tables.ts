/**
 * Finds tables by the ruling lines between their cells, and converts each row to a line of text, in which the lines of
 * a cell are joined.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { isRunningText } from "./columns.ts";
import { cutOff } from "./cutting.ts";
import { drawnRowsOf } from "./drawn-rows.ts";
import { FIGURE, isClauseNumber, YEAR } from "./figures.ts";
import type { Box } from "./geometry.ts";
import { groupsOf } from "./group-headings.ts";
import type { PlacesIn } from "./letter-places.ts";
import {
  areRightToLeft,
  cellsOf,
  goesOnAsWord,
  hasCells,
  isWide,
  type Line,
  linesOf,
  neededRoom,
  textOf,
  textsOf,
} from "./lines.ts";
import { NEAR, placesOf, type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";
import { isTight } from "./stacks.ts";
import { withWholeFigures } from "./torn-figures.ts";

/** A page with more ruling lines is a drawing. */
const MAX_RULES = 4000;
/**
 * The maximum number of lines before their pieces are joined. It is much larger, since many programs draw ruling lines
 * cell by cell.
 */
const MAX_DRAWN = 50_000;
const MAX_FIELDS = 20_000;

/** In em: the maximum distance between the line below the headings and the first row. */
const MAX_PITCH = 3;
/**
 * In em: the minimum distance between two lines of a cell, and the maximum difference in height between texts of the
 * same line.
 */
const MIN_LEADING = 0.95;
const SAME_HEIGHT = 0.25;
/** In em: the maximum difference between lines of the same length. It is less than a digit. */
const SAME_LENGTH = 0.5;
const MAX_HEADING_ROWS = 3;
/**
 * In em: the maximum width of a cell that has no room for two Chinese characters side by side, so that its text must be
 * vertical.
 */
const MAX_UPRIGHT_WIDTH = 2.4;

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

export interface Grid {
  /** The edges of the columns, including the outer ones. `ys` has the edges of the rows. */
  readonly xs: readonly number[];
  readonly ys: readonly number[];
  /**
   * The index of the cell to which each field of the grid belongs, row by row. It is that of the cell's first field.
   */
  readonly cells: readonly number[];
  /**
   * Whether the table has no lines between its rows. The rows were then found by their texts. Therefore it is certain
   * that the lines of a cell are a single text, and which columns belong to each heading, but not how wide the cells
   * are.
   */
  readonly isBare?: boolean;
  /**
   * Whether each row is a single one for certain, because a tagged PDF says what its cells are. Undefined if the table
   * was found by its lines or texts.
   */
  readonly areWhole?: readonly boolean[];
  /** The probability that the first row below the headings is the rest of one on the previous page. */
  readonly rest?: number;
}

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

export function gridsOf(rules: readonly Box[]): Grid[] {
  if (rules.length > MAX_DRAWN) return [];
  const { rows, columns } = rulesOf(rules);
  if (rows.length + columns.length > MAX_RULES) return [];
  const grids: { rows: Set<Rule>; columns: Set<Rule> }[] = [];
  for (const column of columns) {
    const touched = rows.filter((row) => reaches(row, column.at) && reaches(column, row.at));
    if (touched.length === 0) continue;
    const grid = { rows: new Set(touched), columns: new Set([column]) };
    for (const other of grids.filter((one) => touched.some((row) => one.rows.has(row)))) {
      for (const row of other.rows) grid.rows.add(row);
      for (const one of other.columns) grid.columns.add(one);
      grids.splice(grids.indexOf(other), 1);
    }
    grids.push(grid);
  }
  return grids.flatMap((grid) => gridOf([...grid.rows], [...grid.columns]) ?? []);
}

function gridOf(rows: readonly Rule[], columns: readonly Rule[]): Grid | undefined {
  // Many tables have no outer lines. The ends of the inner lines then mark the edges of the table.
  const ends = (rules: readonly Rule[]) => rules.flatMap(({ from, to }) => [from, to]);
  const outer = (all: readonly number[]) => [Math.min(...all), Math.max(...all)];
  const xs = placesOf([...columns.map(({ at }) => at), ...outer(ends(rows))]);
  const ys = placesOf([...rows.map(({ at }) => at), ...outer(ends(columns))]);
  const width = xs.length - 1;
  const count = width * (ys.length - 1);
  // The gridlines of a chart end at its axis, and no line connects their other ends.
  const isChart = rows.length === 1 && ys.length === 2;
  if (width < 2 || count < 2 || count > MAX_FIELDS || isChart) return undefined;
  const parts = Array.from({ length: count }, (_, at) => at);
  const first = (at: number): number => (parts[at] === at ? at : first(parts[at] ?? at));
  const unite = (one: number, other: number) => {
    const [a, b] = [first(one), first(other)];
    parts[Math.max(a, b)] = Math.min(a, b);
  };
  const isBetween = (rules: readonly Rule[], place: number, along: number) =>
    rules.some((rule) => Math.abs(rule.at - place) <= NEAR && rule.from <= along && along <= rule.to);
  for (let at = 0; at < count; at++) {
    const [column, row] = [at % width, Math.floor(at / width)];
    const [left = 0, right = 0] = xs.slice(column);
    const [top = 0, bottom = 0] = ys.slice(row);
    if (column < width - 1 && !isBetween(columns, right, (top + bottom) / 2)) unite(at, at + 1);
    if (at + width < count && !isBetween(rows, bottom, (left + right) / 2)) unite(at, at + width);
  }
  return { xs, ys, cells: parts.map((_, at) => first(at)) };
}

export function cellAt({ xs, ys, cells }: Grid, run: Run): number | undefined {
  const y = run.baseline - run.size * 0.3;
  const column = columnOf(xs, run);
  const row = ys.findLastIndex((place) => place <= y);
  if (column < 0 || row < 0 || column >= xs.length - 1 || row >= ys.length - 1) return undefined;
  return cells[row * (xs.length - 1) + column];
}

/**
 * The column of a run. A text that is too long for its cell extends into the cells beside it, but is still aligned with
 * one side of its own cell.
 */
function columnOf(xs: readonly number[], { left, right, size }: Run): number {
  const at = (x: number) => xs.findLastIndex((place) => place <= x);
  const [first, last] = [at(left), at(right)];
  if (first === last) return first;
  if (left - (xs[first] ?? Number.NEGATIVE_INFINITY) < size) return first;
  return (xs[last + 1] ?? Number.POSITIVE_INFINITY) - right < size ? last : at((left + right) / 2);
}

/** Splits a run that crosses a ruling line. */
function cutAt(run: Run, grid: Grid, placesIn: PlacesIn): readonly Run[] {
  const { xs, ys } = grid;
  const isBeside = run.baseline < (ys[0] ?? 0) || run.baseline > (ys.at(-1) ?? 0) + run.size;
  if (isBeside) return [run];
  const rule = xs.slice(1, -1).find((x) => x > run.left + run.size / 2 && x < run.right - run.size / 2);
  if (rule === undefined) return [run];
  if (cellAt(grid, { ...run, right: rule }) === cellAt(grid, { ...run, left: rule })) return [run];
  const [before, after] = cutOff(run, rule, placesIn) ?? [];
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
function tableOf(
  { xs, ys, cells, isBare, areWhole }: Grid,
  written: ReadonlyMap<number, readonly Run[]>,
  words: ReadonlySet<string>,
): Run {
  const width = xs.length - 1;
  const lastColumns = new Map<number, number>();
  for (const [at, cell] of cells.entries()) lastColumns.set(cell, Math.max(at % width, lastColumns.get(cell) ?? 0));
  const rightOf = (cell: number) => xs[(lastColumns.get(cell) ?? 0) + 1] ?? 0;
  const widthOf = (cell: number) => rightOf(cell) - (xs[cell % width] ?? 0);
  const several = [...written].filter(([, runs]) => runs.length > 1);
  const stacks = new Map(several.filter(([, runs]) => isStack(runs)));
  const rowOf = (cell: number) => Math.floor(cell / width);
  const rowsOfTexts = new Set(several.flatMap(([cell]) => (stacks.has(cell) ? [] : [rowOf(cell)])));
  // In a wide cell, single characters below each other may also be a list with one character for each row. The cells
  // beside it are then lists as well.
  const upright = new Set(
    [...stacks].flatMap(([cell, runs]) => {
      const isNarrow = runs.every(({ size }) => widthOf(cell) < MAX_UPRIGHT_WIDTH * size);
      return isNarrow || isTight(runs) || (runs.length > 2 && !rowsOfTexts.has(rowOf(cell))) ? [cell] : [];
    }),
  );
  const level = [...written].flatMap(([cell, runs]) => (upright.has(cell) ? [] : runs));
  const margins = marginsOf([...written].map(([cell, runs]) => gapBeside(runs, xs[cell % width] ?? 0, rightOf(cell))));
  const rooms = Array.from({ length: isBare ? width : 0 }, (_, column) =>
    fullLength([...written].flatMap(([cell, runs]) => (cell % width === column ? linesOf(runs) : []))),
  );
  const inside = new Map(
    [...written].map(([cell, runs]) => {
      const sides = { width: widthOf(cell), margins, room: rooms[cell % width] };
      return [
        cell,
        upright.has(cell) ? uprightWord(runs, level) : withWholeFigures(runs, { ...sides, words }),
      ] as const;
    }),
  );
  const runs = [...inside.values()].flat();
  const isRightToLeft = areRightToLeft(runs);
  const isMixed = areMixed([...inside.values()].flatMap((texts) => linesOf(texts).map((line) => textOf([line]))));
  const rows: string[] = [];
  for (let start = 0; start < cells.length; start += width) {
    const filled = cells.slice(start, start + width).filter((cell, at) => cell === start + at && inside.has(cell));
    if (filled.length === 0) continue;
    const contents = new Map(filled.map((cell) => [cell, withoutStretches(linesOf(inside.get(cell) ?? []))]));
    const row = (textIn: (cell: number) => string) => {
      const texts = Array.from({ length: width }, (_, column) =>
        cells[start + column] === start + column ? textIn(start + column) : "",
      );
      rows.push((isRightToLeft ? texts.reverse() : texts).join(" | ").replace(/( \|\s*)+$/, ""));
    };
    const isWhole = areWhole?.[start / width] === true;
    const drawn = !isWhole && drawnRowsOf([...contents.values()], runs[0]?.size ?? 0);
    if (drawn) {
      for (let at = 0; at <= Math.max(...drawn.flat()); at++)
        row((cell) => {
          const lines = contents.get(cell) ?? [];
          const own = lines.filter((_, index) => drawn[filled.indexOf(cell)]?.[index] === at);
          return sentenceOf(own, widthOf(cell), isMixed);
        });
      continue;
    }
    const count = isWhole ? 0 : pairedLineCount([...contents.values()]);
    if (count > 0) {
      const texts = new Map(filled.map((cell) => [cell, textsOf(contents.get(cell) ?? [])]));
      for (let at = 0; at < count; at++) row((cell) => texts.get(cell)?.[at] ?? "");
      continue;
    }
    const roomIn = (cell: number) => {
      if (isBare) return 0;
      const lines = contents.get(cell) ?? [];
      return widthOf(cell) - indentOf(lines, xs[cell % width] ?? 0) - extraMargins(lines, margins);
    };
    if (isWhole || !isList(contents, roomIn)) {
      const broken = filled.filter((cell) => hasBreaks(contents.get(cell) ?? [], roomIn(cell)));
      row((cell) => {
        const lines = contents.get(cell) ?? [];
        if (!broken.includes(cell)) return sentenceOf(lines, roomIn(cell), isMixed);
        // If several cells have intended line breaks, their lines would be mixed up.
        if (broken.length > 1) return paragraphsOf(lines, roomIn(cell), isMixed);
        return filled.length > 2 ? sentenceOf(lines, roomIn(cell), isMixed) : textOf(lines);
      });
      continue;
    }
    // Between two ruling lines, there can be a whole list without further lines. It is read line by line.
    const cellOf = new Map(filled.flatMap((cell) => (inside.get(cell) ?? []).map((run) => [run, cell] as const)));
    const lines = linesOf([...cellOf.keys()]);
    const texts = new Map(filled.map((cell) => [cell, textsAlong(lines, (run) => cellOf.get(run) === cell)]));
    for (const at of lines.keys()) row((cell) => texts.get(cell)?.[at] ?? "");
  }
  const [left = 0, right = 0, bottom = 0] = [xs[0], xs.at(-1), ys.at(-1)];
  return { text: rows.join("\n"), left, right, baseline: bottom, size: runs[0]?.size ?? 0, isBlock: true };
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

/**
 * The usual margins on both sides of a cell, together. They are determined from `gaps`, the distances of the texts from
 * the nearer side, since most texts are aligned with one side.
 */
export function marginsOf(gaps: readonly number[]): number {
  return 2 * Math.max(0, [...gaps].sort((one, other) => one - other)[gaps.length >> 2] ?? 0);
}

/** The distance between a cell's text and the nearer side of the cell. */
export function gapBeside(runs: readonly Run[], left: number, right: number): number {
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
function isList(contents: ReadonlyMap<number, readonly Line[]>, roomIn: (cell: number) => number): boolean {
  const long = [...contents].filter(([, lines]) => lines.length > 1);
  // If headings and names wrap, no cell has a line in every row. In that case, two cells with several amounts are
  // sufficient.
  if (long.filter(([, lines]) => lines.length > 2 && areFigures(lines)).length > 1) return true;
  const rows = linesOf(long.flatMap(([, lines]) => lines.flatMap(({ runs }) => runs)));
  if (areStaggered(rows) && !long.some(([, lines]) => areStaggered(lines))) return false;
  if (long.length > 1 && long.some(([, lines]) => areFigures(lines))) return true;
  if (long.every(([, lines]) => lines.length < rows.length)) return false;
  if (long.some(([, lines]) => lines.filter(hasCellsOfItsOwn).length > 1)) return true;
  // If headings wrap, only one of their lines may be divided into cells, but then into several.
  if (long.some(([, lines]) => lines.some(({ runs }) => cellsOf(runs).length > 2))) return true;
  const isWrapped = ([cell, lines]: readonly [number, readonly Line[]]) =>
    lines.slice(0, -1).some((_, at) => !isBreak(lines, at, roomIn(cell)));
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
function withoutStretches(lines: readonly Line[]): readonly Line[] {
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
function indentOf(lines: readonly Line[], edge: number): number {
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

function hasBreaks(lines: readonly Line[], width: number): boolean {
  return lines.some((_, at) => isBreak(lines, at, width));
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
function areMixed(texts: readonly string[]): boolean {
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
    const isSpaceless = (isTogether && !isBreak(lines, at - 1, width)) || goesOnAsWord(text, words);
    return text + (at > 0 && !isSpaceless ? " " : "") + words;
  }, "");
}
