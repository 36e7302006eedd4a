/**
 * Recognises numbers that other parsers would keep as text, so that no formula could use them: amounts and dates that
 * are written in Chinese, full-width digits of an input method, and fractions.
 */
import { getFormatFromId, parseDate, parseValue } from "numfmt";
import { showsDays } from "../formulas/index.ts";

export interface TypedNumber {
  readonly value: number;
  readonly pattern: string;
  readonly isDate?: true;
}

/** Matches an amount in yuan. It is negative if it is in brackets. */
const AMOUNT = /^([-(]?)[¥￥]\s?([-(]?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?(\)?)$/;
const FRACTION = /^(-?)(\d{1,12}) (\d{1,3})\/(\d{1,3})$/;
/** Matches full-width characters, except for brackets: "（1）" is the number of an item in a list. */
const WIDE = /[％＋-：]/g;
const DATE = /^(?:(\d{4})年)?(\d{1,2})月(?:(\d{1,2})[日号])?$/;

/** Matches times such as 下午3:20, 9时5分 and 2026年3月5日 14:30. Other parsers recognise those without Chinese words. */
const MOMENT = /^(?:(\S+[日号]) *)?(上午|下午)? *(\d{1,2})(?:(:)|时)(\d{1,2})(?::(\d{2})|分(?:(\d{1,2})秒)?)?$/;

/** The number of digits that a number can store exactly. */
export const MAX_DIGITS = 15;
/** The difference between the codes of full-width and ordinary characters. */
const WIDE_BY = 0xfee0;

/** Reads numbers that the library recognises. */
export function readPlainNumber(text: string): TypedNumber | undefined {
  const { value, formatId } = parseValue(text) ?? {};
  // An account or card number would lose its last digits.
  if (typeof value !== "number" || text.replace(/\D/g, "").length > MAX_DIGITS) return undefined;
  const pattern = getFormatFromId(formatId ?? 0) ?? "General";
  return { value, pattern, ...(showsDays(pattern) && { isDate: true }) };
}

function readMoment(text: string, thisYear: number): TypedNumber | undefined {
  const [moment, day, half, hourText, colon, minutes, clockSeconds, seconds = clockSeconds] = MOMENT.exec(text) ?? [];
  if (moment === undefined || (colon && !day && !half)) return undefined;
  const date = day ? readTypedNumber(day, thisYear) : undefined;
  const hour = Number(hourText);
  const hours = half ? (hour % 12) + (half === "下午" ? 12 : 0) : hour;
  if ((day && !date?.isDate) || hour > (half === "上午" ? 12 : 23) || Number(minutes) > 59 || Number(seconds ?? 0) > 59)
    return undefined;
  const time = colon ? `h:mm${seconds ? ":ss" : ""}` : `h"时"mm"分"${seconds ? 'ss"秒"' : ""}`;
  const pattern = `${date ? `${date.pattern} ` : ""}${half ? "[$-804]AM/PM" : ""}${time}`;
  const value = (date?.value ?? 0) + (hours * 3600 + Number(minutes) * 60 + Number(seconds ?? 0)) / 86_400;
  return { value, pattern, ...(date && { isDate: true }) };
}

export function readTypedNumber(typed: string, thisYear: number): TypedNumber | undefined {
  const text = typed.replace(WIDE, (wide) => String.fromCharCode(wide.charCodeAt(0) - WIDE_BY));
  if (text !== typed) return readTypedNumber(text, thisYear) ?? readPlainNumber(text);
  const [fraction, sign, ones, part, of] = FRACTION.exec(text) ?? [];
  if (fraction !== undefined && Number(of) > 0) {
    const size = (Number(ones) * Number(of) + Number(part)) / Number(of);
    return { value: sign ? -size : size, pattern: of?.length === 1 ? "# ?/?" : "# ??/??" };
  }
  const [amount, before, after, whole = "", decimals = "", end] = AMOUNT.exec(text) ?? [];
  if (amount !== undefined) {
    if ((before && after) || ((before || after) === "(") !== (end === ")")) return undefined;
    const size = Number(whole.replaceAll(",", "") + decimals);
    return { value: before || after ? -size : size, pattern: decimals ? "¥#,##0.00" : "¥#,##0" };
  }
  const [date, year, month, day] = DATE.exec(text) ?? [];
  // "3月" alone isn't a date, since it may be a name.
  if (date === undefined) return readMoment(text, thisYear);
  if (!(year || day)) return undefined;
  const value = parseDate(`${year ?? thisYear}-${month}-${day ?? 1}`)?.value;
  if (typeof value !== "number") return undefined;
  return { value, isDate: true, pattern: `${year ? 'yyyy"年"' : ""}m"月"${day ? 'd"日"' : ""}` };
}
