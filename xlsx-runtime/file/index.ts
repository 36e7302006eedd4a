/** Workbooks as files: opened, read by windows, and saved with everything untouched left as it was. */
export { blankWorkbook } from "./converting/csv.ts";
export { type OpenedWorkbook, openWorkbookBytes, openWorkbookFile } from "./open.ts";
export { WorkbookError } from "./package/index.ts";
export { formulaTables } from "./reading/sheets/formula-scopes.ts";
export { isResultMissing } from "./reading/sheets/formulas.ts";
export { shownText } from "./reading/shown-text.ts";
export { WorkbookSaveError } from "./saving/draft/errors.ts";
export { type SavedWorkbook, saveWorkbookFile } from "./saving/save.ts";
