/** Converts values to plain data, which is the only form in which a script and its caller exchange them. */
import { isPlainRecord } from "../../../shared/index.ts";
import { type Budget, COLLECTION_WORK, ITEM_WORK, MAX_CALL_DEPTH, MAX_COLLECTION_SIZE } from "./budget.ts";
import { Callable, isPrimitive, isScriptRecord, newRecord, type Value } from "./values.ts";

export function requireCollectionSize(length: number): void {
  if (length > MAX_COLLECTION_SIZE) throw new Error("Layout-script array is too large");
}

/** Throws if data are nested too deeply, which also stops the conversion of a value that contains itself. */
export function requireLevel(level: number): void {
  if (level > MAX_CALL_DEPTH) throw new Error("Layout-script data is nested too deeply");
}

export function cloneData(value: unknown, budget: Budget, level = 0): Value {
  requireLevel(level);
  budget.spend(ITEM_WORK + (typeof value === "string" ? value.length : 0));
  if (value === undefined || value === null || typeof value === "string" || typeof value === "boolean") return value;
  if (typeof value === "number") {
    if (Number.isFinite(value)) return value;
    throw new Error("Layout-script data contains a non-finite number");
  }
  budget.spend(COLLECTION_WORK);
  if (Array.isArray(value)) {
    requireCollectionSize(value.length);
    return Array.from(value, (item) => cloneData(item, budget, level + 1));
  }
  if (!isPlainRecord(value)) {
    throw new Error(`Unsupported layout-script value type: ${value instanceof Callable ? "function" : typeof value}`);
  }
  const copy = newRecord();
  for (const key of Object.keys(value)) {
    budget.spend(key.length + COLLECTION_WORK);
    copy[key] = cloneData(value[key], budget, level + 1);
  }
  return copy;
}

/**
 * The JSON of a value. Undefined for undefined, functions and regular expressions. A list that occurs twice is written
 * twice.
 */
export function jsonText(value: Value, budget: Budget, level = 0): string | undefined {
  requireLevel(level);
  budget.spend(COLLECTION_WORK + (typeof value === "string" ? 2 * value.length : 0));
  if (isPrimitive(value)) return JSON.stringify(value);
  const inner = (item: Value) => jsonText(item, budget, level + 1);
  if (Array.isArray(value))
    return `[${joinTexts(
      Array.from(value, (item) => inner(item) ?? "null"),
      ",",
      budget,
    )}]`;
  if (!isScriptRecord(value)) return undefined;
  const fields = Object.entries(value).flatMap(([key, field]) => {
    const text = inner(field);
    return text === undefined ? [] : `${inner(key)}:${text}`;
  });
  return `{${joinTexts(fields, ",", budget)}}`;
}

/** A text is returned as it is, and anything else as JSON. */
export function displayText(value: Value, budget: Budget): string {
  return typeof value === "string" ? value : (jsonText(value, budget) ?? "");
}

export function joinTexts(texts: readonly string[], separator: string, budget: Budget): string {
  for (const text of texts) budget.spend(text.length + separator.length);
  return texts.join(separator);
}
