/** The East Asian rules on which characters may not stand at either end of a line. */
import { cutText, type Piece } from "./tokens.ts";

const KINSOKU_NO_START = new Set(
  "、。々,.!?:;)]}%，．！？：；）］｝％〉》」』】〕〟｡｣､･ｰﾞﾟ・ーぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ゛゜ゝゞヽヾ",
);
const KINSOKU_NO_END = new Set("([{$（［｛＄〈《「『【〔〝｢£¥￡￥");

export function kinsokuForbidsBreak(before: Piece, after: Piece): boolean {
  return before.kind !== "space" && (KINSOKU_NO_END.has(before.text) || KINSOKU_NO_START.has(after.text));
}

/** A plain text cut wherever a line may break. */
export function unbreakablePieces(text: string): string[] {
  const joined: string[] = [];
  let before: Piece | undefined;
  for (const piece of cutText(text)) {
    if (before && kinsokuForbidsBreak(before, piece)) joined[joined.length - 1] += piece.text;
    else joined.push(piece.text);
    before = piece;
  }
  return joined;
}
