/** Dates at the ends of months, which the engine carries over into the next month or takes for any other day. */
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  type FunctionVariantType,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { mended } from "./mended-functions.ts";

const DAY_MS = 86_400_000;
const DAYS_TO_1970 = 25_569;

/** The engine's count has a 29 February 1900, as every spreadsheet's. */
const dateOf = (day: number) => new Date((Math.floor(day) + (day < 60 ? 1 : 0) - DAYS_TO_1970) * DAY_MS);
const dayOfMonth = (day: number) => (Math.floor(day) === 60 ? 29 : dateOf(day).getUTCDate());

/** Of an array, what meets the result's cell: one row or column stands for all. */
function valueFor(value: FunctionVariantType | undefined, row: number, column: number): number {
  const cell =
    value instanceof ArrayValueObject
      ? value.get(value.getRowCount() === 1 ? 0 : row, value.getColumnCount() === 1 ? 0 : column)
      : (value as BaseValueObject | undefined);
  return Number(cell?.getValue() ?? 0);
}

/** A month after 31 January is the last day of February. */
export const mendMonths = (own: BaseFunction) =>
  mended(own, (calculate) => (start, ...others) => {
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

/** In years of 360 days, the ends of two Februaries are whole years apart. */
export const mendYears = (own: BaseFunction) =>
  mended(own, (calculate) => (start, end, ...others) => {
    const result = calculate(start, end, ...others);
    const [from, to, basis] = [start, end, others[0]].map((value) => valueFor(value, 0, 0)) as [number, number, number];
    const isWhole = basis === 0 && isEndOfFebruary(from) && isEndOfFebruary(to);
    if (result instanceof ArrayValueObject || !(result as BaseValueObject).isNumber() || !isWhole) return result;
    return NumberValueObject.create(Math.abs(dateOf(to).getUTCFullYear() - dateOf(from).getUTCFullYear()));
  });

/** Coupons of a bond that ends with a month are all due at the ends of months. */
export const mendCoupons = (own: BaseFunction) =>
  mended(own, (calculate) => (settlement, maturity, ...others) => {
    const result = calculate(settlement, maturity, ...others);
    const isAtEnd = dayOfMonth(valueFor(maturity, 0, 0) + 1) === 1;
    if (result instanceof ArrayValueObject || !(result as BaseValueObject).isNumber() || !isAtEnd) return result;
    const value = result as BaseValueObject;
    let day = Number(value.getValue());
    while (dayOfMonth(day + 1) !== 1) day += 1;
    return NumberValueObject.create(day, value.getPattern());
  });
