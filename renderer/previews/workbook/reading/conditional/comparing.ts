/** Compares cell values for conditional formats. */
import { type CellScalar, compareTextValues } from "../../../../../shared/workbook/index.ts";
import { compareNumbers } from "../../../../../xlsx-runtime/numbers/index.ts";

const ERROR = /^#(?:DIV\/0!|N\/A|NAME\?|NULL!|NUM!|REF!|VALUE!|SPILL!|CALC!)$/;
const ORDER = ["number", "string", "boolean"];

export const isErrorValue = (value: CellScalar) => typeof value === "string" && ERROR.test(value);
export const isBlank = (value: CellScalar) => value === null || (typeof value === "string" && value.trim() === "");

/** An empty cell is equal to 0 in comparisons with numbers, and to an empty text in those with texts. */
const filled = (value: CellScalar, other: CellScalar) => value ?? (typeof other === "string" ? "" : 0);

/** Negative if `a` comes first. Numbers come before texts, and texts before Booleans. */
export function compared(a: CellScalar, b: CellScalar): number {
  const [x, y] = [filled(a, b), filled(b, a)];
  if (typeof x !== typeof y) return ORDER.indexOf(typeof x) - ORDER.indexOf(typeof y);
  if (typeof x !== "string" || typeof y !== "string") return compareNumbers(Number(x), Number(y));
  return compareTextValues(x, y);
}

type Test = (value: CellScalar, first: CellScalar, second: CellScalar) => boolean;

const isBetween: Test = (value, first, second) => {
  const [low, high] = compared(first, second) <= 0 ? [first, second] : [second, first];
  return compared(value, low) >= 0 && compared(value, high) <= 0;
};

export const COMPARISONS = new Map<string | undefined, Test>([
  ["equal", (value, first) => compared(value, first) === 0],
  ["notEqual", (value, first) => compared(value, first) !== 0],
  ["greaterThan", (value, first) => compared(value, first) > 0],
  ["greaterThanOrEqual", (value, first) => compared(value, first) >= 0],
  ["lessThan", (value, first) => compared(value, first) < 0],
  ["lessThanOrEqual", (value, first) => compared(value, first) <= 0],
  ["between", isBetween],
  ["notBetween", (...values) => !isBetween(...values)],
]);
