/** Defined names in formulas. Some belong to one sheet, and others are reached through any: "Rate", "Data!Rate". */
import { rewriteCode } from "./segments.ts";
import { qualifierOf, sheetNameMatches, sheetPrefix } from "./tokens.ts";

const LETTER = String.raw`\p{L}\p{N}_.\\`;
const SHEET = String.raw`'(?:[^']|'')+'!|[\p{L}_][\p{L}\p{N}_.]*!`;
// A sheet in quotes that stands before anything else is passed over as a whole.
const NAMED = new RegExp(
  String.raw`(?<![${LETTER}$#!'\]])(?:(${SHEET})?([\p{L}_\\][${LETTER}?]*)(?![${LETTER}?(!'\[])|'(?:[^']|'')+'!)`,
  "gu",
);
const COLUMN = /^[A-Za-z]{1,3}$/;

/** What `meaning` leaves undefined stays as it is: it is also asked about cells, functions' words and sheets. */
export function replaceNames(
  code: string,
  meaning: (name: string, sheet: string | undefined) => string | undefined,
): string {
  return code.replace(NAMED, (token, prefix?: string, name?: string, at = 0) => {
    const isColumn = COLUMN.test(name ?? "") && (code[at + token.length] === ":" || code[at - 1] === ":");
    if (name === undefined || isColumn) return token;
    return meaning(name, prefix && qualifierOf(prefix)) ?? token;
  });
}

/** A name that only its sheet knows. */
export interface SheetOwnName {
  readonly sheetName: string;
  readonly name: string;
  readonly formula: string;
}

/** Puts the sheet before its own names, so that whoever reads the formula elsewhere knows which are meant. */
export function qualifyNames(formula: string, sheetName: string, isOwn: (name: string) => boolean): string {
  return rewriteCode(formula, (code) =>
    replaceNames(code, (name, sheet) =>
      sheet === undefined && isOwn(name) ? sheetPrefix(sheetName) + name : undefined,
    ),
  );
}

const MAX_NESTING = 8;
/** An area in brackets would be no area any more to some functions. */
const isCompound = (formula: string) => /[-+*/^&=<> ]/.test(formula.replace(/'[^']*'/g, ""));

/** For engines that know only the names of the workbook: those of sheets are spelled out, and others lose their sheet. */
export function spellOutSheetNames(
  formula: string,
  own: readonly SheetOwnName[],
  isOfWorkbook: (name: string) => boolean,
  nesting = 0,
): string {
  if (!formula.includes("!") || nesting === MAX_NESTING) return formula;
  return rewriteCode(formula, (code) =>
    replaceNames(code, (name, sheet) => {
      if (sheet === undefined) return undefined;
      const ofSheet = own.filter((one) => sheetNameMatches(sheet, one.sheetName));
      const find = (wanted: string) => ofSheet.find((one) => one.name.toLowerCase() === wanted.toLowerCase());
      const found = find(name);
      if (!found) return isOfWorkbook(name) ? name : undefined;
      const meant = qualifyNames(found.formula.replace(/^=/, ""), found.sheetName, (one) => find(one) !== undefined);
      const spelled = spellOutSheetNames(meant, own, isOfWorkbook, nesting + 1);
      return isCompound(spelled) ? `(${spelled})` : spelled;
    }),
  );
}
