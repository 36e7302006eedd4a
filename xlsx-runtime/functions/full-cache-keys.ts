import { FORMULA_REF_TO_ARRAY_CACHE } from "@univerjs/engine-formula";

/** The class of the engine's caches for parsed formulas, range values and texts. */
interface Memory {
  _hash(key: string): string;
}

/**
 * Uses full keys in the engine's caches. The engine replaces long keys by a hash, which may be the same for different
 * keys. With thousands of records, a formula would sometimes get the value of another one.
 */
export function keepFullCacheKeys(): void {
  const memory = Object.getPrototypeOf(FORMULA_REF_TO_ARRAY_CACHE) as Memory;
  if (!memory._hash) throw new Error("The engine remembers things in another way");
  memory._hash = (key) => key;
}
