import type { CellStyle, WorkbookCellRecord, WorkbookFile } from "../../../shared/workbook/index.ts";
import { formattedText, shownNumber, storedDigits } from "../../numbers/index.ts";

/** A cell's text as a person sees it, in its number format. A number without a format has all of its digits. */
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
  return text ?? storedDigits(value);
}
