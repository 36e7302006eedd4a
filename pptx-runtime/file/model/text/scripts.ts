/** Finds out the writing system of a text, a language tag or a character set. */
import type { FontScriptHint } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";

/** Matches a text with at least one East Asian character. */
export const CJK_RE =
  /[\u1100-\u11FF\u2E80-\u303E\u3041-\u33FF\u3400-\u9FFF\uA960-\uA97F\uAC00-\uD7A3\uF900-\uFAFF\uFE30-\uFE4F\uFF00-\uFFEF]/;

/** Matches a text with at least one character of a complex script. */
export const CS_RE =
  /[\u0590-\u07BF\u08A0-\u08FF\u0900-\u0DFF\u0E00-\u0EFF\u1000-\u109F\u1780-\u17FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;

/** Matches a text that, apart from white space, consists only of the private characters of symbol fonts. */
export const SYMBOL_TEXT_RE = /^\s*[\uF000-\uF0FF][\s\uF000-\uF0FF]*$/;

const CHARSET_SCRIPT: ReadonlyMap<number, FontScriptHint> = new Map([
  [128, "ja"], // Shift-JIS
  [129, "ko"], // Hangul
  [130, "ko"], // Johab
  [134, "sc"], // GB2312
  [136, "tc"], // Big5
]);

const LANGUAGE_SCRIPTS: readonly (readonly [RegExp, FontScriptHint])[] = [
  [/^ja/i, "ja"],
  [/^ko/i, "ko"],
  [/^zh-(?:tw|hk|mo|hant)/i, "tc"],
  [/^zh/i, "sc"],
];

/**
 * The script of a text by its characters. Han characters don't distinguish languages, and simplified Chinese is the
 * most frequent.
 */
export function characterScript(text: string): FontScriptHint {
  if (/[\u3041-\u30FF\u31F0-\u31FF]/.test(text)) return "ja";
  return /[\u1100-\u11FF\uA960-\uA97F\uAC00-\uD7A3]/.test(text) ? "ko" : "sc";
}

/** The script of a character set, which is written as a signed byte. */
function charsetScript(charset: number | undefined): FontScriptHint | undefined {
  return charset === undefined ? undefined : CHARSET_SCRIPT.get(charset & 0xff);
}

function languageScript(language: string | undefined): FontScriptHint | undefined {
  return language ? LANGUAGE_SCRIPTS.find(([pattern]) => pattern.test(language))?.[1] : undefined;
}

/** The script of a text's East Asian letters, if it has a language or the font has a character set. */
export function scriptHint(rPr: XmlElement | undefined, font: XmlElement | undefined): FontScriptHint | undefined {
  const charset = font?.attr("typeface") === undefined ? undefined : font.int("charset");
  return languageScript(rPr?.attr("altLang")) ?? languageScript(rPr?.attr("lang")) ?? charsetScript(charset);
}
