/** Numbers and dates in texts, for all functions and operators. */
import {
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { dayInText, narrowText, numberInText } from "../numbers/index.ts";

/**
 * Matches texts that may be Chinese numbers or dates. This is checked first, since long lists consist mostly of other
 * texts.
 */
const MAY_BE_CHINESE = /[！-～年月日号时点]/;
const PLAIN = /^\s*[-+]?\d+(?:\.\d+)?\s*$/;

/** The day from which the workbook of the function that is being computed counts, as counted from 1900. */
let firstDay = 0;

/** Makes a function read dates in texts as the workbook counts them. */
export function countingFrom(day: () => number, own: BaseFunction): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  copy.calculate = function (...values) {
    const before = firstDay;
    firstDay = day();
    try {
      return own.calculate.apply(this, values);
    } finally {
      firstDay = before;
    }
  };
  return copy;
}

/**
 * The number that cells hold for a date in a text, if the workbook doesn't count from 1900. It is below zero for days
 * before the first one, which no cell can show.
 */
export function dayInCells(text: string): number | undefined {
  const day = firstDay > 0 ? dayInText(text) : undefined;
  return day === undefined ? undefined : day - firstDay;
}

/** The number that cells hold for a text. */
export const numberInCells = (text: string): number | undefined =>
  PLAIN.test(text) ? Number(text) : (dayInCells(text) ?? numberInText(text));

/** What the engine computes with each value of an array. The first ones take a second number. */
const OF_TWO = ["atan2", "ceil", "floor", "mod", "pow", "round"] as const;
const OF_ONE = [
  "abs",
  "acos",
  "acosh",
  "asin",
  "asinh",
  "atan",
  "atanh",
  "cbrt",
  "cos",
  "cosh",
  "exp",
  "log",
  "log10",
  "sin",
  "sinh",
  "sqrt",
  "tan",
  "tanh",
] as const;

/**
 * Lets functions compute with numbers in texts within arrays as well, as in MOD(MID(A1:A9,17,1),2). The engine converts
 * only single texts.
 */
function computeWithTexts(): void {
  const numberOf = (value: BaseValueObject) => (value.isString() ? value.convertToNumberObjectValue() : value);
  for (const name of [...OF_TWO, ...OF_ONE]) {
    const compute: (...others: BaseValueObject[]) => BaseValueObject = Reflect.get(NumberValueObject.prototype, name);
    const computeNumbers = function (this: BaseValueObject, ...others: BaseValueObject[]): BaseValueObject {
      const numbers = [this, ...others].map(numberOf);
      const [own, ...more] = numbers;
      return numbers.find((number) => number.isError()) ?? compute.apply(own, more);
    };
    Reflect.set(StringValueObject.prototype, name, computeNumbers);
    if (OF_TWO.some((one) => one === name)) Reflect.set(NumberValueObject.prototype, name, computeNumbers);
  }
}

const patched = new WeakSet<object>();

/**
 * Makes operators and functions read texts such as "2024年3月15日", "１２", "￥100" and "(20)" as numbers, but not
 * "0x10". If the engine reads the same number, its own result is used, since that also says whether the number is a
 * date.
 */
export function computeWithWrittenNumbers(): void {
  const { prototype } = StringValueObject;
  if (patched.has(prototype)) return;
  patched.add(prototype);
  computeWithTexts();
  const own = prototype.convertToNumberObjectValue;
  prototype.convertToNumberObjectValue = function () {
    const text = this.getValue();
    if (PLAIN.test(text)) return own.call(this);
    const day = dayInCells(text);
    if (day !== undefined)
      return day < 0 ? (ErrorValueObject.create(ErrorType.NUM) as never) : NumberValueObject.create(day);
    const number = numberInText(text);
    if (number === undefined) return ErrorValueObject.create(ErrorType.VALUE) as never;
    const read = own.call(MAY_BE_CHINESE.test(text) ? StringValueObject.create(narrowText(text)) : this);
    return read.isNumber() && read.getValue() === number ? read : NumberValueObject.create(number);
  };
}
