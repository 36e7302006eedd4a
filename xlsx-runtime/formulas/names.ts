/**
 * Finds and replaces defined names in formulas. A name belongs to the workbook or to one sheet, as in "Rate" and
 * "Data!Rate".
 */
import { getOrCreate } from "../../shared/index.ts";
import type { CellPosition } from "../../shared/workbook/index.ts";
import { meaningForCell } from "./rewrite.ts";
import { rewriteCode } from "./segments.ts";
import { isColumn, qualifierOf, sheetPrefix } from "./tokens.ts";

const LETTER = String.raw`\p{L}\p{N}_.\\`;
const SHEET = String.raw`'(?:[^']|'')+'!|[\p{L}_][\p{L}\p{N}_.]*!`;
// The quoted name of a sheet is skipped completely, unless it belongs to a defined name.
const NAMED = new RegExp(
  String.raw`(?<![${LETTER}$#!'\]])(?:(${SHEET})?([\p{L}_\\][${LETTER}?]*)(?![${LETTER}$?!'\[])|'(?:[^']|'')+'!)`,
  "gu",
);

/**
 * Replaces names by the result of `meaning`, which is also called for cells, functions and sheets. If it returns
 * undefined, the name isn't changed.
 */
function replaceNames(
  code: string,
  meaning: (name: string, sheet: string | undefined, isCalled: boolean) => string | undefined,
): string {
  return code.replace(NAMED, (token, prefix?: string, name?: string, at = 0) => {
    if (name === undefined || isColumn(name, code, at, at + token.length)) return token;
    return meaning(name, prefix && qualifierOf(prefix), code[at + token.length] === "(") ?? token;
  });
}

const LAMBDA = /^=?LAMBDA\(/i;

/**
 * Whether a name is replaced. Before a bracket, it has to be a custom function: a name "Rate" has nothing to do with
 * the function RATE(...).
 */
const isMeant = (meaning: string | undefined, isCalled: boolean): meaning is string =>
  meaning !== undefined && (!isCalled || LAMBDA.test(meaning));

/** A defined name whose scope is one sheet. */
export interface SheetOwnName {
  readonly sheetName: string;
  readonly name: string;
  readonly formula: string;
}

/**
 * Adds the sheet to the names that belong to it, so that the formula is also valid on other sheets. `meaningOf` returns
 * the formula of a name.
 */
export function qualifyNames(
  formula: string,
  sheetName: string,
  meaningOf: (name: string) => string | undefined,
): string {
  return rewriteCode(formula, (code) =>
    replaceNames(code, (name, sheet, isCalled) =>
      sheet === undefined && isMeant(meaningOf(name), isCalled) ? sheetPrefix(sheetName) + name : undefined,
    ),
  );
}

const MAX_NESTING = 8;
/**
 * Adds brackets around the formula of a name, except for a single reference, since some functions don't support one in
 * brackets.
 */
const inPlaceOfName = (formula: string) =>
  !LAMBDA.test(formula) && /[-+*/^&=<> ]/.test(formula.replace(/'[^']*'/g, "")) ? `(${formula})` : formula;

const bySheets = new WeakMap<readonly SheetOwnName[], ReadonlyMap<string, SheetOwnName>>();
const keyOf = (sheet: string, name: string) => `${sheet.toLowerCase()}!${name.toLowerCase()}`;

/** The names by sheet and name. The map is cached, since the formulas of a long list look up the same few. */
const findIn = (names: readonly SheetOwnName[]) =>
  getOrCreate(bySheets, names, () => new Map(names.map((one) => [keyOf(one.sheetName, one.name), one])));

/**
 * For engines that only support names of the workbook. Names of sheets are replaced by their meaning, and the sheet is
 * removed from the others.
 */
export function spellOutSheetNames(
  formula: string,
  own: readonly SheetOwnName[],
  isOfWorkbook: (name: string) => boolean,
  place?: CellPosition,
  nesting = 0,
): string {
  if (!formula.includes("!") || nesting === MAX_NESTING) return formula;
  return rewriteCode(formula, (code) =>
    replaceNames(code, (name, sheet, isCalled) => {
      if (sheet === undefined) return undefined;
      const names = findIn(own);
      const found = names.get(keyOf(sheet, name));
      if (!found || !isMeant(found.formula, isCalled)) return isOfWorkbook(name) ? name : undefined;
      const meant = qualifyNames(
        (place ? meaningForCell(found.formula, place) : found.formula).replace(/^=/, ""),
        sheet,
        (one) => names.get(keyOf(sheet, one))?.formula,
      );
      return inPlaceOfName(spellOutSheetNames(meant, own, isOfWorkbook, place, nesting + 1));
    }),
  );
}

/**
 * For engines that don't support names. Names within the meaning of a name belong to its own sheet or the workbook, not
 * to the sheet of the formula. `place` is the formula's cell, which determines the visible names.
 */
export function spellOutNames(
  formula: string,
  sheetName: string,
  own: readonly SheetOwnName[],
  ofWorkbook: ReadonlyMap<string, string>,
  place?: CellPosition,
): string {
  if (own.length === 0 && ofWorkbook.size === 0) return formula;
  const meaningOf = (name: string) => {
    const meaning = ofWorkbook.get(name.toLowerCase());
    return meaning && place ? meaningForCell(meaning, place) : meaning;
  };
  const spellOut = (text: string, nesting: number): string =>
    nesting === MAX_NESTING
      ? text
      : rewriteCode(
          spellOutSheetNames(text, own, (name) => meaningOf(name) !== undefined, place),
          (code) =>
            replaceNames(code, (name, sheet, isCalled) => {
              const meaning = sheet === undefined ? meaningOf(name) : undefined;
              return isMeant(meaning, isCalled)
                ? inPlaceOfName(spellOut(meaning.replace(/^=/, ""), nesting + 1))
                : undefined;
            }),
        );
  const names = findIn(own);
  return spellOut(
    qualifyNames(formula, sheetName, (name) => names.get(keyOf(sheetName, name))?.formula),
    0,
  );
}
