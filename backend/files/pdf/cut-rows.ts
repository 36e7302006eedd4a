/**
 * Joins the rows of tables that are split between two pages. Word processors print the rest of such a row at the top of
 * the next page, below the repeated headings. Without this, one half of a split figure would be quoted as the whole.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { extraMargins, gapBeside, isBreak, marginsOf } from "./cells.ts";
import { WHOLE_FIGURE } from "./figures.ts";
import { cellAt, type Grid } from "./grids.ts";
import { type Line, linesOf, textOf } from "./lines.ts";
import { nextRowsOf } from "./next-rows.ts";
import { NEAR } from "./rules.ts";
import type { Run } from "./runs.ts";
import { withWholeFigures } from "./torn-figures.ts";
import { shapeOf } from "./torn-words.ts";

/** The text of a page and its tables, before these are converted to text. */
export interface Sheet {
  readonly runs: readonly Run[];
  readonly grids: readonly Grid[];
}

interface Cell {
  readonly left: number;
  readonly right: number;
  /**
   * The maximum length of the lines in a table without ruling lines. Undefined if there are some, since these show it.
   */
  readonly room: number | undefined;
  readonly runs: readonly Run[];
  /** Whether the cell extends over several rows. */
  readonly isHigh: boolean;
}

interface Row {
  readonly top: number;
  readonly bottom: number;
  readonly cells: readonly Cell[];
}

/** The maximum number of horizontal edges in a table that only consists of headings and a single row. */
const MAX_EDGES = 3;
/**
 * The maximum number of pages over which a single row extends. If there are more, each has a small table that belongs
 * to a form.
 */
const MAX_PAGES = 12;

const DOUBT = "(the next page may go on with this row)";
const NOTHING_ELSE = "(only the rest of the last row above)";
/**
 * In em: the minimum width of a cell with running text. Narrower cells contain names and figures, of which each row has
 * its own.
 */
const MIN_PROSE = 9;
/** The minimum number of texts that show that a column has no wrapped ones. */
const MIN_SINGLE = 5;
/** The maximum size of a footnote, relative to the text above it, and the mark with which it begins. */
const NOTE_SIZE = 0.95;
const NOTE_MARK = /^\s*(?:\d{1,3}|[*†‡①-⑳]|[[(]\d{1,3}[\])])/;
const SENTENCE_END = /[。；：！？.;:!?]$/;

/**
 * Whether the last page may only contain a part of a row. The end of the row is then on one of the next pages, which
 * have to be read first.
 */
export function isInRow(pages: readonly Sheet[]): boolean {
  const grids = pages.at(-1)?.grids ?? [];
  return pages.length < MAX_PAGES && grids.length === 1 && grids.every(({ ys }) => ys.length <= MAX_EDGES);
}

/**
 * Returns the pages in their order. Each row that was split between pages is now complete on the page where it begins.
 */
export function withWholeRows<Page extends Sheet>(pages: readonly Page[]): Page[] {
  const read: Page[] = [];
  for (const page of pages) read.push(withNextRows(read.at(-1), page));
  const whole = [...read];
  for (let at = read.length - 2; at >= 0; at--) {
    const cut = cutBetween(read[at], read[at + 1]);
    const [page, next] = whole.slice(at);
    if (cut && page && next) whole.splice(at, 2, ...joined(page, next, cut));
  }
  return whole;
}

/**
 * Adds the rows with which a table without ruling lines continues on the next page. That page alone may not show that
 * there is a table, because it has only a few of its rows, or because a column is empty in all of them.
 */
function withNextRows<Page extends Sheet>(page: Page | undefined, next: Page): Page {
  const table = page && lastOf(page.grids);
  if (!page || !table?.isBare || next.grids.some(({ areWhole }) => areWhole)) return next;
  const isInside = (run: Run) => cellAt(table, run) !== undefined;
  const margins = { ...page, runs: page.runs.filter((run) => !isInside(run)) };
  const lines = linesOf(ownRuns(next, margins));
  const rows = nextRowsOf(table, linesOf(page.runs.filter(isInside)), lines);
  if (!rows || !areOnlyMargins(page, table, next, rows)) return next;
  const others = next.grids.filter((grid) => topOf(grid) > bottomOf(rows));
  const isPart = (grid: Grid) =>
    grid.isBare && bottomOf(grid) < bottomOf(rows) + NEAR && grid.xs.length <= rows.xs.length;
  const isWhole = next.grids.every((grid) => others.includes(grid) || isPart(grid));
  return isWhole ? { ...next, grids: [rows, ...others] } : next;
}

/** A row that seems to be split between two pages. */
interface Cut {
  /** The indexes of both tables among those of their pages. */
  readonly table: number;
  readonly rest: number;
  /** The index of the row in the second table. */
  readonly row: number;
  /** Whether the next page could also begin with a new row. */
  readonly isDoubtful: boolean;
}

function cutBetween(page: Sheet | undefined, next: Sheet | undefined): Cut | undefined {
  const table = page && lastOf(page.grids);
  const rest = next?.grids.toSorted((one, other) => topOf(one) - topOf(other))[0];
  if (!page || !table || !next || !rest || !areOnlyMargins(page, table, next, rest)) return undefined;
  const [rows, others] = [rowsOf(table, page.runs), rowsOf(rest, next.runs)];
  const row = others.findIndex((other, at) => wordsOf(other) !== wordsOf(rows[at]));
  const [above, below] = [rows.at(-1), others[row]];
  if (!above || !below) return undefined;
  const gaps = rows.flatMap(({ cells }) => cells.map((cell) => gapBeside(cell.runs, cell)));
  const areSame = table.isBare && rest.isBare ? areInColumns : areAsWide;
  const answer =
    rest.rest !== undefined
      ? answerOf(rest.rest)
      : areSame(above, below)
        ? isRestOf(above, below, marginsOf(gaps), [...rows.slice(0, -1), ...others.slice(row + 1)])
        : "no";
  if (answer === "no") return undefined;
  return { table: page.grids.indexOf(table), rest: next.grids.indexOf(rest), row, isDoubtful: answer === "maybe" };
}

/**
 * Returns both pages, with the complete row on the first one. If it is doubtful whether the row was split, the first
 * page only gets a note.
 */
function joined<Page extends Sheet>(page: Page, next: Page, cut: Cut): readonly [Page, Page] {
  const [table, rest] = [page.grids[cut.table], next.grids[cut.rest]];
  const row = rest && rowsOf(rest, next.runs)[cut.row];
  if (!table || !row) return [page, next];
  const bottom = bottomOf(table);
  const size = row.cells.flatMap(({ runs }) => runs)[0]?.size ?? 0;
  const height = cut.isDoubtful ? 2 * size : row.bottom - row.top;
  const lower = page.runs.map((run) => (run.baseline > bottom ? { ...run, baseline: run.baseline + height } : run));
  const note = (text: string, baseline: number): Run => {
    const left = leftOf(table);
    return { text, left, right: left, baseline, size, isBlock: true };
  };
  if (cut.isDoubtful) return [{ ...page, runs: [...lower, note(DOUBT, bottom + size)] }, next];
  const moved = new Set(row.cells.flatMap(({ runs }) => runs));
  const aside = leftOf(table) - leftOf(rest);
  const added = [...moved].map((run) => ({
    ...run,
    left: run.left + aside,
    right: run.right + aside,
    baseline: run.baseline - row.top + bottom,
  }));
  const others = next.runs.filter((run) => !moved.has(run));
  const higher = { ...table, ys: [...table.ys.slice(0, -1), bottom + height] };
  return [
    { ...page, runs: [...lower, ...added], grids: page.grids.with(cut.table, higher) },
    { ...next, runs: others.length > 0 ? others : [note(NOTHING_ELSE, row.bottom)] },
  ];
}

function lastOf(grids: readonly Grid[]): Grid | undefined {
  return grids.toSorted((one, other) => bottomOf(one) - bottomOf(other)).at(-1);
}

function topOf({ ys }: Grid): number {
  return ys[0] ?? 0;
}

function bottomOf({ ys }: Grid): number {
  return ys.at(-1) ?? 0;
}

function leftOf({ xs }: Grid): number {
  return xs[0] ?? 0;
}

/** Whether there is nothing between two tables but headers, footers and footnotes. */
function areOnlyMargins(page: Sheet, table: Grid, next: Sheet, rest: Grid): boolean {
  const below = linesOf(ownRuns(page, next).filter((run) => run.baseline >= bottomOf(table) + NEAR));
  const size = Math.max(...page.runs.flatMap((run) => (cellAt(table, run) === undefined ? [] : run.size)));
  const areNotes =
    NOTE_MARK.test(textOf(below.slice(0, 1))) && below.every(({ runs }) => (runs.at(-1)?.size ?? 0) < NOTE_SIZE * size);
  return (below.length === 0 || areNotes) && ownRuns(next, page).every((run) => run.baseline > topOf(rest));
}

/**
 * The texts of a page without its headers and footers. These are lines that the other page has at the same height. Their
 * numbers may differ, as page numbers do. Only whole lines count, since any number in a sentence could be at the height
 * of a number in a table.
 */
function ownRuns({ runs }: Sheet, other: Sheet): Run[] {
  const others = linesOf(other.runs);
  const isIn = (line: Line) =>
    others.some((one) => Math.abs(one.baseline - line.baseline) < NEAR && withoutNumbers(one) === withoutNumbers(line));
  return linesOf(runs).flatMap((line) => (isIn(line) ? [] : line.runs));
}

function withoutNumbers(line: Line): string {
  return textOf([line]).replace(/\s+/g, "").replace(/\d+/g, "0");
}

function rowsOf(grid: Grid, runs: readonly Run[]): Row[] {
  const { xs, ys, cells, isBare } = grid;
  const width = xs.length - 1;
  const inside = new Map<number | undefined, Run[]>();
  for (const run of runs) getOrCreate(inside, cellAt(grid, run), () => []).push(run);
  const roomIn = (column: number) =>
    Math.max(
      ...[...inside]
        .flatMap(([cell, texts]) => (cell !== undefined && cell % width === column ? linesOf(texts) : []))
        .map((line) => line.right - line.left),
    );
  const rooms = isBare ? xs.slice(1).map((_, column) => roomIn(column)) : [];
  return ys.slice(0, -1).map((top, at) => {
    const row = cells.slice(at * width, (at + 1) * width);
    const starts = row.flatMap((cell, column) => (cell === row[column - 1] ? [] : [column]));
    return {
      top,
      bottom: ys[at + 1] ?? top,
      cells: starts.map((start, index) => {
        const cell = row[start] ?? 0;
        return {
          left: xs[start] ?? 0,
          right: xs[starts[index + 1] ?? width] ?? 0,
          room: rooms[start],
          runs: cell >= at * width ? (inside.get(cell) ?? []) : [],
          isHigh: cell < at * width || cells[(at + 1) * width + start] === cell,
        };
      }),
    };
  });
}

function wordsOf(row: Row | undefined): string {
  return (row?.cells ?? []).map(({ runs }) => textOf(linesOf(runs))).join(" | ");
}

type Answer = "yes" | "maybe" | "no";

function answerOf(chance: number): Answer {
  return chance > 0.8 ? "yes" : chance > 0.2 ? "maybe" : "no";
}

function areAsWide({ cells }: Row, below: Row): boolean {
  const widthsOf = (row: readonly Cell[]) => row.map(({ left, right }) => right - left);
  const widths = widthsOf(below.cells);
  const isSame = (width: number, at: number) => Math.abs(width - (widths[at] ?? Number.NaN)) < NEAR;
  return cells.length === widths.length && widthsOf(cells).every(isSame);
}

/**
 * The same as `areAsWide` for tables without ruling lines, in which only the texts show the minimum width of a column.
 */
function areInColumns({ cells }: Row, below: Row): boolean {
  const isIn = ({ left, right }: Cell, at: number) =>
    below.cells[at]?.runs.every((run) => left - NEAR < run.left && run.right < right + NEAR) === true;
  return cells.length === below.cells.length && cells.every(isIn);
}

/** `others` are the other rows on both pages. */
function isRestOf(above: Row, below: Row, margins: number, others: readonly Row[]): Answer {
  const pairs = above.cells.map((cell, at) => [cell, below.cells[at] ?? cell] as const);
  const filled = pairs.filter(([, { runs }]) => runs.length > 0);
  // If the first text has digits and the same format as the one above, it identifies a new row. The rest of a split row
  // wouldn't repeat it.
  const [name, other] = (pairs.find(([{ runs }]) => runs.length > 0) ?? []).map(({ runs }) => textOf(linesOf(runs)));
  if (name && /\d/.test(name) && shapeOf(name) === shapeOf(other ?? "")) return "no";
  const isNameless = pairs.some(([cell, rest]) => cell.runs.length > 0 && !cell.isHigh && rest.runs.length === 0);
  // If no text of a column wraps, it is unlikely that only the one at the end of the page does.
  const isSingle = (at: number) => {
    const texts = others.flatMap(({ cells }) => (cells[at]?.runs.length ? [linesOf(cells[at].runs)] : []));
    return texts.length >= MIN_SINGLE && texts.every(({ length }) => length === 1);
  };
  if (pairs.some(([, { runs }], at) => runs.length > 0 && isSingle(at))) return "no";
  const answers = filled.map(([cell, rest]) => goesOn(cell, rest, margins));
  if (answers.length === 0 || answers.includes("no")) return "no";
  if (isNameless) return answers.includes("maybe") && !answers.includes("yes") ? "maybe" : "yes";
  return filled.every(([cell]) => isProse(cell)) ? "yes" : "no";
}

function isProse({ left, right, runs }: Cell): boolean {
  const last = linesOf(runs).at(-1);
  return last !== undefined && right - left > MIN_PROSE * last.size && !SENTENCE_END.test(textOf([last]).trim());
}

/** Whether the text of a cell continues in `rest`. */
function goesOn(cell: Cell, rest: Cell, margins: number): Answer {
  if (cell.runs.length === 0 || cell.isHigh || rest.isHigh) return "no";
  const width = cell.right - cell.left;
  const [start, end] = [linesOf(cell.runs), linesOf(rest.runs)];
  const [last, first] = [start.at(-1), end[0]];
  if (!last || !first) return "no";
  const aside = cell.left - rest.left;
  const lowered = rest.runs.map((run) => ({
    ...run,
    left: run.left + aside,
    right: run.right + aside,
    baseline: run.baseline - first.baseline + last.baseline + 1.2 * last.size,
  }));
  const countOf = (runs: readonly Run[]) => withWholeFigures(runs, { width, margins, room: cell.room }).length;
  if (countOf([...cell.runs, ...lowered]) < countOf(cell.runs) + countOf(lowered)) return "yes";
  const room = cell.room ?? width - extraMargins(start, margins);
  if (isBreak([...start, ...linesOf(lowered)], start.length - 1, room)) return "no";
  const [before, after] = [last, first].map((line: Line) => textOf([line]).trim());
  if (!/\d$/.test(before ?? "") || !/^[¥￥$€£]?\d/.test(after ?? "")) return "yes";
  return WHOLE_FIGURE.test(before ?? "") ? "no" : "maybe";
}
