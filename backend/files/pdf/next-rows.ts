/**
 * Finds the rows with which a table without ruling lines continues at the top of the next page. The columns are known
 * from the previous page. Therefore a single row is enough, or the rest of one, and a column may be empty in all rows.
 */
import { areCertain, nextLikelyRowsOf } from "./bare-rows.ts";
import { gridAround, MAX_PITCH } from "./bare-tables.ts";
import { areAligned, extentOf, MAX_LEADING, nextCellsOf } from "./drawn-rows.ts";
import { columnsBetween, endOf, freeParts, type Gap, usualSize } from "./gaps.ts";
import type { Grid } from "./grids.ts";
import { cellsOf, type Line, textOf } from "./lines.ts";
import { orderOf, type Run } from "./runs.ts";

/**
 * Returns the rows. `above` are the lines of the table on the previous page, and `lines` those of the next page.
 * Undefined if the program may draw line by line instead of cell by cell.
 */
export function nextRowsOf(table: Grid, above: readonly Line[], lines: readonly Line[]): Grid | undefined {
  const isByCell = [above, lines].some((page) => nextCellsOf(page.flatMap(({ runs }) => runs)).length > 0);
  if (!isByCell && !wrapsOnlyLast(table, above, lines)) return undefined;
  const other = above[lines.findIndex((line, at) => textOf([line]) !== textOf(above.slice(at, at + 1)))];
  if (!other) return undefined;
  // Only complete rows count as repeated column headings. The next row may have the same first line as that on the
  // previous page, and still be different.
  const [width, names] = [table.xs.length - 1, table.ys.findLastIndex((y) => y < other.baseline)];
  const first = above.filter(({ baseline }) => baseline < (table.ys[names] ?? 0)).length;
  const rows = rowsIn(table, above, lines.slice(first));
  if (!rows || first === 0) return rows;
  const lower = (lines[0]?.baseline ?? 0) - (above[0]?.baseline ?? 0);
  return {
    ...rows,
    ys: [...table.ys.slice(0, names).map((y) => y + lower), ...rows.ys],
    cells: [...table.cells.slice(0, names * width), ...rows.cells.map((cell) => cell + names * width)],
  };
}

/**
 * Whether no column wraps but the last one. Then it makes no difference whether a program draws line by line or cell by
 * cell. If there are only two columns, they may be the numbers and texts of clauses.
 */
function wrapsOnlyLast({ xs, ys }: Grid, above: readonly Line[], lines: readonly Line[]): boolean {
  const [second = 0, last = 0] = [xs[1], xs.at(-2)];
  const isFirst = ({ runs }: Line) => runs.some(({ left }) => left < second);
  const isLast = ({ runs }: Line) => runs.every(({ left }) => left > last);
  const isRowed = above.filter(isFirst).length === ys.length - 1;
  return xs.length > 3 && isRowed && [...above, ...lines].every((line) => isFirst(line) || isLast(line));
}

function rowsIn({ xs }: Grid, above: readonly Line[], lines: readonly Line[]): Grid | undefined {
  const [, second = 0] = xs;
  const isFirst = ({ left }: Run) => left < second;
  const texts = above.flatMap(({ runs }) => runs);
  const cells = above.flatMap(({ runs }) => cellsOf(runs).map(extentOf));
  const middleOf = ({ left, right }: Run) => (left + right) / 2;
  let gaps: readonly Gap[] = xs.slice(1, -1).map((x) => ({
    left: Math.max(...texts.flatMap((run) => (middleOf(run) < x ? [endOf(run)] : []))),
    right: Math.min(...texts.flatMap((run) => (middleOf(run) > x ? [run.left] : []))),
  }));
  const inside: Line[] = [];
  for (const line of lines) {
    const { runs, baseline, size } = line;
    const distance = baseline - (inside.at(-1)?.baseline ?? baseline);
    const free = gaps.flatMap((gap) => freeParts(gap, line, 0).slice(0, 1));
    const isRow = runs.some(isFirst);
    if (
      distance > (isRow ? MAX_PITCH : MAX_LEADING) * size ||
      free.length < gaps.length ||
      runs.some(({ isBlock, right }) => isBlock || right > (xs.at(-1) ?? 0) + size) ||
      !areAligned(cellsOf(runs).map(extentOf), cells)
    )
      break;
    gaps = free;
    inside.push(line);
  }
  // Text on the left that is drawn after the last row is below the table.
  const last = Math.max(...inside.flatMap(({ runs }) => runs.filter((run) => !isFirst(run)).map(orderOf)));
  const own = inside.filter(({ runs }) => runs.some((run) => orderOf(run) <= last)).flatMap(({ runs }) => runs);
  if (own.length === 0) return undefined;
  const size = usualSize(own);
  const columns = columnsBetween(gaps, own);
  const found = nextLikelyRowsOf(columns, columnsBetween(gaps, texts), size);
  if (!found || !areCertain(found)) return undefined;
  const edges = [xs[0] ?? 0, ...gaps.map(({ left, right }) => (left + right) / 2), xs.at(-1) ?? 0];
  return { ...gridAround(columns, found.rows, edges, size), rest: found.rest };
}
