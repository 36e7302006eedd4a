/** The East Asian rules for characters that can't begin or end a line. */
import { cutText, type Piece } from "./tokens.ts";

const KINSOKU_NO_START = new Set(
  "、。々,.!?:;)]}%，．！？：；）］｝％〉》」』】〕〟｡｣､･ｰﾞﾟ・ーぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶ゛゜ゝゞヽヾ",
);
const KINSOKU_NO_END = new Set("([{$（［｛＄〈《「『【〔〝｢£¥￡￥");
/** The marks that Chinese shares with Latin text. They aren't separate pieces, but the beginning or end of a word. */
const SHARED_NO_START = new Set("”’…‥—");
const SHARED_NO_END = new Set("“‘");

const HANGING = new Set("，。、．；：！？｡､");

/** Whether a line can end between the two, with the punctuation mark beyond its edge. */
export function mayHang(mark: Piece, next: Piece | undefined): boolean {
  return HANGING.has(mark.text) && !(next && kinsokuForbidsBreak(mark, next));
}

export function kinsokuForbidsBreak(before: Piece, after: Piece): boolean {
  if (before.kind === "space") return false;
  const mayNotEnd = KINSOKU_NO_END.has(before.text) || SHARED_NO_END.has(before.text.slice(-1));
  return mayNotEnd || KINSOKU_NO_START.has(after.text) || SHARED_NO_START.has(after.text.charAt(0));
}

/** The positions of punctuation marks that can be beyond the end of a line. */
export function hangingMarks(text: string): number[] {
  let end = 0;
  return cutText(text).flatMap((piece, at, pieces) => {
    end += piece.text.length;
    return mayHang(piece, pieces[at + 1]) ? end - piece.text.length : [];
  });
}

/** Divides a plain text wherever a line can break. */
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
