/**
 * The properties that a script can read and write. All others are refused, so that none gives access to the program.
 */
import { type Budget, MAX_COLLECTION_SIZE } from "../language/budget.ts";
import { toText } from "../language/conversions.ts";
import { Builtin, isScriptRecord, RegexValue, type Value } from "../language/values.ts";
import { ARRAY_METHODS } from "./array-methods.ts";
import { testRegex } from "./regex.ts";
import { TEXT_METHODS } from "./text-methods.ts";

const CANONICAL_INDEX = /^(?:0|[1-9]\d{0,14})$/;

export function readMember(object: Value, key: string, budget: Budget): Value {
  if (object === null || object === undefined) throw new Error(`Cannot read property "${key}" of ${object}`);
  if (isScriptRecord(object)) return object[key];
  if (typeof object === "string" || Array.isArray(object)) {
    if (key === "length") return object.length;
    if (CANONICAL_INDEX.test(key)) return object[Number(key)];
  }
  if (typeof object === "string") {
    const method = TEXT_METHODS.get(key) ?? unavailable("String", key);
    return new Builtin((args) => method(toText(object, budget), args, budget));
  }
  if (Array.isArray(object)) {
    const method = ARRAY_METHODS.get(key) ?? unavailable("Array", key);
    return new Builtin((args) => method(object, args, budget));
  }
  if (object instanceof RegexValue) {
    if (key !== "test") unavailable("Regular-expression", key);
    return new Builtin(([text]) => testRegex(object, toText(text, budget), budget));
  }
  if (object instanceof Builtin) return object.members[key] ?? unavailable("Function", key);
  throw new Error(`Properties are not available on ${typeof object} values`);
}

export function writeMember(object: Value, key: string, value: Value, budget: Budget): void {
  if (isScriptRecord(object)) {
    object[key] = value;
    return;
  }
  if (!Array.isArray(object)) throw new Error(`Property "${key}" cannot be assigned`);
  const index = Number(key);
  if (!CANONICAL_INDEX.test(key) || index > MAX_COLLECTION_SIZE)
    throw new Error(`Array property "${key}" cannot be assigned`);
  // Gaps are filled, since the methods would skip them without counting a step.
  budget.spendOnItems(Math.max(0, index - object.length));
  while (object.length < index) object.push(undefined);
  object[index] = value;
}

function unavailable(kind: string, key: string): never {
  throw new Error(`${kind} property "${key}" is not available in layout scripts`);
}
