/**
 * Finds the columns of tables that have lines only between their rows, or rows of different colours. Programs draw
 * these cell by cell, so the pieces end where the columns do.
 */
import { isRestOfCode } from "./bare-rows.ts";
import { isForm } from "./bare-tables.ts";
import { type Gap, withDrawnGaps } from "./drawn-rows.ts";
import { FIGURE } from "./figures.ts";
import type { Box } from "./geometry.ts";
import { hasCells, isGap, type Line, linesOf, neededRoom, WORD_GOES_ON } from "./lines.ts";
import { NEAR, placesOf, type Rule, reaches, rulesOf } from "./rules.ts";
import type { Run } from "./runs.ts";
import { areFigures, areStaggered } from "./tables.ts";

/** In points. What is higher than this isn't the row of a table, but the page between its first and last lines. */
const MAX_ROW = 200;
/** A page with more lines and areas is a drawing. */
const MAX_PIECES = 20_000;
/** In points: how far headings reach up from the first line. */
const MAX_HEADINGS = 100;
/** In em: the distances between the lines of a cell, between two rows, and between texts side by side. */
const MAX_LEADING = 1.6;
const MAX_PITCH = 3;
const MIN_GAP = 0.3;
/** In em: those of a cell at both sides, and a tolerance for narrow letters. */
const MARGINS = 1.3;

/** In points: the margin of a cell, the room between two columns, and that between parts of a word at the most. */
const MARGIN = 5;
const MIN_COLUMN_GAP = 6;
const TOUCHING = 1;
/** Fewer lines can also be those of a form, or around a text. */
const MIN_ROWS = 3;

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
  // Upwards, since a table ends where the headings of the next one begin.
  for (const stack of stacks.toReversed())
    found.push(...rulesAround(stack, edges, runs, roomFor(stack, stacks, frames, found)));
  return found;
}

/**
 * The tables that have a line on each side and below, which end at the same corners. Where these are around one row
 * only, it holds the headings of the rows below.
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

/** The frame of a single cell isn't that of a table. */
function isAround({ left, right }: Box, columns: readonly number[]): boolean {
  return columns.some((x) => isInside({ from: left, to: right }, x));
}

function isInside({ from, to }: Pick<Rule, "from" | "to">, x: number): boolean {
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

/**
 * Word processors draw a line between two rows in one piece. Then only the room between the texts tells where the
 * columns are, which matters where cells wrap.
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
      // A paragraph between two tables.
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

/** The places between the columns of a table whose rows have a line above and below. */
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
  // Between two lines there can be several rows.
  const isRow = (row: readonly (readonly Line[])[]) =>
    row.some((cell) => cell.length === 1) || !row.some((cell) => isWrapped(cell) && areFigures(cell));
  if (!cells.some((row) => row.some(isWrapped)) || !cells.every(isRow)) return [];
  // Workbooks have hardly any room between two columns, and these would be taken for one.
  const isNarrow = seen.some(({ left, right }) => right - left < MIN_COLUMN_GAP);
  if (isNarrow || cells.some((row) => row.some(areStaggered))) return [];
  // A text that wraps fills its column, and others begin at the left of theirs.
  return gaps.map(({ left, right }, at) =>
    cells.some((row) => isWrapped(row[at] ?? [])) ? Math.min(left + MARGIN, right) : Math.max(right - MARGIN, left),
  );
}

/** The room between columns, which no text reaches. */
function gapsBetween(runs: readonly Run[]): Gap[] {
  const gaps: Gap[] = [];
  let end = Number.POSITIVE_INFINITY;
  for (const { left, right } of runs.toSorted((one, other) => one.left - other.left)) {
    if (left - end > TOUCHING) gaps.push({ left: end, right: left });
    end = Number.isFinite(end) ? Math.max(end, right) : right;
  }
  return gaps;
}

/** Groups the lines that reach from one side of a table to the other. Two alone are the frame of a text. */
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
 * Whether two lines have the same columns. Some may be merged, and one line may end where a cell beside it is higher.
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
  /** Where the lines of the table above end. */
  readonly top: number;
  /** Where the table below begins. */
  readonly bottom: number;
  /** Whether the table has lines around it, so that a text that wraps above `bottom` is its own. */
  readonly isClosed: boolean;
}

/** How far a table can go on without lines. An invoice has its sums in a narrower table right below the items. */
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
  // The last row of a wider table above reaches further to the side.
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

/** A row without a ruling line on its other side. */
interface Band {
  readonly top: number;
  readonly bottom: number;
  readonly runs: readonly Run[];
}

/** The last rows, when there is no line below them. */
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
 * Whether each text of a line goes on with one above it that had no room for its next word. Where cells are centred,
 * that isn't the last line of the row, but only the number of an account surely goes on from further above.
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
 * The rows above the first line: headings, above these those of several columns, and sometimes the first row. Running
 * text has no gaps between the columns.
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

/** Whether a line stands above a row, and isn't the beginning of its wrapped texts. */
function isHeadingOf(line: Line, row: readonly Line[], columns: readonly number[]): boolean {
  const columnOf = ({ left, right }: Run) => columns.findIndex((x) => (left + right) / 2 < x);
  const texts = row.flatMap(({ runs }) => runs);
  const below = line.runs.map((run) => texts.filter((text) => columnOf(text) === columnOf(run)));
  if (below.every((found) => found.length === 0)) return false;
  // The same heading twice needs another above it.
  const isRepeated = row.some(({ runs }) => new Set(runs.map(({ text }) => text.trim())).size < runs.length);
  // A date that wraps after a hyphen is no heading of its last figures.
  const isFigure = ({ text }: Run) => FIGURE.test(text.replace(/-\s*$/, ""));
  return (
    isAcross(line, columns) ||
    isRepeated ||
    below.some((found, at) => found.some(isFigure) && !line.runs.slice(at, at + 1).some(isFigure))
  );
}

/** The lines on one side of a ruling line, beginning with the nearest, as far as they belong together. */
function besideEdge(edge: number, runs: readonly Run[]): Line[] {
  const distance = (line: Line) => Math.abs(line.baseline - edge);
  const lines = linesOf(runs).sort((one, other) => distance(one) - distance(other));
  const end = lines.findIndex(
    (line, at) => at > 0 && distance(line) - distance(lines[at - 1] ?? line) > MAX_PITCH * line.size,
  );
  return lines.slice(0, end < 0 ? lines.length : end);
}

/** Whether a line has texts in two columns. Those of a sentence follow each other without a gap. */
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
