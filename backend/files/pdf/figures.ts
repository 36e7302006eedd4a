/** Tells figures from words. */

/**
 * Matches text with digits, but without words. Struck-out numbers (~~) don't match, since each is above its replacement
 * in the same row. Dates that continue in the next line, such as 2026-09-, don't match either.
 */
export const FIGURE = /^[^\p{L}~]*\d[^\p{L}~]*(?<!\b\d{4}[-/](?:\d\d?[-/])?)$/u;

/** Matches a complete amount or date, or a short number. If a figure is below it, that one belongs to the next row. */
export const WHOLE_FIGURE = /^(?:\D*\d[\d,]*\.\d\d|\d{4}([-/.])\d\d\1\d\d|\d{1,3})$/;

/** Matches a year, which may be a heading. */
export const YEAR = /^(?:19|20)\d\d\D?$/;

/** Matches the digits of an amount with its signs, but without a unit. */
const AMOUNT = /^[-−(]?[\d,.]+[)%]?$/;
const GROUPED = /\d,\d{3}/;

/** Matches the number of a clause, such as 1.2, (a), （二）, 三.1 or 第三条. */
const CLAUSE_NUMBER =
  /^(?:[(（]?(?:[\dA-Za-z]{1,3}|[一二三四五六七八九十]{1,3})[)）.、]|(?:\d+|[一二三四五六七八九十]{1,3})(?:\.\d+)+\.?|第.{1,4}[条章款]|(?:Article|Clause|Section) \S+)$/;

export function isClauseNumber(text: string): boolean {
  return CLAUSE_NUMBER.test(text.trim());
}

export function isAmount(text: string): boolean {
  return AMOUNT.test(text.trim());
}

/**
 * Whether consecutive texts are separate amounts. If thousands are separated by commas, a space can't be part of a
 * number, however narrow it is.
 */
export function areAmounts(texts: readonly string[]): boolean {
  return texts.every(isAmount) && texts.some((text) => GROUPED.test(text));
}
