/** The methods of a script's texts. */
import type { Budget } from "../language/budget.ts";
import { toNumber, toOptionalNumber, toText } from "../language/conversions.ts";
import type { Value } from "../language/values.ts";

const RECASE_WORK = 8;

/** A method of texts. Its caller has already counted the reading of the text once. */
type TextMethod = (text: string, args: Value[], budget: Budget) => Value;

const searching =
  (name: "includes" | "startsWith" | "endsWith" | "indexOf"): TextMethod =>
  (text, [wanted], budget) =>
    text[name](needle(text, wanted, budget));

const cutting =
  (name: "slice" | "substring"): TextMethod =>
  (text, [start, end], budget) =>
    text[name](toNumber(start ?? 0, budget), toOptionalNumber(end, budget));

/** Changes the case of a text. This is slow beyond ASCII, and a letter can become three. */
const recasing =
  (name: "toLowerCase" | "toUpperCase"): TextMethod =>
  (text, _, budget) => {
    budget.spend(RECASE_WORK * text.length);
    return text[name]();
  };

export const TEXT_METHODS: ReadonlyMap<string, TextMethod> = new Map(
  Object.entries<TextMethod>({
    includes: searching("includes"),
    startsWith: searching("startsWith"),
    endsWith: searching("endsWith"),
    indexOf: searching("indexOf"),
    toLowerCase: recasing("toLowerCase"),
    toUpperCase: recasing("toUpperCase"),
    trim: (text) => text.trim(),
    slice: cutting("slice"),
    substring: cutting("substring"),
    split(text, [separator, limit], budget) {
      if (separator === undefined) return [text];
      budget.spendOnItems(text.length);
      return text.split(needle(text, separator, budget), toOptionalNumber(limit, budget));
    },
  }),
);

/**
 * The text to search for. In the worst case, a search compares all of it at every position, though several characters
 * at a time.
 */
function needle(text: string, wanted: Value, budget: Budget): string {
  const sought = toText(wanted, budget);
  budget.spend((Math.max(0, text.length - sought.length) * sought.length) / 8);
  return sought;
}
