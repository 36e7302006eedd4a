/** Dates as agents write and read them. In a cell they are numbers, which a format makes a date of. */

import { dateFromSerial, parseDate } from "numfmt";
import { DAYS_FROM_1900, showsDays } from "../../../xlsx-runtime/formulas/index.ts";
import type { CellRecord } from "./area-cells.ts";

const DATE = /^\d{4}([-/])\d{1,2}\1\d{1,2}(?:[T ]\d{1,2}:\d{2}(:\d{2})?)?$/;

/** As if a person had typed it; nothing for what is no date. The number counts from 1900. */
export function dateCell(text: string): (CellRecord & { readonly date: string }) | undefined {
  const value = DATE.test(text) ? parseDate(text.replace("T", " "))?.value : undefined;
  return typeof value === "number" ? { value, date: text } : undefined;
}

/** For a cell whose own format shows no date. */
export function formatOfDate(text: string): string {
  const [, separator, seconds] = DATE.exec(text) ?? [];
  const time = text.includes(":") ? ` hh:mm${seconds ? ":ss" : ""}` : "";
  return (separator === "/" ? "yyyy/m/d" : "yyyy-mm-dd") + time;
}

const dateFormats = new Map<string, boolean>();

function isDateFormat(numberFormat: string): boolean {
  const known = dateFormats.get(numberFormat) ?? showsDays(numberFormat);
  dateFormats.set(numberFormat, known);
  return known;
}

const padded = (part = 0) => String(part).padStart(2, "0");

/** Of a number that its format shows as a date: that in ISO form. */
export function dateOf(value: unknown, numberFormat: string | undefined, date1904 = false): string | undefined {
  if (typeof value !== "number" || !numberFormat || !isDateFormat(numberFormat)) return undefined;
  const [year = 0, month, day, hours, minutes, seconds] = dateFromSerial(date1904 ? value + DAYS_FROM_1900 : value);
  const date = `${year}-${padded(month)}-${padded(day)}`;
  return Number.isInteger(value) ? date : `${date} ${[hours, minutes, seconds].map(padded).join(":")}`;
}
