/** Commands that move the selection. They are bound to keys. */
import type { FRange, FWorksheet } from "@univerjs/sheets/facade";
import { wholeNumbers } from "../../../../shared/index.ts";
import { cellAt, endOf, keepTyping, scrollCellIntoView } from "../../grid/index.ts";
import { activeCellOf, type GridTarget, onSelection } from "../../view/index.ts";
import { onWholeSheet } from "./on-whole-sheet.ts";

/** Makes a cell the active one, unless it is a part of a merged cell, which the grid refuses. */
function keepActive(cell: FRange): void {
  if (!cell.isPartOfMerge()) cell.activateAsCurrentCell();
}

type Axis = "rows" | "columns";

function visibilityOf(sheet: FWorksheet, axis: Axis): (index: number) => boolean {
  const model = sheet.getSheet();
  return axis === "rows" ? (row) => model.getRowVisible(row) : (column) => model.getColVisible(column);
}

/**
 * Returns the row or column that is `steps` visible ones away, or the last visible one in that direction. People would
 * not see what they type into a hidden cell.
 */
function visibleFrom(sheet: FWorksheet, axis: Axis, from: number, direction: number, steps = 0): number {
  const isVisible = visibilityOf(sheet, axis);
  const count = axis === "rows" ? sheet.getMaxRows() : sheet.getMaxColumns();
  let [found, left] = [from, steps];
  for (let at = from; left >= 0 && at >= 0 && at < count; at += direction) {
    if (!isVisible(at)) continue;
    found = at;
    left--;
  }
  return found;
}

/**
 * Creates a command that selects a cell. With "extend", the selection is extended to it. If the cell is hidden, the
 * next visible one in the direction is used.
 */
const goTo = (
  direction: 1 | -1,
  placeOf: (target: GridTarget) => readonly [row: number, column: number],
  on = onSelection,
) =>
  on((target, argument) => {
    const { sheet } = target;
    const [meantRow, meantColumn] = placeOf(target);
    const row = visibleFrom(sheet, "rows", meantRow, direction);
    const column = visibleFrom(sheet, "columns", meantColumn, direction);
    const from = activeCellOf(target);
    if (argument === "extend") {
      const [top, left] = [Math.min(row, from.getRow()), Math.min(column, from.getColumn())];
      const height = Math.max(row, from.getRow()) - top + 1;
      sheet.setActiveRange(sheet.getRange(top, left, height, Math.max(column, from.getColumn()) - left + 1));
      keepActive(from);
    } else sheet.setActiveRange(cellAt(sheet, row, column));
    return scrollCellIntoView(sheet, row, column);
  });

export const select = (axis: Axis) =>
  onSelection((target) => {
    const { sheet, range } = target;
    const from = activeCellOf(target);
    sheet.setActiveRange(
      axis === "rows"
        ? sheet.getRange(range.getRow(), 0, range.getHeight(), sheet.getMaxColumns())
        : sheet.getRange(0, range.getColumn(), sheet.getMaxRows(), range.getWidth()),
    );
    keepActive(from);
  });

/** Goes to the next visible sheet. */
export const stepSheet = onSelection(({ workbook, sheet }, step) => {
  const sheets = workbook.getSheets().filter((one) => !one.isSheetHidden());
  const next = sheets[sheets.findIndex((one) => one.getSheetId() === sheet.getSheetId()) + Number(step)];
  if (next) workbook.setActiveSheet(next);
});

/** Goes to the first cell of the row after the frozen columns, which are always visible. */
export const goToRowStart = goTo(1, (target) => [activeCellOf(target).getRow(), target.sheet.getFrozenColumns()]);
export const goToSheetStart = goTo(1, ({ sheet }) => [sheet.getFrozenRows(), sheet.getFrozenColumns()]);
export const goToSheetEnd = goTo(
  -1,
  ({ sheet }) => {
    const { row, column } = endOf(sheet);
    return [Math.max(row, 0), Math.max(column, 0)];
  },
  onWholeSheet,
);

/** Moves the selection by the number of visible rows or columns. */
export const page = (axis: Axis) =>
  onSelection(async ({ workbook, sheet, range }, argument) => {
    await keepTyping(workbook);
    const seen = sheet.getVisibleRange();
    const direction = Number(argument);
    if (!seen || !direction) return undefined;
    const [first, last] = axis === "rows" ? [seen.startRow, seen.endRow] : [seen.startColumn, seen.endColumn];
    const inSight = wholeNumbers(first, last).filter(visibilityOf(sheet, axis));
    const moved = (from: number) => visibleFrom(sheet, axis, from, direction, Math.max(inSight.length - 1, 1));
    const [row, column] = [range.getRow(), range.getColumn()];
    const [newRow, newColumn] = axis === "rows" ? [moved(row), column] : [row, moved(column)];
    sheet.setActiveRange(cellAt(sheet, newRow, newColumn));
    return scrollCellIntoView(sheet, newRow, newColumn);
  });
