/** Where Home, End and the space bar lead. With `extend`, the selection grows as far as there. */
import type { FRange } from "@univerjs/sheets/facade";
import { scrollCellIntoView } from "../../grid/index.ts";
import { activeCellOf, type CommandHandlers, type GridTarget, onSelection } from "../../view/index.ts";

/** The grid doesn't take a part of a merged cell. */
function keepActive(cell: FRange): void {
  if (!cell.isPartOfMerge()) cell.activateAsCurrentCell();
}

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

const select = (axis: "rows" | "columns") =>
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
const stepSheet = onSelection(({ workbook, sheet }, step) => {
  const sheets = workbook.getSheets().filter((one) => !one.isSheetHidden());
  const next = sheets[sheets.findIndex((one) => one.getSheetId() === sheet.getSheetId()) + Number(step)];
  if (next) workbook.setActiveSheet(next);
});

/** What is frozen stays in sight by itself. */
export const MOVE_COMMANDS: CommandHandlers = {
  "go-row-start": goTo((target) => [activeCellOf(target).getRow(), target.sheet.getFrozenColumns()]),
  "go-sheet-start": goTo(({ sheet }) => [sheet.getFrozenRows(), sheet.getFrozenColumns()]),
  "go-sheet-end": goTo(({ sheet }) => [Math.max(sheet.getLastRow(), 0), Math.max(sheet.getLastColumn(), 0)]),
  "sheet-step": stepSheet,
  "select-rows": select("rows"),
  "select-columns": select("columns"),
};
