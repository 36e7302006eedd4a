/** The operators that scripts may use, with ECMAScript's meaning. */
import type { Budget } from "./budget.ts";
import { toNumber, toPrimitive } from "./conversions.ts";
import { isPrimitive, type Value } from "./values.ts";

type Operator = (left: Value, right: Value, budget: Budget) => Value;

const numeric =
  (apply: (left: number, right: number) => number): Operator =>
  (left, right, budget) =>
    apply(toNumber(left, budget), toNumber(right, budget));

/** Texts are compared by code units, and anything else as numbers. */
const relational =
  (holds: <Operand extends string | number>(left: Operand, right: Operand) => boolean): Operator =>
  (left, right, budget) => {
    const [a, b] = [toPrimitive(left, budget), toPrimitive(right, budget)];
    return typeof a === "string" && typeof b === "string" ? holds(a, b) : holds(Number(a), Number(b));
  };

const BINARY_OPERATORS: ReadonlyMap<string, Operator> = new Map([
  ["+", add],
  ["-", numeric((a, b) => a - b)],
  ["*", numeric((a, b) => a * b)],
  ["/", numeric((a, b) => a / b)],
  ["%", numeric((a, b) => a % b)],
  ["**", numeric((a, b) => a ** b)],
  ["<", relational((a, b) => a < b)],
  ["<=", relational((a, b) => a <= b)],
  [">", relational((a, b) => a > b)],
  [">=", relational((a, b) => a >= b)],
  ["===", strictlyEqual],
  ["!==", (a, b, budget) => !strictlyEqual(a, b, budget)],
  ["==", looselyEqual],
  ["!=", (a, b, budget) => !looselyEqual(a, b, budget)],
]);

export function applyBinary(operator: string, left: Value, right: Value, budget: Budget): Value {
  const apply = BINARY_OPERATORS.get(operator);
  if (!apply) throw new Error(`Binary operator "${operator}" is not supported`);
  return apply(left, right, budget);
}

export function applyUnary(operator: string, operand: Value, budget: Budget): Value {
  if (operator === "!") return !operand;
  if (operator === "+") return toNumber(operand, budget);
  if (operator === "-") return -toNumber(operand, budget);
  if (operator === "typeof") return typeof operand;
  throw new Error(`Unary operator "${operator}" is not supported`);
}

export function strictlyEqual(left: Value, right: Value, budget: Budget): boolean {
  if (typeof left === "string" && typeof right === "string" && left.length === right.length) budget.spend(left.length);
  return left === right;
}

function add(left: Value, right: Value, budget: Budget): Value {
  const [a, b] = [toPrimitive(left, budget), toPrimitive(right, budget)];
  return typeof a === "string" || typeof b === "string" ? `${a}${b}` : Number(a) + Number(b);
}

function looselyEqual(left: Value, right: Value, budget: Budget): boolean {
  const [a, b] = [left ?? null, right ?? null];
  if (a === null || b === null || (!isPrimitive(a) && !isPrimitive(b))) return a === b;
  // biome-ignore lint/suspicious/noDoubleEquals: this is the script's own loose equality
  return toPrimitive(a, budget) == toPrimitive(b, budget);
}
