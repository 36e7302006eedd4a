import type { Node } from "prosemirror-model";

/** The word that holds the character at this offset of a paragraph, or what stands there between two words. */
export function wordAt(paragraph: Node, offset: number) {
  const text = paragraph.textBetween(0, paragraph.content.size, null, " ");
  const word = new Intl.Segmenter(undefined, { granularity: "word" }).segment(text).containing(offset);
  return word && { from: word.index, to: word.index + word.segment.length, isWord: word.isWordLike ?? false };
}
