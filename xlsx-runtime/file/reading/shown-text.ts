import { format } from "numfmt";
import type { WorkbookCellRecord, WorkbookFile } from "../../../shared/workbook/index.ts";
import { DAYS_FROM_1900, showsDays } from "../../formulas/index.ts";
import { chineseDisplay } from "../../numbers/index.ts";

/** What a number can hold; the digits after these are noise. */
const SIGNIFICANT_DIGITS = 15;

/** As a person sees the cell, with its number format. */
export function shownText(
  { value, styleIndex = 0 }: Pick<WorkbookCellRecord, "value" | "styleIndex">,
  { styles, date1904 }: Pick<WorkbookFile, "styles" | "date1904">,
): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  if (typeof value !== "number") return value ?? "";
  const code = styles[styleIndex]?.numberFormat;
  if (code && code !== "General") {
    try {
      const number = date1904 && showsDays(code) ? value + DAYS_FROM_1900 : value;
      return chineseDisplay(code, number) ?? format(code, number);
    } catch {
      // A code that can't be read counts as none.
    }
  }
  return String(Number(value.toPrecision(SIGNIFICANT_DIGITS)));
}
