/** How a sheet is printed. The grid shows little of it, so it lives in the journal. */
import type { HeaderFooterParts } from "../../../../shared/workbook/index.ts";
import { countPendingEdits, type PageSetup, pushUndoHook } from "../../journal/index.ts";
import type { ViewCommandContext, ViewContext } from "../../window/index.ts";
import { t } from "./messages.ts";

const activeSheet = ({ gridRef }: ViewContext) => gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();

/** Gives what went wrong, or null. Settings that are undefined go back to the file's. */
export function changePageSetup(context: ViewCommandContext, edit: PageSetup): string | null {
  const runtime = context.gridRef.current;
  const state = context.lazyWorkbookRef.current;
  const sheetId = activeSheet(context)?.getSheetId();
  if (!runtime || !state) return t.appPageSetupNeedsFile();
  const journal = state.editJournal;
  if (!sheetId || journal.sheets.removed.has(sheetId)) return t.appActiveSheetUnavailable();
  const before = journal.pageSetup.get(sheetId);
  const after = { ...before, ...edit };
  function put(setup: PageSetup | undefined): void {
    if (!sheetId) return;
    if (setup) journal.pageSetup.set(sheetId, setup);
    else journal.pageSetup.delete(sheetId);
    context.setPendingEdits(countPendingEdits(journal));
    context.refreshSelectionFormatRef.current?.();
  }
  put(after);
  pushUndoHook(runtime, { undo: () => put(before), redo: () => put(after) });
  return null;
}

export interface HeaderFooterEdit {
  readonly header: HeaderFooterParts | null;
  readonly footer: HeaderFooterParts | null;
}

/** Gives what went wrong, or null. */
export function setHeaderFooter(context: ViewCommandContext, edit: HeaderFooterEdit): string | null {
  if (!context.lazyWorkbookRef.current) return t.appHfNeedsFile();
  const failure = changePageSetup(context, edit);
  if (failure === null) context.setMessage(t.appHfUpdated());
  return failure;
}
