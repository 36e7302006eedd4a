/** Converts text in symbol fonts to the characters that people see: þ in Wingdings is a checked box. */
import { signsOf } from "./encodings.ts";
import { SYMBOL_FONT_RE } from "./pictogram-fonts.ts";

/** The beginning of the private-use area in which characters of symbol fonts are also stored. */
export const SYMBOL_AREA_START = 0xf000;
/** Matches the characters that have a sign. No-break spaces stay spaces in every font. */
const CODES = /[!-~\xa1-\xff\uf021-\uf0ff]/g;
/** Replaces a sign that has no similar character. */
const OTHER_MARK = "•";

/** Text in other fonts is returned as it is. */
export function asShown(text: string, family: string | undefined): string {
  const signs = family ? signsOf(family) : undefined;
  return signs ? text.replace(CODES, (char) => signs.get(codeOf(char)) ?? OTHER_MARK) : text;
}

/** Converts text in the font Symbol. Unused codes stay as they are. */
export function symbolRunText(text: string): string {
  const signs = signsOf("Symbol");
  return text.replace(CODES, (char) => signs?.get(codeOf(char)) ?? char);
}

/**
 * The character that is similar to one of a dingbat font, given by its code or its place in the private-use area.
 * Undefined for other fonts.
 */
export function dingbatLikeness(family: string, char: string): string | undefined {
  const signs = SYMBOL_FONT_RE.test(family) ? undefined : signsOf(family);
  return signs && (signs.get(codeOf(char)) ?? OTHER_MARK);
}

function codeOf(char: string): number {
  return char.charCodeAt(0) % SYMBOL_AREA_START;
}
