import type { z } from "zod";
import { create } from "zustand";

/** A small store that outlives the page. What is unreadable gives way to `initial`, and storage may be denied. */
export function storedState<Value>(
  key: string,
  schema: z.ZodType<Value>,
  initial: Value,
  storage: "localStorage" | "sessionStorage" = "localStorage",
) {
  const store = create<Value>(() => {
    try {
      const stored = window[storage].getItem(key);
      // Most are absent at a first start, and a syntax error has the browser parse the whole script again.
      return stored === null ? initial : schema.parse(JSON.parse(stored));
    } catch {
      return initial;
    }
  });
  store.subscribe((value) => {
    try {
      window[storage].setItem(key, JSON.stringify(value));
    } catch {
      // It then lasts as long as the page.
    }
  });
  return store;
}
