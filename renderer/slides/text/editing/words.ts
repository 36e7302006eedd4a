import type { Node } from "prosemirror-model";

/** Returns the word at this offset of a paragraph, or the characters there if they are between two words. */
export function wordAt(paragraph: Node, offset: number) {
  const text = paragraph.textBetween(0, paragraph.content.size, null, " ");
  const word = new Intl.Segmenter(undefined, { granularity: "word" }).segment(text).containing(offset);
  return word && { from: word.index, to: word.index + word.segment.length, isWord: word.isWordLike ?? false };
}
