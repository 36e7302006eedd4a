export { isOneOf } from "./choices.ts";
export { CodedError, errorCode, errorMessage } from "./errors.ts";
export { LruCache } from "./lru-cache.ts";
export { getOrCreate } from "./memo.ts";
export { clamp, maxOf, minOf, roundTo, sumOf } from "./numbers.ts";
export { escapeRegExp } from "./patterns.ts";
export { compact, deepCopy, isPlainRecord, isRecord, mapValues } from "./records.ts";
export { ANGLE_UNITS_PER_DEGREE, EMU_PER_PT, EMU_PER_PX } from "./units.ts";
