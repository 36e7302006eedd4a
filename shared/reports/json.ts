import { orElse } from "../index.ts";

/** The parsed text, or undefined if it isn't valid JSON. */
export const parsedJson = (text: string): unknown => orElse(() => JSON.parse(text), undefined);
