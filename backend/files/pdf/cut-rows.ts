/**
 * Puts the rows of tables together that the end of a page cuts. Word processors print the rest of such a row at the top
 * of the next page, below the repeated headings: half a figure on each page would be quoted as one.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { type Line, linesOf, textOf } from "./lines.ts";
import { nextRowsOf } from "./next-rows.ts";
import { NEAR } from "./rules.ts";
import type { Run } from "./runs.ts";
import { cellAt, extraMargins, type Grid, gapBeside, isBreak, marginsOf } from "./tables.ts";
import { withWholeFigures } from "./torn-figures.ts";
import { shapeOf } from "./torn-words.ts";

/** The text of a page with the tables in it, before these are written. */
export interface Sheet {
  readonly runs: readonly Run[];
  readonly grids: readonly Grid[];
}

interface Cell {
  readonly left: number;
  readonly right: number;
  /** How long its lines can be, where no ruling lines tell it. */
  readonly room: number | undefined;
  readonly runs: readonly Run[];
  /** Whether the cell is as high as several rows. */
  readonly isHigh: boolean;
}

interface Row {
  readonly top: number;
  readonly bottom: number;
  readonly cells: readonly Cell[];
}

/** The edges of a row and of the headings above it. */
const MAX_EDGES = 3;
/** A form with a small table on each page isn't a single row. */
const MAX_PAGES = 12;

const DOUBT = "(the next page may go on with this row)";
const NOTHING_ELSE = "(only the rest of the last row above)";
/** In em. The texts of narrower cells are names and figures, and each row has its own. */
const MIN_PROSE = 9;
const SENTENCE_END = /[。；：！？.;:!?]$/;
/** Matches figures that are whole by themselves, so that another one below them is that of the next row. */
const WHOLE = /^(?:\D*\d[\d,]*\.\d\d|\d{4}([-/.])\d\d\1\d\d|\d{1,3})$/;

/** Whether the last page may have nothing but a part of a row, so that only the next ones tell where that ends. */
export function isInRow(pages: readonly Sheet[]): boolean {
  const grids = pages.at(-1)?.grids ?? [];
  return pages.length < MAX_PAGES && grids.length === 1 && grids.every(({ ys }) => ys.length <= MAX_EDGES);
}

/** Pages in their order, where each row that a page's end cuts stands whole on the page where it begins. */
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
 * Gives a page the rows with which a table without ruling lines goes on there. A few of them wouldn't show what they
 * are, nor would more show a column that is empty in all.
 */
function withNextRows<Page extends Sheet>(page: Page | undefined, next: Page): Page {
  const table = page && lastOf(page.grids);
  if (!page || !table?.isBare) return next;
  const isInside = (run: Run) => cellAt(table, run) !== undefined;
  const margins = { ...page, runs: page.runs.filter((run) => !isInside(run)) };
  const lines = linesOf(next.runs.filter((run) => !isIn(margins, run)));
  const rows = nextRowsOf(table, linesOf(page.runs.filter(isInside)), lines);
  if (!rows || !areOnlyMargins(page, table, next, rows)) return next;
  const others = next.grids.filter((grid) => topOf(grid) > bottomOf(rows));
  const isPart = (grid: Grid) =>
    grid.isBare && bottomOf(grid) < bottomOf(rows) + NEAR && grid.xs.length <= rows.xs.length;
  const isWhole = next.grids.every((grid) => others.includes(grid) || isPart(grid));
  return isWhole ? { ...next, grids: [rows, ...others] } : next;
}

/** Where the last row of a page seems to go on on the next one. */
interface Cut {
  /** The places of both tables among those of their pages. */
  readonly table: number;
  readonly rest: number;
  /** The place of the row in the second table. */
  readonly row: number;
  /** Whether the next page may as well begin with another row. */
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
  const gaps = rows.flatMap(({ cells }) => cells.map(({ runs, left, right }) => gapBeside(runs, left, right)));
  const areSame = table.isBare && rest.isBare ? areInColumns : areAsWide;
  const answer = areSame(above, below) ? isRestOf(above, below, marginsOf(gaps)) : "no";
  if (answer === "no") return undefined;
  return { table: page.grids.indexOf(table), rest: next.grids.indexOf(rest), row, isDoubtful: answer === "maybe" };
}

/** Both pages, with the cut row in the first one. Where it is doubtful, the first one says so. */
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

/** Whether nothing stands between two tables but what pages have above and below their text. */
function areOnlyMargins(page: Sheet, table: Grid, next: Sheet, rest: Grid): boolean {
  return (
    page.runs.every((run) => run.baseline < bottomOf(table) + NEAR || isIn(next, run)) &&
    next.runs.every((run) => run.baseline > topOf(rest) || isIn(page, run))
  );
}

/** Whether a page has the same text at the same place, but for its numbers. */
function isIn({ runs }: Sheet, run: Run): boolean {
  return runs.some(
    (other) => Math.abs(other.baseline - run.baseline) < NEAR && withoutNumbers(other) === withoutNumbers(run),
  );
}

function withoutNumbers({ text }: Run): string {
  return text.trim().replace(/\d+/g, "0");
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

function areAsWide({ cells }: Row, below: Row): boolean {
  const widthsOf = (row: readonly Cell[]) => row.map(({ left, right }) => right - left);
  const widths = widthsOf(below.cells);
  const isSame = (width: number, at: number) => Math.abs(width - (widths[at] ?? Number.NaN)) < NEAR;
  return cells.length === widths.length && widthsOf(cells).every(isSame);
}

/** The same for tables without ruling lines, whose texts alone tell how wide a column is at least. */
function areInColumns({ cells }: Row, below: Row): boolean {
  const isIn = ({ left, right }: Cell, at: number) =>
    below.cells[at]?.runs.every((run) => left - NEAR < run.left && run.right < right + NEAR) === true;
  return cells.length === below.cells.length && cells.every(isIn);
}

function isRestOf(above: Row, below: Row, margins: number): Answer {
  const pairs = above.cells.map((cell, at) => [cell, below.cells[at] ?? cell] as const);
  const filled = pairs.filter(([, { runs }]) => runs.length > 0);
  // A row of its own begins with a number like the one above it, while that of a row that was cut isn't repeated.
  const [name, other] = (pairs.find(([{ runs }]) => runs.length > 0) ?? []).map(({ runs }) => textOf(linesOf(runs)));
  if (name && /\d/.test(name) && shapeOf(name) === shapeOf(other ?? "")) return "no";
  const isNameless = pairs.some(([cell, rest]) => cell.runs.length > 0 && !cell.isHigh && rest.runs.length === 0);
  const answers = filled.map(([cell, rest]) => goesOn(cell, rest, margins));
  if (answers.length === 0 || answers.includes("no")) return "no";
  if (isNameless) return answers.includes("maybe") && !answers.includes("yes") ? "maybe" : "yes";
  return filled.every(([cell]) => isProse(cell)) ? "yes" : "no";
}

function isProse({ left, right, runs }: Cell): boolean {
  const last = linesOf(runs).at(-1);
  return last !== undefined && right - left > MIN_PROSE * last.size && !SENTENCE_END.test(textOf([last]).trim());
}

/** Whether the text of a cell goes on with `rest`. */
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
  return WHOLE.test(before ?? "") ? "no" : "maybe";
}
