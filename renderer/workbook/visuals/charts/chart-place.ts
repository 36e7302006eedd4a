/**
 * Places new charts: visible and near their data, over empty cells if there is room, and never over another object.
 */
import { type CellArea, cellArea } from "../../../../shared/workbook/index.ts";
import { type Box, boxOfArea, intersects, lineAt, type SheetLines } from "../layer/placement.ts";

const SIZE = { width: 512, height: 300 } as const;
const MIN_SIZE = { width: 240, height: 160 } as const;

interface Ground {
  readonly lines: SheetLines;
  /** The visible part of the sheet. */
  readonly seen: Box;
  readonly data: CellArea;
  readonly others: readonly Box[];
  readonly isFilled: (row: number, column: number) => boolean;
}

const endOf = ({ left, top, width, height }: Box) => ({ right: left + width, bottom: top + height });

/** The positions of the rows or columns that begin within the view, without hidden ones. */
function startsIn(ends: readonly number[], from: number, to: number): number[] {
  const starts: number[] = [];
  for (let line = lineAt(ends, from); line < ends.length; line++) {
    const start = ends[line - 1] ?? 0;
    if (start >= to) break;
    if (start >= from && (ends[line] ?? 0) > start) starts.push(start);
  }
  return starts;
}

/** Whether a box covers or touches a filled cell. Most places have many in common, so each is looked at once. */
function touchesFilled({ lines, isFilled }: Ground): (box: Box) => boolean {
  const known = new Map<number, boolean>();
  return (box) => {
    const { right, bottom } = endOf(box);
    const [lastRow, lastColumn] = [lineAt(lines.rows, bottom), lineAt(lines.columns, right)];
    for (let row = lineAt(lines.rows, box.top - 1); row <= lastRow; row++)
      for (let column = lineAt(lines.columns, box.left - 1); column <= lastColumn; column++) {
        const key = row * lines.columns.length + column;
        const filled = known.get(key) ?? isFilled(row, column);
        known.set(key, filled);
        if (filled) return true;
      }
    return false;
  };
}

/** Compares two lists of costs. The first difference decides. */
function isBetter(one: readonly number[], other: readonly number[] | undefined): boolean {
  const at = one.findIndex((cost, index) => cost !== other?.[index]);
  return at >= 0 && (one[at] ?? 0) < (other?.[at] ?? Number.POSITIVE_INFINITY);
}

/** The best place for a new chart. Absent when other objects cover the whole view. */
export function placeForChart(ground: Ground): Box | undefined {
  const { lines, seen, data, others } = ground;
  const size = {
    width: Math.min(SIZE.width, Math.max(MIN_SIZE.width, seen.width)),
    height: Math.min(SIZE.height, Math.max(MIN_SIZE.height, seen.height)),
  };
  const [edge, dataBox] = [endOf(seen), boxOfArea(lines, data)];
  const [left, top] = [Math.max(dataBox.left, seen.left), Math.max(dataBox.top, seen.top)];
  // One empty row or column remains between the data and the chart.
  const after = boxOfArea(lines, cellArea(data.endRow + 2, data.endColumn + 2));
  const best = [
    { left: after.left, top },
    { left, top: after.top },
  ];
  // The sheet may be scrolled to show the chart, but half of the visible data has to stay visible.
  const [dataEnd, first] = [endOf(dataBox), { x: left - seen.left, y: top - seen.top }];
  const mayScroll = {
    x: first.x + Math.max(0, Math.min(dataEnd.right, edge.right) - left) / 2,
    y: first.y + Math.max(0, Math.min(dataEnd.bottom, edge.bottom) - top) / 2,
  };
  const touchesCells = touchesFilled(ground);
  let found: { readonly box: Box; readonly costs: readonly number[] } | undefined;
  for (const y of startsIn(lines.rows, seen.top, edge.bottom))
    for (const x of startsIn(lines.columns, seen.left, edge.right)) {
      const box = { left: x, top: y, ...size };
      const { right, bottom } = endOf(box);
      if (right > (lines.columns.at(-1) ?? 0) || bottom > (lines.rows.at(-1) ?? 0)) continue;
      const hidden = { x: Math.max(0, right - edge.right), y: Math.max(0, bottom - edge.bottom) };
      if (hidden.x > mayScroll.x || hidden.y > mayScroll.y || others.some((other) => intersects(box, other))) continue;
      const isOverData = x < dataEnd.right && right > dataBox.left && y < dataEnd.bottom && bottom > dataBox.top;
      const distance = Math.min(...best.map((spot) => Math.abs(spot.left - x) + Math.abs(spot.top - y)));
      const isClose = touchesCells(box);
      const scrolled = hidden.x + hidden.y;
      // Scrolling is only avoided if the position covers or touches other cells. Otherwise, the distance from the data
      // matters.
      const costs = [Number(isOverData), Number(isClose), isClose ? scrolled : 0, distance + scrolled / 2];
      if (isBetter(costs, found?.costs)) found = { box, costs };
    }
  return found?.box;
}
