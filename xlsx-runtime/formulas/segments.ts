const SPECIAL = /'(?:[^']|'')*'|"(?:[^"]|"")*"(?!")|\[/g;
const ENDS_A_NAME = /[\p{L}\p{N}_.]/u;

/**
 * The segments of a formula. Those with an even index are code, and the others are quoted texts and structured
 * references, which are never changed.
 */
export function splitFormulaText(formula: string): string[] {
  const segments: string[] = [];
  let from = 0;
  SPECIAL.lastIndex = 0;
  for (let match = SPECIAL.exec(formula); match; match = SPECIAL.exec(formula)) {
    const { index } = match;
    const end = match[0] === "[" ? structuredEnd(formula, index) : match[0][0] === '"' ? SPECIAL.lastIndex : undefined;
    if (end === undefined) continue;
    segments.push(formula.slice(from, index), formula.slice(index, end));
    from = end;
    SPECIAL.lastIndex = end;
  }
  segments.push(formula.slice(from));
  return segments;
}

function structuredEnd(formula: string, start: number): number | undefined {
  const opens =
    ENDS_A_NAME.test(formula[start - 1] ?? "") || formula.startsWith("[@", start) || formula.startsWith("[[#", start);
  for (let at = start, depth = 0; opens && at < formula.length; at++) {
    // Within the brackets, an apostrophe escapes the next character.
    if (formula[at] === "'") at++;
    else if (formula[at] === "[") depth++;
    else if (formula[at] === "]" && --depth === 0) return at + 1;
  }
  return undefined;
}

export function rewriteCode(formula: string, rewrite: (code: string) => string): string {
  if (!formula.includes('"') && !formula.includes("[")) return rewrite(formula);
  return splitFormulaText(formula)
    .map((segment, at) => (at % 2 === 0 ? rewrite(segment) : segment))
    .join("");
}

const OTHER_WORKBOOK = /(?<![\p{L}\p{N}_.\]])\[\d+\][^\]]*!/u;

/** Whether a formula refers to another workbook, as in "[1]Data!A1", "'[1]My Data'!A1" and "[1]!Rate". */
export function readsOtherWorkbooks(formula: string): boolean {
  return (
    formula.includes("[") && splitFormulaText(formula).some((code, at) => at % 2 === 0 && OTHER_WORKBOOK.test(code))
  );
}
