import { numberFormatCategory } from "../../journal/index.ts";
import { numberFormatPresets } from "./number-codes.ts";

/** The offered format that a pattern is, or is a variety of. */
export function presetOf(pattern: string): string | undefined {
  const same = numberFormatPresets.find((preset) => preset.pattern === pattern);
  if (same) return same.label;
  const category = numberFormatCategory(pattern);
  if (category === "Date") return /mmmm|dddd/i.test(pattern) ? "Long Date" : "Short Date";
  return numberFormatPresets.find((preset) => preset.label === category)?.label;
}
