/** Other names of font families, and equivalent families that replace a missing one. */
import { fontKey } from "../font-key.ts";

const HIRAGINO_SANS = ["ヒラギノ角ゴシック", "ヒラギノ角ゴシック W3"];
const HIRAGINO_MINCHO = ["ヒラギノ明朝 ProN"];

// biome-ignore format: a row for each group of names
const ALIASES: readonly (readonly [requested: readonly string[], aliases: readonly string[]])[] = [
  [["helvetica", "helvetica neue"], ["Arial"]],
  [["calibri", "calibri light"], ["Carlito", "Arial"]],
  [["lucida sans unicode", "lucida sans"], ["Lucida Grande", "Arial"]],

  // Free families that were drawn to the same widths
  [["arial"], ["Liberation Sans", "Arimo"]],
  [["arial narrow"], ["Liberation Sans Narrow"]],
  [["times new roman"], ["Liberation Serif", "Tinos"]],
  [["courier new"], ["Liberation Mono", "Cousine"]],
  [["cambria"], ["Caladea"]],

  // Simplified Chinese
  [["宋体"], ["SimSun", "Songti"]],
  [["黑体"], ["SimHei", "Heiti SC"]],
  [["微软雅黑"], ["Microsoft YaHei", "MSYH"]],
  [["楷体"], ["KaiTi", "Kaiti SC"]],
  [["仿宋"], ["FangSong", "STFangsong"]],

  // Japanese
  [["yu gothic", "游ゴシック", "游ゴシック体"], ["YuGothM", "YuGothB", "YuGothR", "YuGothic", ...HIRAGINO_SANS]],
  [["yu mincho", "游明朝"], ["YuMin", "YuMinDB", "YuMincho", ...HIRAGINO_MINCHO]],
  [["meiryo", "メイリオ", "meiryo ui"], ["Meiryo", ...HIRAGINO_SANS]],
  [["ms gothic", "ms pgothic", "ms ui gothic", "ms ゴシック", "ms pゴシック"], ["MSGothic", ...HIRAGINO_SANS]],
  [["ms mincho", "ms pmincho", "ms 明朝", "ms p明朝"], ["MSMincho", ...HIRAGINO_MINCHO]],
  [["hiragino sans", "hiragino kaku gothic pron", "hiragino kaku gothic pro", "ヒラギノ角ゴシック"], HIRAGINO_SANS],
  [["hiragino mincho pron", "hiragino mincho pro", "ヒラギノ明朝"], HIRAGINO_MINCHO],

  // Korean
  [["malgun gothic"], ["Malgun", "MalgunBD"]],
  [["맑은 고딕"], ["Malgun Gothic", "Malgun"]],
  [["바탕", "바탕체", "batangche", "gungsuh", "궁서"], ["Batang"]],
  [["굴림", "gulimche", "dotum", "돋움"], ["Gulim"]],
  [["나눔고딕"], ["NanumGothic"]],
  [["나눔바른고딕"], ["NanumBarunGothic", "NanumGothic"]],
  [["나눔명조"], ["NanumMyeongjo"]],
  [["나눔스퀘어"], ["NanumSquare", "NanumGothic"]],

  // Traditional Chinese, and the families of macOS for both scripts
  [["microsoft jhenghei"], ["MSJH"]],
  [["微軟正黑體"], ["Microsoft JhengHei", "MSJH"]],
  [["pmingliu", "細明體"], ["MingLiU"]],
  [["新細明體"], ["PMingLiU", "MingLiU"]],
  [["dfkai-sb"], ["KaiU", "BiauKai"]],
  [["標楷體"], ["DFKai-SB", "KaiU", "BiauKai"]],
  [["pingfang tc", "pingfang sc"], ["PingFang"]],
  [["heiti tc", "heiti sc"], ["STHeiti Light", "STHeiti Medium"]],
  [["songti tc", "songti sc"], ["Songti"]],
  [["宋體"], ["Songti", "PMingLiU", "MingLiU"]],
];

const ALIAS_MAP = new Map(ALIASES.flatMap(([requested, aliases]) => requested.map((name) => [fontKey(name), aliases])));

export function aliasesOf(family: string): readonly string[] {
  return ALIAS_MAP.get(fontKey(family)) ?? [];
}
