/**
 * The basic types of all records in the contract. Records have no other fields than the listed ones, and everything in
 * them has a size limit.
 */
import { z } from "zod";
import { getOrCreate, MIB } from "../../shared/index.ts";

const texts = new Map<number, z.ZodString>();

/** A text with up to `maxLength` UTF-16 code units. The validator's own limit would count code points. */
export function boundedString(maxLength = 8192): z.ZodString {
  return getOrCreate(texts, maxLength, () =>
    z
      .string()
      .refine((text) => text.length <= maxLength)
      .meta({ maxLength }),
  );
}

export const record = z.strictObject;

export function list<Item extends z.ZodType>(item: Item, max = 100_000) {
  return z.array(item).max(max);
}

/** A record with any keys, which is the only such type. */
export function map<Value extends z.ZodType>(value: Value, maxProperties: number, key = boundedString(256)) {
  return z
    .record(key, value)
    .refine((entries) => Object.keys(entries).length <= maxProperties, "JSON object exceeds key budget")
    .meta({ maxProperties });
}

export function between(min: number, max: number) {
  return z.number().min(min).max(max);
}

/** An argument list with exactly these positions. An optional argument may be undefined, but must be present. */
export function args<const Items extends readonly [z.ZodType, ...z.ZodType[]]>(...items: Items) {
  const tuple = z.tuple(items);
  return items.at(-1) instanceof z.ZodOptional ? tuple.refine((given) => given.length === items.length) : tuple;
}

export const emptyArgs = z.tuple([]);
export const voidResult = z.void().nullable();

export const flag = z.boolean();
export const finiteNumber = z.number();
export const nonNegative = z.number().min(0);
export const positive = z.number().positive();
export const fraction = between(0, 1);
export const nonNegativeInteger = z.int().min(0);
/** A slide's index or -1, which means every slide, or the position before the first one. */
export const indexOrMinusOne = z.int().min(-1);

/** The width of the slide in the page. The pixel fields next to it are relative to this width. */
export const fitWidth = between(320, 4096);
export const sourceId = boundedString(512);
export const sourceIds = list(sourceId, 10_000).min(1);
export const color = boundedString(128);
export const shortText = boundedString(256);
export const label = boundedString(1024);
export const longText = boundedString(1_000_000);
export const bodyText = boundedString(8 * MIB);
export const hugeText = boundedString(16 * MIB);
export const url = boundedString(16_384);
export const filePath = boundedString(32_768);
export const fileExtension = boundedString(32);

export const MAX_FAILURE_TEXT_LENGTH = 16_384;
export const failureText = boundedString(MAX_FAILURE_TEXT_LENGTH);

/** Base64. In some fields for pictures, this can also be a reference to a stream that the main process has admitted. */
export const encodedBytes = boundedString(192 * MIB);
export const byteArray = z.custom<Uint8Array>((value) => value instanceof Uint8Array);

export type JsonValue = string | number | boolean | null | JsonValue[] | { [key: string]: JsonValue };

export const jsonValue: z.ZodType<JsonValue> = z.lazy(() =>
  z.union([longText, finiteNumber, flag, z.null(), list(jsonValue), map(jsonValue, 100_000)]),
);
