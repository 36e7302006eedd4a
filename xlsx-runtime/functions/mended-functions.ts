/** Functions of the engine that give wrong results for a few inputs, each with what it needs to get them right. */
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { escapeRegExp } from "../../shared/index.ts";

type Calculate = BaseFunction["calculate"];

/** The same function with another computation, which is given its own. */
export function mended(own: BaseFunction, mend: (calculate: Calculate) => Calculate): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  copy.calculate = mend(own.calculate.bind(copy));
  return copy;
}

/** It sorts in place, and other formulas read the same range. */
export const mendSort = (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (array, ...options) =>
        calculate(array instanceof ArrayValueObject ? array.clone() : array, ...options),
  );

const isBlank = (value: BaseValueObject) => (value instanceof ArrayValueObject ? value.getFirstCell() : value).isNull();

/** They take an empty cell for a missing result. `isResult` tells by its place which argument is one. */
export const mendChoice = (isResult: (index: number, count: number) => boolean) => (own: BaseFunction) =>
  mended(
    own,
    (calculate) =>
      (...values) =>
        calculate(
          ...values.map((value, at) =>
            isResult(at, values.length) && isBlank(value) ? NumberValueObject.create(0) : value,
          ),
        ),
  );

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

const WILDCARD = /[*?]/;

/** It takes the wildcards * and ? for themselves. */
export const mendSearch = (own: BaseFunction) =>
  mended(own, (calculate) => (find, within, ...start) => {
    const wanted = String(find.getValue());
    if (find instanceof ArrayValueObject || !within || !WILDCARD.test(wanted)) return calculate(find, within, ...start);
    const [first] = start;
    const from = Number((first instanceof ArrayValueObject ? first.getFirstCell() : first)?.getValue() ?? 1) - 1;
    const pattern = searchPattern(wanted);
    const positionIn = (text: BaseValueObject): BaseValueObject => {
      if (text.isError()) return text;
      const at = String(text.getValue()).slice(from).search(pattern);
      return at < 0 || from < 0 ? ErrorValueObject.create(ErrorType.VALUE) : NumberValueObject.create(from + at + 1);
    };
    return within instanceof ArrayValueObject ? within.mapValue(positionIn) : positionIn(within);
  });

function searchPattern(text: string): RegExp {
  const parts = text.split(/(~[*?~]|[*?])/).map((part) => {
    if (part === "*") return "[^]*";
    if (part === "?") return "[^]";
    return escapeRegExp(part.replace(/^~(?=[*?~]$)/, ""));
  });
  return new RegExp(parts.join(""), "i");
}
