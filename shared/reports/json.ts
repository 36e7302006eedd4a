import { orElse } from "../index.ts";

/** Nothing for what is no JSON. */
export const parsedJson = (text: string): unknown => orElse(() => JSON.parse(text), undefined);
