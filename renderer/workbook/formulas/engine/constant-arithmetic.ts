const WORD = /[\p{L}_][\p{L}\p{N}_.]*(\s*\()?/gu;

/** Whether a formula has nothing but cells, numbers, truth values and operators. Its errors are its own then. */
export function isConstantArithmetic(formula: string): boolean {
  const bare = formula
    .replace(/^=/, "")
    .replace(/"(?:[^"]|"")*"/g, '""')
    .replaceAll("$", "");
  if (/[[{#]/.test(bare)) return false;
  const local = bare.replace(/'(?:[^']|'')*'!|[\p{L}\p{N}_.]+!/gu, "").replace(/\d+(?:\.\d*)?E[+-]?\d+/gi, "0");
  return [...local.matchAll(WORD)].every(([word, call]) => !call && /^(?:[A-Z]{1,3}\d+|TRUE|FALSE)$/i.test(word));
}
