/**
 * Corrects date functions at the ends of months and years, where the engine moves into the next month or ignores the
 * special case.
 */
import type { Ctor } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  FUNCTION_NAMES_FINANCIAL,
  type FunctionVariantType,
  functionFinancial,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { corrected } from "./corrected-functions.ts";

const DAY_MS = 86_400_000;
const DAYS_TO_1970 = 25_569;

/** The date for a day number. As in every spreadsheet, day 60 is a 29 February 1900, which didn't exist. */
const dateOf = (day: number) => new Date((Math.floor(day) + (day < 60 ? 1 : 0) - DAYS_TO_1970) * DAY_MS);
const dayOfMonth = (day: number) => (Math.floor(day) === 60 ? 29 : dateOf(day).getUTCDate());

/** The element of an argument for a cell of the result. An array with a single row or column is repeated. */
function valueFor(value: FunctionVariantType | undefined, row: number, column: number): number {
  const cell =
    value instanceof ArrayValueObject
      ? value.get(value.getRowCount() === 1 ? 0 : row, value.getColumnCount() === 1 ? 0 : column)
      : (value as BaseValueObject | undefined);
  return Number(cell?.getValue() ?? 0);
}

/** Corrects EDATE: a month after 31 January is the last day of February. */
export const correctMonths = (own: BaseFunction) =>
  corrected(own, (calculate) => (start, ...others) => {
    const result = calculate(start, ...others);
    const back = (value: BaseValueObject, row: number, column: number): BaseValueObject => {
      if (!value.isNumber()) return value;
      const day = Number(value.getValue());
      const isCarriedOver = dayOfMonth(day) !== dayOfMonth(valueFor(start, row, column));
      return isCarriedOver ? NumberValueObject.create(day - dayOfMonth(day), value.getPattern()) : value;
    };
    if (result instanceof ArrayValueObject) return result.map((value, row, column) => back(value, row, column));
    return back(result as BaseValueObject, 0, 0);
  });

const isEndOfFebruary = (day: number) => dateOf(day).getUTCMonth() === 1 && dateOf(day + 1).getUTCMonth() === 2;

/**
 * The fraction for a period of up to a year that crosses New Year. It is divided by 366 days if it includes a 29
 * February. Undefined for other periods.
 */
function yearsWithin(from: number, to: number): NumberValueObject | undefined {
  const [first, last] = [dateOf(from), dateOf(to)];
  const year = last.getUTCFullYear();
  const yearAgo = Date.UTC(year - 1, last.getUTCMonth(), last.getUTCDate());
  if (first.getUTCFullYear() !== year - 1 || first.getTime() < yearAgo) return undefined;
  const isLeapDay = (day: number) => dateOf(day).getUTCMonth() === 1 && dateOf(day).getUTCDate() === 29;
  const days = Math.floor(to) - Math.floor(from);
  const hasLeapDay = Array.from({ length: days + 1 }, (_, at) => from + at).some(isLeapDay);
  return NumberValueObject.create(days / (hasLeapDay ? 366 : 365));
}

/**
 * Corrects YEARFRAC. With 360-day years, the ends of two Februaries are whole years apart. With actual years, the
 * engine uses the average length of both years even for less than a year.
 */
export const correctYears = (own: BaseFunction) =>
  corrected(own, (calculate) => (first, second, ...others) => {
    // The dates are put in order first, since the engine handles month ends wrongly if the later date comes first.
    const isReversed = valueFor(first, 0, 0) > valueFor(second, 0, 0);
    const [start, end] = isReversed ? [second, first] : [first, second];
    const result = calculate(start, end, ...others);
    const [from, to, basis] = [start, end, others[0]].map((value) => valueFor(value, 0, 0)) as [number, number, number];
    if (result instanceof ArrayValueObject || !(result as BaseValueObject).isNumber()) return result;
    if (basis === 1) return yearsWithin(Math.min(from, to), Math.max(from, to)) ?? result;
    if (basis !== 0 || !isEndOfFebruary(from) || !isEndOfFebruary(to)) return result;
    return NumberValueObject.create(Math.abs(dateOf(to).getUTCFullYear() - dateOf(from).getUTCFullYear()));
  });

/** Corrects coupon dates: if a bond matures at the end of a month, all its coupons are due at month ends. */
export const correctCoupons = (own: BaseFunction) =>
  corrected(own, (calculate) => (settlement, maturity, ...others) => {
    const result = calculate(settlement, maturity, ...others);
    const isAtEnd = dayOfMonth(valueFor(maturity, 0, 0) + 1) === 1;
    if (result instanceof ArrayValueObject || !(result as BaseValueObject).isNumber() || !isAtEnd) return result;
    const value = result as BaseValueObject;
    let day = Number(value.getValue());
    while (dayOfMonth(day + 1) !== 1) day += 1;
    return NumberValueObject.create(day, value.getPattern());
  });

const CouponDays = functionFinancial.find(([, name]) => name === FUNCTION_NAMES_FINANCIAL.COUPDAYBS)?.[0];

/**
 * Corrects COUPDAYSNC with 360-day years: the days before and after the settlement add up to a whole period, also on a
 * 31st.
 */
export const correctDaysToCoupon = (own: BaseFunction) =>
  corrected(own, (calculate) => (settlement, maturity, frequency, ...basis) => {
    const result = calculate(settlement, maturity, frequency, ...basis) as BaseValueObject;
    if (!CouponDays || !result.isNumber() || valueFor(basis[0], 0, 0) !== 0) return result;
    const before = new (CouponDays as Ctor<BaseFunction>)("COUPDAYBS").calculate(settlement, maturity, frequency);
    return NumberValueObject.create(360 / valueFor(frequency, 0, 0) - valueFor(before as BaseValueObject, 0, 0));
  });

const DAYS_OF_WEEK = 7;
const THURSDAY = 4;

/** The week number by ISO 8601: weeks begin on Monday, and belong to the year of their Thursday. */
function isoWeekOf(day: number): number {
  const date = dateOf(day);
  const thursday = date.getTime() + (THURSDAY - (date.getUTCDay() || DAYS_OF_WEEK)) * DAY_MS;
  const newYear = Date.UTC(new Date(thursday).getUTCFullYear(), 0, 1);
  return Math.floor((thursday - newYear) / DAY_MS / DAYS_OF_WEEK) + 1;
}

/**
 * Corrects ISO week numbers, which the engine counts from 1 January. In many years, that day belongs to the previous
 * year's last week.
 */
export const correctWeeks = (own: BaseFunction) =>
  corrected(own, (calculate) => (date, type) => {
    const result = type ? calculate(date, type) : calculate(date);
    if (own.name !== "ISOWEEKNUM" && valueFor(type, 0, 0) !== 21) return result;
    const weekInItsYear = (week: BaseValueObject, row: number, column: number): BaseValueObject => {
      if (!week.isNumber()) return week;
      const day = valueFor(date, row, column);
      // The engine also takes texts such as 2026.5.6 for dates.
      return Number.isNaN(day) ? ErrorValueObject.create(ErrorType.VALUE) : NumberValueObject.create(isoWeekOf(day));
    };
    if (result instanceof ArrayValueObject) return result.map(weekInItsYear);
    return weekInItsYear(result as BaseValueObject, 0, 0);
  });
