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
