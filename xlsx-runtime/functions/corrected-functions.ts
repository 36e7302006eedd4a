/** Corrections of engine functions that give wrong results for some inputs. */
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
import { each, firstValue, isUnion } from "./values.ts";
import { patternOf, WILDCARD, wildcards } from "./wildcards.ts";

type Calculate = BaseFunction["calculate"];

/**
 * A copy of a function with another computation. `correct` receives the function's own computation, and returns the new
 * one.
 */
export function corrected(own: BaseFunction, correct: (calculate: Calculate) => Calculate): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  // The engine sets the formula's place only on the outermost copy, so the function's own computation runs with that as
  // `this`.
  copy.calculate = function (...values) {
    return correct((...given) => own.calculate.apply(this, given))(...values);
  };
  return copy;
}

const isText = (value: unknown) => Number(typeof value === "string");

/** The order for sorting: numbers before texts. */
const compareSorted = (one: unknown, other: unknown) =>
  isText(one) - isText(other) || compareTextsInFormulas(String(one), String(other));

/**
 * The engine's comparisons for sorting. Their last argument is the system's language, by which they would order texts.
 */
const SORTING = ["_sortAsc", "_sortDesc", "_asc", "_desc"];

/** Corrects SORT, which sorts the given range in place, although other formulas read it, too. */
export function correctSort(own: BaseFunction): BaseFunction {
  const copy = corrected(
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

/**
 * Corrects SORT for several columns, of which the engine uses only one. Sorting is stable, so the list is sorted by
 * each column in turn, the last one first.
 */
export const correctSortColumns = (own: BaseFunction) =>
  corrected(own, (calculate) => (list, columns, orders, ...options) => {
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

/**
 * Corrects IF and similar functions, which treat an empty cell as a missing result. `isResult` tells which arguments
 * are results.
 */
export const correctChoice = (isResult: (index: number, count: number) => boolean) => (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value, at) =>
            isResult(at, values.length) && value.isNull() ? NumberValueObject.create(0) : value,
          ),
        ),
  );

/** Corrects CHOOSE({1,2},…), used for lookups to the left. The engine would take a single cell of each range. */
export const correctSelection = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (at, ...values) =>
        calculate(at, ...(at instanceof ArrayValueObject ? values.map(asValue) : values)),
  );

/** Corrects TRUNC, which returns -237 for -238: the engine adds a small amount to negative integers. */
export function correctTruncation(own: BaseFunction): BaseFunction {
  const roundDown = ofEngine(FUNCTION_NAMES_MATH.ROUNDDOWN);
  return corrected(
    own,
    (calculate) =>
      (number, digits = NumberValueObject.create(0)) =>
        (roundDown?.calculate ?? calculate)(number, digits),
  );
}

/** Corrects MAXIFS and MINIFS, which return an array with an empty text if nothing meets the criteria. */
export const correctExtreme = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    const result = calculate(...values);
    if (!(result instanceof ArrayValueObject)) return result;
    return foundNothing(result)
      ? NumberValueObject.create(0)
      : result.mapValue((value) => (foundNothing(value) ? NumberValueObject.create(0) : value));
  });

const foundNothing = (value: BaseValueObject) =>
  value instanceof ArrayValueObject && value.getFirstCell().getValue() === "";

/** Lets `change` compute the result for texts. The engine's own function still handles all other values. */
const computingTexts = (change: (text: string) => string) => (own: BaseFunction) =>
  corrected(
    own,
    (calculate) => (given) =>
      each(given, (value) =>
        value.isString()
          ? StringValueObject.create(change(String(value.getValue())))
          : (calculate(value) as BaseValueObject),
      ),
  );

/** Corrects TRIM, which removes all kinds of white space instead of only plain spaces. */
export const correctTrim = computingTexts((text) => text.replace(/ +/g, " ").replace(/^ | $/g, ""));

const inCapitals = (text: string) => text.replaceAll("ß", "ẞ").toLocaleUpperCase();

/** Corrects UPPER, which writes "ß" as two letters. */
export const correctUpper = computingTexts(inCapitals);

/**
 * Corrects PROPER, for which only the letters from A to Z are letters. So it begins a new word after each "é" or "中".
 * `CWT` are the characters that have a capital form for the beginning of a word.
 */
export const correctProper = computingTexts((text) =>
  text.toLocaleLowerCase().replace(/(?<![\p{L}\p{M}])\p{CWT}/gu, inCapitals),
);

/** Replaces the texts in ranges and arrays before a function is called, including those that look like numbers. */
const correctTexts = (instead: () => BaseValueObject) => (own: BaseFunction) =>
  corrected(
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
export const correctTextCount = correctTexts(() => NumberValueObject.create(0));

/** Functions that only use the numbers of a range. */
export const COUNTING_NUMBERS =
  `CORREL COVAR COVARIANCE.P COVARIANCE.S DEVSQ F.TEST FORECAST FORECAST.LINEAR FTEST GEOMEAN
  HARMEAN INTERCEPT KURT MEDIAN NPV PEARSON RSQ SKEW SKEW.P SLOPE STEYX T.TEST TRIMMEAN TTEST`.split(/\s+/);
export const correctNumberCount = correctTexts(() => NullValueObject.create());

const TRUTH = /^(?:true|false)$/i;

const readTruth = (value: BaseValueObject): BaseValueObject =>
  value.isString() && TRUTH.test(String(value.getValue()))
    ? BooleanValueObject.create(/^t/i.test(String(value.getValue())))
    : value;

/**
 * A text as a truth value. Texts other than TRUE and FALSE are errors; the engine would treat them as true, or ignore
 * them.
 */
function truthIn(value: BaseValueObject): BaseValueObject {
  const read = readTruth(value);
  return read.isString() ? ErrorValueObject.create(ErrorType.VALUE) : read;
}

export const correctIf = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (condition, ...results) =>
        calculate(each(condition, truthIn), ...results),
  );

export const correctNot = (own: BaseFunction) =>
  corrected(own, (calculate) => (value) => calculate(each(value, readTruth)));

/** Functions that ignore texts in ranges and arrays. */
export const JOINING_TRUTHS = ["AND", "OR", "XOR"];
export const correctTruths = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        calculate(...values.map((value) => (value.isArray() ? value : truthIn(value)))),
  );

/**
 * Corrects depreciation if the first year is incomplete: its remaining months follow after the last year, which the
 * engine omits.
 */
export const correctDepreciation = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    const result = calculate(...values);
    const [cost = 0, salvage = 0, life = 0, period = 0, month = 12] = values.map((value) => Number(value.getValue()));
    const isAfterLast = Math.floor(period) === life + 1 && month >= 1 && month < 12;
    if (!isAfterLast || values.some((value) => value instanceof ArrayValueObject || value.isError())) return result;
    const rate = Math.round((1 - (salvage / cost) ** (1 / life)) * 1000) / 1000;
    const left = cost * (1 - (rate * month) / 12) * (1 - rate) ** (life - 1);
    return NumberValueObject.create((left * rate * (12 - month)) / 12);
  });

/**
 * Functions that divide by the count minus one. Without any numbers, the engine computes 0/-1 = 0 instead of an error.
 */
export const SPREADS = "STDEV STDEV.S VAR VAR.S".split(" ");
export const correctSpread = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    const result = calculate(...values);
    return Object.is((result as BaseValueObject).getValue(), -0)
      ? ErrorValueObject.create(ErrorType.DIV_BY_ZERO)
      : result;
  });

/**
 * Corrects IFS, where an error only matters if it is reached. The engine checks all arguments first, except within
 * arrays.
 */
export const correctConditions = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value) => (value.isError() ? ArrayValueObject.createByArray([[value.getValue()]]) : value)),
        ),
  );

/** Corrects AREAS, which always counts a single area. */
export const correctAreas = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) => (areas) =>
      isUnion(areas) ? NumberValueObject.create(areas.getCubeValues().length) : calculate(areas),
  );

/** Corrects FREQUENCY, which treats a deleted range of intervals as an empty one. */
export const correctFrequency = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (data, ...intervals) =>
        intervals.find((one) => one.isError()) ?? calculate(data, ...intervals),
  );

/** Whether a text becomes longer in capitals, as "ß" does, which becomes "SS". */
const growsInCapitals = (text: BaseValueObject) =>
  text.isString() && String(text.getValue()).toLocaleUpperCase().length > String(text.getValue()).length;

/** Searches for a text in capitals, as the engine does, but returns the position in the original text. */
export const searchInCapitals = (wanted: string) => (text: string) => {
  const found = text.toLocaleUpperCase().indexOf(wanted.toLocaleUpperCase());
  let [at, passed] = [0, 0];
  for (const character of text) {
    passed += character.toLocaleUpperCase().length;
    if (passed > found) break;
    at += character.length;
  }
  return found < 0 ? found : at;
};

/** Corrects SEARCH, which searches for the wildcards * and ? literally, and counts each "ß" as two characters. */
export const correctSearch = (own: BaseFunction) =>
  corrected(own, (calculate) => (find, within, ...start) => {
    const wanted = String(find.getValue());
    if (find instanceof ArrayValueObject || find.isError() || !within) return calculate(find, within, ...start);
    const hasWildcards = WILDCARD.test(wanted);
    if (!hasWildcards && !cellsIn(within).some(growsInCapitals)) return calculate(find, within, ...start);
    const [first] = start;
    const from = Number(first?.getValue() ?? 1) - 1;
    const search = hasWildcards ? wildcards(wanted) : searchInCapitals(wanted);
    const positionIn = (text: BaseValueObject): BaseValueObject => {
      if (text.isError()) return text;
      const at = search(String(text.getValue()).slice(from));
      return at < 0 || from < 0 ? ErrorValueObject.create(ErrorType.VALUE) : NumberValueObject.create(from + at + 1);
    };
    return within instanceof ArrayValueObject ? within.mapValue(positionIn) : positionIn(within);
  });

const BINARY = 2;

/**
 * Corrects XLOOKUP and XMATCH, which interpret wildcards even in an exact search. `matchMode` is the index of the
 * argument that allows wildcards. The next argument is the search mode. A binary search has no wildcards.
 */
export const correctExactSearch = (matchMode: number) => (own: BaseFunction) =>
  corrected(own, (calculate) => (wanted, ...others) => {
    const [match = 0, search = 1] = others
      .slice(matchMode - 1, matchMode + 1)
      .map((mode) => Number(firstValue(mode).getValue()));
    const isExact = match === 0 && Math.abs(search) !== BINARY;
    const asPattern = (value: BaseValueObject) =>
      value.isString() ? StringValueObject.create(patternOf(String(value.getValue()))) : value;
    return calculate(isExact ? each(wanted, asPattern) : wanted, ...others);
  });

/**
 * Corrects XMATCH, which refuses a binary search in a descending list. It would only be faster, so another search is
 * used.
 */
export const correctMatchBackwards = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (wanted, list, ...modes) =>
        calculate(
          wanted,
          list,
          ...modes.map((mode, at) => (at === 1 && mode.getValue() === -2 ? NumberValueObject.create(-1) : mode)),
        ),
  );
