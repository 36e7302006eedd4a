/** The text of a paragraph while it is put together. */

import type { Look } from "./look.ts";
import { loweredText, raisedText } from "./raised.ts";

/** What somebody proposes, which the page shows in their colour. */
export interface Change {
  readonly deed: "inserted" | "deleted" | "moved here" | "moved away";
  readonly author: string | undefined;
  /** What somebody inserted, another may have deleted. */
  readonly earlier?: Change | undefined;
}

export interface Piece {
  readonly text: string;
  readonly look?: Look;
  readonly change?: Change | undefined;
}

/** One after the other, with marks for what a person sees and plain text can't have. */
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

export function byName({ deed, author, earlier }: Change): string {
  const own = author ? `${deed} by ${author}` : deed;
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

/** Neighbours that have something in common, each with the first of them. */
function stretches(pieces: readonly Piece[], keyOf: (piece: Piece) => unknown): [Piece, Piece[]][] {
  const found: [Piece, Piece[]][] = [];
  for (const piece of pieces) {
    const last = found.at(-1);
    if (last && keyOf(last[0]) === keyOf(piece)) last[1].push(piece);
    else found.push([piece, [piece]]);
  }
  return found;
}

/** A price that is struck out doesn't hold. */
export function struckText(text: string): string {
  return aroundWords("~~", text, "~~");
}

function aroundWords(before: string, text: string, after: string): string {
  const words = text.trim();
  return words ? text.replace(words, () => before + words + after) : text;
}
