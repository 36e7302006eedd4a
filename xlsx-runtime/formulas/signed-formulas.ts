/** Recognises formulas that begin with a plus or minus sign. People type these because the number pad has no "=". */
import { correctFormula, type FormulaFault, formulaFault } from "./form.ts";
import { splitFormulaText } from "./segments.ts";
import { isKnownWord } from "./stored-functions.ts";
import { rewriteReferences } from "./tokens.ts";

/** Excludes durations such as -1:30, which would also be a reference to rows. */
const SIGNED = /^[-+＋－](?!\s*\d+[:：]\d)/;
/** Matches numbers that aren't amounts: area codes with a leading zero, and numbers with too many digits. */
const CODE = /(?<![\d.])0\d|\d{16}/;
/**
 * Matches phone numbers such as +86-138-0013-8000, +86-10-62345678, +852-2345-6789 and +1-800-555-0199, with or without
 * an extension.
 */
const PHONE = /^\+(?:[17]|[2-9]\d{1,2})(?:(?:-\d{1,4})?-\d{7,11}|-\d{1,4}-\d{3,4}-\d{4}|-\d{4}-\d{4})(?:-\d{1,5})?$/;
const NUMBER = /(?<![\p{L}\p{N}_.])(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?(?![\p{L}\p{N}_.])/giu;
const WORD = /([\p{L}\p{N}_.\\]+)\s*(\(?)/gu;
/** The errors that a text with references can have and still be intended as a formula. */
const SLIPS: readonly (FormulaFault["kind"] | undefined)[] = [
  undefined,
  "missing",
  "too many",
  "no value",
  "ends early",
  "few arguments",
  "many arguments",
];

/**
 * Returns the formula with "=". It may contain an error. Undefined for texts that aren't formulas, such as -待定 or a
 * phone number. `isName` says whether a word is a defined name.
 */
export function signedFormula(text: string, isName: (word: string) => boolean): string | undefined {
  const written = text.trim();
  if (!SIGNED.test(written)) return undefined;
  const formula = correctFormula(`=${written}`);
  const kind = formulaFault(formula)?.kind;
  let names = 0;
  const rest = rewriteReferences(formula, {
    reference() {
      names++;
      return "0";
    },
  });
  const segments = splitFormulaText(rest);
  for (const [at, code] of segments.entries()) {
    if (at % 2 === 1) continue;
    for (const [, word = "", bracket] of code.replace(NUMBER, "").matchAll(WORD)) {
      const isFunction = bracket || /^(true|false)$/i.test(word);
      // Columns of tables only occur in formulas with a function. Otherwise, brackets as in -附件[2] are probably a part
      // of the text.
      const isTable = names > 0 && code.endsWith(word) && segments[at + 1]?.startsWith("[");
      if (!(isFunction ? isKnownWord(word.toUpperCase()) : isTable || isName(word))) return undefined;
      names++;
    }
  }
  if (names > 0) return SLIPS.includes(kind) ? formula : undefined;
  const isNumber = kind === undefined && !/["']/.test(formula) && !CODE.test(formula);
  return isNumber && !PHONE.test(formula.replace(/[=()\s]/g, "")) ? formula : undefined;
}
