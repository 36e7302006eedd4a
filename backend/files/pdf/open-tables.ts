/**
 * Finds the columns of tables that only have lines between their rows, or rows in different colours. Programs draw
 * these cell by cell, so the pieces end at the edges of the columns.
 */
import { isRestOfCode } from "./bare-rows.ts";
import { isForm } from "./bare-tables.ts";
import { areFigures, areStaggered } from "./cells.ts";
import { withDrawnGaps } from "./drawn-rows.ts";
import { FIGURE } from "./figures.ts";
import type { Gap } from "./gaps.ts";
import type { Box } from "./geometry.ts";
import { hasCells, isGap, type Line, linesOf, neededRoom, WORD_GOES_ON } from "./lines.ts";
import { NEAR, placesOf, type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";

/**
 * In points: the maximum height of a row. If two lines are further apart, they are at the top and bottom of the page.
 */
const MAX_ROW = 200;
/** A page with more lines and areas is a drawing. */
const MAX_PIECES = 20_000;
/** In points: the maximum height of the headings above the first line. */
const MAX_HEADINGS = 100;
/**
 * In em: the maximum distance between two lines of a cell, the maximum distance between two rows, and the minimum gap
 * between texts side by side.
 */
const MAX_LEADING = 1.6;
const MAX_PITCH = 3;
const MIN_GAP = 0.3;
/** In em: the margins on both sides of a cell, including a tolerance for narrow letters. */
const MARGINS = 1.3;

/**
 * In points: the margin of a cell, the minimum gap between two columns, and the maximum gap between the parts of a
 * word.
 */
const MARGIN = 5;
const MIN_COLUMN_GAP = 6;
const TOUCHING = 1;
/** The minimum number of rows. Fewer lines may also belong to a form, or surround a text. */
const MIN_ROWS = 3;

/** Returns the ruling lines that these tables would have if all their cells had borders. */
export function missingRules(rules: readonly Box[], areas: readonly Box[], runs: readonly Run[]): Box[] {
  if (rules.length + areas.length > MAX_PIECES) return [];
  // Thinner areas are lines.
  const coloured = areas.filter(({ left, top, right, bottom }) => Math.min(right - left, bottom - top) > NEAR);
  const borders = coloured.flatMap((area) => [
    { ...area, bottom: area.top },
    { ...area, top: area.bottom },
  ]);
  const { columns } = rulesOf(rules);
  const { rows } = rulesOf([...rules, ...borders]);
  const frames = framesOf(rows, columns);
  const edges = withTextColumns(
    rows
      .filter((row) => !columns.some((column) => isInside(row, column.at) && reaches(column, row.at)))
      .sort((one, other) => one.at - other.at),
    columns,
    runs,
  );
  const stacks = stacksOf(edges, frames);
  const found: Box[] = [];
  // The tables are processed from bottom to top, because each one ends where the headings of the next one begin.
  for (const stack of stacks.toReversed())
    found.push(...rulesAround(stack, edges, runs, roomFor(stack, stacks, frames, found)));
  return found;
}

/**
 * The frames of tables that have a line on both sides and at the bottom, and whose lines meet at the corners. A frame
 * around a single row doesn't count, since it contains the headings of the rows below.
 */
function framesOf(rows: readonly Rule[], columns: readonly Rule[]): Box[] {
  return rows.flatMap(({ from, to, at }) => {
    const [left, right] = [from, to].map((x) => columns.find((side) => isSame(side.at, x) && isSame(side.to, at)));
    if (!left || !right) return [];
    const top = Math.max(left.from, right.from);
    const hasRows = rows.some((row) => top + NEAR < row.at && row.at < at - NEAR && row.from < to && from < row.to);
    return hasRows ? [{ left: from, right: to, top, bottom: at }] : [];
  });
}

/** Whether a frame extends around the edge of a column. Otherwise, it is only the frame of a single cell. */
function isAround({ left, right }: Box, columns: readonly number[]): boolean {
  return columns.some((x) => isInside({ from: left, to: right }, x));
}

function isInside({ from, to }: Pick<Rule, "from" | "to">, x: number): boolean {
  return from + NEAR < x && x < to - NEAR;
}

/**
 * The positions where two cells meet on a horizontal line. The bars of a chart are on a common line as well, but they
 * have gaps between them.
 */
function columnsAt(edge: Rule): number[] {
  const starts = placesOf(edge.starts);
  return placesOf(edge.ends).filter((x) => isInside(edge, x) && starts.some((start) => isSame(start, x)));
}

function isSame(one: number, other: number): boolean {
  return Math.abs(one - other) <= NEAR;
}

/**
 * Adds the edges of columns to horizontal lines that were drawn in one piece, as word processors do. There, only the
 * gaps between the texts show the columns. They are needed if cells wrap.
 */
function withTextColumns(edges: readonly Rule[], columns: readonly Rule[], runs: readonly Run[]): Rule[] {
  const groups: Rule[][] = [];
  for (const edge of edges) {
    const group = groups.find((one) => {
      const last = one.at(-1);
      if (!last || edge.at - last.at > MAX_ROW || !isSame(last.from, edge.from) || !isSame(last.to, edge.to))
        return false;
      const isDivided = columns.some(
        (column) => isInside(edge, column.at) && column.from < edge.at - NEAR && last.at + NEAR < column.to,
      );
      // A long text between two lines is a paragraph between two tables.
      const hasText = textsBetween(last, edge, runs).some(({ left, right }) => right - left > lengthOf(edge) / 2);
      return !isDivided && !hasText;
    });
    if (group) group.push(edge);
    else groups.push([edge]);
  }
  const places = new Map(
    groups.flatMap((group) => {
      const found = textColumns(group, runs);
      return group.map((edge) => [edge, found] as const);
    }),
  );
  return edges.map((edge) => {
    const found = places.get(edge) ?? [];
    return { ...edge, starts: [...edge.starts, ...found], ends: [...edge.ends, ...found] };
  });
}

function textsBetween(above: Rule, below: Rule, runs: readonly Run[]): Run[] {
  return runs.filter(
    ({ left, right, baseline }) =>
      above.at < baseline && baseline < below.at + NEAR && above.from - NEAR < left && right < above.to + NEAR,
  );
}

/** The edges between the columns of a table that has lines above and below each row. */
function textColumns(edges: readonly Rule[], runs: readonly Run[]): number[] {
  const rows = edges.slice(1).map((below, at) => textsBetween(edges[at] ?? below, below, runs));
  if (rows.length < MIN_ROWS || edges.some((edge) => columnsAt(edge).length > 0)) return [];
  const seen = gapsBetween(rows.flat());
  const gaps = withDrawnGaps(seen, rows.flat());
  const columnOf = ({ left, right }: Run) => gaps.filter((gap) => gap.left < (left + right) / 2).length;
  const cells = rows.map((row) =>
    [...gaps.keys(), gaps.length].map((column) => linesOf(row.filter((run) => columnOf(run) === column))),
  );
  const isWrapped = (cell: readonly Line[]) => cell.length > 1;
  // Several lines of figures in a cell mean that there are several rows between two ruling lines.
  const isRow = (row: readonly (readonly Line[])[]) =>
    row.some((cell) => cell.length === 1) || !row.some((cell) => isWrapped(cell) && areFigures(cell));
  if (!cells.some((row) => row.some(isWrapped)) || !cells.every(isRow)) return [];
  // Workbooks leave hardly any gap between columns, so two of them could be taken for one.
  const isNarrow = seen.some(({ left, right }) => right - left < MIN_COLUMN_GAP);
  if (isNarrow || cells.some((row) => row.some(areStaggered))) return [];
  // A text that wraps fills its column, so the column ends close to it. Otherwise, the edge is close to the next
  // column, whose texts begin at its left.
  return gaps.map(({ left, right }, at) =>
    cells.some((row) => isWrapped(row[at] ?? [])) ? Math.min(left + MARGIN, right) : Math.max(right - MARGIN, left),
  );
}

/** The gaps between columns, into which no text extends. */
function gapsBetween(runs: readonly Run[]): Gap[] {
  const gaps: Gap[] = [];
  let end = Number.POSITIVE_INFINITY;
  for (const { left, right } of runs.toSorted((one, other) => one.left - other.left)) {
    if (left - end > TOUCHING) gaps.push({ left: end, right: left });
    end = Number.isFinite(end) ? Math.max(end, right) : right;
  }
  return gaps;
}

/**
 * Groups the horizontal lines that belong to the same table, and extend from one side of it to the other. Two such
 * lines are only the frame of a text.
 */
function stacksOf(edges: readonly Rule[], frames: readonly Box[]): Rule[][] {
  const stacks: Rule[][] = [];
  const isApart = (above: Rule, below: Rule) =>
    frames.some(
      (frame) => above.at - NEAR < frame.bottom && frame.bottom < below.at - NEAR && isAround(frame, columnsAt(above)),
    );
  for (const edge of edges) {
    if (columnsAt(edge).length === 0) continue;
    const stack = stacks.find((one) => {
      const last = one.at(-1);
      return last && edge.at - last.at < MAX_ROW && isOfSameTable(last, edge) && !isApart(last, edge);
    });
    if (stack) stack.push(edge);
    else stacks.push([edge]);
  }
  return stacks.filter((stack) => stack.filter((edge) => lengthOf(edge) > lengthOf(widestOf(stack)) - NEAR).length > 2);
}

function lengthOf({ from, to }: Rule): number {
  return to - from;
}

function widestOf(stack: readonly Rule[]): Rule {
  return stack.reduce((widest, edge) => (lengthOf(edge) > lengthOf(widest) ? edge : widest));
}

/**
 * Whether two horizontal lines belong to the same columns. Some cells may be merged, and a line may end beside a higher
 * cell.
 */
function isOfSameTable(above: Rule, below: Rule): boolean {
  const [longer, shorter] = above.to - above.from < below.to - below.from ? [below, above] : [above, below];
  const placesIn = (rule: Rule) => [rule.from, ...columnsAt(rule), rule.to];
  const isIn = (places: readonly number[]) => (x: number) => places.some((place) => isSame(place, x));
  if (![shorter.from, shorter.to].every(isIn(placesIn(longer)))) return false;
  const beside = placesIn(longer).filter((x) => isInside(shorter, x));
  const [fewer = [], more = []] = [beside, columnsAt(shorter)].sort((one, other) => one.length - other.length);
  return fewer.every(isIn(more));
}

interface Room {
  /** The end of the lines of the table above. */
  readonly top: number;
  /** The beginning of the table below. */
  readonly bottom: number;
  /** Whether the table has a frame. Then all text above `bottom` belongs to it, even if it wraps. */
  readonly isClosed: boolean;
}

/**
 * The area in which a table may continue without lines. For example, an invoice has its totals in a narrower table
 * directly below the items.
 */
function roomFor(
  stack: readonly Rule[],
  stacks: readonly (readonly Rule[])[],
  frames: readonly Box[],
  below: readonly Box[],
): Room {
  const { from, to } = widestOf(stack);
  const [first = 0, last = 0] = [stack[0]?.at, stack.at(-1)?.at];
  const ends = stacks.flatMap((other) => other.at(-1) ?? []).filter((edge) => edge.from < to && from < edge.to);
  const starts = below.filter(({ left, right }) => left < to && from < right).map(({ top }) => top);
  const around = frames.filter((frame) => isAround(frame, stack.flatMap(columnsAt)));
  const own = around.find(
    ({ left, top, right, bottom }) =>
      isSame(left, from) && isSame(right, to) && top < last + NEAR && last + NEAR < bottom,
  );
  return {
    top: Math.max(...[...ends.map(({ at }) => at), ...around.map(({ bottom }) => bottom)].filter((at) => at < first)),
    bottom: Math.min(...starts.filter((at) => at > last), own?.bottom ?? Number.POSITIVE_INFINITY),
    isClosed: own !== undefined,
  };
}

function rulesAround(stack: readonly Rule[], edges: readonly Rule[], runs: readonly Run[], room: Room): Box[] {
  const widest = widestOf(stack);
  const first = stack.find((edge) => lengthOf(edge) > lengthOf(widest) - NEAR) ?? widest;
  const last = stack.at(-1) ?? widest;
  const { from: left, to: right } = widest;
  const isWithin = ({ from, to }: Pick<Rule, "from" | "to">) => left - NEAR < from && to < right + NEAR;
  const inside = runs.filter((run) => isWithin({ from: run.left, to: run.right }));
  const between = (top: number, bottom: number) => inside.filter((run) => top < run.baseline && run.baseline < bottom);
  // A row that extends beyond the sides of this table is the last row of a wider table above.
  const isOwn = (run: Run) =>
    !Number.isFinite(room.top) ||
    runs.every((other) => isWithin({ from: other.left, to: other.right }) || other.baseline !== run.baseline);
  const columns = placesOf(stack.flatMap(columnsAt));
  const whole = edges.filter(isWithin);
  const drawn = whole.filter((edge) => first.at <= edge.at && edge.at <= last.at);
  const bands = [
    ...rowsAbove(
      first.at,
      columns,
      between(Math.max(room.top, first.at - MAX_HEADINGS), first.at).filter(isOwn),
      whole,
    ),
    ...rowsBelow(
      { ...widest, at: last.at },
      columns,
      between(last.at, Math.min(room.bottom, last.at + MAX_ROW)),
      room.isClosed,
    ),
  ];
  const sides = columns.flatMap((x) => [
    ...sidesAt(x, drawn, inside),
    ...bands.flatMap(({ top, bottom, runs }) =>
      runs.some((run) => isCrossing(run, x)) ? [] : [{ left: x, right: x, top, bottom }],
    ),
  ]);
  const added = bands.flatMap(({ top, bottom }) => [top, bottom]);
  return [
    ...drawn.map(({ from, to, at }) => ({ left: from, right: to, top: at, bottom: at })),
    ...added.map((at) => ({ left, right, top: at, bottom: at })),
    ...sides,
  ];
}

/**
 * The vertical edges between the cells at `x`. If a text extends across, it is in a merged cell, which has no edge
 * there.
 */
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

/** A row above the first or below the last ruling line. */
interface Band {
  readonly top: number;
  readonly bottom: number;
  readonly runs: readonly Run[];
}

/** The last rows of a table that has no line below them. */
function rowsBelow(edge: Rule, columns: readonly number[], runs: readonly Run[], isClosed: boolean): Band[] {
  const lines = besideEdge(edge.at, runs);
  const end = lines.findIndex((line) => isAcross(line, columns));
  const inside = lines.slice(0, end < 0 ? lines.length : end);
  const rows: Line[][] = [];
  const lastRow = inside.findLastIndex((line) => hasColumns(line, columns));
  for (const [at, line] of inside.entries()) {
    const row = rows.at(-1) ?? [];
    const above = row.at(-1);
    const isWrapped = above !== undefined && line.baseline - above.baseline < MAX_LEADING * line.size;
    if (at > lastRow && !(isWrapped && (isClosed || goesOn(row, line, [...columns, edge.to])))) break;
    if (isWrapped) row.push(line);
    else rows.push([line]);
  }
  const bottoms = rows.map((row) => Math.max(...row.map(({ baseline, size }) => baseline + size / 3)));
  return bottoms.map((bottom, at) => ({ top: bottoms[at - 1] ?? edge.at, bottom, runs: [] }));
}

/**
 * Whether each text of a line is the continuation of a text above it that had no room for the next word. If cells are
 * centred, that text isn't necessarily on the last line of the row. But further up, only account numbers are certain to
 * continue.
 */
function goesOn(row: readonly Line[], line: Line, ends: readonly number[]): boolean {
  return line.runs.every((run) => {
    const column = ends.findIndex((x) => run.left < x);
    const isAbove = ({ left }: Run) => Math.abs(left - run.left) < NEAR;
    const begun =
      row.at(-1)?.runs.find(isAbove) ??
      row.flatMap(({ runs }) => runs).findLast((one) => isAbove(one) && isRestOfCode(one.text, run.text));
    const end = ends[column] ?? run.left;
    if (!begun || run.right > end) return false;
    const room = (end - begun.right) / run.size;
    const areWords = isRestOfCode(begun.text, run.text) || ![begun, run].some(({ text }) => FIGURE.test(text));
    return WORD_GOES_ON.test(begun.text.trim()) || (areWords && room < neededRoom(run.text) + MARGINS);
  });
}

/**
 * The rows above the first line: column headings, shared headings above these, and sometimes the first row. Running
 * text doesn't count, since it has no gaps between the columns.
 */
function rowsAbove(bottom: number, columns: readonly number[], runs: readonly Run[], edges: readonly Rule[]): Band[] {
  const lines = besideEdge(bottom, runs);
  const end = lines.findIndex((line) => isForm(line) || (isAcross(line, columns) && !hasCells(line)));
  const inside = lines.slice(0, end < 0 ? lines.length : end);
  const rows: Line[][] = [];
  for (const line of inside.slice(0, inside.findLastIndex((line) => hasColumns(line, columns)) + 1)) {
    const row = rows.at(-1);
    const below = row?.at(-1);
    const isApart = below && below.baseline - line.baseline > MAX_LEADING * line.size;
    if (!row || isApart || isHeadingOf(line, row, columns)) rows.push([line]);
    else row.push(line);
  }
  const tops = rows.map((row, at) => {
    const above = rows[at + 1]?.[0];
    if (!above) return Math.min(...row.map(({ baseline, size }) => baseline - size));
    const edge = edges.find((one) => above.baseline < one.at && one.at < (row[0]?.baseline ?? bottom));
    return edge?.at ?? above.baseline + above.size / 4;
  });
  return rows.map((row, at) => ({
    top: tops[at] ?? bottom,
    bottom: tops[at - 1] ?? bottom,
    runs: row.flatMap((line) => line.runs),
  }));
}

/** Whether a line is a heading above a row, and not the beginning of the row's wrapped texts. */
function isHeadingOf(line: Line, row: readonly Line[], columns: readonly number[]): boolean {
  const columnOf = ({ left, right }: Run) => columns.findIndex((x) => (left + right) / 2 < x);
  const texts = row.flatMap(({ runs }) => runs);
  const below = line.runs.map((run) => texts.filter((text) => columnOf(text) === columnOf(run)));
  if (below.every((found) => found.length === 0)) return false;
  // If the same heading occurs twice, there must be another heading above that distinguishes the columns.
  const isRepeated = row.some(({ runs }) => new Set(runs.map(({ text }) => text.trim())).size < runs.length);
  // A date that wraps after a hyphen isn't a heading above its last digits.
  const isFigure = ({ text }: Run) => FIGURE.test(text.replace(/-\s*$/, ""));
  return (
    isAcross(line, columns) ||
    isRepeated ||
    below.some((found, at) => found.some(isFigure) && !line.runs.slice(at, at + 1).some(isFigure))
  );
}

/** The lines above or below a ruling line, from the nearest one to the first large gap. */
function besideEdge(edge: number, runs: readonly Run[]): Line[] {
  const distance = (line: Line) => Math.abs(line.baseline - edge);
  const lines = linesOf(runs).sort((one, other) => distance(one) - distance(other));
  const end = lines.findIndex(
    (line, at) => at > 0 && distance(line) - distance(lines[at - 1] ?? line) > MAX_PITCH * line.size,
  );
  return lines.slice(0, end < 0 ? lines.length : end);
}

/** Whether a line has texts in two columns, with a gap between them. The words of a sentence have no gap. */
function hasColumns({ runs }: Line, columns: readonly number[]): boolean {
  const columnOf = ({ left, right }: Run) => columns.findIndex((x) => (left + right) / 2 < x);
  return runs.some((run, at) => {
    const before = runs[at - 1];
    return before !== undefined && columnOf(before) !== columnOf(run) && isGap(before, run, MIN_GAP);
  });
}

function isAcross({ runs }: Line, columns: readonly number[]): boolean {
  return runs.some((run) => columns.some((x) => isCrossing(run, x)));
}

function isCrossing({ left, right, size }: Run, x: number): boolean {
  return left + size / 4 < x && x < right - size / 4;
}
