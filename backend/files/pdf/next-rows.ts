/**
 * Finds the rows with which a table without ruling lines continues at the top of the next page. The columns are known
 * from the previous page. Therefore a single row is enough, or the rest of one, and a column may be empty in all rows.
 */
import { gridAround } from "./bare-tables.ts";
import { areInColumns, drawnRowsOf, extentOf, MAX_LEADING, nextCellsOf, orderOf } from "./drawn-rows.ts";
import { cellsOf, type Line, linesOf, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";
import type { Grid } from "./tables.ts";

/** In em: the maximum distance between two rows. */
const MAX_PITCH = 5;
/** In points: the tolerance for positions. */
const NEAR = 1;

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

function rowsIn({ xs, ys }: Grid, above: readonly Line[], lines: readonly Line[]): Grid | undefined {
  const [, second = 0] = xs;
  const isFirst = ({ left }: Run) => left < second;
  const cells = above.flatMap(({ runs }) => cellsOf(runs).map(extentOf));
  const isInside = ({ runs, baseline, size }: Line, at: number) => {
    const distance = baseline - (lines[at - 1]?.baseline ?? baseline);
    const isRow = runs.some(isFirst);
    // The texts of the last column can be longer than those on the previous page.
    const end = (xs.at(-1) ?? 0) + size;
    return (
      distance < (isRow ? MAX_PITCH : MAX_LEADING) * size &&
      runs.every(
        (run) =>
          !run.isBlock && run.right < end && !xs.slice(0, -1).some((x) => run.left + NEAR < x && x < run.right - NEAR),
      ) &&
      areInColumns(cellsOf(runs).map(extentOf), cells)
    );
  };
  const end = lines.findIndex((line, at) => !isInside(line, at));
  const inside = lines.slice(0, end < 0 ? lines.length : end);
  // Text on the left that is drawn after the last row is below the table.
  const last = Math.max(...inside.flatMap(({ runs }) => runs.filter((run) => !isFirst(run)).map(orderOf)));
  const texts = inside.filter(({ runs }) => runs.some((run) => orderOf(run) <= last)).flatMap(({ runs }) => runs);
  const columnOf = ({ left, right }: Run) => xs.findLastIndex((x) => x < (left + right) / 2);
  const columnsOf = (runs: readonly Run[]) =>
    xs.slice(1).map((_, at) => linesOf(runs.filter((run) => columnOf(run) === at)));
  // The column headings can be aligned differently.
  const rowsAbove = ys.slice(2).map((bottom, at) =>
    columnsOf(
      above.flatMap(({ runs }) => runs).filter(({ baseline }) => (ys[at + 1] ?? 0) < baseline && baseline < bottom),
    )
      .filter(({ length }) => length > 0)
      .map((cell) => cell.map(({ runs }) => runs)),
  );
  const [columns, size] = [columnsOf(texts), texts[0]?.size ?? 0];
  const rows = texts.length > 0 ? drawnRowsOf(columns, size, rowsAbove) : undefined;
  return rows && gridAround(columns, rows, xs, size);
}
