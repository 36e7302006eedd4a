/** Rounding functions, which give the results that people expect from the digits they see, without binary errors. */
import { ArrayValueObject, type BaseFunction, type BaseValueObject, NumberValueObject } from "@univerjs/engine-formula";
import { times } from "./columns/exact-sums.ts";
import { corrected } from "./corrected-functions.ts";
import { correctWrittenDecimals, numberOf } from "./number-formats.ts";
import { roundedToVisibleDigits } from "./seen-digits.ts";
import { each } from "./values.ts";

/** The number of an argument for a row and column of the result. */
function numberAt(value: BaseValueObject | undefined, row: number, column: number): number | undefined {
  if (!(value instanceof ArrayValueObject)) return value && numberOf(value);
  const one = value.get(value.getRowCount() === 1 ? 0 : row, value.getColumnCount() === 1 ? 0 : column);
  return one ? numberOf(one) : undefined;
}

type Improve = (result: number, number: number, step: number) => number;

/** Recomputes the engine's results more precisely if they are numbers. */
const improved = (improve: Improve) => (own: BaseFunction) =>
  corrected(own, (calculate) => (number, step, ...more) => {
    const result = calculate(number, step as never, ...more) as BaseValueObject;
    const improvedAt = (one: BaseValueObject, row = 0, column = 0) => {
      const [of, by] = [numberAt(number, row, column), step ? numberAt(step, row, column) : 1];
      if (!one.isNumber() || of === undefined || !by) return one;
      return NumberValueObject.create(improve(Number(one.getValue()), of, by));
    };
    return result instanceof ArrayValueObject ? result.mapValue(improvedAt) : improvedAt(result);
  });

/** The largest relative error of a quotient that should be an integer, for numbers with 15 digits. */
const MAX_LOST = 1.1e-14;

/**
 * The number of steps in a number, rounded if it is nearly an integer. A quarter of an hour isn't an exact fraction of
 * a day, so 8:45 has 34.999… of them, and the engine would round down.
 */
function stepsIn(number: number, step: number): number {
  const steps = number / step;
  const whole = Math.round(steps);
  const isExact = Number.isInteger(number) && Number.isInteger(step);
  return !isExact && Math.abs(steps - whole) <= Math.abs(steps) * MAX_LOST ? whole : steps;
}

const remainder: Improve = (_result, number, divisor) =>
  Number(
    NumberValueObject.create(number)
      .minusBy(times(Math.floor(stepsIn(number, divisor)), divisor))
      .getValue(),
  );

/** In days: what the difference of two times may be off, since a date leaves few digits for the time. */
const MAX_LOST_TIME = 1e-10;

/** Whether a number is that close to a multiple, as the half hour between 8:00 and 8:30 is to two quarters. */
const isNearly = (number: number, steps: number, step: number) =>
  !Number.isInteger(step) && Math.abs(number - steps * step) <= Math.min(MAX_LOST_TIME, Math.abs(step) / 1e4);

function multiple(result: number, number: number, step: number): number {
  const nearest = Math.round(number / step);
  const steps = isNearly(number, nearest, step) ? nearest : stepsIn(number, step);
  return times(Number.isInteger(steps) ? steps : Math.round(result / step), step);
}

/** Treats numbers that look like integers as such when they are rounded. */
export const correctRounding = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (number, ...more) =>
        calculate(each(number, roundedToVisibleDigits), ...more),
  );

/** Keeps integers when they are rounded to decimals. The engine would add decimals to long ones. */
const correctDecimals = (own: BaseFunction) =>
  correctRounding(
    improved((result, number, digits) => (Number.isInteger(number) && digits >= 0 ? number : result))(own),
  );

/** Reads numbers in texts. The engine reads "12", but not "0:15" or "10%". */
function readNumber(value: BaseValueObject): BaseValueObject {
  const number = value.isString() ? numberOf(value) : undefined;
  return number === undefined ? value : NumberValueObject.create(number);
}

export const readNumbers = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        calculate(...values.map((value) => each(value, readNumber))),
  );

/** Corrects MROUND, CEILING and FLOOR, which round to a multiple of a step. */
export const correctMultiple = (own: BaseFunction) => readNumbers(correctRounding(improved(multiple)(own)));

export const ROUNDING_FUNCTIONS = [
  ..."CEILING CEILING.MATH CEILING.PRECISE FLOOR FLOOR.MATH FLOOR.PRECISE MROUND"
    .split(" ")
    .map((name) => ({ name, correct: correctMultiple })),
  { name: "MOD", correct: improved(remainder) },
  {
    name: "QUOTIENT",
    correct: (own: BaseFunction) =>
      readNumbers(improved((_result, number, divisor) => Math.trunc(stepsIn(number, divisor)))(own)),
  },
  ...["EVEN", "INT", "ODD"].map((name) => ({ name, correct: correctRounding })),
  ...["ROUND", "ROUNDDOWN", "ROUNDUP"].map((name) => ({ name, correct: correctDecimals })),
  { name: "FIXED", correct: correctWrittenDecimals },
];
