/** Converts the characters of symbol fonts, which look different from the typed letters. */
export { asShown, dingbatLikeness, SYMBOL_AREA_START, symbolRunText } from "./as-shown.ts";
export { signsOf } from "./encodings.ts";
export { DINGBAT_FONT_RE, isPictogramFont, SYMBOL_FONT_RE } from "./pictogram-fonts.ts";
