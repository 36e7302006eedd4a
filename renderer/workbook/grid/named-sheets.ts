import type { FWorkbook } from "@univerjs/sheets/facade";

/** The sheets of a workbook in the order of their tabs. */
export const namedSheets = (workbook: FWorkbook) =>
  workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getSheetName() }));
