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
      return schema.parse(JSON.parse(window[storage].getItem(key) ?? ""));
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
