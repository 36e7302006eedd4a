/** The ways of the keys about a workbook. */
import type { FRange } from "@univerjs/sheets/facade";
import { clamp } from "../../../../shared/index.ts";
import { scrollCellIntoView } from "../../grid/index.ts";
import { activeCellOf, type GridTarget, onSelection } from "../../view/index.ts";

/** The grid doesn't take a part of a merged cell. */
function keepActive(cell: FRange): void {
  if (!cell.isPartOfMerge()) cell.activateAsCurrentCell();
}

/** With `extend`, the selection grows as far as there. */
const goTo = (placeOf: (target: GridTarget) => readonly [row: number, column: number]) =>
  onSelection((target, argument) => {
    const { sheet } = target;
    const [row, column] = placeOf(target);
    const from = activeCellOf(target);
    if (argument === "extend") {
      const [top, left] = [Math.min(row, from.getRow()), Math.min(column, from.getColumn())];
      const height = Math.max(row, from.getRow()) - top + 1;
      sheet.setActiveRange(sheet.getRange(top, left, height, Math.max(column, from.getColumn()) - left + 1));
      keepActive(from);
    } else sheet.setActiveRange(sheet.getRange(row, column));
    return scrollCellIntoView(sheet, row, column);
  });

export const select = (axis: "rows" | "columns") =>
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

/** To the next sheet that can be seen. */
export const stepSheet = onSelection(({ workbook, sheet }, step) => {
  const sheets = workbook.getSheets().filter((one) => !one.isSheetHidden());
  const next = sheets[sheets.findIndex((one) => one.getSheetId() === sheet.getSheetId()) + Number(step)];
  if (next) workbook.setActiveSheet(next);
});

/** What is frozen stays in sight by itself. */
export const goToRowStart = goTo((target) => [activeCellOf(target).getRow(), target.sheet.getFrozenColumns()]);
export const goToSheetStart = goTo(({ sheet }) => [sheet.getFrozenRows(), sheet.getFrozenColumns()]);
export const goToSheetEnd = goTo(({ sheet }) => [Math.max(sheet.getLastRow(), 0), Math.max(sheet.getLastColumn(), 0)]);

/** The selection moves by as many rows or columns as are in sight. */
export const page = (axis: "rows" | "columns") =>
  onSelection(({ sheet, range }, argument) => {
    const seen = sheet.getVisibleRange();
    const direction = Number(argument);
    if (!seen || !direction) return undefined;
    const step = axis === "rows" ? seen.endRow - seen.startRow : seen.endColumn - seen.startColumn;
    const moved = (now: number, on: boolean, last: number) =>
      clamp(on ? now + direction * Math.max(step, 1) : now, 0, last);
    const row = moved(range.getRow(), axis === "rows", sheet.getMaxRows() - 1);
    const column = moved(range.getColumn(), axis === "columns", sheet.getMaxColumns() - 1);
    sheet.setActiveRange(sheet.getRange(row, column));
    return scrollCellIntoView(sheet, row, column);
  });
