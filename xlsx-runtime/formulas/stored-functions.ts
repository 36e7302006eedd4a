/** Adds and removes the prefixes that files have for functions which are newer than the file format. */
import { ARGUMENT_COUNTS } from "./argument-counts.ts";
import { markParameters, unmarkParameters } from "./parameters.ts";
import { rewriteCode } from "./segments.ts";
import { spellOutSpillOperators, withSpillOperator } from "./spills.ts";
import { spellOutThisRow } from "./table-references.ts";
import { rewriteReferences } from "./tokens.ts";

const YOUNGER = `ACOT ACOTH AGGREGATE ANCHORARRAY ARABIC ARRAYTOTEXT BASE BETA.DIST BETA.INV BINOM.DIST BINOM.DIST.RANGE
  BINOM.INV BITAND BITLSHIFT BITOR BITRSHIFT BITXOR BYCOL BYROW CEILING.MATH CEILING.PRECISE CHISQ.DIST CHISQ.DIST.RT
  CHISQ.INV CHISQ.INV.RT CHISQ.TEST CHOOSECOLS CHOOSEROWS COMBINA CONCAT CONFIDENCE.NORM CONFIDENCE.T COT COTH
  COVARIANCE.P COVARIANCE.S CSC CSCH DAYS DECIMAL DISPIMG DROP ENCODEURL ERF.PRECISE ERFC.PRECISE EXPAND EXPON.DIST
  F.DIST F.DIST.RT F.INV F.INV.RT F.TEST FILTERXML FLOOR.MATH FLOOR.PRECISE FORECAST.ETS FORECAST.ETS.CONFINT
  FORECAST.ETS.SEASONALITY FORECAST.ETS.STAT FORECAST.LINEAR FORMULATEXT GAMMA GAMMA.DIST GAMMA.INV GAMMALN.PRECISE
  GAUSS GROUPBY HSTACK HYPGEOM.DIST IFNA IFS IMAGE IMCOSH IMCOT IMCSC IMCSCH IMSEC IMSECH IMSINH IMTAN ISFORMULA
  ISOMITTED ISOWEEKNUM LAMBDA LET LOGNORM.DIST LOGNORM.INV MAKEARRAY MAP MAXIFS MINIFS MODE.MULT MODE.SNGL MUNIT
  NEGBINOM.DIST NORM.DIST NORM.INV NORM.S.DIST NORM.S.INV NUMBERVALUE PDURATION PERCENTILE.EXC PERCENTILE.INC PERCENTOF
  PERCENTRANK.EXC PERCENTRANK.INC PERMUTATIONA PHI PIVOTBY POISSON.DIST QUARTILE.EXC QUARTILE.INC RANDARRAY RANK.AVG
  RANK.EQ REDUCE REGEXEXTRACT REGEXREPLACE REGEXTEST RRI SCAN SEC SECH SEQUENCE SHEET SHEETS SINGLE SKEW.P SORTBY
  STDEV.P STDEV.S SWITCH T.DIST T.DIST.2T T.DIST.RT T.INV T.INV.2T T.TEST TAKE TEXTAFTER TEXTBEFORE TEXTJOIN TEXTSPLIT
  TOCOL TOROW TRIMRANGE UNICHAR UNICODE UNIQUE VALUETOTEXT VAR.P VAR.S VSTACK WEBSERVICE WEIBULL.DIST WRAPCOLS WRAPROWS
  XLOOKUP XMATCH XOR Z.TEST`;

const PREFIXES = new Map([
  ...YOUNGER.split(/\s+/).map((name) => [name, "_xlfn."] as const),
  ["FILTER", "_xlfn._xlws."],
  ["SORT", "_xlfn._xlws."],
]);
const CALL = /'(?:[^']|'')*'|[\p{L}_][\p{L}\p{N}_.]*(?=\()/gu;

const WORD = new RegExp(String.raw`${CALL.source}|(?<![\p{L}\p{N}_.$])(?:true|false)(?![\p{L}\p{N}_.(!:])`, "giu");
export const isKnownWord = (name: string) =>
  ARGUMENT_COUNTS.has(name) || PREFIXES.has(name) || /^(TRUE|FALSE)$/.test(name);

/** Writes the known functions of a typed formula in capitals, which shows that they were recognised. */
export function inCapitals(formula: string): string {
  const words = rewriteCode(formula, (code) =>
    code.replace(WORD, (word) => (isKnownWord(word.toUpperCase()) ? word.toUpperCase() : word)),
  );
  return rewriteReferences(words, { reference: (prefix, body) => prefix + body.toUpperCase() });
}

/** Converts a formula to the form for files: without "=", with prefixes, and without abbreviations. */
export function storedFormula(formula: string): string {
  const spelledOut = spellOutThisRow(spellOutSpillOperators(markParameters(formula.replace(/^=/, ""))));
  return rewriteCode(spelledOut, (code) =>
    code.replace(CALL, (name) => {
      // In files, DOLLAR is the function for the currency of the system.
      if (name.toUpperCase() === "RMB") return "DOLLAR";
      const prefix = PREFIXES.get(name.toUpperCase());
      return prefix ? prefix + name.toUpperCase() : name;
    }),
  );
}

/** Whether prefixes are missing. Some programs omit them, and other programs then don't recognise the functions. */
export const lacksPrefix = (stored: string) =>
  [...stored.matchAll(CALL)].some(([name]) => PREFIXES.has(name.toUpperCase()));

/** Converts a formula from a file. Only known prefixes are removed, so that `storedFormula` can restore them. */
export function shownFormula(stored: string): string {
  if (!stored.includes("_xl")) return stored;
  return rewriteCode(stored, (code) =>
    unmarkParameters(withSpillOperator(code)).replace(CALL, (name) => {
      const bare = name.replace(/^(_xlfn\.|_xlws\.)+/i, "");
      return PREFIXES.has(bare.toUpperCase()) ? bare : name;
    }),
  );
}
