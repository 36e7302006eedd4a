/** Chooses replacements for missing families by their names and the script of the text. */
import type { FontScriptHint } from "../../../../ooxml/drawing/portable.ts";
import { isMonospacedFont } from "../../../file/index.ts";

/** The families of Windows and macOS, followed by free ones. */
const SUBSTITUTES = {
  serif: ["Georgia", "Times New Roman", "Liberation Serif", "Nimbus Roman", "Noto Serif CJK SC", "DejaVu Serif"],
  sans: ["Arial", "Verdana", "Liberation Sans", "Nimbus Sans", "Noto Sans CJK SC", "DejaVu Sans"],
  mono: ["Courier New", "Liberation Mono", "Nimbus Mono PS", "Noto Sans Mono CJK SC", "DejaVu Sans Mono"],
};

type ScriptSubstitutes = Record<FontScriptHint, { serif: string[]; sans: string[] }>;

const MAC_SCRIPT_SUBSTITUTES: ScriptSubstitutes = {
  sc: { serif: ["Songti SC", "SimSun"], sans: ["Microsoft YaHei", "PingFang SC", "Heiti SC"] },
  ja: { serif: ["Hiragino Mincho ProN"], sans: ["Hiragino Sans"] },
  ko: {
    serif: ["Batang", "AppleMyungjo", "Apple SD Gothic Neo"],
    sans: ["Malgun Gothic", "Apple SD Gothic Neo", "AppleGothic"],
  },
  tc: { serif: ["Songti TC"], sans: ["PingFang TC", "Heiti TC", "Songti TC"] },
};

const SCRIPT_SUBSTITUTES: ScriptSubstitutes = {
  sc: { serif: ["SimSun"], sans: ["Microsoft YaHei", "DengXian", "SimSun"] },
  ja: { serif: ["Yu Mincho", "MS Mincho"], sans: ["Yu Gothic", "Meiryo", "MS Gothic"] },
  ko: { serif: ["Batang", "Malgun Gothic"], sans: ["Malgun Gothic", "Gulim"] },
  tc: { serif: ["PMingLiU", "Microsoft JhengHei"], sans: ["Microsoft JhengHei"] },
};

/** The substitutes on a machine that has none of the above. */
const FREE_SCRIPT_SUBSTITUTES: ScriptSubstitutes = {
  sc: { serif: ["Noto Serif CJK SC"], sans: ["Noto Sans CJK SC"] },
  ja: { serif: ["Noto Serif CJK JP"], sans: ["Noto Sans CJK JP"] },
  ko: { serif: ["Noto Serif CJK KR"], sans: ["Noto Sans CJK KR"] },
  tc: { serif: ["Noto Serif CJK TC"], sans: ["Noto Sans CJK TC"] },
};

/** The fonts for Hebrew, Arabic, Thai or Devanagari letters that a family lacks. */
// biome-ignore format: a row each for Windows, macOS and the free families
export const COMPLEX_SCRIPT_FAMILIES: readonly string[] = [
  "Arial", "Leelawadee UI", "Nirmala UI",
  "Geeza Pro", "Thonburi", "Kohinoor Devanagari",
  "DejaVu Sans", "Noto Sans Arabic", "Noto Sans Hebrew", "Noto Sans Thai", "Noto Sans Devanagari",
];

function anyOf(...alternatives: RegExp[]): RegExp {
  return new RegExp(alternatives.map(({ source }) => source).join("|"), "i");
}

const SERIF_RE = anyOf(
  /serif|roman|garamond|georgia|playfair|didot|bodoni|baskerville|caslon|palatino|antiqua|minion|lora/,
  /merriweather|crimson|spectral|charter|literata/,
  /cambria|constantia|times|century(?! gothic)|bookman|perpetua|goudy|sylfaen|calisto|californian|sitka|cochin|hoefler/,
  /song|宋|mincho|明朝|ming|batang|바탕|myeongjo|명조|gungsuh|궁서|細明|標楷/,
);
const JA_RE = anyOf(
  /[\u3040-\u30ff]|明朝|小塚|mincho|meiryo|hiragino|osaka|kozuka|biz ud/,
  /yugoth|yu gothic|ms (?:ui )?p?gothic|(?:sans|serif) jp\b/,
);
const KO_RE = anyOf(
  /[\uac00-\ud7a3\u1100-\u11ff\u3130-\u318f]|malgun|batang|gulim|dotum|gungsuh|myeongjo|myungjo|nanum/,
  /korean|hangul|apple (?:sd )?gothic|(?:sans|serif) kr\b/,
);
const TC_RE = anyOf(
  /jhenghei|mingliu|biaukai|dfkai|kaiu|正黑|細明|標楷|蘋方|儷黑|儷宋|-繁|繁體/,
  /pingfang hk|(?:pingfang|heiti|songti|kaiti|lihei|lisong) tc|(?:sans|serif) (?:tc|hk)\b/,
);

/** The script of a family by its name. Simplified Chinese isn't recognised in this way. */
function classifyCjkScript(family: string): FontScriptHint | undefined {
  const name = family.normalize("NFKC");
  if (JA_RE.test(name)) return "ja";
  if (KO_RE.test(name)) return "ko";
  return TC_RE.test(name) ? "tc" : undefined;
}

export function substitutesFor(family: string, hint: FontScriptHint | undefined, platform: string): readonly string[] {
  const script = hint ?? classifyCjkScript(family);
  const design = SERIF_RE.test(family) ? "serif" : "sans";
  if (!script) return SUBSTITUTES[isMonospacedFont(family) ? "mono" : design];
  const usual = platform === "darwin" ? MAC_SCRIPT_SUBSTITUTES : SCRIPT_SUBSTITUTES;
  return [...usual[script][design], ...FREE_SCRIPT_SUBSTITUTES[script][design]];
}
