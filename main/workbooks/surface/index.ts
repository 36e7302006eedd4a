/** Workbooks in the main window, beside the conversation, or each in a window of its own. See README.md. */
export { createXlsxResidentLimitError, resolveXlsxResidentLimit } from "./resident-limit.ts";
export { XLSX_WINDOW_HOST, XlsxSurfaces } from "./xlsx-surfaces.ts";
