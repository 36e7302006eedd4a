/**
 * Sizes of texts, and the cutting of long ones. Sizes are in UTF-8, since these say more about the number of tokens than
 * the lengths do.
 */

/**
 * The size in bytes. It is estimated without encoding the text, and a little too high for emoji and rare characters.
 */
export function utf8Size(text: string): number {
  let size = text.length;
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    if (unit >= 0x80) size += unit >= 0x800 ? 2 : 1;
  }
  return size;
}

/** The beginning of a text, with as many whole characters as fit into `maxBytes`. */
export function beginningOf(text: string, maxBytes: number): string {
  // No character needs more than three bytes for each unit of the text's length.
  const room = new Uint8Array(Math.max(0, Math.min(Math.floor(maxBytes), 3 * text.length)));
  return text.slice(0, new TextEncoder().encodeInto(text, room).read);
}

/** Matches the end and the beginning of a word or number. Chinese has no spaces between words. */
const WORD_ENDING = /[^\s\p{Script=Han}，。；、：！？（）…]*$/u;
const WORD_GOING_ON = /^[^\s\p{Script=Han}，。；、：！？（）…]/u;
/** Longer ones are data, which may be cut anywhere. */
const MAX_WORD = 200;

/**
 * Where to cut a text that is too long: not after `end`, and after a line or at least between two words. A number that is
 * cut in two would be read as another one.
 */
export function wholeEnd(text: string, start: number, end: number): number {
  if (end >= text.length) return text.length;
  const piece = text.slice(start, end);
  const lineEnd = piece.lastIndexOf("\n") + 1;
  if (lineEnd > piece.length / 2) return start + lineEnd;
  const [begun = ""] = WORD_ENDING.exec(piece.slice(-MAX_WORD)) ?? [];
  const isTorn = begun.length > 0 && WORD_GOING_ON.test(text.slice(end, end + 2));
  if (isTorn && begun.length < Math.min(MAX_WORD, piece.length / 2)) return end - begun.length;
  // Providers refuse text that ends within a surrogate pair.
  return (text.codePointAt(end - 1) ?? 0) > 0xffff ? end + 1 : end;
}

/** The beginning of a text, as far as it has whole lines or words within `maxLength`. */
export function truncatedAtWords(text: string, maxLength: number): string {
  return text.length > maxLength ? text.slice(0, wholeEnd(text, 0, maxLength)).trimEnd() : text;
}

/** The same, with an ellipsis if something was cut off. */
export function abbreviated(text: string, maxLength: number): string {
  return text.length > maxLength ? `${truncatedAtWords(text, maxLength)}…` : text;
}
