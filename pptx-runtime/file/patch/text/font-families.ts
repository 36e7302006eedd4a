/** Tells by the names of fonts what they are for. */
import { isPictogramFont } from "../../../../ooxml/symbols/portable.ts";

// biome-ignore format: a table of words
const CJK_FONT_KEYWORDS = [
  "misans", "microsoft yahei", "微软雅黑", "pingfang", "noto sans cjk", "noto serif cjk", "noto sans sc",
  "noto serif sc", "noto sans tc", "noto serif tc", "noto sans jp", "noto serif jp", "noto sans kr", "noto serif kr",
  "source han", "思源", "宋体", "simsun", "黑体", "simhei", "等线", "dengxian", "serrinos", "wenyuan", "文源", "楷",
  "kaiti", "dfkai", "heiti", "songti", "fangsong", "仿宋", "arial unicode ms", "jhenghei", "正黑", "hiragino",
  "yu gothic", "yu mincho", "meiryo", "ms gothic", "ms mincho", "ms pgothic", "ms pmincho", "malgun", "stsong",
  "华文", "方正", "苹方", "sarasa", "lxgw",
];

const MONOSPACED_RE = /mono|courier|consolas|menlo|monaco|(?<!uni)code|typewriter/i;
const SYMBOLS_RE = /symbol|dings|icon|awesome|emoji|math/i;

/** Tells whether a font has East Asian characters. */
export function isCjkFontFamily(family: string | undefined): boolean {
  const name = family?.toLowerCase() ?? "";
  return CJK_FONT_KEYWORDS.some((keyword) => name.includes(keyword));
}

export function isMonospacedFont(family: string): boolean {
  return MONOSPACED_RE.test(family);
}

export function isSymbolFont(family: string): boolean {
  return isPictogramFont(family) || SYMBOLS_RE.test(family);
}

/** Tells whether a font is a reference to the theme, such as "+mn-lt" or "+mj-ea". */
export function isThemeFontReference(typeface: string | undefined): boolean {
  return typeface?.trim().startsWith("+") ?? false;
}
