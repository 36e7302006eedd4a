/** Workbooks beside the thread. The editors are the main process's; the page gives them a slot in its file tabs. */
export { closeWorkbook } from "./closing.ts";
export { expectWorkbook, opensInEditor, useIsWorkbookControlLost } from "./editors.ts";
export { followWorkbooks, keepNewWorkbook } from "./follow.ts";
export { useOpenWorkbooks } from "./open-workbooks.ts";
export { WorkbookEditor } from "./workbook-editor.tsx";
export { workbookEditors } from "./workbook-editors.tsx";
