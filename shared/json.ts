import { orElse } from "./errors.ts";

/** The parsed value, or undefined if the text isn't valid JSON. */
export function parsedJson(text: string): unknown {
  return orElse(() => JSON.parse(text), undefined);
}
