/** How a sheet is printed. The grid shows little of it, so it lives in the journal. */
import type { HeaderFooterParts } from "../../../../shared/workbook/index.ts";
import { pageSetupChange } from "../../features/index.ts";
import { showHeadings, showsHeadings } from "../../grid/index.ts";
import { countPendingEdits, type PageSetup, pushUndoHook } from "../../journal/index.ts";
import type { ViewCommandContext, ViewContext } from "../../view/index.ts";
import { effectivePageBreaks } from "./page-breaks.ts";
import { t } from "./texts.ts";

const activeSheet = ({ gridRef }: ViewContext) => gridRef.current?.api.getActiveWorkbook()?.getActiveSheet();

/** Changes the page setup. Undefined settings go back to the file's. Returns an error message, or null. */
export function changePageSetup(context: ViewCommandContext, edit: PageSetup): string | null {
  const runtime = context.gridRef.current;
  const state = context.lazyWorkbookRef.current;
  const sheet = activeSheet(context);
  if (!runtime || !state) return t.appPageSetupNeedsFile();
  const journal = state.editJournal;
  if (!sheet || journal.sheets.removed.has(sheet.getSheetId())) return t.appActiveSheetUnavailable();
  const sheetId = sheet.getSheetId();
  const hadHeadings = showsHeadings(sheet);
  const { rowBreaks, colBreaks } = effectivePageBreaks(state, sheetId) ?? {};
  const breaks = { ...(rowBreaks && { rowBreaks: [...rowBreaks] }), ...(colBreaks && { colBreaks: [...colBreaks] }) };
  const { undo, redo, ...change } = pageSetupChange(state, sheetId, edit, {
    ...breaks,
    showHeadings: hadHeadings,
  });
  const told = (act: () => void, hasHeadings: boolean) => () => {
    act();
    showHeadings(runtime, sheet, hasHeadings);
    context.setPendingEdits(countPendingEdits(journal));
    context.refreshSelectionFormatRef.current?.();
  };
  const again = told(redo, edit.showHeadings ?? hadHeadings);
  again();
  pushUndoHook(runtime, { ...change, undo: told(undo, hadHeadings), redo: again });
  return null;
}

export interface HeaderFooterEdit {
  readonly header: HeaderFooterParts | null;
  readonly footer: HeaderFooterParts | null;
}

/** Changes the header and footer. Returns an error message, or null. */
export function setHeaderFooter(context: ViewCommandContext, edit: HeaderFooterEdit): string | null {
  if (!context.lazyWorkbookRef.current) return t.appHfNeedsFile();
  const failure = changePageSetup(context, edit);
  if (failure === null) context.setMessage(t.appHfUpdated());
  return failure;
}
