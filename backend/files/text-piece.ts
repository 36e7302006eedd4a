/** A long text goes to a model in pieces, so that it doesn't fill what the model can keep in mind. */
export const PIECE_LENGTH = 24_000;

/** Where the next piece begins. */
export function pieceEnd(text: string, offset: number): number {
  const cut = offset + PIECE_LENGTH;
  // Providers refuse half a character.
  return (text.codePointAt(cut - 1) ?? 0) > 0xffff ? cut + 1 : cut;
}

export function pieceOf(text: string, offset: number): string {
  const end = pieceEnd(text, offset);
  const piece = text.slice(offset, end);
  if (end < text.length) return `${piece}\n(${text.length} characters in all; go on with offset ${end})`;
  return piece || `(nothing here; the file has ${text.length} characters)`;
}
