/** The East Asian rules on which characters may not stand at either end of a line. */
import type { LayoutToken } from "./tokens.ts";

const KINSOKU_NO_START = new Set(
  "、。々,.!?:;)]}%，．！？：；）］｝％〉》」』】〕〟｡｣､･ｰﾞﾟ・ーぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ゛゜ゝゞヽヾ",
);
const KINSOKU_NO_END = new Set("([{$（［｛＄〈《「『【〔〝｢£¥￡￥");

export function kinsokuForbidsBreak(before: LayoutToken, after: LayoutToken): boolean {
  return before.kind !== "space" && (KINSOKU_NO_END.has(before.text) || KINSOKU_NO_START.has(after.text));
}
