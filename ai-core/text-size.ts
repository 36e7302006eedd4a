/** The sizes of texts in UTF-8. They say more about the number of tokens than the lengths do. */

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
