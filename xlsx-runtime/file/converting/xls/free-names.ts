/**
 * Renames defined names such as TAX2010, which are cell addresses in the larger sheets of newer files. As in other
 * programs, they get an underscore as prefix.
 */
import { parseArea } from "../../../../shared/workbook/index.ts";
import { splitFormulaText } from "../../../formulas/index.ts";

const PLACE = /^[A-Z]{1,3}\d{1,7}$/i;
/** The pattern of names in formulas. It skips the names of sheets. */
const WORD = /'(?:[^']|'')*'|(?<![\p{L}\p{N}_.$\\])[A-Z]{1,3}\d{1,7}(?![\p{L}\p{N}_.(!])/giu;

export const freeName = (name: string) => (PLACE.test(name) && parseArea(name) ? `_${name}` : name);

/** Replaces these names in formulas. They can't be references, since old sheets have fewer columns. */
export function nameFreer(names: readonly string[]): (formula: string) => string {
  const taken = new Set(names.filter((name) => freeName(name) !== name).map((name) => name.toUpperCase()));
  if (taken.size === 0) return (formula) => formula;
  return (formula) =>
    splitFormulaText(formula)
      .map((piece, at) =>
        at % 2 === 0 ? piece.replace(WORD, (word) => (taken.has(word.toUpperCase()) ? `_${word}` : word)) : piece,
      )
      .join("");
}
