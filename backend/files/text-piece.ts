/** Cuts long texts into pieces, so that one text doesn't fill a model's context. */
import { beginningOf } from "../../ai-core/index.ts";

export const PIECE_LENGTH = 24_000;
/** Reserved for the note that follows a piece. */
const NOTE_BYTES = 250;

/**
 * The end of the piece that begins at `offset`. It is after a line, or at least between two words. `maxBytes` makes
 * pieces shorter for models with a small context.
 */
export function pieceEnd(text: string, offset: number, maxBytes = Number.POSITIVE_INFINITY): number {
  const longest = text.slice(offset, offset + PIECE_LENGTH);
  const piece = beginningOf(longest, maxBytes - NOTE_BYTES);
  const end = offset + piece.length;
  if (end >= text.length) return end;
  const lineEnd = piece.lastIndexOf("\n") + 1;
  if (lineEnd > piece.length / 2) return offset + lineEnd;
  // A number that is cut in two would be read as two numbers.
  const [begun = ""] = /[^\s\p{Script=Han}，。；、：！？（）]*$/u.exec(piece) ?? [];
  const goesOn = /^[^\s\p{Script=Han}，。；、：！？（）]/u.test(text.slice(end, end + 2));
  if (goesOn && begun.length > 0 && begun.length < piece.length / 2) return end - begun.length;
  // Providers refuse text that ends within a surrogate pair.
  return (text.codePointAt(end - 1) ?? 0) > 0xffff ? end + 1 : end;
}

export function pieceOf(text: string, offset: number, maxBytes = Number.POSITIVE_INFINITY): string {
  const end = pieceEnd(text, offset, maxBytes);
  const piece = text.slice(offset, end);
  if (end >= text.length) return piece || `(nothing here; the file has ${text.length} characters)`;
  const isShort = maxBytes - NOTE_BYTES < Buffer.byteLength(text.slice(offset, offset + PIECE_LENGTH));
  const advice = isShort ? ". First write down what matters of this piece: you won't see it for long" : "";
  return `${piece.replace(/\r?\n$/, "")}\n(${text.length} characters in all; go on with offset ${end}${advice})`;
}
