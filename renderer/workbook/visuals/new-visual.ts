import { addedId } from "../drawings/index.ts";
import { isWithoutCells, protectionTexts } from "../protection/index.ts";
import { type LazyWorkbook, setMessage, type ViewContext } from "../view/index.ts";
import { refusesChange } from "./editing/visual-changes.ts";

export function newVisualId(prefix: Parameters<typeof addedId>[0], { editJournal }: LazyWorkbook): string {
  return addedId(prefix, editJournal.visualAdds.length);
}

/** The visible sheet of a file with its active cell. Undefined if the sheet is being deleted or can't have objects. */
export function openSheet(view: ViewContext) {
  const { gridRef, lazyWorkbookRef } = view;
  const lazy = lazyWorkbookRef.current;
  const sheet = gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();
  const range = sheet?.getActiveRange();
  if (!lazy || !sheet || !range || lazy.editJournal.sheets.removed.has(sheet.getSheetId())) return undefined;
  if (isWithoutCells(lazy, sheet.getSheetId())) {
    setMessage(protectionTexts.noCells());
    return undefined;
  }
  if (refusesChange(view, { sheetId: sheet.getSheetId() })) return undefined;
  const cell = sheet.getSelection()?.getCurrentCell();
  return {
    lazy,
    sheet,
    range,
    row: cell?.actualRow ?? range.getRow(),
    column: cell?.actualColumn ?? range.getColumn(),
  };
}
