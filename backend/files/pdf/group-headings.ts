/**
 * Finds the columns that belong to a heading above several of them, such as a quarter or a party. If a program draws
 * ruling lines for every column, the lines don't show that.
 */
import { FIGURE, YEAR } from "./figures.ts";
import type { Grid } from "./grids.ts";
import { cellsOf, type Line, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** A column with two rows of headings. `above` is the text in the upper one, and `below` that in the lower one. */
export interface HeadingColumn {
  readonly left: number;
  readonly right: number;
  readonly above: readonly Run[];
  readonly below: readonly Run[];
}

type Group = readonly [first: number, end: number];

/** The columns below each shared heading. Empty if each column has a heading of its own. */
export function groupsOf(columns: readonly HeadingColumn[]): readonly Group[] {
  const named = columns.flatMap(({ below }, at) => (below.length > 0 ? [at] : []));
  const [first = 0, end = 0] = [named[0], (named.at(-1) ?? -1) + 1];
  const names = columns.map(({ below }) => below.map(({ text }) => text.trim()).join(" "));
  const filled = columns.flatMap(({ above }, at) => (above.length > 0 && first <= at && at < end ? [at] : []));
  const areHeadings = named.length === end - first && named.every((at) => isHeading(names[at] ?? ""));
  if (!areHeadings || filled.length === 0 || filled.length === named.length) return [];
  // If two solutions fit equally well, the narrower one is preferred.
  const possible = named.filter((at) => at <= (filled[0] ?? 0)).reverse();
  const fitting = possible.flatMap((start) => groupings(columns, filled, start, end));
  const repeated = fitting.find((groups) => areRepeated(groups, names));
  const [best] = fitting.sort((one, other) => offsetOf(columns, filled, one) - offsetOf(columns, filled, other));
  return repeated ?? best ?? [];
}

function isHeading(name: string): boolean {
  return !FIGURE.test(name) || YEAR.test(name);
}

/** The possible ways to assign adjacent columns to each heading, including the column in which it is. */
function groupings(
  columns: readonly HeadingColumn[],
  filled: readonly number[],
  start: number,
  end: number,
): Group[][] {
  const size = (end - start) / filled.length;
  const equal = filled.map((_, at) => [start + at * size, start + (at + 1) * size] as const);
  const fromLeft = filled.map((at, index) => [at, filled[index + 1] ?? end] as const);
  const fromRight = filled.map((at, index) => [index === 0 ? start : (filled[index - 1] ?? 0) + 1, at + 1] as const);
  const centred: Group[] = [];
  for (const at of filled) {
    const from = centred.at(-1)?.[1] ?? start;
    const ends = columns.flatMap((_, column) => (column >= Math.max(from, at) && column < end ? [column + 1] : []));
    const offset = (to: number) =>
      Math.abs(centreOf(columns[at]?.above ?? []) - (edgeAt(columns, from) + edgeAt(columns, to)) / 2);
    centred.push([from, ends.sort((one, other) => offset(one) - offset(other))[0] ?? end]);
  }
  const isWhole = (groups: readonly Group[]) =>
    groups.at(-1)?.[1] === end && groups.every(([from, to], at) => from <= (filled[at] ?? 0) && (filled[at] ?? 0) < to);
  return [
    ...(Number.isInteger(size) ? [equal] : []),
    centred,
    ...(start === filled[0] ? [fromLeft] : []),
    fromRight,
  ].filter(isWhole);
}

function areRepeated(groups: readonly Group[], names: readonly string[]): boolean {
  const [first, ...others] = groups.map(([from, to]) => names.slice(from, to).join("\n"));
  return others.length > 0 && others.every((other) => other === first);
}

/**
 * The distance of the headings from their expected positions. All are either centred above their columns, or aligned
 * with their left or right edge.
 */
function offsetOf(columns: readonly HeadingColumn[], filled: readonly number[], groups: readonly Group[]): number {
  const offsets = groups.map(([from, to], at) => {
    const runs = columns[filled[at] ?? 0]?.above ?? [];
    const left = Math.min(...runs.map((run) => run.left)) - edgeAt(columns, from);
    const right = edgeAt(columns, to) - Math.max(...runs.map((run) => run.right));
    return [Math.abs(left - right) / 2, Math.abs(left), Math.abs(right)];
  });
  return Math.min(...[0, 1, 2].map((side) => offsets.reduce((sum, offset) => sum + (offset[side] ?? 0), 0)));
}

function centreOf(runs: readonly Run[]): number {
  return (Math.min(...runs.map(({ left }) => left)) + Math.max(...runs.map(({ right }) => right))) / 2;
}

function edgeAt(columns: readonly HeadingColumn[], at: number): number {
  return columns[at]?.left ?? columns.at(-1)?.right ?? 0;
}

/** Whether a line may hold headings of several columns each, such as two years above the same names. */
export function isAboveGroups(line: Line, names: Line): boolean {
  const texts = cellsOf(names.runs, (before) => before !== undefined).map((runs) =>
    textOf([{ ...names, runs }]).trim(),
  );
  return cellsOf(line.runs).length > 1 && line.runs.length < names.runs.length && new Set(texts).size < texts.length;
}

/**
 * Adds a row of headings that are above several columns each. Without ruling lines, these columns are only known if
 * they have the same names below each heading. Undefined if they don't.
 */
export function withGroupsAbove({ xs, ys, cells, ...others }: Grid, line: Line, names: Line): Grid | undefined {
  const width = xs.length - 1;
  const centres = cellsOf(line.runs).map(centreOf);
  const texts = Array.from({ length: width }, (_, at) =>
    names.runs.flatMap((run) => (columnAt(xs, centreOf([run])) === at ? run.text.trim() : [])).join(" "),
  );
  const possible = texts.flatMap((_, first) =>
    texts.flatMap((_, at) => {
      const size = at + 2;
      const groups = centres.map((_, index) => [first + index * size, first + (index + 1) * size] as const);
      const areBelow = groups.every(
        ([from, to], index) =>
          to <= width && from <= columnAt(xs, centres[index] ?? 0) && columnAt(xs, centres[index] ?? 0) < to,
      );
      return areBelow && texts[first] && areRepeated(groups, texts) ? [groups] : [];
    }),
  );
  const [groups, ...more] = possible;
  if (!groups || more.length > 0) return undefined;
  const headings = texts.map((_, at) => groups.find(([from, to]) => from <= at && at < to)?.[0] ?? at);
  const top = line.baseline - line.size;
  return { ...others, xs, ys: [top, ...ys], cells: [...headings, ...cells.map((cell) => cell + width)] };
}

function columnAt(xs: readonly number[], x: number): number {
  return xs.findLastIndex((place) => place <= x);
}
