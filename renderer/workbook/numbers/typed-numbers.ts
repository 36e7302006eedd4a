/**
 * What people mean as a number and the grid would keep as a text, which no formula counts: amounts and dates as they are
 * written in Chinese, the wide digits of an input method, and fractions.
 */
import { CellValueType, type ICellData, isTextFormat, type Nullable, type Styles } from "@univerjs/core";
import { AFTER_CELL_EDIT, type SheetInterceptorService } from "@univerjs/sheets";
import { getFormatFromId, getFormatInfo, parseDate, parseValue } from "numfmt";
import { orElse } from "../../../shared/index.ts";
import type { CellScalar } from "../../../shared/workbook/index.ts";
import { DAYS_FROM_1900, showsDays } from "../../../xlsx-runtime/formulas/index.ts";

interface TypedNumber {
  readonly value: number;
  readonly pattern: string;
  readonly isDate?: true;
}

const AMOUNT = /^(-?)[¥￥]\s?(-?)(\d{1,3}(?:,\d{3})+|\d+)(\.\d+)?$/;
const FRACTION = /^(-?)(\d{1,12}) (\d{1,3})\/(\d{1,3})$/;
/** Not the brackets: "（1）" numbers a list. */
const WIDE = /[％＋-：]/g;
const DATE = /^(?:(\d{4})年)?(\d{1,2})月(?:(\d{1,2})[日号])?$/;

const MOST_DIGITS = 15;
/** How far the wide characters are from the plain ones. */
const WIDE_BY = 0xfee0;

/** Those that the grid knows by itself. */
export function readPlainNumber(text: string): TypedNumber | undefined {
  const { value, formatId } = parseValue(text) ?? {};
  // The number of a card or an account would lose its last digits.
  if (typeof value !== "number" || text.replace(/\D/g, "").length > MOST_DIGITS) return undefined;
  const pattern = getFormatFromId(formatId ?? 0) ?? "General";
  return { value, pattern, ...(showsDays(pattern) && { isDate: true }) };
}

export function readTypedNumber(typed: string, thisYear: number): TypedNumber | undefined {
  const text = typed.replace(WIDE, (wide) => String.fromCharCode(wide.charCodeAt(0) - WIDE_BY));
  if (text !== typed) return readTypedNumber(text, thisYear) ?? readPlainNumber(text);
  const [fraction, sign, ones, part, of] = FRACTION.exec(text) ?? [];
  if (fraction !== undefined && Number(of) > 0) {
    const size = Number(ones) + Number(part) / Number(of);
    return { value: sign ? -size : size, pattern: of?.length === 1 ? "# ?/?" : "# ??/??" };
  }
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

const NUMBER = /^-?(?:\d+(?:\.\d*)?|\.\d+)$/;
const DATE_OR_TIME = /\d[-/:]|[-/:]\d/;
/** Of any length: a month's working hours, for one. */
const DURATION = /^(\d{1,6}):([0-5]?\d)(?::([0-5]?\d(?:\.\d+)?))?$/;

/** With all its decimals, of which the grid would drop some, or take a long row of them for the number of a card. */
function readDigits(text: string): number | undefined {
  const isLong = /^-?\d+$/.test(text) && text.replace("-", "").length > MOST_DIGITS;
  return NUMBER.test(text) && !isLong ? Number(text) : undefined;
}

/** What is typed into a cell that has a format: its number is meant as the format shows it. */
function readNumberFor(format: string, text: string, thisYear: number): TypedNumber | undefined {
  const { type, isPercent, isDate } = getFormatInfo(format);
  if (type === "text") return undefined;
  const [, digits = text, sign] = /^(.*?)\s*(%?)$/.exec(text) ?? [];
  const value = readDigits(digits);
  if (value !== undefined && isPercent) {
    // Who types 13 into such a cell means 13%, and who types 0.13 does too.
    const isShare = !sign && Math.abs(value) < 1;
    return { value: isShare ? value : Number((value / 100).toPrecision(MOST_DIGITS)), pattern: format };
  }
  if (value !== undefined && !sign) return { value, pattern: "General" };
  const typed = readTypedNumber(text, thisYear);
  if (typed || !isDate || !DATE_OR_TIME.test(text)) return typed;
  const [, hours, minutes, seconds = 0] = DURATION.exec(text) ?? [];
  if (hours !== undefined)
    return { value: (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400, pattern: "[h]:mm:ss" };
  const plain = readPlainNumber(text);
  return plain && getFormatInfo(plain.pattern).isDate ? plain : undefined;
}

const needsFormat = ({ pattern, isDate }: TypedNumber, format: string) =>
  pattern !== "General" && (format === "General" || (isDate === true && !getFormatInfo(format).isDate));

const storedNumber = ({ value, isDate }: TypedNumber, date1904: boolean) =>
  isDate && date1904 ? value - DAYS_FROM_1900 : value;

/** What a cell would hold after this entry, as long as its format stays. */
export function enteredValue(format: string, text: string, date1904: boolean): CellScalar {
  if (text === "") return null;
  if (isTextFormat(format)) return text;
  if (text.startsWith("'")) return text.slice(1);
  const typed = readNumberFor(format, text.trim(), new Date().getFullYear());
  return typed && !needsFormat(typed, format) ? storedNumber(typed, date1904) : text;
}

const typedText = (cell: Nullable<ICellData>) =>
  cell?.p?.body?.dataStream.replace(/\r\n$/, "") ?? (typeof cell?.v === "string" ? cell.v : "");

/** The grid would read a number once more, and give its cell a format for it. It leaves texts alone. */
const UNREAD = CellValueType.FORCE_STRING;

export function installTypedNumbers({ writeCellInterceptor }: SheetInterceptorService, date1904: () => boolean) {
  const beforeGrid = writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    priority: 1,
    handler(cell, { worksheet, workbook, row, col }, next) {
      if (!cell || cell.f || cell.t === CellValueType.FORCE_STRING) return next(cell);
      const format = worksheet.getComposedCellStyle(row, col).n?.pattern ?? "General";
      const typed = readNumberFor(format, typedText(cell).trim(), new Date().getFullYear());
      if (!typed) return next(cell);
      const styles: Styles = workbook.getStyles();
      return next({
        ...cell,
        p: null,
        v: storedNumber(typed, date1904()),
        t: UNREAD,
        ...(needsFormat(typed, format) && { s: { ...styles.getStyleByCell(cell), n: { pattern: typed.pattern } } }),
      });
    },
  });
  const afterGrid = writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    // Before the last handler, which only answers.
    priority: -0.5,
    handler(cell, { origin }, next) {
      if (typeof cell?.v !== "number") return next(cell);
      if (cell.t === UNREAD) return next({ ...cell, t: CellValueType.NUMBER });
      // The grid counts the days of its dates from 1900.
      const isDate = date1904() && orElse(() => parseDate(typedText(origin)), undefined);
      return next(isDate ? { ...cell, v: cell.v - DAYS_FROM_1900 } : cell);
    },
  });
  return () => {
    beforeGrid();
    afterGrid();
  };
}
