/** Assembles the text of a paragraph from its pieces. */
import type { Look } from "./look.ts";
import { loweredText, raisedText } from "./raised.ts";

/** A suggested change, which the page shows in its author's colour. */
export interface Change {
  readonly kind: "inserted" | "deleted" | "moved here" | "moved away";
  readonly author: string | undefined;
  /** An earlier change of the same text, for example if inserted text was deleted by another person. */
  readonly earlier?: Change | undefined;
}

export interface Piece {
  readonly text: string;
  readonly look?: Look;
  readonly change?: Change | undefined;
}

/** Joins the pieces, and adds marks for formats that plain text doesn't have. */
export function textOf(pieces: readonly Piece[]): string {
  return stretches(pieces, ({ change }) => change && byName(change))
    .map(([{ change }, proposed]) => {
      const text = stretches(proposed, ({ look }) => look?.isStruck ?? false)
        .map(([{ look }, alike]) => (look?.isStruck ? struckText(levelled(alike)) : levelled(alike)))
        .join("");
      return change ? aroundWords(`[${byName(change)}: `, text, "]") : text;
    })
    .join("");
}

export function byName({ kind, author, earlier }: Change): string {
  const own = author ? `${kind} by ${author}` : kind;
  return earlier ? `${byName(earlier)}, ${own}` : own;
}

function levelled(pieces: readonly Piece[]): string {
  return stretches(pieces, ({ look }) => look?.height ?? "level")
    .map(([{ look }, alike]) => {
      const text = alike.map((piece) => piece.text).join("");
      if (look?.height === "raised") return raisedText(text);
      return look?.height === "lowered" ? loweredText(text) : text;
    })
    .join("");
}

/** Groups adjacent pieces with the same key. Each group has its first piece. */
function stretches(pieces: readonly Piece[], keyOf: (piece: Piece) => unknown): [Piece, Piece[]][] {
  const found: [Piece, Piece[]][] = [];
  for (const piece of pieces) {
    const last = found.at(-1);
    if (last && keyOf(last[0]) === keyOf(piece)) last[1].push(piece);
    else found.push([piece, [piece]]);
  }
  return found;
}

/** Marks text as struck through, since for example such a price is no longer valid. */
export function struckText(text: string): string {
  return aroundWords("~~", text, "~~");
}

function aroundWords(before: string, text: string, after: string): string {
  const words = text.trim();
  return words ? text.replace(words, () => before + words + after) : text;
}
