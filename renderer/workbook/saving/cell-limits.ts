import { cellAddress, MAX_CELL_TEXT, MAX_FORMULA_TEXT, type WorkbookCellEdit } from "../../../shared/workbook/index.ts";
import { t } from "./messages.ts";

/** One cell that no file can hold keeps all others from being saved, so people are told which one it is. */
export function checkCellLengths(edits: readonly WorkbookCellEdit[], nameOf: (sheetId: string) => string): void {
  const tooLong = edits.find(
    ({ value, formula = "" }) =>
      formula.length > MAX_FORMULA_TEXT || (typeof value === "string" && value.length > MAX_CELL_TEXT),
  );
  if (!tooLong) return;
  const { sheetId, row, column } = tooLong;
  const cell = `${nameOf(sheetId)}!${cellAddress(row, column)}`;
  throw new Error(
    t.appCellTooLong({
      cell,
      text: MAX_CELL_TEXT.toLocaleString("en-US"),
      formula: MAX_FORMULA_TEXT.toLocaleString("en-US"),
    }),
  );
}
