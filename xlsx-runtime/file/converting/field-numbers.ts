/**
 * Recognises numbers, dates and times in the fields of separated texts and web pages, and the formats in which they
 * look the same.
 */
import { readPlainNumber, readTypedNumber, type TypedNumber } from "../../numbers/index.ts";
import { serialOfDate } from "../reading/sheets/cells.ts";

/** The format of cells without one, and the short date, which each system shows in its own format. */
export const GENERAL = "General";
export const SHORT_DATE = "yyyy/m/d";

/** Matches numbers. Codes with leading zeros stay texts, and so do numbers with too many digits for a cell. */
const NUMBER = /^-?(0|[1-9]\d*)(\.\d+)?(E[+-]\d{1,2})?$/i;
const MAX_DIGITS = 15;
/** Matches long numbers. Without a format, an order number would be displayed with an exponent. */
const LONG = /^-?\d{12,}$/;
const DATE = /^(\d{4})[-/](\d\d?)[-/](\d\d?)$/;

function dateOf(field: string): number | undefined {
  const [, year = "", month = "", day = ""] = DATE.exec(field) ?? [];
  const iso = `${year}-${month.padStart(2, "0")}-${day.padStart(2, "0")}`;
  return Number(year) >= 1900 && new Date(iso).getUTCDate() === Number(day) ? serialOfDate(iso, false) : undefined;
}

const TIME = /^(\d\d?):([0-5]\d)(?::([0-5]\d)(\.\d{1,3})?)?$/;

/** A time, alone or after a date, with the format in which it was written. */
function timeOf(field: string): TypedNumber | undefined {
  const [text = "", day = ""] = field.split(" ").reverse();
  const [, hours = "", minutes = "", seconds, parts = ""] = TIME.exec(text) ?? [];
  const date = day ? dateOf(day) : 0;
  if (hours === "" || Number(hours) > 23 || date === undefined || field.split(" ").length > 2) return undefined;
  const value = date + (Number(hours) * 3600 + Number(minutes) * 60 + Number((seconds ?? "0") + parts)) / 86_400;
  const time = `${hours.length > 1 ? "hh" : "h"}:mm${seconds ? ":ss" : ""}${parts.replace(/\d/g, "0")}`;
  const [, separator] = /^\d{4}([-/])/.exec(day) ?? [];
  if (!separator) return { value, pattern: time };
  const [, month = "", dayOfMonth = ""] = day.split(separator);
  const padded = (part: string, letter: string) => letter.repeat(part.length);
  return { value, pattern: `yyyy${separator}${padded(month, "m")}${separator}${padded(dayOfMonth, "d")} ${time}` };
}

/**
 * Matches amounts and percentages in the formats of banks and accounting programs. Texts with any other sign may be
 * codes.
 */
const MARKED = /^-?(\d{1,3}(,\d{3})+(\.\d+)?|\d+(\.\d+)?%)$/;
const CHINESE = /^[-(]?[¥￥]|^\d{4}年/;
/** Amounts in brackets, which are negative. */
const BRACKETED = /^\((\d.*)\)$/;

function markedNumber(field: string): TypedNumber | undefined {
  const amount = BRACKETED.exec(field)?.[1];
  if (MARKED.test(amount ?? field) || (amount && NUMBER.test(amount))) return readPlainNumber(field);
  return CHINESE.test(field) ? readTypedNumber(field, new Date().getFullYear()) : undefined;
}

export interface FieldNumber {
  /** The original text, if a number can't represent it completely. */
  readonly value: number | string;
  readonly pattern: string;
}

/** The number, date or time in a field, with its format. Undefined for a text. */
export function numberOf(field: string): FieldNumber | undefined {
  if (NUMBER.test(field) && field.replace("-", "").search(/\.|E|$/i) <= MAX_DIGITS)
    return { value: field, pattern: LONG.test(field) ? "0" : GENERAL };
  const date = dateOf(field);
  if (date !== undefined) return { value: date, pattern: SHORT_DATE };
  return timeOf(field.trim()) ?? markedNumber(field.trim());
}
