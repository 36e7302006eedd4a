/** Functions of the engine that give wrong results for a few inputs, each with what it needs to get them right. */
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  BooleanValueObject,
  ErrorType,
  ErrorValueObject,
  FUNCTION_NAMES_MATH,
  NullValueObject,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { compareTextsInFormulas } from "../../shared/workbook/index.ts";
import { asValue } from "./columns/column-memory.ts";
import { ofEngine } from "./registry.ts";
import { each, isUnion } from "./values.ts";
import { wildcards } from "./wildcards.ts";

type Calculate = BaseFunction["calculate"];

/** The same function with another computation, which is given its own. */
export function mended(own: BaseFunction, mend: (calculate: Calculate) => Calculate): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  // Whichever mend comes last is told where the formula stands, and the function itself has to know.
  copy.calculate = function (...values) {
    return mend((...given) => own.calculate.apply(this, given))(...values);
  };
  return copy;
}

const isText = (value: unknown) => Number(typeof value === "string");

/** Numbers come before texts. */
const compareSorted = (one: unknown, other: unknown) =>
  isText(one) - isText(other) || compareTextsInFormulas(String(one), String(other));

/** The last thing that they are given is the language of the machine, by which they would order texts. */
const SORTING = ["_sortAsc", "_sortDesc", "_asc", "_desc"];

/** It sorts in place, and other formulas read the same range. */
export function mendSort(own: BaseFunction): BaseFunction {
  const copy = mended(
    own,
    (calculate) =>
      (array, ...options) =>
        calculate(array instanceof ArrayValueObject ? array.clone() : array, ...options),
  );
  for (const name of SORTING) {
    const sort: unknown = Reflect.get(own, name);
    if (typeof sort === "function")
      Reflect.set(copy, name, (...given: unknown[]) => sort.call(copy, ...given.slice(0, -1), compareSorted));
  }
  return copy;
}

const cellsIn = (value: BaseValueObject): readonly BaseValueObject[] =>
  value instanceof ArrayValueObject
    ? value.getArrayValue().flatMap((row) => row.map((one) => one || NullValueObject.create()))
    : [value];

/** It knows one column to sort by. Those that are equal stay in their order, so the last column comes first. */
export const mendSortColumns = (own: BaseFunction) =>
  mended(own, (calculate) => (list, columns, orders, ...options) => {
    const [places, directions] = [columns, orders].map((value) => (value ? cellsIn(value) : []));
    if (!places || !directions || places.length < 2) return calculate(list, columns, orders, ...options);
    if (directions.length > 1 && directions.length !== places.length) return ErrorValueObject.create(ErrorType.VALUE);
    return places.reduceRight<BaseValueObject>(
      (sorted, place, at) =>
        sorted.isError()
          ? sorted
          : (calculate(
              sorted,
              place,
              directions[at] ?? directions[0] ?? NumberValueObject.create(1),
              ...options,
            ) as BaseValueObject),
      list,
    );
  });

/** They take an empty cell for a missing result. `isResult` tells by its place which argument is one. */
export const mendChoice = (isResult: (index: number, count: number) => boolean) => (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value, at) =>
            isResult(at, values.length) && value.isNull() ? NumberValueObject.create(0) : value,
          ),
        ),
  );

/** For CHOOSE({1,2},…), by which people look up to the left, it would take one cell of each range. */
export const mendSelection = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (at, ...values) =>
        calculate(at, ...(at instanceof ArrayValueObject ? values.map(asValue) : values)),
  );

/** It adds something to whole negative numbers, which then lose one: TRUNC(-238) would be -237. */
export function mendTruncation(own: BaseFunction): BaseFunction {
  const roundDown = ofEngine(FUNCTION_NAMES_MATH.ROUNDDOWN);
  return mended(
    own,
    (calculate) =>
      (number, digits = NumberValueObject.create(0)) =>
        (roundDown?.calculate ?? calculate)(number, digits),
  );
}

/** Where nothing meets the criteria, they give an array with an empty text, also within an array of results. */
export const mendExtreme = (own: BaseFunction) =>
  mended(own, (calculate) => (...values) => {
    const result = calculate(...values);
    if (!(result instanceof ArrayValueObject)) return result;
    return foundNothing(result)
      ? NumberValueObject.create(0)
      : result.mapValue((value) => (foundNothing(value) ? NumberValueObject.create(0) : value));
  });

const foundNothing = (value: BaseValueObject) =>
  value instanceof ArrayValueObject && value.getFirstCell().getValue() === "";

/** It takes away every kind of space and line break, and not only the plain ones. */
export const mendTrim = (own: BaseFunction) =>
  mended(own, (calculate) => (text) => {
    const trimmed = (value: BaseValueObject) =>
      value.isString()
        ? StringValueObject.create(String(value.getValue()).replace(/ +/g, " ").replace(/^ | $/g, ""))
        : calculate(value);
    return text instanceof ArrayValueObject
      ? text.mapValue((value) => trimmed(value) as BaseValueObject)
      : trimmed(text);
  });

/** What is in place of each text in a list, also where it could be read as a number. */
const mendTexts = (instead: () => BaseValueObject) => (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value) =>
            value instanceof ArrayValueObject ? value.mapValue((one) => (one.isString() ? instead() : one)) : value,
          ),
        ),
  );

export const COUNTING_TEXTS = "AVERAGEA MAXA MINA STDEVA STDEVPA VARA VARPA".split(" ");
export const mendTextCount = mendTexts(() => NumberValueObject.create(0));

/** Of a list they count only the numbers. */
export const COUNTING_NUMBERS =
  `CORREL COVAR COVARIANCE.P COVARIANCE.S DEVSQ F.TEST FORECAST FORECAST.LINEAR FTEST GEOMEAN
  HARMEAN INTERCEPT KURT MEDIAN NPV PEARSON RSQ SKEW SKEW.P SLOPE STEYX T.TEST TRIMMEAN TTEST`.split(/\s+/);
export const mendNumberCount = mendTexts(() => NullValueObject.create());

const TRUTH = /^(?:true|false)$/i;

const readTruth = (value: BaseValueObject): BaseValueObject =>
  value.isString() && TRUTH.test(String(value.getValue()))
    ? BooleanValueObject.create(/^t/i.test(String(value.getValue())))
    : value;

/** Any other text decides nothing, and the engine would take it for true, or pass it over. */
function truthIn(value: BaseValueObject): BaseValueObject {
  const read = readTruth(value);
  return read.isString() ? ErrorValueObject.create(ErrorType.VALUE) : read;
}

export const mendIf = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (condition, ...results) =>
        calculate(each(condition, truthIn), ...results),
  );

export const mendNot = (own: BaseFunction) => mended(own, (calculate) => (value) => calculate(each(value, readTruth)));

/** Texts in cells and lists don't count. */
export const JOINING_TRUTHS = ["AND", "OR", "XOR"];
export const mendTruths = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (...values) =>
        calculate(...values.map((value) => (value.isArray() ? value : truthIn(value)))),
  );

/** Where the first year isn't whole, its other months come after the last one, and the engine knows of none. */
export const mendDepreciation = (own: BaseFunction) =>
  mended(own, (calculate) => (...values) => {
    const result = calculate(...values);
    const [cost = 0, salvage = 0, life = 0, period = 0, month = 12] = values.map((value) => Number(value.getValue()));
    const isAfterLast = Math.floor(period) === life + 1 && month >= 1 && month < 12;
    if (!isAfterLast || values.some((value) => value instanceof ArrayValueObject || value.isError())) return result;
    const rate = Math.round((1 - (salvage / cost) ** (1 / life)) * 1000) / 1000;
    const left = cost * (1 - (rate * month) / 12) * (1 - rate) ** (life - 1);
    return NumberValueObject.create((left * rate * (12 - month)) / 12);
  });

/** They divide by one less than the count. Without any number the engine gets 0/-1, and so no deviation. */
export const SPREADS = "STDEV STDEV.S VAR VAR.S".split(" ");
export const mendSpread = (own: BaseFunction) =>
  mended(own, (calculate) => (...values) => {
    const result = calculate(...values);
    return Object.is((result as BaseValueObject).getValue(), -0)
      ? ErrorValueObject.create(ErrorType.DIV_BY_ZERO)
      : result;
  });

/** An error counts only where it is come to. The engine looks for any beforehand, but not within arrays. */
export const mendConditions = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value) => (value.isError() ? ArrayValueObject.createByArray([[value.getValue()]]) : value)),
        ),
  );

/** It knows of one alone. */
export const mendAreas = (own: BaseFunction) =>
  mended(
    own,
    (calculate) => (areas) =>
      isUnion(areas) ? NumberValueObject.create(areas.getCubeValues().length) : calculate(areas),
  );

/** It takes intervals that were deleted for none, and counts nothing. */
export const mendFrequency = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (data, ...intervals) =>
        intervals.find((one) => one.isError()) ?? calculate(data, ...intervals),
  );

const WILDCARD = /[*?]/;

/** It takes the wildcards * and ? for themselves. */
export const mendSearch = (own: BaseFunction) =>
  mended(own, (calculate) => (find, within, ...start) => {
    const wanted = String(find.getValue());
    if (find instanceof ArrayValueObject || !within || !WILDCARD.test(wanted)) return calculate(find, within, ...start);
    const [first] = start;
    const from = Number(first?.getValue() ?? 1) - 1;
    const search = wildcards(wanted);
    const positionIn = (text: BaseValueObject): BaseValueObject => {
      if (text.isError()) return text;
      const at = search(String(text.getValue()).slice(from));
      return at < 0 || from < 0 ? ErrorValueObject.create(ErrorType.VALUE) : NumberValueObject.create(from + at + 1);
    };
    return within instanceof ArrayValueObject ? within.mapValue(positionIn) : positionIn(within);
  });

/** It refuses to look through a list that descends by halves, which only would take less time. */
export const mendMatchBackwards = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (wanted, list, ...modes) =>
        calculate(
          ...[wanted, list],
          ...modes.map((mode, at) => (at === 1 && mode.getValue() === -2 ? NumberValueObject.create(-1) : mode)),
        ),
  );
