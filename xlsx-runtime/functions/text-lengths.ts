/**
 * Limits the length of texts. Those that are too long for a cell are errors, also within a formula. Otherwise, a few
 * cells that each double the text of the previous one would fill the memory.
 */
import type { Nullable } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
} from "@univerjs/engine-formula";
import { MAX_CELL_TEXT } from "../../shared/workbook/index.ts";
import { corrected } from "./corrected-functions.ts";
import { each, textOf } from "./values.ts";

const tooLong = () => ErrorValueObject.create(ErrorType.VALUE);

function unlessTooLong(value: BaseValueObject): BaseValueObject {
  return value.isString() && String(value.getValue()).length > MAX_CELL_TEXT ? tooLong() : value;
}

/** Limits the result of functions that join only a few texts, so that it can be checked afterwards. */
const limitText = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        each(calculate(...values) as BaseValueObject, unlessTooLong),
  );

/** Limits the result of functions that join whole ranges. The length is checked before. */
const limitJoinedText = (own: BaseFunction) =>
  corrected(limitText(own), (calculate) => (...values) => {
    let length = 0;
    const add = (value: Nullable<BaseValueObject>) => {
      if (value?.isString()) length += String(value.getValue()).length;
      return length <= MAX_CELL_TEXT;
    };
    for (const value of values) {
      if (value instanceof ArrayValueObject) value.iterator(add);
      else add(value);
    }
    return length > MAX_CELL_TEXT ? tooLong() : calculate(...values);
  });

/** Limits SUBSTITUTE, which may replace each character by a long text. */
const limitSubstitutedText = (own: BaseFunction) =>
  corrected(limitText(own), (calculate) => (text, before, after, ...instance) => {
    if (!before || !after || before.isArray() || after.isArray() || instance.length > 0)
      return calculate(text, ...([before, after, ...instance] as BaseValueObject[]));
    const [old, next] = [textOf(before), textOf(after)];
    return each(text, (one) => {
      const growth = old && next.length > old.length ? textOf(one).split(old).length - 1 : 0;
      return textOf(one).length + growth * (next.length - old.length) > MAX_CELL_TEXT
        ? tooLong()
        : (calculate(one, before, after) as BaseValueObject);
    });
  });

/** Returns errors among the arguments, which the joining functions would omit. */
const keepErrors = (own: BaseFunction) =>
  corrected(
    own,
    (calculate) =>
      (...values) =>
        values.find((value) => value?.isError()) ?? calculate(...values),
  );

/** Functions whose result can be longer than their arguments. CONCATENATE includes the operator &. */
export const LENGTHENING_FUNCTIONS = [
  { name: "CONCAT", correct: (own: BaseFunction) => keepErrors(limitJoinedText(own)) },
  { name: "TEXTJOIN", correct: (own: BaseFunction) => keepErrors(limitJoinedText(own)) },
  { name: "CONCATENATE", correct: (own: BaseFunction) => keepErrors(limitText(own)) },
  { name: "REPLACE", correct: limitText },
  { name: "SUBSTITUTE", correct: limitSubstitutedText },
];
