/** Tells figures from words. */

/**
 * Matches numbers without words. Struck-out ones (~~) don't count: each stands above its replacement, in the same row.
 * Nor do dates that go on in the next line, such as 2026-09-.
 */
export const FIGURE = /^[^\p{L}~]*\d[^\p{L}~]*(?<!\b\d{4}[-/](?:\d\d?[-/])?)$/u;

/** Matches a year, which may be a heading. */
export const YEAR = /^(?:19|20)\d\d\D?$/;

/** Matches the digits of an amount with its signs, and no unit. */
const AMOUNT = /^[-−(]?[\d,.]+[)%]?$/;
const GROUPED = /\d,\d{3}/;

/** Matches 1.2, (a) or 第三条 in front of a clause. */
const CLAUSE_NUMBER =
  /^(?:[(（]?[\dA-Za-z]{1,3}[)）.、]|\d+(?:\.\d+)+\.?|第.{1,4}[条章款]|(?:Article|Clause|Section) \S+)$/;

export function isClauseNumber(text: string): boolean {
  return CLAUSE_NUMBER.test(text.trim());
}

export function isAmount(text: string): boolean {
  return AMOUNT.test(text.trim());
}

/**
 * Whether texts that follow each other are an amount each. Where thousands have commas, a space isn't part of a number,
 * however narrow it is.
 */
export function areAmounts(texts: readonly string[]): boolean {
  return texts.every(isAmount) && texts.some((text) => GROUPED.test(text));
}
