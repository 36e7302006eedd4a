/**
 * Removes words that the file contains, but nobody sees: words that the page covers later on, such as blacked-out names
 * and amounts with others on top of them, and white words on white paper.
 */
import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api.js";
import { getOrCreate } from "../../../shared/index.ts";
import { type Letter, type Origin, originAt } from "./letters.ts";

const REPLACEMENT = "[covered]";
/**
 * In em: the distance of "[covered]" from the words that it replaces, the maximum distance between a letter and its
 * shadow, and the tolerance for equal positions.
 */
const LEAD = 0.4;
const MAX_SHADOW = 1;
const SAME_PLACE = 0.1;

export function withoutCovered(content: TextContent, letters: readonly Letter[]): TextContent {
  if (!letters.some(({ isCovered }) => isCovered)) return content;
  const isShadow = shadowsOf(letters);
  // The texts and the letters are both in the order of drawing, so each search begins where the last one ended.
  let next = 0;
  const items = content.items.flatMap((item) => {
    const found = "str" in item && item.str.trim() ? originOf(item, letters, next) : undefined;
    if (!found || !("str" in item)) return [item];
    next = found.end;
    return found.letters.some((letter) => letter?.isCovered) ? partsOf(item, found.letters, isShadow) : [item];
  });
  return { ...content, items };
}

/**
 * Recognises covered letters that are only the shadow of others. Shadows are often separate texts, which the coloured
 * box around the real text covers.
 */
function shadowsOf(letters: readonly Letter[]): (covered: readonly Letter[]) => boolean {
  const seen = new Map<string, Letter[]>();
  for (const letter of letters) if (!letter.isCovered) getOrCreate(seen, letter.text, () => []).push(letter);
  const isSeen = ({ text, start, size }: Letter, [x, y]: readonly [number, number]) =>
    seen
      .get(text)
      ?.some((one) => Math.hypot(one.start[0] - start[0] - x, one.start[1] - start[1] - y) < SAME_PLACE * size);
  return (covered) => {
    const [first] = covered;
    const offsets = (first && seen.get(first.text))?.map(
      ({ start: [x, y] }) => [x - first.start[0], y - first.start[1]] as const,
    );
    const near = offsets?.filter(([x, y]) => Math.hypot(x, y) < MAX_SHADOW * (first?.size ?? 0)) ?? [];
    return near.some((offset) => covered.every((letter) => isSeen(letter, offset)));
  };
}

/**
 * Finds the letters on the page that belong to a text. Undefined if they are in an unusual order. Such a text stays as
 * it is.
 */
function originOf({ str, transform }: TextItem, letters: readonly Letter[], from: number): Origin | undefined {
  for (let at = from; at < letters.length; at++) {
    const letter = letters[at];
    if (!letter || Math.hypot(letter.start[0] - transform[4], letter.start[1] - transform[5]) >= letter.size) continue;
    const found = originAt(letters, at, str);
    if (found) return found;
  }
  return undefined;
}

function isAlike(one: Letter, other: Letter): boolean {
  return one.isCovered === other.isCovered && one.isBlank === other.isBlank;
}

/** Splits a text where a covered part begins or ends. */
function partsOf(
  item: TextItem,
  letters: Origin["letters"],
  isShadow: (covered: readonly Letter[]) => boolean,
): TextItem[] {
  const parts: { text: string; readonly letters: [Letter, ...Letter[]] }[] = [];
  for (const [at, text] of [...item.str].entries()) {
    const [letter, part] = [letters[at], parts.at(-1)];
    if (part && (!letter || isAlike(letter, part.letters[0]))) {
      part.text += text;
      if (letter) part.letters.push(letter);
    } else if (letter) parts.push({ text, letters: [letter] });
  }
  return parts.flatMap(({ text, letters }) => {
    const [first, last] = [letters[0], letters.at(-1) ?? letters[0]];
    // A covered text without letters and digits is usually the blank line of a form, below what was filled in.
    if (first.isCovered && (first.isBlank || !/[\p{L}\p{N}]/u.test(text) || isShadow(letters))) return [];
    const [a, b, c, d] = item.transform;
    const [x, y] = first.start;
    // The element on top of the words can begin slightly before them, so the replacement is further left. It has no
    // width.
    if (first.isCovered)
      return { ...item, str: REPLACEMENT, transform: [a, b, c, d, x - LEAD * a, y - LEAD * b], width: 0 };
    const transform = [a, b, c, d, x, y];
    return {
      ...item,
      str: text,
      transform,
      width: Math.hypot(last.end[0] - first.start[0], last.end[1] - first.start[1]),
    };
  });
}
