/** Converts the characters of symbol fonts, which look different from the typed letters. */
export { dingbatLikeness } from "./dingbats.ts";
export { DINGBAT_FONT_RE, isPictogramFont, SYMBOL_FONT_RE } from "./pictogram-fonts.ts";
export { SYMBOL_AREA_START, symbolRunText } from "./symbol-font.ts";
