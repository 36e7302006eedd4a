/** Cuts long texts into pieces, so that one text doesn't fill a model's context. */
import { beginningOf, wholeEnd } from "../../ai-core/index.ts";

export const PIECE_LENGTH = 24_000;
/** Reserved for the note that follows a piece. */
const NOTE_BYTES = 250;

/**
 * The end of the piece that begins at `offset`. It is after a line, or at least between two words. `maxBytes` makes
 * pieces shorter for models with a small context.
 */
export function pieceEnd(text: string, offset: number, maxBytes = Number.POSITIVE_INFINITY): number {
  const longest = text.slice(offset, offset + PIECE_LENGTH);
  return wholeEnd(text, offset, offset + beginningOf(longest, maxBytes - NOTE_BYTES).length);
}

/** `nextPage` is the first page of a long PDF that isn't in the text yet. Reading goes on there by itself. */
export function pieceOf(text: string, offset: number, maxBytes = Number.POSITIVE_INFINITY, nextPage?: number): string {
  const end = pieceEnd(text, offset, maxBytes);
  const piece = text.slice(offset, end);
  if (end >= text.length && nextPage === undefined)
    return piece || `(nothing here; the file has ${text.length} characters)`;
  const extent = nextPage === undefined ? "in all" : `before page ${nextPage}, and more from there on`;
  return `${piece.replace(/[\r\n]+$/, "")}\n(${text.length} characters ${extent}; go on with offset ${end})`;
}
