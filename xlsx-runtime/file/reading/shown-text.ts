import type { CellStyle, WorkbookCellRecord, WorkbookFile } from "../../../shared/workbook/index.ts";
import { formattedText, shownNumber } from "../../numbers/index.ts";

/** What a number can hold; the digits after these are noise. */
const SIGNIFICANT_DIGITS = 15;

/** As a person sees the cell, with its number format. */
export function shownText(
  { value, styleIndex = 0 }: Pick<WorkbookCellRecord, "value" | "styleIndex">,
  {
    styles,
    date1904,
  }: Pick<WorkbookFile, "date1904"> & { readonly styles: readonly Pick<CellStyle, "numberFormat">[] },
): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  const code = styles[styleIndex]?.numberFormat;
  if (typeof value !== "number") return (code && value ? formattedText(code, value) : undefined) ?? value ?? "";
  const text = code && code !== "General" ? shownNumber(code, value, date1904) : undefined;
  return text ?? String(Number(value.toPrecision(SIGNIFICANT_DIGITS)));
}
