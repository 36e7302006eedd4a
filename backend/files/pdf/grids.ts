/** Finds the cells of tables by the ruling lines between them. */
import type { Box } from "./geometry.ts";
import { NEAR, placesOf, type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/** A page with more ruling lines is a drawing. */
const MAX_RULES = 4000;
/**
 * The maximum number of lines before their pieces are joined. It is much larger, since many programs draw ruling lines
 * cell by cell.
 */
const MAX_DRAWN = 50_000;
const MAX_FIELDS = 20_000;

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
export function columnOf(xs: readonly number[], { left, right, size }: Run): number {
  const at = (x: number) => xs.findLastIndex((place) => place <= x);
  const [first, last] = [at(left), at(right)];
  if (first === last) return first;
  if (left - (xs[first] ?? Number.NEGATIVE_INFINITY) < size) return first;
  return (xs[last + 1] ?? Number.POSITIVE_INFINITY) - right < size ? last : at((left + right) / 2);
}

/** Whether a text is in cells of both tables. */
export function shareText(one: Grid, other: Grid, runs: readonly Run[]): boolean {
  return runs.some((run) => cellAt(one, run) !== undefined && cellAt(other, run) !== undefined);
}
