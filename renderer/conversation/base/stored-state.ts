import type { z } from "zod";
import { create } from "zustand";

/**
 * A small store that survives a reload. An unreadable value is replaced by `initial`. Without access to storage,
 * changes last as long as the page.
 */
export function storedState<Value>(
  key: string,
  schema: z.ZodType<Value>,
  initial: Value,
  storage: "localStorage" | "sessionStorage" = "localStorage",
) {
  const store = create<Value>(() => {
    try {
      const stored = window[storage].getItem(key);
      // Most values are missing at the first start, and must not be parsed: a syntax error makes the browser parse the
      // whole script again.
      return stored === null ? initial : schema.parse(JSON.parse(stored));
    } catch {
      return initial;
    }
  });
  store.subscribe((value) => {
    try {
      window[storage].setItem(key, JSON.stringify(value));
    } catch {
      // Without access to storage, the value lasts as long as the page.
    }
  });
  return store;
}
