/**
 * Finds the tables that a tagged PDF describes itself. Word processors and browsers add a structure to the page, with
 * the text of each cell. Only the places of empty cells, and of those that extend over several columns, aren't stated.
 */
import type { StructTreeNode } from "pdfjs-dist/types/src/display/api.js";
import { type Box, boxAround, type Extent, type Matrix, placed } from "./geometry.ts";
import { cellAt, type Grid, shareText } from "./grids.ts";
import { cellsOf, type Line, linesOf } from "./lines.ts";
import type { Run } from "./runs.ts";
import { nodesIn, type TextsIn } from "./tags.ts";

/** The text of a cell on this page. Its top and its bottom are the baselines of the first line and of the last one. */
interface Cell extends Box {
  readonly size: number;
  /** The index among the cells of its row. */
  readonly index: number;
  readonly paragraphs: number;
}

interface Row {
  /** The index in the whole table, which may have begun on a page before. */
  readonly index: number;
  readonly cells: readonly Cell[];
  /** The number of cells, including those without text. */
  readonly length: number;
}

export interface TaggedTable {
  /** The rows that have text on this page. */
  readonly rows: readonly Row[];
  /** The number of all rows, also on other pages. */
  readonly length: number;
}

/** In em: the maximum distance between repeated column headings and the row below them. */
const MAX_PITCH = 5;
/** In em: the maximum overlap of the texts in two columns. Some letters are wider than their place. */
const MAX_OVERLAP = 0.3;

export function taggedTablesOf(tree: StructTreeNode, textsIn: TextsIn, view: Matrix): TaggedTable[] {
  const cellOf = (node: StructTreeNode, index: number): Cell[] => {
    const texts = textsIn(node);
    if (texts.length === 0) return [];
    const box = boxAround(texts.flatMap(({ start, end }) => [placed(view, ...start), placed(view, ...end)]));
    return [{ ...box, size: Math.max(...texts.map(({ size }) => size)), index, paragraphs: node.children.length }];
  };
  return tablesIn(tree).map((table) => {
    const rows = partsIn(table, ["TR"]).map((row, index) => {
      const cells = partsIn(row, ["TD", "TH"]);
      return { index, cells: cells.flatMap(cellOf), length: cells.length };
    });
    return { rows: rows.filter(({ cells }) => cells.length > 0), length: rows.length };
  });
}

/** The tables without others inside. Outer ones only arrange the page. */
function tablesIn(node: StructTreeNode): StructTreeNode[] {
  const inner = nodesIn(node).flatMap(tablesIn);
  return inner.length === 0 && node.role === "Table" ? [node] : inner;
}

/** The outermost parts with one of the roles. */
function partsIn(node: StructTreeNode, roles: readonly string[]): StructTreeNode[] {
  return nodesIn(node).flatMap((child) => (roles.includes(child.role) ? [child] : partsIn(child, roles)));
}

/** Whether a text is at the height of a tagged table. */
export function isInTagged({ baseline }: Run, tables: readonly TaggedTable[]): boolean {
  return tables.some(({ rows }) => {
    const cells = rows.flatMap((row) => row.cells);
    return cells.some(({ top }) => top <= baseline) && cells.some(({ bottom }) => baseline <= bottom);
  });
}

/**
 * Adds the tagged tables to the ruled ones, and replaces those that the ruling lines only show in part. `before` is the
 * last tagged table on the page before, and `runs` are the texts of this page.
 */
export function withTaggedTables(
  ruled: readonly Grid[],
  tables: readonly TaggedTable[],
  before: TaggedTable | undefined,
  runs: readonly Run[],
): Grid[] {
  const grids = tables.flatMap((table) => gridOf(table, before, ruled, runs) ?? []);
  const isReplaced = (grid: Grid) => grids.some((one) => shareText(grid, one, runs));
  return [...ruled.filter((grid) => !isReplaced(grid)), ...grids];
}

/**
 * Returns the grid of a table. If the ruling lines are compatible with the tags, they show the exact places of its
 * cells. Undefined if the table only arranges the page, or if its texts aren't in rows and columns.
 */
function gridOf(
  { rows, length }: TaggedTable,
  before: TaggedTable | undefined,
  ruled: readonly Grid[],
  runs: readonly Run[],
): Grid | undefined {
  const texts = rows.flatMap(({ cells }) => cells);
  const isLayout = length < 2 || texts.filter(({ paragraphs }) => paragraphs > 1).length * 2 > texts.length;
  if (isLayout || texts.length === rows.length) return undefined;
  const rest = restOf({ rows, length }, before);
  const lines = ruled.find((grid) => areIn(grid, rows));
  if (lines) {
    const wholeRows = new Map(rows.map((row) => [rowIn(lines, row.cells[0]), isWhole(row)]));
    return { ...lines, areWhole: lines.ys.slice(1).map((_, at) => wholeRows.get(at) ?? false), ...rest };
  }
  const isContinued = (rows[0]?.index ?? 0) > 0;
  const all = isContinued ? [...headingsAbove(rows, runs), ...rows] : rows;
  const places = placesIn(all);
  const grid = places && gridAround(all, places);
  return grid && { ...grid, areWhole: all.map(isWhole), ...rest };
}

/**
 * Whether a table begins with the rest of the last row on the page before, as the probability 0 or 1. The column
 * headings may be repeated above it. Empty if the tags don't show it.
 */
function restOf({ rows, length }: TaggedTable, before: TaggedTable | undefined): Pick<Grid, "rest"> {
  const last = before?.length === length ? before.rows.at(-1) : undefined;
  const first = last && rows.find(({ index }) => index >= last.index);
  if (!first) return {};
  // After the last row of a table, one with all of its rows on this page is another one.
  const isOther = last.index === length - 1 && rows.length === length;
  return { rest: first.index === last.index && !isOther && !areAlike(first, last) ? 1 : 0 };
}

/** Whether two rows have the same texts, like column headings that are repeated. */
function areAlike(row: Row, other: Row): boolean {
  const extents = [row, other].map(({ cells }) => cells.map(({ left, right }) => [left, right].map(Math.round).join()));
  return extents[0]?.join(" ") === extents[1]?.join(" ");
}

/** Whether the lines of a row are certainly a single row. Several paragraphs in several cells may be a list. */
function isWhole({ cells }: Row): boolean {
  return cells.filter(({ paragraphs }) => paragraphs > 1).length < 2;
}

/** Whether each cell of the rows is one between ruling lines. */
function areIn(grid: Grid, rows: readonly Row[]): boolean {
  const found = new Set<number>();
  let above = -1;
  return rows.every(({ cells }) => {
    const row = rowIn(grid, cells[0]);
    const isBelow = row > above;
    above = row;
    return (
      isBelow &&
      cells.every((cell) => {
        const [field, end] = [cell.top, cell.bottom].map((baseline) => cellAt(grid, { ...cell, text: "", baseline }));
        if (field === undefined || field !== end || found.has(field) || rowIn(grid, cell) !== row) return false;
        found.add(field);
        return true;
      })
    );
  });
}

/** The index of the row in which a cell begins, or -1. */
function rowIn(grid: Grid, cell: Cell | undefined): number {
  const field = cell && cellAt(grid, { ...cell, text: "", baseline: cell.top });
  return field === undefined ? -1 : Math.floor(field / (grid.xs.length - 1));
}

/** The extents of all columns, and the first and the last column of each cell. */
interface Places {
  readonly columns: readonly Extent[];
  readonly spans: ReadonlyMap<Cell, readonly [first: number, last: number]>;
}

/**
 * Finds the columns. In a row with all cells, these are in the order of the columns. Others have cells that extend over
 * several columns, or the program has left out the empty ones. Undefined if the texts aren't in columns.
 */
function placesIn(rows: readonly Row[]): Places | undefined {
  const width = Math.max(...rows.map(({ length }) => length));
  const spans = new Map<Cell, readonly [number, number]>();
  const columns = () => {
    const single = Array.from({ length: width }, (_, at) =>
      [...spans].flatMap(([cell, [first, last]]) => (first === at && last === at ? [cell] : [])),
    );
    return extentsOf(single);
  };
  for (const { cells, length } of rows)
    if (length === width) for (const cell of cells) spans.set(cell, [cell.index, cell.index]);
  const known = columns();
  for (const { cells, length } of rows)
    if (length < width) for (const cell of cells) spans.set(cell, spanOf(cell, known));
  const all = columns();
  const size = rows[0]?.cells[0]?.size ?? 0;
  const areApart = all.every(({ left }, at) => at === 0 || left > (all[at - 1]?.right ?? 0) - MAX_OVERLAP * size);
  const areInOrder = rows.every(({ cells }) =>
    cells.every((cell, at) => {
      const before = cells[at - 1];
      return !before || (spans.get(cell)?.[0] ?? 0) > (spans.get(before)?.[1] ?? 0);
    }),
  );
  return areApart && areInOrder ? { columns: all, spans } : undefined;
}

/** The extents of columns, of which those without text are between the others. */
function extentsOf(columns: readonly (readonly Cell[])[]): Extent[] {
  const found = columns.map((cells) => ({
    left: Math.min(...cells.map(({ left }) => left)),
    right: Math.max(...cells.map(({ right }) => right)),
  }));
  const isFilled = ({ left, right }: Extent) => left <= right;
  return found.map((extent, at) => {
    if (isFilled(extent)) return extent;
    const [before, after] = [
      found.findLastIndex((one, index) => index < at && isFilled(one)),
      found.findIndex((one, index) => index > at && isFilled(one)),
    ];
    const [from, to] = [found[before]?.right, found[after]?.left];
    const x =
      from === undefined
        ? (to ?? 0) - (after - at)
        : from + (to === undefined ? at - before : ((to - from) * (at - before)) / (after - before));
    return { left: x, right: x };
  });
}

/** The columns whose texts are above or below a cell, or the nearest one. */
function spanOf(cell: Cell, columns: readonly Extent[]): readonly [number, number] {
  const distances = columns.map(({ left, right }) => Math.max(left - cell.right, cell.left - right));
  const isBeside = (distance: number) => distance < -MAX_OVERLAP * cell.size;
  const first = distances.findIndex(isBeside);
  const nearest = distances.indexOf(Math.min(...distances));
  return first < 0 ? [nearest, nearest] : [first, distances.findLastIndex(isBeside)];
}

/**
 * The column headings that a page repeats above the rows with which a table continues. They aren't tagged as a part of
 * it.
 */
function headingsAbove(rows: readonly Row[], runs: readonly Run[]): Row[] {
  const cells = rows.flatMap((row) => row.cells);
  const [left, right] = [Math.min(...cells.map((cell) => cell.left)), Math.max(...cells.map((cell) => cell.right))];
  const top = Math.min(...cells.map((cell) => cell.top));
  let next = top;
  const lines: Line[] = [];
  for (const line of linesOf(runs.filter(({ baseline, size }) => baseline < top - size / 2)).reverse()) {
    const isHeading =
      next - line.baseline < MAX_PITCH * line.size && line.left > left - line.size && line.right < right + line.size;
    if (!isHeading) break;
    lines.unshift(line);
    next = line.baseline;
  }
  const texts = lines.flatMap((line) => cellsOf(line.runs));
  if (texts.length < 2) return [];
  const found = texts.map((all, index) => ({
    left: Math.min(...all.map((run) => run.left)),
    right: Math.max(...all.map((run) => run.right)),
    top: Math.min(...all.map(({ baseline }) => baseline)),
    bottom: Math.max(...all.map(({ baseline }) => baseline)),
    size: all[0]?.size ?? 0,
    index,
    paragraphs: 1,
  }));
  return [{ index: 0, cells: found, length: 0 }];
}

/** Builds the grid of a table that has no ruling lines between its cells. Undefined if its rows aren't apart. */
function gridAround(rows: readonly Row[], { columns, spans }: Places): Grid | undefined {
  const lines = rows.map(({ cells }) => ({
    top: Math.min(...cells.map(({ top }) => top)),
    bottom: Math.max(...cells.map(({ bottom }) => bottom)),
    size: Math.max(...cells.map(({ size }) => size)),
  }));
  const [first, last] = [lines[0], lines.at(-1)];
  if (!first || !last || lines.some(({ top, size }, at) => top < (lines[at - 1]?.bottom ?? 0) + size / 2))
    return undefined;
  const middles = (starts: readonly number[], ends: readonly number[]) =>
    starts.slice(1).map((start, at) => (start + (ends[at] ?? start)) / 2);
  const ys = middles(
    lines.map(({ top, size }) => top - 0.6 * size),
    lines.map(({ bottom }) => bottom),
  );
  const xs = middles(
    columns.map(({ left }) => left),
    columns.map(({ right }) => right),
  );
  const width = columns.length;
  const cells = rows.flatMap((row, at) => {
    const fields = columns.map((_, column) => at * width + column);
    for (const [start, end] of row.cells.map((cell) => spans.get(cell) ?? [0, 0]))
      fields.fill(at * width + start, start, end + 1);
    return fields;
  });
  return {
    xs: [(columns[0]?.left ?? 0) - 1, ...xs, (columns.at(-1)?.right ?? 0) + 1],
    ys: [first.top - first.size, ...ys, last.bottom + last.size / 3],
    cells,
    isBare: true,
  };
}
