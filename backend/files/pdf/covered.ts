/**
 * Takes out the words that a page covers later on: blacked-out names, and amounts that others were put over. Likewise
 * those that are white on white paper. The file still has them, but nobody sees them.
 */
import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api.js";
import { getOrCreate } from "../../../shared/index.ts";
import { type Letter, type Origin, originAt } from "./letters.ts";

const NAME = "[covered]";
/** In em. */
const LEAD = 0.4;
const MAX_SHADOW = 1;
const SAME_PLACE = 0.1;

export function withoutCovered(content: TextContent, letters: readonly Letter[]): TextContent {
  if (!letters.some(({ isCovered }) => isCovered)) return content;
  const isShadow = shadowsOf(letters);
  // Both lists are in the order of drawing.
  let next = 0;
  const items = content.items.flatMap((item) => {
    const found = "str" in item && item.str.trim() ? originOf(item, letters, next) : undefined;
    if (!found || !("str" in item)) return [item];
    next = found.end;
    return found.letters.some((letter) => letter?.isCovered) ? partsOf(item, found.letters, isShadow) : [item];
  });
  return { ...content, items };
}

/** Shadows of letters are often texts of their own, which the coloured box around the real text covers. */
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

/** Finds the letters on the page that a text was read from. Text in an unusual order has none, and stays as it is. */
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

/** Cuts a text where a covered part begins or ends. */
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
    // The lines of a form are covered by what is filled in.
    if (first.isCovered && (first.isBlank || !/[\p{L}\p{N}]/u.test(text) || isShadow(letters))) return [];
    const [a, b, c, d] = item.transform;
    const [x, y] = first.start;
    // What was put over the words can begin a little before them. Their name goes before it, and takes no room.
    if (first.isCovered) return { ...item, str: NAME, transform: [a, b, c, d, x - LEAD * a, y - LEAD * b], width: 0 };
    const transform = [a, b, c, d, x, y];
    return {
      ...item,
      str: text,
      transform,
      width: Math.hypot(last.end[0] - first.start[0], last.end[1] - first.start[1]),
    };
  });
}
