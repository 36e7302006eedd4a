import { type CellArea, type CellPosition, cellCountOf } from "../../../../shared/workbook/index.ts";

const LARGEST_AREA = 18_000;
/** Rows so far below the last one still join its rectangle. */
const WIDEST_GAP = 32;

/** A few rectangles that hold all the cells, for reading them with few requests. */
export function groupCellsIntoRectangles(cells: Iterable<CellPosition>, largest = LARGEST_AREA): CellArea[] {
  const rows = new Map<number, CellArea>();
  for (const { row, column } of cells) {
    const known = rows.get(row) ?? { startRow: row, endRow: row, startColumn: column, endColumn: column };
    rows.set(row, {
      ...known,
      startColumn: Math.min(known.startColumn, column),
      endColumn: Math.max(known.endColumn, column),
    });
  }
  const areas: CellArea[] = [];
  for (const [, line] of [...rows].sort(([a], [b]) => a - b)) {
    const open = areas.at(-1);
    const grown = open && {
      startRow: open.startRow,
      endRow: line.endRow,
      startColumn: Math.min(open.startColumn, line.startColumn),
      endColumn: Math.max(open.endColumn, line.endColumn),
    };
    if (grown && line.startRow - open.endRow <= WIDEST_GAP && cellCountOf(grown) <= largest)
      areas[areas.length - 1] = grown;
    else areas.push(line);
  }
  return areas;
}
