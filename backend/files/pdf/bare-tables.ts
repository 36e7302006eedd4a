/**
 * Finds "bare" tables, which have no ruling lines between their rows, and whose cells wrap. Read line by line, the
 * texts of the cells would be mixed up. If the rows are uncertain, the text stays as it is.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { areCertain, type Column, extentsOf, likelyRowsOf, MAX_SPREAD, MIN_ROWS, type Rows } from "./bare-rows.ts";
import { textColumnsOf } from "./columns.ts";
import { drawnCountOf, MAX_LEADING, nextCellsOf, withDrawnGaps } from "./drawn-rows.ts";
import { FIGURE, isClauseNumber } from "./figures.ts";
import { columnsBetween, EVERYWHERE, freeParts, type Gap, gapsIn, usualSize } from "./gaps.ts";
import { cellAt, type Grid, shareText } from "./grids.ts";
import { isAboveGroups, withGroupsAbove } from "./group-headings.ts";
import type { Widths } from "./letter-widths.ts";
import { cellsOf, hasCells, type Line, linesOf, textOf } from "./lines.ts";
import { inDrawnOrder, type Run } from "./runs.ts";

/**
 * In em: the minimum gaps between two columns that are tried one after the other. With the second one, words can look
 * like columns.
 */
const MIN_GAPS = [0.3, 0.12];
/** In em: the maximum space between two words, and the maximum distance between two lines of a table. */
const WORD_GAP = 0.4;
export const MAX_PITCH = 5;
/** In points: the tolerance for texts of a column that begin at the same position. */
const ALIGNED = 1;
/** The maximum number of title lines with gaps above a table. */
const MAX_TITLES = 3;
/**
 * The maximum number of horizontal edges in a ruled table that may lack lines between its rows. Tables with more edges
 * have lines between all rows.
 */
const MAX_EDGES = 4;

/** Matches the bullet of a list item. */
const BULLET = /^[^\p{L}\d]$/u;
/** Matches a text that begins with a label, as in forms, such as 日期： and Name: Li Wei. */
const LABEL = /^[^:：]{1,14}(?:：|:(?!\d))/;

/**
 * Adds the bare tables to the ruled ones. They replace ruled tables that only contain the headings of a bare table, or
 * all of its rows in a single one.
 */
export function withBareTables(ruled: readonly Grid[], runs: readonly Run[], widths: Widths): Grid[] {
  const isOpen = ({ ys, areWhole }: Grid) => ys.length <= MAX_EDGES && !areWhole;
  const open = ruled.filter(isOpen);
  const closed = ruled.filter((grid) => !isOpen(grid));
  const isClosed = (line: Line) =>
    inText.has(line) || line.runs.some((run) => run.isBlock || closed.some((grid) => cellAt(grid, run) !== undefined));
  const lines = linesOf(runs);
  const inText = new Set(textColumnsOf(lines));
  const cells = new Set(nextCellsOf(runs));
  const grids: Grid[] = [];
  for (let start = 0; start < lines.length; ) {
    if (isWithinTable(lines, start)) {
      start++;
      continue;
    }
    const end = lines.findIndex((line, at) => at >= start && isClosed(line));
    const near = lines.slice(start, end < 0 ? lines.length : end);
    const [heading, names] = near;
    const groups = heading && names && isAboveGroups(heading, names) ? heading : undefined;
    const firsts = groups ? [start + 1] : [...new Set([start, start + titlesIn(near)])];
    const tableIn = (first: number, { count, gaps, isDrawn }: Part) => {
      if (count < MIN_ROWS) return undefined;
      const inside = lines.slice(first, first + count);
      const texts = inside.flatMap((line) => line.runs);
      const isOther = (line: Line) => isClosed(line) || (isRow(line) && !(isDrawn && isAcross(line, gaps)));
      const isWhole =
        !goesOn(inside, lines.slice(0, start).reverse(), isOther) &&
        !goesOn(inside.toReversed(), lines.slice(first + count), isOther);
      const block = isWhole ? blockOf(inside, withDrawnGaps(gaps, texts), widths) : undefined;
      const rows = block && gridOf(block);
      const grid = rows && groups && names ? withGroupsAbove(rows, groups, names) : rows;
      return grid && open.every((one) => areRowsOf(one, grid) && areColumnsOf(one, grid, texts))
        ? { grid, end: first + count }
        : undefined;
    };
    let found: ReturnType<typeof tableIn>;
    for (const first of firsts)
      for (const part of found ? [] : partsOf(near.slice(first - start), cells)) found ??= tableIn(first, part);
    if (found) grids.push(withWholeFirstRow(found.grid, runs));
    start = found?.end ?? start + 1;
  }
  // If the ruling lines already form all rows and columns, they show these more exactly.
  const isKnown = (grid: Grid) =>
    open.some(
      (one) => one.ys.length >= grid.ys.length && one.xs.length >= grid.xs.length && shareText(one, grid, runs),
    );
  const added = grids.filter((grid) => !isKnown(grid));
  const isReplaced = (grid: Grid) => open.includes(grid) && added.some((one) => shareText(grid, one, runs));
  return [...ruled.filter((grid) => !isReplaced(grid)), ...added];
}

/**
 * Whether the rows of a bare table are compatible with the lines of a ruled one. If exactly two rows are between two
 * ruling lines, they are probably a single row whose cells wrap.
 */
function areRowsOf(ruled: Grid, { ys }: Grid): boolean {
  return ruled.ys.slice(1).every((bottom, at) => {
    const top = ruled.ys[at] ?? bottom;
    const middles = ys.slice(1).map((y, index) => (y + (ys[index] ?? y)) / 2);
    return middles.filter((y) => top < y && y < bottom).length !== 2;
  });
}

/**
 * Whether the columns of a bare table are compatible with the lines of a ruled one: no column has texts with a ruling
 * line between them.
 */
function areColumnsOf(ruled: Grid, grid: Grid, runs: readonly Run[]): boolean {
  const found = new Map<string, number>();
  return runs.every((run) => {
    const [between, own] = [cellAt(ruled, run), cellAt(grid, run)];
    if (between === undefined || own === undefined) return true;
    const place = [own % (grid.xs.length - 1), Math.floor(between / (ruled.xs.length - 1))].join();
    return getOrCreate(found, place, () => between) === between;
  });
}

/** Whether a line belongs to the same table as the line above, so that no table begins here. */
function isWithinTable(lines: readonly Line[], at: number): boolean {
  const [above, line, below] = [lines[at - 1], lines[at], lines[at + 1]];
  if (!above || !line || !below || !isRow(above)) return false;
  return line.baseline - above.baseline < MAX_SPREAD * (below.baseline - line.baseline);
}

/** Whether a line has cells, and doesn't belong to a form. */
function isRow(line: Line): boolean {
  return hasCells(line) && !isForm(line);
}

/** Whether all texts of a line begin with labels, such as the account and the currency above a statement. */
export function isForm({ runs }: Line): boolean {
  return cellsOf(runs).every((cell) => LABEL.test(textOf(linesOf(cell))));
}

/**
 * The number of title lines above the column headings. Titles can have gaps as well, such as that between an account
 * number and its currency, but they have fewer gaps than the headings.
 */
function titlesIn(lines: readonly Line[]): number {
  const counts = lines.slice(0, MAX_TITLES + 1).map(({ runs }) => cellsOf(runs).length);
  const names = counts.findIndex(
    (count, at) => at > 0 && Math.max(...counts.slice(0, at)) < count && !/\d/.test(textOf(lines.slice(at, at + 1))),
  );
  return Math.max(0, names);
}

/**
 * Whether a text of the line extends across a gap between columns. False if the line has figures, since these belong to
 * columns.
 */
function isAcross({ runs }: Line, gaps: readonly Gap[]): boolean {
  return (
    runs.some((run) => gaps.some(({ left, right }) => run.left < left && right < run.right)) &&
    !cellsOf(runs).some((cell) => FIGURE.test(textOf(linesOf(cell))))
  );
}

/**
 * Whether a table continues in the lines above or below it. Both lists begin where the table and these lines meet.
 * `isOther` recognises lines that are rows.
 */
function goesOn(table: readonly Line[], others: readonly Line[], isOther: (line: Line) => boolean): boolean {
  const [left, right] = [Math.min(...table.map((line) => line.left)), Math.max(...table.map((line) => line.right))];
  const distance = (line: Line, before: Line | undefined) =>
    before ? Math.abs(line.baseline - before.baseline) : Number.NEGATIVE_INFINITY;
  const pitch = Math.max(...table.map((line, at) => distance(line, table[at - 1])));
  const isText = (line: Line) => !hasCells(line) && line.right - line.left > (right - left) / 2;
  const end = others.findIndex(
    (line, at) => distance(line, others[at - 1] ?? table[0]) > MAX_SPREAD * pitch || isText(line),
  );
  // A row whose texts are aligned with those of the table belongs to it, even if it is further away.
  const isAligned = (line: Line) =>
    line.runs.filter(({ left }) =>
      table.some(({ runs }) => runs.slice(1).some((run) => Math.abs(run.left - left) < ALIGNED)),
    ).length > 1;
  const [nearest] = others.filter(isRow);
  if (nearest && isAligned(nearest) && distance(nearest, table[0]) < MAX_PITCH * nearest.size) return true;
  return others.slice(0, end < 0 ? others.length : end).some(isOther);
}

/** The first lines of a text, and the gaps that all of them leave free. */
interface Part {
  readonly count: number;
  readonly gaps: readonly Gap[];
  /** Whether the lines were found by the order in which they were drawn. */
  readonly isDrawn?: boolean;
}

/**
 * Whether a table may begin with the first line. Alone in a line, a text belongs to a table if it isn't in the first
 * column. Then it is higher than the other cells of its row.
 */
function mayBegin([line, next]: readonly Line[]): boolean {
  if (!line || line.runs.length > 1) return line !== undefined;
  return (
    next !== undefined &&
    next.runs.length > 1 &&
    next.left < line.left - line.size &&
    next.right > line.left + line.size &&
    next.baseline - line.baseline < MAX_LEADING * line.size
  );
}

/** The first lines that may be a table. The order of drawing is more certain than the gaps, so it is tried first. */
function partsOf(lines: readonly Line[], cells: ReadonlySet<Run>): Part[] {
  const drawn = lines.slice(0, drawnCountOf(lines, cells, MAX_PITCH));
  return [
    ...MIN_GAPS.map((minGap) => ({ count: drawn.length, gaps: gapsIn(drawn, minGap), isDrawn: true })),
    ...MIN_GAPS.map((minGap) => blockAt(lines, minGap)),
  ];
}

/** Takes the first lines, as long as they leave all gaps of the first line free. */
function blockAt(lines: readonly Line[], minGap: number): Part {
  let gaps = EVERYWHERE;
  let count = 0;
  for (const line of mayBegin(lines) ? lines : []) {
    const before = lines[count - 1];
    if (before && line.baseline - before.baseline > MAX_PITCH * line.size) break;
    const parts = gaps.map((gap) => freeParts(gap, line, minGap * line.size));
    if (parts.some(({ length }) => length === 0)) break;
    gaps = parts.flat();
    count++;
  }
  return { count, gaps: gaps.slice(1, -1) };
}

interface Block {
  readonly columns: readonly Column[];
  /** The edges of the columns. */
  readonly xs: readonly number[];
  readonly size: number;
  readonly widths: Widths;
}

function blockOf(lines: readonly Line[], gaps: readonly Gap[], widths: Widths): Block | undefined {
  if (gaps.length === 0) return undefined;
  const runs = lines.flatMap((line) => line.runs);
  if (runs.some(({ isRightToLeft }) => isRightToLeft)) return undefined;
  const [left, right] = [Math.min(...runs.map((run) => run.left)), Math.max(...runs.map((run) => run.right))];
  const columns = columnsBetween(gaps, runs);
  const between = gapsWithinColumns(columns, lines[0]);
  if (between.size > 0)
    return blockOf(
      lines,
      gaps.filter((_, at) => !between.has(at + 1)),
      widths,
    );
  return {
    columns,
    xs: [left - 1, ...gaps.map((gap) => (gap.left + gap.right) / 2), right + 1],
    size: usualSize(runs),
    widths,
  };
}

/**
 * The gaps that aren't between two columns, by the index of the column on their right. They are either spaces that
 * several rows have in the same position, or between a heading on one side of a column and the figures on the other
 * side. `names` is the line of the headings.
 */
function gapsWithinColumns(columns: readonly Column[], names: Line | undefined): ReadonlySet<number> {
  const isName = (line: Line) => line.baseline === names?.baseline;
  const words = [...columns.keys()].filter((at) => at > 0 && areWords(columns[at] ?? [], columns[at - 1] ?? []));
  if (words.length > 0) return new Set(words);
  const headings = columns.map((column) => column.filter(isName));
  return headings.flat().some(hasFigure) ? new Set() : (gapsBelowHeadings(columns, headings) ?? new Set());
}

/**
 * Whether each text of a column is as close to the text before it as the next word would be. Figures don't count, since
 * those in narrow columns are as close.
 */
function areWords(column: Column, before: Column): boolean {
  return column.every((line) =>
    before.some(
      (other) =>
        Math.abs(other.baseline - line.baseline) < ALIGNED &&
        line.left - other.right < WORD_GAP * line.size &&
        !hasFigure(other),
    ),
  );
}

function hasFigure(line: Line): boolean {
  return FIGURE.test(textOf([line]));
}

function gridOf(block: Block): Grid | undefined {
  if (isListOrForm(block)) return undefined;
  const found = likelyRowsOf(block.columns, block.size, block.widths);
  if (!found || !areCertain(found)) return undefined;
  const { rows } = found;
  if (areClauses(block.columns, rows)) return undefined;
  // If no text wraps, spaces between the cells show more.
  const wraps = rows.some((column) => new Set(column).size < column.length);
  if (!wraps || Math.max(...rows.flat()) < MIN_ROWS - 1) return undefined;
  // If a page begins with the rest of a row, or has it directly below the column headings, the first column may be
  // empty there.
  const hasRest = [0, 1].some((row) => rows[0]?.includes(row) === false);
  const xs = edgesOf(block, rows) ?? (hasRest ? block.xs : undefined);
  if (!xs) return undefined;
  return gridAround(block.columns, rows, xs, block.size);
}

/** Builds the grid of a table whose rows are known. */
export function gridAround(columns: readonly Column[], rows: Rows, xs: readonly number[], size: number): Grid {
  const extents = extentsOf(columns, rows);
  const ys = extents.slice(1).map(({ top }, at) => (top + (extents[at]?.bottom ?? 0)) / 2 - 0.3 * size);
  const [first, last] = [extents[0], extents.at(-1)];
  const all = [(first?.top ?? 0) - size, ...ys, (last?.bottom ?? 0) + size / 3];
  const count = (xs.length - 1) * (all.length - 1);
  return { xs, ys: all, cells: Array.from({ length: count }, (_, at) => at), isBare: true };
}

/**
 * Extends the first row upwards to the beginning of its longest text. If the cells of a row are aligned at the bottom,
 * that text begins above the others. It is recognised by the order of drawing, since programs draw all lines of a cell
 * one after the other.
 */
function withWholeFirstRow(grid: Grid, runs: readonly Run[]): Grid {
  const [[, second = 0], [first = 0, ...others]] = [grid.xs, grid.ys];
  let top = first;
  const drawn = inDrawnOrder(runs);
  for (const [at, run] of [...drawn.entries()].reverse()) {
    const before = drawn[at - 1];
    if (!before || run.baseline < top || run.baseline > (others[0] ?? 0) || run.left < second) continue;
    const isCell =
      Math.abs(before.left - run.left) < ALIGNED && run.baseline - before.baseline < MAX_LEADING * run.size;
    if (isCell && before.baseline < top) top = before.baseline - before.size;
  }
  return { ...grid, ys: [top, ...others] };
}

/**
 * Whether the rows are actually the items of a list, with bullets or numbers on several levels. Few of them have more
 * than one text, where words happen to be below each other.
 */
function areClauses(columns: readonly Column[], rows: Rows): boolean {
  const isMark = (line: Line) => {
    const text = textOf([line]).trim();
    return isClauseNumber(text) || BULLET.test(text);
  };
  if (!columns[0]?.every(isMark)) return false;
  const texts = columns.flatMap((column, at) => {
    const filled = column.flatMap((line, index) => (isMark(line) ? [] : [rows[at]?.[index] ?? 0]));
    return [...new Set(filled)];
  });
  const several = texts.filter((row, at) => texts.indexOf(row) < at);
  return new Set(several).size * 2 <= new Set(texts).size;
}

/** Whether the columns are actually those of a table of contents or a form. */
function isListOrForm({ columns }: Block): boolean {
  const texts = columns.map((column) => column.map((line) => textOf([line]).trim()));
  const labels = texts.flat().filter((text) => LABEL.test(text));
  const hasOthers = columns.some((column) => column.some(hasCells));
  return hasOthers || labels.length * 2 > texts.flat().length || arePageNumbers(texts.at(-1) ?? []);
}

function arePageNumbers(texts: readonly string[]): boolean {
  return texts.every((text, at) => /^\d+$/.test(text) && Number(text) >= Number(texts[at - 1] ?? 0));
}

/** The edges of the columns. Undefined if a figure could belong to two headings. */
function edgesOf({ columns, xs }: Block, rows: Rows): readonly number[] | undefined {
  const linesIn = (row: number) => columns.map((column, at) => column.filter((_, index) => rows[at]?.[index] === row));
  const headings = linesIn(0);
  if (headings.flat().some(hasFigure)) return xs;
  const between = gapsBelowHeadings(columns, headings);
  return between && xs.filter((_, at) => !between.has(at));
}

/**
 * The gaps between a heading on the left of a wide column and the figures on its right. They aren't gaps between two
 * columns. Undefined if a figure could belong to two headings.
 */
function gapsBelowHeadings(
  columns: readonly Column[],
  headings: readonly (readonly Line[])[],
): ReadonlySet<number> | undefined {
  const isNameless = (at: number) => headings[at]?.length === 0;
  const isOnlyName = (at: number) => at in columns && columns[at]?.length === headings[at]?.length;
  const nameless = [...columns.keys()].filter(isNameless);
  if (nameless.length === 0) return new Set();
  const [offset, ...others] = [-1, 1].filter((side) => nameless.every((at) => isOnlyName(at + side)));
  if (offset === undefined || others.length > 0) return undefined;
  return new Set(nameless.map((at) => Math.max(at, at + offset)));
}
