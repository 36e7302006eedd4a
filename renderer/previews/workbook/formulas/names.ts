/** Replaces defined names in formulas by their meaning. */
import type { DefinedName } from "../../../../shared/workbook/index.ts";
import { splitFormulaText } from "../../../../xlsx-runtime/formulas/index.ts";

/** The maximum nesting of names. An invalid name may refer to itself. */
const MAX_DEPTH = 8;
const REFERENCE = /^(?:'(?:[^']|'')+'!|[\p{L}_][\p{L}\p{N}_.]*!)?\$?[A-Z]*\$?\d*(?::\$?[A-Z]*\$?\d*)?$/iu;
/** Matches words that may be names. Quoted sheet names, functions, sheets and parts of references are skipped. */
const WORD = /'(?:[^']|'')*'|(?<![\p{L}\p{N}_.!$:])[\p{L}_\\][\p{L}\p{N}_.?]*(?![\p{L}\p{N}_.?(!:])/gu;

export class FormulaNames {
  readonly #formulas = new Map<string, string>();

  /** `sheets` has the names of all sheets in their order, since a name may belong to a single sheet. */
  constructor(names: readonly DefinedName[], sheets: readonly string[]) {
    for (const { name, formula, sheetIndex } of names)
      this.#formulas.set(keyOf(name, sheetIndex === undefined ? undefined : sheets[sheetIndex]), formula);
  }

  resolve(formula: string, sheet: string, depth = 0): string {
    if (this.#formulas.size === 0 || depth > MAX_DEPTH) return formula;
    return splitFormulaText(formula)
      .map((part, at) => (at % 2 === 0 ? part.replace(WORD, (word) => this.#meaningOf(word, sheet, depth)) : part))
      .join("");
  }

  #meaningOf(word: string, sheet: string, depth: number): string {
    const meaning = this.#formulas.get(keyOf(word, sheet)) ?? this.#formulas.get(keyOf(word));
    if (meaning === undefined) return word;
    return REFERENCE.test(meaning) ? meaning : `(${this.resolve(meaning, sheet, depth + 1)})`;
  }
}

const keyOf = (name: string, sheet = "") => `${sheet.toLowerCase()}!${name.toLowerCase()}`;
