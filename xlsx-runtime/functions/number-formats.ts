/** TEXT and other functions that format numbers. */
import { type Ctor, LocaleType } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  FUNCTION_NAMES_MATH,
  FUNCTION_NAMES_TEXT,
  functionText,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { getFormatInfo } from "numfmt";
import { orElse } from "../../shared/index.ts";
import { LAST_DAY } from "../formulas/index.ts";
import { shownNumber } from "../numbers/index.ts";
import { corrected } from "./corrected-functions.ts";
import { ofEngine } from "./registry.ts";
import { each } from "./values.ts";

/** The number of a value, also if it is a text that looks like one. */
export function numberOf(value: BaseValueObject): number | undefined {
  if (value.isNumber() || value.isNull()) return Number(value.getValue() ?? 0);
  const number = value.isString() ? value.convertToNumberObjectValue() : undefined;
  return number?.isNumber() ? Number(number.getValue()) : undefined;
}

/**
 * Whether a date or time format can't display a number: negative ones are errors, except in formats for elapsed hours.
 */
function isBeyondDates(pattern: string, number: number): boolean {
  if (number >= 0 && number < LAST_DAY + 1) return false;
  return /^(?:date|time)/.test(getFormatInfo(pattern).type) && !/^\[[hms]+\]/i.test(pattern);
}

/** Makes TEXT format numbers in the same way as cells. */
export const correctFormat = (own: BaseFunction) =>
  corrected(own, (calculate) => (value, format) => {
    if (!format || format instanceof ArrayValueObject || !format.isString()) return calculate(value, format as never);
    const pattern = String(format.getValue());
    return each(value, (one) => {
      const number = numberOf(one);
      if (number === undefined) return calculate(one, format) as BaseValueObject;
      if (pattern === "") return StringValueObject.create("");
      if (orElse(() => isBeyondDates(pattern, number), false)) return ErrorValueObject.create(ErrorType.VALUE);
      const text = shownNumber(pattern, number);
      if (text !== undefined) return StringValueObject.create(text);
      return calculate(NumberValueObject.create(number), format) as BaseValueObject;
    });
  });

/**
 * Corrects functions such as FIXED, which round the binary fraction. That may be slightly too small, and give a cent
 * too little.
 */
export const correctWrittenDecimals = (own: BaseFunction) =>
  corrected(own, (calculate) => (number, decimals, ...more) => {
    const digits = !decimals || decimals.isNull() ? NumberValueObject.create(2) : decimals;
    const rounded = ofEngine(FUNCTION_NAMES_MATH.ROUND)?.calculate(number, digits);
    return calculate((rounded ?? number) as BaseValueObject, digits, ...more);
  });

/** Corrects DOLLAR, which adds a space to positive amounts for the bracket that only negative ones have. */
export const correctAmount = (own: BaseFunction) =>
  corrected(
    correctWrittenDecimals(own),
    (calculate) =>
      (...values) =>
        each(calculate(...values) as BaseValueObject, (text) =>
          text.isString() ? StringValueObject.create(String(text.getValue()).trimEnd()) : text,
        ),
  );

/** A function like DOLLAR for yuan, in every locale. */
export function createYuanFunction(): BaseFunction | undefined {
  const Amount = functionText.find(([, name]) => name === FUNCTION_NAMES_TEXT.DOLLAR)?.[0];
  if (!Amount) return undefined;
  const own = new (Amount as Ctor<BaseFunction>)("RMB");
  own.getLocale = () => LocaleType.ZH_CN;
  return correctAmount(own);
}
