/**
 * Converts the arguments of functions. The engine passes a reference to one cell as an array, which every function
 * would have to handle for each argument. Here, arguments for single values are converted before the function is
 * called.
 */
import {
  ALL_IMPLEMENTED_FUNCTIONS,
  type BaseFunction,
  type BaseValueObject,
  ErrorValueObject,
  functionDate,
  functionEngineering,
  functionFinancial,
  functionMath,
  functionStatistical,
  functionText,
  type IFunctionNames,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { byFunction, from, only, type PlacesOfFunctions, RANGES_OF } from "../formulas/index.ts";
import { textOfNumber } from "../numbers/index.ts";
import { forEachArea } from "./areas.ts";
import type { Replacement } from "./registry.ts";
import { each, textOf, withoutArray } from "./values.ts";

/** The arguments that are texts, by function. Numbers are converted there. */
const TAKING_TEXTS: PlacesOfFunctions = [
  [
    from(0),
    `ASC CLEAN CODE CONCAT CONCATENATE DBCS ENCODEURL EXACT JIS LEN LENB LOWER PROPER REGEXEXTRACT REGEXMATCH REGEXREPLACE
    TRIM UNICODE UPPER`,
  ],
  [only(0), "LEFT LEFTB MID MIDB REPT RIGHT RIGHTB TEXTSPLIT VALUETOTEXT"],
  [only(0, 1), "FIND FINDB REGEXTEST SEARCH SEARCHB TEXTAFTER TEXTBEFORE"],
  [only(0, 1, 2), "SUBSTITUTE"],
  [only(0, 3), "REPLACE REPLACEB"],
  [only(1), "TEXT"],
  [(place) => place !== 1, "TEXTJOIN"],
];

const TAKING_NUMBERS = new Set(
  [functionDate, functionEngineering, functionFinancial, functionMath, functionStatistical, functionText].flatMap(
    (functions) => functions.map(([, name]) => String(name)),
  ),
);

const textsOf = byFunction(TAKING_TEXTS);

/** Converts a value to a text. Numbers are written with the digits that people can see, and without their format. */
function written(value: BaseValueObject): BaseValueObject {
  if (value.isNull() || value.isBoolean()) return StringValueObject.create(textOf(value));
  if (!value.isNumber()) return value;
  return StringValueObject.create(textOfNumber(Number(value.getValue())));
}

/**
 * Converts a value to a number. An empty cell becomes 0, since some functions treat empty values as omitted arguments.
 */
function numberIn(value: BaseValueObject): BaseValueObject {
  const single = withoutArray(value);
  return single !== value && single.isNull() ? NumberValueObject.create(0) : single;
}

/** Functions that use only one of their arguments. An error in another one doesn't matter. */
const CHOOSING = new Set(["CHOOSE", "IF"]);

function withSingleValues(own: BaseFunction): BaseFunction {
  const isRange = RANGES_OF.get(String(own.name));
  if (isRange?.(0) && isRange(1) && isRange(2)) return own;
  const isText = textsOf.get(String(own.name));
  const readSingle = TAKING_NUMBERS.has(String(own.name)) ? numberIn : withoutArray;
  const read = (value: BaseValueObject, place: number) => {
    if (isRange?.(place)) return value;
    return isText?.(place) ? each(withoutArray(value), written) : readSingle(value);
  };
  // For a deleted range, the engine would report a missing range instead of the original error.
  const isDeletedRange = (value: BaseValueObject, place: number) =>
    value instanceof ErrorValueObject && isRange?.(place) && !CHOOSING.has(String(own.name));
  // Every function and operator of a long list passes here, so this makes no functions of its own as `corrected` does.
  const copy: BaseFunction = Object.create(own);
  copy.calculate = function (...values) {
    return values.find(isDeletedRange) ?? own.calculate.apply(this, values.map(read));
  };
  return copy;
}

/** Functions that return a result for each area of a list. */
const TAKING_AREAS = new Set(
  "AGGREGATE AVERAGEIF AVERAGEIFS COUNTBLANK COUNTIF COUNTIFS MAXIFS MINIFS SUBTOTAL SUMIF SUMIFS".split(" "),
);

/** All functions of the engine with converted arguments. The replacements take the place of its own functions. */
export function takingSingleValues(replacements: readonly Replacement[]): Replacement[] {
  const made = new Map<IFunctionNames, Replacement["make"]>([
    ...ALL_IMPLEMENTED_FUNCTIONS.map(([, name]) => [name, (own?: BaseFunction) => own] as const),
    ...replacements.map(({ name, make }) => [name, make] as const),
  ]);
  return [...made].map(([name, make]) => ({
    name,
    make(replaced) {
      const own = make(replaced);
      const made = own && withSingleValues(own);
      const isRange = RANGES_OF.get(String(name));
      return made && isRange && TAKING_AREAS.has(String(name)) ? forEachArea(made, isRange) : made;
    },
  }));
}
