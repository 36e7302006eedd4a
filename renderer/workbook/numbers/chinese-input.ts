/** Amounts and dates as people write them in Chinese. The grid would keep them as texts, which no formula counts. */
import { CellValueType, type Styles } from "@univerjs/core";
import { AFTER_CELL_EDIT, type SheetInterceptorService } from "@univerjs/sheets";
import { parseDate } from "numfmt";
import { DAYS_FROM_1900, showsDays } from "../../../xlsx-runtime/formulas/index.ts";
import { typedText } from "./days-from-1904.ts";

interface TypedNumber {
  readonly value: number;
  readonly pattern: string;
  readonly isDate?: true;
}

const AMOUNT = /^(-?)[¥￥]\s?(-?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?$/;
const DATE = /^(?:(\d{4})年)?(\d{1,2})月(?:(\d{1,2})[日号])?$/;

export function readChineseNumber(text: string, thisYear: number): TypedNumber | undefined {
  const [amount, before, after, whole = "", decimals = ""] = AMOUNT.exec(text) ?? [];
  if (amount !== undefined) {
    if (before && after) return undefined;
    const size = Number(whole.replaceAll(",", "") + decimals);
    return { value: before || after ? -size : size, pattern: decimals ? "¥#,##0.00" : "¥#,##0" };
  }
  const [date, year, month, day] = DATE.exec(text) ?? [];
  // "3月" alone is a name.
  if (date === undefined || !(year || day)) return undefined;
  const value = parseDate(`${year ?? thisYear}-${month}-${day ?? 1}`)?.value;
  if (typeof value !== "number") return undefined;
  return { value, isDate: true, pattern: `${year ? 'yyyy"年"' : ""}m"月"${day ? 'd"日"' : ""}` };
}

export function installChineseInput({ writeCellInterceptor }: SheetInterceptorService, date1904: () => boolean) {
  return writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    // Before the grid looks for numbers of its own.
    priority: 1,
    handler(cell, { worksheet, workbook, row, col }, next) {
      if (!cell || cell.f || cell.t === CellValueType.FORCE_STRING) return next(cell);
      const typed = readChineseNumber(typedText(cell).trim(), new Date().getFullYear());
      const format = typed && worksheet.getComposedCellStyle(row, col).n?.pattern;
      if (!typed || format === "@") return next(cell);
      const styles: Styles = workbook.getStyles();
      const isPlain = !format || format === "General";
      const needsFormat = isPlain || (typed.isDate && !showsDays(format));
      return next({
        ...cell,
        p: null,
        v: typed.isDate && date1904() ? typed.value - DAYS_FROM_1900 : typed.value,
        t: CellValueType.NUMBER,
        ...(needsFormat && { s: { ...styles.getStyleByCell(cell), n: { pattern: typed.pattern } } }),
      });
    },
  });
}
