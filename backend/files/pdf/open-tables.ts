/**
 * Finds the columns of tables that have lines only between their rows, or rows of different colours. Programs draw these
 * cell by cell, so the pieces end where the columns do.
 */
import type { Box } from "./geometry.ts";
import { type Line, linesOf } from "./lines.ts";
import { NEAR, placesOf, type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/** In points. What is higher than this isn't the row of a table, but the page between its first and last lines. */
const MAX_ROW = 200;
/** A page with more lines and areas is a drawing. */
const MAX_PIECES = 20_000;
/** In em. */
const MAX_LEADING = 1.6;

/** The ruling lines that such tables lack. */
export function missingRules(rules: readonly Box[], areas: readonly Box[], runs: readonly Run[]): Box[] {
  if (rules.length + areas.length > MAX_PIECES) return [];
  // Thinner ones are lines.
  const coloured = areas.filter(({ left, top, right, bottom }) => Math.min(right - left, bottom - top) > NEAR);
  const borders = coloured.flatMap((area) => [
    { ...area, bottom: area.top },
    { ...area, top: area.bottom },
  ]);
  const { columns } = rulesOf(rules);
  const edges = rulesOf([...rules, ...borders])
    .rows.filter((row) => !columns.some((column) => isInside(row, column.at) && reaches(column, row.at)))
    .sort((one, other) => one.at - other.at);
  return stacksOf(edges).flatMap((stack) => rulesAround(stack, edges, runs));
}

function isInside({ from, to }: Rule, x: number): boolean {
  return from + NEAR < x && x < to - NEAR;
}

/** Where two cells meet on a line between two rows. The bars of a chart stand on one too, but at a distance. */
function columnsAt(edge: Rule): number[] {
  const starts = placesOf(edge.starts);
  return placesOf(edge.ends).filter((x) => isInside(edge, x) && starts.some((start) => isSame(start, x)));
}

function isSame(one: number, other: number): boolean {
  return Math.abs(one - other) <= NEAR;
}

/** Groups the lines that reach from one side of a table to the other. Two alone are the frame of a text. */
function stacksOf(edges: readonly Rule[]): Rule[][] {
  const stacks: Rule[][] = [];
  for (const edge of edges) {
    if (columnsAt(edge).length === 0) continue;
    const stack = stacks.find((one) => {
      const last = one.at(-1);
      return last && edge.at - last.at < MAX_ROW && isOfSameTable(last, edge);
    });
    if (stack) stack.push(edge);
    else stacks.push([edge]);
  }
  return stacks.filter((stack) => stack.length > 2);
}

/** Whether two lines have the same columns. Some may be merged. */
function isOfSameTable(above: Rule, below: Rule): boolean {
  if (!isSame(above.from, below.from) || !isSame(above.to, below.to)) return false;
  const [fewer = [], more = []] = [columnsAt(above), columnsAt(below)].sort((one, other) => one.length - other.length);
  return fewer.every((x) => more.some((other) => isSame(x, other)));
}

function rulesAround(stack: readonly Rule[], edges: readonly Rule[], runs: readonly Run[]): Box[] {
  const [first, last] = [stack[0], stack.at(-1)];
  if (!first || !last) return [];
  const isWithin = ({ from, to }: Rule) => first.from - NEAR < from && to < first.to + NEAR;
  const inside = runs.filter(({ left, right }) => isWithin({ ...first, from: left, to: right }));
  const highest = Math.max(...stack.slice(1).map(({ at }, before) => at - (stack[before]?.at ?? at)));
  const between = (top: number, bottom: number) => inside.filter((run) => top < run.baseline && run.baseline < bottom);
  const above = rowBeside(first, between(first.at - highest, first.at));
  const below = rowBeside(last, between(last.at, last.at + highest));
  const all = [
    ...(above ? [{ ...first, at: above.baseline - above.size }] : []),
    ...edges.filter((edge) => first.at <= edge.at && edge.at <= last.at && isWithin(edge)),
    ...(below ? [{ ...last, at: below.baseline + below.size / 3 }] : []),
  ];
  const sides = placesOf(stack.flatMap(columnsAt)).flatMap((x) => sidesAt(x, all, inside));
  return [...all.map(({ from, to, at }) => ({ left: from, right: to, top: at, bottom: at })), ...sides];
}

/** The sides of the cells that meet at `x`. A text that crosses it stands in a merged cell. */
function sidesAt(x: number, edges: readonly Rule[], runs: readonly Run[]): Box[] {
  const met = edges.filter((edge) => reaches(edge, x));
  return met.slice(1).flatMap((below, at) => {
    const above = met[at] ?? below;
    const ends = [above, below].filter((edge) =>
      [edge.from, edge.to, ...columnsAt(edge)].some((end) => isSame(end, x)),
    );
    const isCrossed = () =>
      runs.some((run) => above.at < run.baseline && run.baseline < below.at + NEAR && isCrossing(run, x));
    const isSide = ends.length === 2 || (ends.length === 1 && !isCrossed());
    return isSide ? [{ left: x, right: x, top: above.at, bottom: below.at }] : [];
  });
}

/**
 * The outermost line of a row that has no line on its other side: headings above the first one, or the last row. Gives
 * nothing for other text.
 */
function rowBeside(edge: Rule, runs: readonly Run[]): Line | undefined {
  const columns = columnsAt(edge);
  const distance = (line: Line) => Math.abs(line.baseline - edge.at);
  const lines = linesOf(runs).sort((one, other) => distance(one) - distance(other));
  let outermost: Line | undefined;
  for (const [at, line] of lines.entries()) {
    const isApart = at > 0 && distance(line) - distance(lines[at - 1] ?? line) > MAX_LEADING * line.size;
    if (isApart || line.runs.some((run) => columns.some((x) => isCrossing(run, x)))) break;
    const filled = new Set(line.runs.map(({ left, right }) => columns.findIndex((x) => (left + right) / 2 < x)));
    if (filled.size > 1) outermost = line;
  }
  return outermost;
}

function isCrossing({ left, right, size }: Run, x: number): boolean {
  return left + size / 4 < x && x < right - size / 4;
}
