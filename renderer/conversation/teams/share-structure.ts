import { isPlainRecord } from "../../../shared/index.ts";

/** Returns `next`, but uses the objects of `previous` for all parts that are equal. React can then skip them. */
export function shareStructure<Value>(previous: Value, next: Value): Value;
export function shareStructure(previous: unknown, next: unknown): unknown {
  if (Object.is(previous, next)) return previous;
  if (Array.isArray(previous) && Array.isArray(next)) {
    const shared = next.map((part, at) => shareStructure(previous[at], part));
    return previous.length === next.length && shared.every((part, at) => part === previous[at]) ? previous : shared;
  }
  if (!isPlainRecord(previous) || !isPlainRecord(next)) return next;
  const keys = Object.keys(next);
  const shared = Object.fromEntries(keys.map((key) => [key, shareStructure(previous[key], next[key])]));
  const isSame =
    keys.length === Object.keys(previous).length &&
    keys.every((key) => Object.hasOwn(previous, key) && shared[key] === previous[key]);
  return isSame ? previous : shared;
}
