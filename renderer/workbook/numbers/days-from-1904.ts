/** Workbooks that count their days from 1904 keep doing so; the grid knows only those that count from 1900. */
import type { ICellData, Nullable } from "@univerjs/core";
import { AFTER_CELL_EDIT, type SheetInterceptorService } from "@univerjs/sheets";
import { format, parseDate } from "numfmt";
import { orElse } from "../../../shared/index.ts";
import { DAYS_FROM_1900, showsDays } from "../../../xlsx-runtime/formulas/index.ts";

export function dateFrom1904(pattern: string, value: number): string | undefined {
  return showsDays(pattern) ? orElse(() => format(pattern, value + DAYS_FROM_1900), undefined) : undefined;
}

export const typedText = (cell: Nullable<ICellData>) =>
  cell?.p?.body?.dataStream.replace(/\r\n$/, "") ?? (typeof cell?.v === "string" ? cell.v : "");

/** What people type as a date becomes the number of its day in the workbook's own count. */
export function installTypedDates({ writeCellInterceptor }: SheetInterceptorService, date1904: () => boolean) {
  return writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    // After the grid has made a number of the text, and before the last handler, which only answers.
    priority: -0.5,
    handler(cell, { origin }, next) {
      const isDate = date1904() && typeof cell?.v === "number" && orElse(() => parseDate(typedText(origin)), undefined);
      return next(isDate ? { ...cell, v: Number(cell.v) - DAYS_FROM_1900 } : cell);
    },
  });
}
