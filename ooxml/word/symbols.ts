import { dingbatLikeness, SYMBOL_FONT_RE, symbolRunText } from "../symbols/portable.ts";

/** Converts characters of symbol fonts to the ones that they display: þ in Wingdings is a checked box. */
export function asShown(text: string, font: string | undefined): string {
  if (!font) return text;
  if (SYMBOL_FONT_RE.test(font)) return text.replace(/[!-\xff\uf021-\uf0ff]+/g, symbolRunText);
  return text.replace(/[!-\xff\uf021-\uf0ff]/g, (char) => dingbatLikeness(font, char) ?? char);
}
