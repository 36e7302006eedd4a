/**
 * Finds a page's reading order. Newspapers, papers and bilingual contracts are read column by column, everything else
 * line by line.
 */
import { likelyRowsOf } from "./bare-rows.ts";
import { isClauseNumber } from "./figures.ts";
import { columnsBetween, endOf, gapsIn, usualSize } from "./gaps.ts";
import { areRightToLeft, CELL_GAP, type Line, linesOf, neededRoom } from "./lines.ts";
import { inDrawnOrder, type Run } from "./runs.ts";

/** Widths and leading are in em, that is, multiples of the font size. */
const MIN_GUTTER = 0.45;
const MIN_COLUMN = 9;
const MIN_LINES = 4;
const MAX_LEADING = 3.1;
const MAX_OFFSET = 0.9;
/** The minimum number of punctuation marks for each line of prose, and the width from which on it applies. */
const MIN_MARKS = 0.2;
const USUAL_COLUMN = 20;
/**
 * The minimum distance from the edge of a column at which a text isn't aligned with it. The first line of a paragraph
 * is indented less.
 */
const MIN_INDENT = 3;
/** The tolerance for lines of a paragraph that begin at the same position. */
const SAME_START = 0.05;
const HEADING_GAP = 1.3;
const HEADING_SIZE = 1.15;
const MAX_HEADINGS = 2;
/** The minimum gap between two columns of a table. */
const MIN_GAP = 0.3;
/** The minimum probability of the rows of a table that is drawn column by column, as newspapers are. */
const SURE = 0.9;
/**
 * The factor by which a gap must exceed the usual minimum between two cells. Clause numbers are often followed by a
 * Chinese space, which is as wide as this minimum.
 */
const WIDE_SPACE = 1.2;
/**
 * The minimum share of full lines in prose, among all lines and among those that don't end a sentence. Short clauses
 * have many lines that do.
 */
const MIN_FULL = 0.35;
const MIN_GOING_ON = 0.55;
/** The minimum share of lines that end a sentence if all sentences are short, as in a transcript. */
const MIN_SENTENCES = 0.7;
/** Matches an amount with its unit, such as 3 Stk. or EUR 1,250.00. */
const FIGURES = /^(?=.*\d)\P{L}*\p{L}{0,3}\P{L}*$/u;
/**
 * The minimum number of rows in a list of names and amounts. A single amount may also be the last line of a paragraph.
 */
const MIN_ROWS = 2;
/** The maximum width of the names in such a list, relative to their column. */
const MAX_NAME = 0.75;
const SENTENCE_END = /[.;:。；：！？!?]$/;
/** Matches punctuation marks with which no line should begin. */
const CLOSING = /^[，。；：、！？）》」』】”]/;
/** The maximum share of lines that begin with such a mark nevertheless, because a program breaks lines anywhere. */
const MAX_CLOSING = 0.2;
/** Matches the end of a sentence. Colons don't count, since a heading can end with one. */
const TEXT_END = /[.;。；！？!?]$/;
/** A page with more lines is a drawing. */
const MAX_LINES = 500;
/** The minimum width of a full line, relative to the column. */
const FULL = 0.75;
/**
 * The minimum number of lines in the first column if the last column only contains the rest of its text, and in each
 * column of several pages that were printed on one sheet.
 */
const MIN_TEXT = 12;

interface Gutter {
  readonly left: number;
  readonly right: number;
  /** The gutter is beside the lines from `first` up to, but not including, `end`. */
  readonly first: number;
  readonly end: number;
}

/** Groups the lines that are read together, in reading order. */
export function inReadingOrder(lines: readonly Line[]): (readonly Line[])[] {
  const gutter = lines.length <= MAX_LINES ? gutterOf(lines) : undefined;
  if (!gutter) return lines.length > 0 ? [lines] : [];
  const runs = lines.slice(gutter.first, gutter.end).flatMap((line) => line.runs);
  const middle = (gutter.left + gutter.right) / 2;
  const sides = [
    runs.filter((run) => run.left + run.right < 2 * middle),
    runs.filter((run) => run.left + run.right >= 2 * middle),
  ];
  return [
    ...inReadingOrder(lines.slice(0, gutter.first)),
    ...(areRightToLeft(runs) ? sides.reverse() : sides).flatMap((side) => inReadingOrder(linesOf(side))),
    ...inReadingOrder(lines.slice(gutter.end)),
  ];
}

/** The lines that are beside others in columns of running text. */
export function textColumnsOf(lines: readonly Line[]): readonly Line[] {
  const gutter = lines.length <= MAX_LINES ? gutterOf(lines) : undefined;
  if (!gutter) return [];
  const { first, end } = gutter;
  return [...textColumnsOf(lines.slice(0, first)), ...lines.slice(first, end), ...textColumnsOf(lines.slice(end))];
}

/**
 * The longest gutter between two columns of running text. Gaps between numbers or names belong to a table, and don't
 * count.
 */
function gutterOf(lines: readonly Line[]): Gutter | undefined {
  const found: Gutter[] = [];
  for (const [at, line] of lines.entries()) {
    const beside = besideEachOther(line, lines[at + 1]);
    for (const [index, run] of beside.entries()) {
      const before = beside[index - 1];
      if (!before || startOf(run) - endOf(before) < MIN_GUTTER * line.size || isClauseNumber(before.text)) continue;
      const isKnown = found.some(
        ({ left, right, first, end }) => first <= at && at < end && left < startOf(run) && right > endOf(before),
      );
      if (!isKnown) found.push(grown(lines, at, endOf(before), startOf(run)));
    }
  }
  return found
    .flatMap((gutter) => besideLists(lines, gutter))
    .flatMap((gutter) => drawnParts(lines, gutter))
    .map((gutter) => withoutDetached(lines, gutter))
    .filter(
      (gutter) => gutter.end - gutter.first >= MIN_LINES && isBetweenTexts(lines, gutter) && !isInTable(lines, gutter),
    )
    .sort((one, other) => other.end - other.first - (one.end - one.first))[0];
}

/**
 * Splits the gutter of several pages that were printed on one sheet. Both columns of the upper page are drawn before
 * those of the lower page. If a program draws line by line, the order doesn't show anything.
 */
function drawnParts(lines: readonly Line[], gutter: Gutter): Gutter[] {
  const { first, end, left } = gutter;
  const isLeft = (run: Run) => endOf(run) <= left;
  const drawn = inDrawnOrder(lines.slice(first, end).flatMap(({ runs }) => runs));
  const starts = drawn.flatMap((run, at) => {
    const before = drawn[at - 1];
    const isAbove = before && run.baseline < before.baseline - run.size;
    const isBack = before && !isLeft(before) && isLeft(run);
    return !before || isBack || (isAbove && isLeft(before) === isLeft(run)) ? [at] : [];
  });
  const parts = starts.flatMap((start, at) => {
    const runs = drawn.slice(start, starts[at + 1]);
    const sides = [runs.filter(isLeft), runs.filter((run) => !isLeft(run))].map(linesOf);
    if (sides.some(({ length }) => length < MIN_TEXT)) return [];
    const places = runs.map(({ baseline }) => baseline);
    const isBefore = (place: number) => (line: Line) => line.baseline < place;
    const [top, bottom] = [Math.min(...places), Math.max(...places)];
    return [{ ...gutter, first: lines.filter(isBefore(top)).length, end: lines.findLastIndex(isBefore(bottom)) + 2 }];
  });
  const areApart = parts.every((part, at) => part.first >= (parts[at - 1]?.end ?? first) && part.end <= end);
  return parts.length > 1 && areApart ? parts : [gutter];
}

/**
 * The runs of a line, together with those of the next line if it is beside the first one. The lines of two columns
 * needn't be at the same heights.
 */
function besideEachOther(line: Line, next: Line | undefined): readonly Run[] {
  if (!next || next.baseline - line.baseline > MAX_OFFSET * Math.min(line.size, next.size)) return line.runs;
  if (next.left > line.right) return [...line.runs, ...next.runs];
  return next.right < line.left ? [...next.runs, ...line.runs] : line.runs;
}

/** The left end of a run, including its underline. */
function startOf({ left, reach }: Run): number {
  return reach?.from ?? left;
}

/** Extends a gap in one line upwards and downwards, as far as no line crosses it. */
function grown(lines: readonly Line[], at: number, from: number, to: number): Gutter {
  let [left, right, first, end] = [from, to, at, at + 1];
  const admits = (line: Line | undefined): boolean => {
    if (!line) return false;
    let [freeLeft, freeRight] = [left, right];
    for (const run of line.runs) {
      if (endOf(run) <= left || startOf(run) >= right) continue;
      // A run that reaches into the gap from one side narrows it.
      if (startOf(run) <= left) freeLeft = Math.max(freeLeft, endOf(run));
      else freeRight = Math.min(freeRight, startOf(run));
    }
    if (freeRight - freeLeft < MIN_GUTTER * line.size) return false;
    [left, right] = [freeLeft, freeRight];
    return true;
  };
  const middle = (from + to) / 2;
  while (!isHeadingOfAll(lines, end, middle) && admits(lines[end])) end++;
  while (!isHeadingOfAll(lines, first - 1, middle) && admits(lines[first - 1])) first--;
  return { left, right, first, end };
}

/**
 * Whether a line is a heading above all columns, although it is short enough to fit into one of them. It has no text
 * beside it, and both columns continue below.
 */
function isHeadingOfAll(lines: readonly Line[], at: number, middle: number): boolean {
  const [before, line, after] = [lines[at - 1], lines[at], lines[at + 1]];
  if (!before || !line || !after) return false;
  const isApart = (other: Line) =>
    Math.abs(other.baseline - line.baseline) > HEADING_GAP * line.size && line.size > HEADING_SIZE * other.size;
  const sidesOf = (some: readonly Line[]) =>
    new Set(some.flatMap(({ runs }) => runs.map(({ left }) => left < middle))).size;
  return isApart(before) && isApart(after) && sidesOf([line]) === 1 && sidesOf(lines.slice(at + 1)) === 2;
}

/**
 * Splits a gutter into the parts above and below lists of names and amounts. The gap in such a list can be in the same
 * position as the gutter between columns of small print below it. If it was part of the gutter, the amounts would be
 * separated from their names.
 */
function besideLists(lines: readonly Line[], gutter: Gutter): Gutter[] {
  const beside = lines.slice(gutter.first, gutter.end).map(({ runs }) => ({
    name: runs.filter((run) => endOf(run) <= gutter.left),
    other: runs.filter((run) => startOf(run) >= gutter.right),
  }));
  const hasAmount = beside.map(
    ({ name, other }) => name.length > 0 && other.length > 0 && other.every(({ text }) => FIGURES.test(text.trim())),
  );
  const widest = Math.max(...beside.map(({ name }) => lengthOf(name)));
  const parts: Gutter[] = [];
  let start = 0;
  for (let next = 0, first = hasAmount.indexOf(true); first >= 0; first = hasAmount.indexOf(true, next)) {
    const text = beside.findIndex(({ other }, at) => at > first && other.length > 0 && !hasAmount[at]);
    next = hasAmount.lastIndexOf(true, text < 0 ? Number.POSITIVE_INFINITY : text) + 1;
    const rows = hasAmount.slice(first, next).filter(Boolean).length;
    const long = beside.slice(first, next).filter(({ name }) => lengthOf(name) > MAX_NAME * widest).length;
    // If there is a paragraph instead of names, the figures beside it are a table in the other column.
    if (rows < MIN_ROWS || long * 2 >= next - first) continue;
    parts.push({ ...gutter, first: gutter.first + start, end: gutter.first + first });
    start = next;
  }
  return [...parts, { ...gutter, first: gutter.first + start }];
}

function leftOf(runs: readonly Run[]): number {
  return Math.min(...runs.map(({ left }) => left));
}

function middleOf(runs: readonly Run[]): number {
  return leftOf(runs) + lengthOf(runs) / 2;
}

function lengthOf(runs: readonly Run[]): number {
  return Math.max(0, Math.max(...runs.map(({ right }) => right)) - leftOf(runs));
}

/**
 * Shortens a gutter by the lines at a distance above and below the columns, which only happen to leave the gap free.
 */
function withoutDetached(lines: readonly Line[], gutter: Gutter): Gutter {
  const beside = lines.slice(gutter.first, gutter.end);
  const apart = detachedCount(beside, gutter.left);
  const below = detachedCount(beside.slice(apart).reverse(), gutter.left);
  const above = apart + countAbove(beside.slice(apart, beside.length - below), gutter.right);
  const end = gutter.end - below;
  const headings = headingsBelow(lines.slice(gutter.first + above, end), lines[end], gutter.left);
  return { ...gutter, first: gutter.first + above, end: end - headings };
}

/**
 * The number of last lines that are headings of `next`, the first line after the columns. Such a line is on the left
 * below both columns, and ends although the next word would have fitted. It doesn't belong to the column, since nobody
 * puts a heading at its end, without the text that follows.
 */
function headingsBelow(lines: readonly Line[], next: Line | undefined, gutter: number): number {
  const last = lines.at(-1);
  if (!last || !next || next.baseline - last.baseline > MAX_LEADING * last.size) return 0;
  const isLeft = (run: Run) => endOf(run) <= gutter;
  const widest = Math.max(...lines.map(({ runs }) => lengthOf(runs.filter(isLeft))));
  const rest = lines.flatMap(({ runs }) => runs.find((run) => !isLeft(run)) ?? [])[0];
  const isHeading = ({ runs, baseline, size }: Line, at: number) =>
    runs.every(isLeft) &&
    baseline - (lines[at - 1]?.baseline ?? 0) > MAX_OFFSET * size &&
    widest - lengthOf(runs) > Math.max((1 - FULL) * widest, neededRoom(rest?.text ?? "") * size) &&
    !TEXT_END.test(lastOf(runs));
  const count = lines.length - 1 - lines.findLastIndex((line, at) => !isHeading(line, at));
  // If there are more of these lines, they are a list in the first column.
  return count > MAX_HEADINGS ? 0 : count;
}

/**
 * The number of first lines that don't belong to the columns, because they are above a gap and only have text on one
 * side, such as a date on the right.
 */
function detachedCount(lines: readonly Line[], gutter: number): number {
  let count = 0;
  const sides = new Set<boolean>();
  for (const [at, line] of lines.slice(0, -1).entries()) {
    for (const run of line.runs) sides.add(endOf(run) <= gutter);
    const isLast = !continues(line, lines.slice(at + 1), gutter);
    if (sides.size > 1 && !(isLast && at === count)) break;
    if (!isLast) continue;
    count = at + 1;
    sides.clear();
  }
  return count;
}

/**
 * The number of first lines that are above both columns, although they don't extend from one into the other, such as a
 * case number on the right, or a centred line with a gap. Their texts aren't aligned with the columns.
 */
function countAbove(lines: readonly Line[], gutter: number): number {
  const sidesOf = ({ runs }: Line) => [
    runs.filter(({ left }) => left < gutter),
    runs.filter(({ left }) => left >= gutter),
  ];
  const count = lines.findIndex((line, at) => {
    const next = lines[at + 1];
    const below = lines.slice(at + 1).map(sidesOf);
    const isCentred = (runs: readonly Run[], others: readonly Run[]) =>
      Math.abs(middleOf(runs) - middleOf(others)) < MAX_OFFSET * line.size;
    const sides = sidesOf(line).map((runs, side) => ({
      runs,
      column: below.flatMap((one) => one[side] ?? []),
      next: below.flatMap((one) => (one[side]?.length ? [one[side]] : []))[0] ?? [],
    }));
    // The rest of a clause from the previous column begins like its next line, further to the right than the numbers.
    const areAligned = sides.every(
      ({ runs, column, next }) =>
        runs.length === 0 ||
        Math.abs(leftOf(runs) - leftOf(column)) < MIN_INDENT * line.size ||
        Math.abs(leftOf(runs) - leftOf(next)) < SAME_START * line.size ||
        isCentred(runs, column),
    );
    const isInColumns = areAligned || (line.left < gutter && !isCentred(line.runs, below.flat(2)));
    return isInColumns || !next || next.baseline - line.baseline < MAX_OFFSET * line.size;
  });
  return Math.max(0, count);
}

/** Whether a line continues at normal leading in at least one of the columns. */
function continues(line: Line | undefined, others: readonly Line[], gutter: number): boolean {
  return [true, false].some((isLeft) => {
    const inColumn = (one: Line | undefined) => one?.runs.find((run) => endOf(run) <= gutter === isLeft);
    const run = inColumn(line);
    const next = run && inColumn(others.find(inColumn));
    return run && next && Math.abs(next.baseline - run.baseline) < MAX_LEADING * Math.min(run.size, next.size);
  });
}

/**
 * Whether the texts on both sides of a gutter are cells of a table, since they begin and end together. Those of a
 * newspaper end anywhere.
 */
function isInTable(lines: readonly Line[], { left, first, end }: Gutter): boolean {
  const beside = lines.slice(first, end);
  const runs = beside.flatMap((line) => line.runs);
  const isLeft = (run: Run) => endOf(run) <= left;
  const orders = [runs.filter(isLeft), runs.filter((run) => !isLeft(run))].map((side) =>
    side.flatMap(({ order }) => order ?? []),
  );
  const areApart = Math.max(...(orders[0] ?? [])) < Math.min(...(orders[1] ?? []));
  // A title above a table may extend across one of its gaps.
  return [beside, beside.filter((line) => line.runs.length > 1)].some((rows) => {
    const columns = columnsBetween(gapsIn(rows, MIN_GAP), runs);
    // Hardly any program draws a table column by column. The last column of a text may have only a few lines.
    const isProse = (column: readonly Line[]) => {
      const pieces = column.map((line) => line.runs);
      return pieces.length < MIN_LINES || isRunningText(pieces, true);
    };
    if (areApart && columns.every(isProse)) return false;
    const found = likelyRowsOf(columns, usualSize(runs));
    if (!found || Math.max(...found.rows.flat()) < 2) return false;
    return areApart ? found.chance > SURE && found.cost < 0.5 * found.count : found.cost < found.count;
  });
}

function isBetweenTexts(lines: readonly Line[], { left, right, first, end }: Gutter): boolean {
  const beside = lines.slice(first, end);
  const before = beside.map(({ runs }) => untilGap(runs.filter((run) => endOf(run) <= left).reverse()));
  const after = beside.map(({ runs }) => untilGap(runs.filter((run) => startOf(run) >= right)));
  const ordersOf = (pieces: readonly (readonly Run[])[]) => pieces.flat().flatMap(({ order }) => order ?? []);
  const areApart = Math.max(...ordersOf(before)) < Math.min(...ordersOf(after), Number.MAX_VALUE);
  const [text, rest] = areRightToLeft(beside.flatMap(({ runs }) => runs)) ? [after, before] : [before, after];
  const textLines = text.filter(isFilled);
  const restLines = rest.filter(isFilled);
  const closing = restLines.filter(([first]) => CLOSING.test(first?.text.trim() ?? ""));
  if (!isRunningText(textLines, areApart) || closing.length > MAX_CLOSING * restLines.length) return false;
  return isRunningText(restLines, areApart) || (rest.findIndex(isFilled) <= 1 && isRestOfText(textLines, restLines));
}

const isFilled = (piece: readonly Run[]) => piece.length > 0;

/** Whether the last column of a text, `rest`, only has the few lines that were too many for the first one. */
function isRestOfText(text: readonly (readonly Run[])[], rest: readonly (readonly Run[])[]): boolean {
  if (text.length < MIN_TEXT || rest.length > text.length / 2) return false;
  const widest = Math.max(...text.map(lengthOf));
  return rest.every((runs, at) => {
    const [run, next] = [runs[0], rest[at + 1]?.[0]];
    const isNear = !run || !next || next.baseline - run.baseline < MAX_LEADING * run.size;
    return isNear && (lengthOf(runs) > FULL * widest || SENTENCE_END.test(lastOf(runs)));
  });
}

/** The runs up to the first gap that is wide enough to separate cells. The gap after a clause number doesn't count. */
function untilGap(runs: readonly Run[]): readonly Run[] {
  const gap = runs.findIndex((run, at) => {
    const before = runs[at - 1];
    if (!before || isClauseNumber((before.left < run.left ? before : run).text)) return false;
    return Math.max(run.left - before.right, before.left - run.right) > CELL_GAP * WIDE_SPACE * run.size;
  });
  return gap < 0 ? runs : runs.slice(0, gap);
}

/**
 * Whether a column contains prose: its lines are full unless they end a sentence, and there is punctuation. With
 * `isApart`, the column was drawn separately from the others. Then all of its sentences may be short, as in a
 * transcript.
 */
export function isRunningText(pieces: readonly (readonly Run[])[], isApart = false): boolean {
  if (pieces.length < MIN_LINES) return false;
  const left = (runs: readonly Run[]) => Math.min(...runs.map((run) => run.left));
  const right = (runs: readonly Run[]) => Math.max(...runs.map((run) => run.right));
  const widths = pieces.map((runs) => right(runs) - left(runs));
  const widest = [...widths].sort((one, other) => other - one)[Math.floor(widths.length / 10)] ?? 0;
  const size = pieces.reduce((sum, runs) => sum + (runs[0]?.size ?? 0), 0) / pieces.length;
  if (widest < MIN_COLUMN * size) return false;
  const full = widths.filter((width) => width > widest * FULL).length;
  const ended = pieces.filter(
    (runs, at) => (widths[at] ?? 0) <= widest * FULL && SENTENCE_END.test(lastOf(runs)),
  ).length;
  const marks = pieces
    .flat()
    .reduce((count, { text }) => count + (text.match(/[，。；、：]|[,.;:](\s|$)/g)?.length ?? 0), 0);
  const sentences = pieces.filter((runs) => TEXT_END.test(lastOf(runs))).length;
  const hasText = full > pieces.length * MIN_FULL || (isApart && sentences > pieces.length * MIN_SENTENCES);
  // Narrow columns have fewer marks in each line.
  const expected = pieces.length * MIN_MARKS * Math.min(1, widest / (USUAL_COLUMN * size));
  return hasText && full > (pieces.length - ended) * MIN_GOING_ON && marks > expected;
}

function lastOf(runs: readonly Run[]): string {
  return runs.reduce((last, run) => (run.right > last.right ? run : last)).text.trim();
}
