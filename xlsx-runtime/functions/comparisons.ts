/** Comparisons such as "=" and "<" between values of any types. */
import {
  type BaseFunction,
  type BaseValueObject,
  BooleanValueObject,
  NullValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { compareTextValues } from "../../shared/workbook/index.ts";
import { compareNumbers } from "../numbers/index.ts";
import { corrected } from "./corrected-functions.ts";

/** For each operator, whether it holds for the order of two values. */
export const MEETS: Readonly<Record<string, (order: number) => boolean>> = {
  "=": (order) => order === 0,
  "<>": (order) => order !== 0,
  "<": (order) => order < 0,
  "<=": (order) => order <= 0,
  ">": (order) => order > 0,
  ">=": (order) => order >= 0,
};

/** Splits a criterion such as ">=5" into its operator, which can be missing, and the rest. */
export function splitCriterion(criterion: string): readonly [operator: string, content: string] {
  const [, operator = "", content = ""] = /^(<>|[<>]=?|=)?(.*)$/s.exec(criterion) ?? [];
  return [operator, content];
}

/** The order of types: numbers, texts, truth values. */
const rankOf = (value: BaseValueObject) => (value.isBoolean() ? 2 : value.isString() ? 1 : 0);

/** An empty cell counts as 0, "" or FALSE, depending on the other value. */
const beside = (value: BaseValueObject, other: BaseValueObject): BaseValueObject => {
  if (!value.isNull()) return value;
  return other.isString() ? StringValueObject.create("") : other.isBoolean() ? BooleanValueObject.create(false) : value;
};

function orderOf(one: BaseValueObject, other: BaseValueObject): number {
  const [a, b] = [beside(one, other), beside(other, one)];
  if (!a.isString() || !b.isString())
    return rankOf(a) - rankOf(b) || compareNumbers(Number(a.getValue()), Number(b.getValue()));
  return compareTextValues(String(a.getValue()), String(b.getValue()));
}

type Compare = (this: BaseValueObject, other: BaseValueObject, operator: string, ...more: unknown[]) => BaseValueObject;

const patched = new WeakSet<object>();

/** Whether an operator is being computed. Criteria use the same methods, but with other rules, such as wildcards. */
let isOperator = false;

export const correctComparison = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    isOperator = true;
    try {
      return calculate(...values);
    } finally {
      isOperator = false;
    }
  });

/**
 * Corrects comparisons of different types. The engine returns FALSE for ""=A1 with an empty cell, and for TRUE<>1. It
 * orders the texts in criteria by the codes of their characters.
 */
export function compareAllKinds(): void {
  for (const { prototype } of [StringValueObject, BooleanValueObject, NullValueObject]) {
    if (patched.has(prototype)) continue;
    patched.add(prototype);
    const own = Reflect.get(prototype, "compare") as Compare;
    const compare: Compare = function (other, operator, ...more) {
      const meets = isOperator && !other.isArray() && !other.isError() ? MEETS[operator] : undefined;
      return meets ? BooleanValueObject.create(meets(orderOf(this, other))) : own.call(this, other, operator, ...more);
    };
    Reflect.set(prototype, "compare", compare);
  }
  Reflect.set(StringValueObject.prototype, "_compareString", (text: string, wanted: string, operator: string) => {
    if (operator === "=") return text === wanted;
    return operator === "<>" ? text !== wanted : MEETS[operator]?.(compareTextValues(text, wanted)) === true;
  });
}
