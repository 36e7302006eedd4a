import { parseDate, parseValue } from "numfmt";
import { isDotted, narrowText } from "./chinese-dates.ts";
import { readTypedNumber } from "./typed-numbers.ts";

/** The number for which a formula takes a text. It is the same as when the text is typed into a cell. */
export function numberInText(text: string): number | undefined {
  if (isDotted(text)) return undefined;
  const narrow = narrowText(text);
  const value = readTypedNumber(narrow, new Date().getFullYear())?.value ?? parseValue(narrow)?.value;
  return typeof value === "number" ? value : undefined;
}

/** The day that a text means, counted from 1900, with its time. */
export function dayInText(text: string): number | undefined {
  const value = isDotted(text) ? undefined : parseDate(narrowText(text))?.value;
  return typeof value === "number" ? value : undefined;
}
