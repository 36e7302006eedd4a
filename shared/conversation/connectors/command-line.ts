/** Splits a command line, which people often paste into the field for the program alone. */

const WORD = /(?:"[^"]*"|'[^']*'|[^\s"'])+/g;
/** A blank may be part of a path. Followed by one of these characters, it begins another path or an option. */
const NEXT_ARGUMENT = /\s+(?=[-/~"']|[a-z]:[\\/])/i;

/** Splits a text into arguments. Backslashes are kept, since Windows has them in its paths. */
export function splitArgumentText(text: string): string[] {
  const words = text.match(WORD) ?? [];
  return words.map((word) => word.replace(/"([^"]*)"|'([^']*)'/g, "$1$2")).filter(Boolean);
}

/** Separates the program from its arguments. */
export function splitCommandLine(line: string): { readonly command: string; readonly args: string[] } {
  const text = line.trim();
  const isPath = /^[^\s"']*[\\/]/.test(text);
  const end = isPath ? text.search(NEXT_ARGUMENT) : 0;
  if (end < 0) return { command: text, args: [] };
  const [first = "", ...args] = splitArgumentText(text.slice(end));
  return isPath ? { command: text.slice(0, end), args: [first, ...args] } : { command: first, args };
}
