/** The workbook's names in formulas: what they stand for takes their place. */
import type { DefinedName } from "../../../../shared/workbook/index.ts";
import { splitFormulaText } from "../../../../xlsx-runtime/formulas/index.ts";

/** Names may stand for others, and a wrong one for itself. */
const MAX_DEPTH = 8;
const REFERENCE = /^(?:'(?:[^']|'')+'!|[\p{L}_][\p{L}\p{N}_.]*!)?\$?[A-Z]*\$?\d*(?::\$?[A-Z]*\$?\d*)?$/iu;
/** A sheet's name in quotes is passed over, and so are functions, sheets and parts of references. */
const WORD = /'(?:[^']|'')*'|(?<![\p{L}\p{N}_.!$:])[\p{L}_\\][\p{L}\p{N}_.?]*(?![\p{L}\p{N}_.?(!:])/gu;

export class FormulaNames {
  readonly #formulas = new Map<string, string>();

  /** `sheets` are the names of all sheets in their order: some names belong to one alone. */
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
