import type { Workbook, Worksheet } from "@univerjs/core";
import { type ISelectionWithStyle, SelectionMoveType, WorkbookSelectionModel } from "@univerjs/sheets";

const isOnSheet = ({ range }: ISelectionWithStyle, sheet: Worksheet) =>
  range.endRow < sheet.getRowCount() && range.endColumn < sheet.getColumnCount();

function withinSheet({ range, primary, style }: ISelectionWithStyle, sheet: Worksheet): ISelectionWithStyle {
  const [lastRow, lastColumn] = [sheet.getRowCount() - 1, sheet.getColumnCount() - 1];
  const within = <Area extends ISelectionWithStyle["range"]>(area: Area): Area => ({
    ...area,
    startRow: Math.min(area.startRow, lastRow),
    endRow: Math.min(area.endRow, lastRow),
    startColumn: Math.min(area.startColumn, lastColumn),
    endColumn: Math.min(area.endColumn, lastColumn),
  });
  const active = primary && {
    ...within(primary),
    actualRow: Math.min(primary.actualRow, lastRow),
    actualColumn: Math.min(primary.actualColumn, lastColumn),
  };
  return { style, range: within(range), primary: active };
}

let isPatched = false;

/**
 * Limits selections to the cells of their sheet. The grid doesn't change them when rows or columns are removed, also by
 * an undo, and then throws an exception when the selected cells are read.
 */
export function patchSelectedEnds(): void {
  if (isPatched) return;
  isPatched = true;
  const { prototype } = WorkbookSelectionModel;
  const { getSelectionsOfWorksheet: read } = prototype;
  prototype.getSelectionsOfWorksheet = function readWithinSheet(sheetId) {
    const selections = read.call(this, sheetId);
    const workbook = () => Reflect.get(this, "_workbook") as Workbook | null;
    const sheet = workbook()?.getSheetBySheetId(sheetId);
    if (!sheet || selections.every((selection) => isOnSheet(selection, sheet))) return selections;
    // The grid modifies this list, so it must not be replaced.
    selections.splice(0, Infinity, ...selections.map((selection) => withinSheet(selection, sheet)));
    // The cell editor has to hear of the new selection, or the next entry would be written beyond the sheet. Before that,
    // the other mutations of the same change have to run.
    queueMicrotask(() => {
      if (workbook()?.getActiveSheet() === sheet)
        this.setSelections(sheetId, [...read.call(this, sheetId)], SelectionMoveType.ONLY_SET);
    });
    return selections;
  };
}
