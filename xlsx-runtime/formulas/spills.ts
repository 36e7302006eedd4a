/** Recognises array formulas, and the operators for spilled ranges and single values. */
import { type FormulaToken, formulaTokens, Unreadable } from "./formula-tokens.ts";
import { rewriteCode, splitFormulaText } from "./segments.ts";
import { replaceReferenceTokens } from "./tokens.ts";

const ARRAY_FUNCTIONS = `ANCHORARRAY BYCOL BYROW CHOOSECOLS CHOOSEROWS DROP EXPAND FILTER FREQUENCY GROUPBY HSTACK LAMBDA LET
  LINEST MAKEARRAY MAP MINVERSE MMULT MODE.MULT MUNIT PIVOTBY RANDARRAY REDUCE SCAN SEQUENCE SORT SORTBY TAKE TEXTSPLIT TOCOL
  TOROW TRANSPOSE TRIMRANGE UNIQUE VSTACK WRAPCOLS WRAPROWS`;
const ARRAY_CALL = new RegExp(String.raw`\b(${ARRAY_FUNCTIONS.split(/\s+/).join("|")})\(`, "i");
const OPERATOR_BEFORE = /[-+*/^&<>=]\s*$/;
const OPERATOR_AFTER = /^\s*[-+*/^&<>=%]/;

/** SUMPRODUCT always uses whole ranges, even in old programs. */
export const takesRanges = (formula: string): boolean => /\bSUMPRODUCT\(/i.test(formula);

/**
 * Whether a formula must be marked as an array formula in the file. Otherwise, it would only use a single cell of each
 * range.
 */
export function worksOnArrays(formula: string): boolean {
  let found = false;
  const isUnmarked = takesRanges(formula);
  for (const code of splitFormulaText(formula).filter((_, at) => at % 2 === 0)) {
    if (ARRAY_CALL.test(code)) return true;
    if (isUnmarked || !code.includes(":")) continue;
    replaceReferenceTokens(code, (_, token, at) => {
      const isOperand = OPERATOR_BEFORE.test(code.slice(0, at)) || OPERATOR_AFTER.test(code.slice(at + token.length));
      found ||= /:[^!]*$/.test(token) && (isOperand || token === formula);
      return token;
    });
  }
  return found;
}

const SHEET = String.raw`(?:'(?:[^']|'')+'!|[\p{L}\p{N}_.]+!)?`;
const TARGET = String.raw`${SHEET}[\p{L}_$][\p{L}\p{N}_.$]*`;
const SPILLED = new RegExp(`(${TARGET})#|'(?:[^']|'')*'`, "giu");
/** This excludes the signs of tables and errors, as in Sales[#All] and #REF!, which are more frequent. */
const HAS_SPILLED = /[\p{L}\p{N}_]#/u;
const ANCHOR_CALL = new RegExp(String.raw`_xlfn\.ANCHORARRAY\((${TARGET})\)`, "gu");
const SINGLE_CALL = new RegExp(String.raw`_xlfn\.SINGLE\((${TARGET}(?::[$A-Z\d]+)?)\)`, "giu");

/** Replaces the operators in A1# and @A1:A9 by functions, for files and for the engine. */
export function spellOutSpillOperators(formula: string): string {
  const signed = spellOutSingleSigns(formula);
  if (!HAS_SPILLED.test(signed)) return signed;
  return rewriteCode(signed, (code) =>
    code.replace(SPILLED, (token, spilled?: string) => (spilled ? `ANCHORARRAY(${spilled})` : token)),
  );
}

const SIGN = /(?<!\[)@/;

function spellOutSingleSigns(formula: string): string {
  if (!SIGN.test(formula)) return formula;
  const tokens = readableTokens(formula);
  const isSign = (at: number, sign: string) => tokens[at]?.kind === "sign" && tokens[at]?.text === sign;
  const inserted: (readonly [at: number, text: string])[] = [];
  for (const [first, { at }] of tokens.entries()) {
    if (!isSign(first, "@")) continue;
    let last = first;
    do {
      last++;
      let depth = 0;
      if (isSign(last + 1, "(") && tokens[last]?.kind === "word") last++;
      do {
        if (isSign(last, "(")) depth++;
        if (isSign(last, ")")) depth--;
      } while (depth > 0 && ++last < tokens.length);
    } while (isSign(last + 1, ":") && ++last);
    const end = tokens[last];
    if (end) inserted.push([at, "SINGLE("], [end.at + end.text.length, ")"]);
  }
  let [spelledOut, from] = ["", 0];
  for (const [at, text] of inserted.sort(([one], [other]) => one - other)) {
    spelledOut += formula.slice(from, at) + text;
    from = text === ")" ? at : at + 1;
  }
  return spelledOut + formula.slice(from);
}

function readableTokens(formula: string): readonly FormulaToken[] {
  try {
    return formulaTokens(formula);
  } catch (error) {
    if (error instanceof Unreadable) return [];
    throw error;
  }
}

export const withSpillOperator = (code: string) => code.replace(ANCHOR_CALL, "$1#").replace(SINGLE_CALL, "@$1");
