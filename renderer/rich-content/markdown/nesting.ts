/** Nobody means more, but a model that repeats itself writes thousands, on which the parser takes minutes. */
const MAX_NESTED = 100;
const MARK = /[ \t]*(?:>|[-+*][ \t]|\d{1,9}[.)][ \t]|\[\^[^\]\s]+\]:)/.source;
const ENDLESS = new RegExp(`^(?![-*_ \\t]*$)((?:${MARK}){${MAX_NESTED}})(?=${MARK})`, "gm");

/** What the last mark of such a line ends with, and what looks like it and is none. */
const HARMLESS: Readonly<Record<string, string>> = { " ": "\u00a0", "\t": "\u00a0", ">": "›", ":": "：" };

/**
 * Ends the quotes and lists that one line opens within each other, and the pictures within a paragraph. The text keeps
 * its length, so that offsets hold.
 */
export function withoutEndlessNesting(text: string): string {
  const flat = text.replace(ENDLESS, (marks) => marks.slice(0, -1) + HARMLESS[marks.slice(-1)]);
  let depth = 0;
  return flat.replace(/!\[|\]|\n\s*\n/g, (mark) => {
    if (mark === "![") return ++depth > MAX_NESTED ? "!［" : mark;
    depth = mark === "]" ? Math.max(0, depth - 1) : 0;
    return mark;
  });
}
