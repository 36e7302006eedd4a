/** Matches the literal texts and the bracketed parts of a number format. */
const SET_APART = /("[^"]*"|\\.|[_*].|\[[^\]]*\])/;
/** Matches a language mark. F400 and F800 are left out, since they mean times and dates in the system's format. */
const MARK = /^\[\$([^\]-]*)-(?!F[48]00)[^\]]*\]$/i;
/**
 * Matches codes whose result depends on the language: calendars, names of months and days, and AM and PM. "General" and
 * exponents also match, and are removed before.
 */
const SAYS_IN_WORDS = /[ydageb]|m{3}|上午/i;
const NUMBER_CODES = /General|G\/通用格式|E[+-]/gi;

/**
 * Removes languages from the number formats. A mark such as [$€-407] has a currency sign and a language, which is only
 * needed for dates. Numbers are written the same way in all languages: next to ¥52,306.93, readers would take €
 * 17.485,78 for seventeen.
 */
export function withCommonDigits(pattern: string): string {
  if (!pattern.includes("[$")) return pattern;
  const sections: string[][] = [[]];
  for (const [at, part] of pattern.split(SET_APART).entries()) {
    const [first = "", ...others] = at % 2 === 1 ? [part] : part.split(";");
    sections.at(-1)?.push(first);
    for (const other of others) sections.push([other]);
  }
  return sections.map(sectionWithCommonDigits).join(";");
}

function sectionWithCommonDigits(parts: readonly string[]): string {
  const codes = parts.filter((part) => !SET_APART.test(part)).join(" ");
  if (SAYS_IN_WORDS.test(codes.replace(NUMBER_CODES, ""))) return parts.join("");
  return parts.map((part) => part.replace(MARK, (_, sign: string) => (sign ? `[$${sign}]` : ""))).join("");
}
