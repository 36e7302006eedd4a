/** A long text goes to a model in pieces, so that it doesn't fill what the model can keep in mind. */
export const PIECE_LENGTH = 24_000;

export function pieceOf(text: string, offset: number): string {
  const cut = offset + PIECE_LENGTH;
  // Providers refuse half a character.
  const end = (text.codePointAt(cut - 1) ?? 0) > 0xffff ? cut + 1 : cut;
  const piece = text.slice(offset, end);
  if (end < text.length) return `${piece}\n(${text.length} characters in all; go on with offset ${end})`;
  return piece || `(nothing here; the file has ${text.length} characters)`;
}
