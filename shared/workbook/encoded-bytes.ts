import { isPlainRecord, MIB } from "../index.ts";

export const COMPACT_FORMULA_BYTES = 60 * MIB;
export const SIDECAR_RESPONSE_BYTES = 64 * MIB;
const MAX_DEPTH = 32;
const SHORT_ESCAPES = new Set([8, 9, 10, 12, 13, 0x22, 0x5c]);

export function invalid(reason: string): never {
  throw new Error(`Invalid formula read: ${reason}`);
}

function jsonUnitBytes(code: number): number {
  if (SHORT_ESCAPES.has(code)) return 2;
  if (code < 0x20 || (code >= 0xd800 && code <= 0xdfff)) return 6;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x10000 ? 3 : 4;
}

function textBytes(text: string): number {
  let bytes = 2;
  for (let at = 0; at < text.length; at++) {
    const code = text.codePointAt(at) ?? 0;
    if (code > 0xffff) at++;
    bytes += jsonUnitBytes(code);
  }
  return bytes;
}

/**
 * The size of a value's JSON text in UTF-8, computed without building the text. Throws an error as soon as the limit is
 * exceeded.
 */
export function encodedFormulaBytes(value: unknown, limit = COMPACT_FORMULA_BYTES): number {
  let total = 0;
  const add = (bytes: number) => {
    total += bytes;
    if (total > limit) invalid("encoded byte budget exceeded");
  };
  const walk = (item: unknown, depth: number): void => {
    if (depth > MAX_DEPTH) invalid("JSON nesting");
    if (typeof item === "string") add(textBytes(item));
    else if (item === null || typeof item === "boolean" || Number.isFinite(item)) add(String(item).length);
    else if (Array.isArray(item)) {
      add(2 + Math.max(0, item.length - 1));
      for (const element of item) walk(element, depth + 1);
    } else if (isPlainRecord(item)) {
      add(2);
      let comma = 0;
      for (const key of Object.keys(item)) {
        if (item[key] === undefined) continue;
        add(comma + textBytes(key) + 1);
        walk(item[key], depth + 1);
        comma = 1;
      }
    } else invalid("non-JSON value");
  };
  walk(value, 0);
  return total;
}
