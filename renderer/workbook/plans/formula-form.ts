import { splitFormulaText } from "../../../xlsx-runtime/formulas/index.ts";

const CLOSERS: Readonly<Record<string, string>> = { "(": ")", "{": "}" };

/**
 * Why a formula can't be one. Spreadsheet programs refuse a whole file over it, and the grid would keep it without a word.
 */
export function formulaObjection(formula: string): string | undefined {
  const open: string[] = [];
  for (const [at, segment] of splitFormulaText(formula).entries()) {
    // Texts and structured references are whole, or they would not stand apart.
    if (at % 2 === 1) continue;
    const code = segment.replace(/'(?:[^']|'')*'/g, "");
    if (code.includes('"')) return "a text in it is not closed";
    for (const character of code) {
      if (CLOSERS[character]) open.push(CLOSERS[character]);
      else if (/[)}]/.test(character) && open.pop() !== character) return `it has a "${character}" too many`;
    }
  }
  if (open.length > 0) return `a "${open.at(-1)}" is missing`;
  return /(^=|[-+*/^&=<>,(])\s*$/.test(formula) ? "it ends too early" : undefined;
}
