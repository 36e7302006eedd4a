/** Converts values like ECMAScript. Records, functions and regular expressions can't be converted to primitives. */
import { type Budget, COLLECTION_WORK } from "./budget.ts";
import { joinTexts, requireLevel } from "./data.ts";
import { isPrimitive, type Primitive, type Value } from "./values.ts";

/** Converts a value to a primitive. The caller is about to read the result, so a text is counted here. */
export function toPrimitive(value: Value, budget: Budget, level = 0): Primitive {
  if (typeof value === "string") budget.spend(value.length);
  if (isPrimitive(value)) return value;
  if (!Array.isArray(value))
    throw new Error("Cannot convert an object or a function to a string or number; use JSON.stringify");
  requireLevel(level);
  budget.spend((value.length + 1) * COLLECTION_WORK);
  return joinTexts(
    Array.from(value, (item) => String(toPrimitive(item, budget, level + 1) ?? "")),
    ",",
    budget,
  );
}

export function toText(value: Value, budget: Budget): string {
  return String(toPrimitive(value, budget));
}

export function toNumber(value: Value, budget: Budget): number {
  return Number(toPrimitive(value, budget));
}

export function toOptionalNumber(value: Value, budget: Budget): number | undefined {
  return value === undefined ? undefined : toNumber(value, budget);
}
