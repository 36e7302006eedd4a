/** Converts the values that agents write to the contents of cells. */
import { parseDate } from "numfmt";
import type { CellScalar, WorkbookOperation } from "../../../shared/workbook/index.ts";
import { showsDays, showsTimes } from "../../../xlsx-runtime/formulas/index.ts";
import { readPlainNumber, readTypedNumber } from "../../../xlsx-runtime/numbers/index.ts";
import { type CellRecord, EMPTY_CELL } from "../reading/index.ts";
import { checkSetRange, layOutValues } from "./range-checks.ts";

interface PlannedCell extends CellRecord {
  /** If the number was written as a text: that text, and the number format that displays it so. */
  readonly written?: { readonly text: string; readonly format: string };
}

const DATE = /^\d{4}([-/])\d{1,2}\1\d{1,2}(?:[T ]\d{1,2}:\d{2}(:\d{2})?)?$/;
/** Matches a full Chinese date. A year and month without a day may be a heading. */
const CHINESE_DATE = /^\d{4}年\d{1,2}月\d{1,2}[日号]$/;
/** Matches digits alone, which may be an amount or a code. Those that begin with a zero are always a code. */
const DIGITS = /^-?(?:0|[1-9]\d{0,14})(?:\.\d+)?$/;
/** Matches amounts with a currency, thousands separators or a percent sign. */
const AMOUNT = /^(?=.*[¥￥$,%％])[-+]?[¥￥$]?-?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?[%％]?$/;
/**
 * Matches a time in the form in which agents read it. With a single digit after the colon, it is a ratio, as in 16:9.
 */
const TIME = /^\d{1,5}:[0-5]\d(:[0-5]\d)?$/;
/** Matches the brackets around a negative amount. */
const BRACKETS = /^\((.+)\)$/;

/** Matches an apostrophe that keeps digits or a formula as text, as when people type it. It isn't a part of the text. */
const KEEPS_TEXT = /^'(?=[-+=@.(\d¥￥$])/;

function formatOfDate(text: string): string {
  const [, separator, seconds] = DATE.exec(text) ?? [];
  const time = text.includes(":") ? ` hh:mm${seconds ? ":ss" : ""}` : "";
  return (separator === "/" ? "yyyy/m/d" : "yyyy-mm-dd") + time;
}

function timeOf(text: string): PlannedCell {
  const [hours = 0, minutes = 0, seconds = 0] = text.split(":").map(Number);
  const format = `${hours < 24 ? "h" : "[h]"}:mm${text.split(":").length > 2 ? ":ss" : ""}`;
  const value = (hours * 3600 + minutes * 60 + seconds) / 86_400;
  return { value, time: text, written: { text, format } };
}

/** The kind of value that a number format displays. */
const kindOf = (format: string) => (showsDays(format) ? "date" : showsTimes(format) ? "time" : "number");

const holdsAmount = ({ value, date, time }: CellRecord) =>
  typeof value === "number" && date === undefined && time === undefined;

export const isDigits = (value: unknown): boolean => typeof value === "string" && DIGITS.test(value);

/**
 * Converts a value. A text that begins with "=" is a formula. Dates, counted from 1900, and amounts become numbers, as
 * if typed. Digits become a number if they replace one.
 */
export function plannedCell(value: CellScalar, before = EMPTY_CELL): PlannedCell {
  if (typeof value !== "string") return { value };
  if (KEEPS_TEXT.test(value)) return { value: value.slice(1) };
  if (value.length > 1 && value.startsWith("=")) return { value: null, formula: value };
  const date = DATE.test(value) ? parseDate(value.replace("T", " "))?.value : undefined;
  if (typeof date === "number")
    return { value: date, date: value, written: { text: value, format: formatOfDate(value) } };
  const time = TIME.test(value) ? timeOf(value) : undefined;
  if (time) return time;
  if (isDigits(value)) return { value: holdsAmount(before) ? Number(value) : value };
  const isDate = CHINESE_DATE.test(value);
  if (!isDate && !AMOUNT.test(value.replace(BRACKETS, "$1"))) return { value };
  const number = readTypedNumber(value, new Date().getFullYear()) ?? readPlainNumber(value);
  if (!number) return { value };
  return { value: number.value, ...(isDate && { date: value }), written: { text: value, format: number.pattern } };
}

export interface WrittenCell {
  readonly address: string;
  readonly after: CellRecord;
}

/** The contents for the cells that an operation lists one by one. `readCell` reads what they replace. */
export function cellsWrittenBy(
  op: WorkbookOperation,
  readCell?: (address: string) => CellRecord,
): readonly WrittenCell[] {
  switch (op.op) {
    case "set_cell":
      return [{ address: op.address, after: plannedCell(op.value, readCell?.(op.address)) }];
    case "set_formula":
      return [{ address: op.address, after: { value: null, formula: op.formula } }];
    case "clear_cell":
      return [{ address: op.address, after: EMPTY_CELL }];
    case "set_range":
      return layOutValues(checkSetRange(op), op.values).map(({ address, value }) => ({
        address,
        after: plannedCell(value, readCell?.(address)),
      }));
    default:
      return [];
  }
}

interface EnteredCell {
  readonly cell: CellRecord;
  /** The number format, if the cell's own doesn't suit the value. */
  readonly format?: string;
}

/**
 * The value for a cell with the given number format. As with typed input, a Text cell keeps the text, and a suitable
 * format stays.
 */
export function enteredCell({ written, ...cell }: PlannedCell, format = "General"): EnteredCell {
  if (!written) return { cell };
  if (format === "@") return { cell: { value: written.text } };
  const isSuited = format !== "General" && kindOf(format) === kindOf(written.format);
  return { cell, ...(!isSuited && { format: written.format }) };
}
