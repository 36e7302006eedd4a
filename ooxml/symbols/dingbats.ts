/** Replaces the characters of dingbat fonts that aren't installed by similar Unicode characters. */
import { SYMBOL_AREA_START } from "./symbol-font.ts";

/** For each font, ranges of its encoding: the first code, and the characters from there on. */
// biome-ignore format: a face a line
const LIKENESSES: ReadonlyMap<string, readonly (readonly [number, string])[]> = new Map([
  ["wingdings", [[0x21, "✎✂✁"], [0x28, "☎✆✉"], [0x3f, "✍"], [0x45, "☜☞☝☟"], [0x4a, "☺"], [0x4c, "☹"], [0x51, "✈☼"], [0x6c, "●❍■□◻❑❒⬧⧫◆❖⬥"], [0x80, "⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"], [0x9e, "·•▪○"], [0xa4, "◉◎○▪◻"], [0xaa, "✦★✶"], [0xd7, "◄➢▲▼"], [0xdf, "←→↑↓↖↗↙↘⬅➔⬆⬇"], [0xef, "⇦⇨⇧⇩⬄⇳"], [0xfb, "✗✓☒☑"]]],
  ["wingdings 2", [[0x4f, "✗✓☒☑☒☒"], [0x96, "•●●○"], [0xa0, "▪■■□"], [0xae, "◆"], [0xea, "★"]]],
  ["wingdings 3", [[0x21, "←→↑↓"], [0x70, "▲▼△▽◀▶◁▷"], [0x7c, "◂▸"], [0x83, "◀▶"]]],
  ["webdings", [[0x33, "◀▶▲▼"], [0x3c, "■●"], [0x61, "✓"], [0x63, "□"], [0x67, "■"], [0x6e, "⬤"], [0x72, "✕"]]],
]);
const OTHER_MARK = "•";

/**
 * The Unicode character that is similar to one of a dingbat font, given by its code or its place in the private-use
 * area. Undefined for other fonts.
 */
export function dingbatLikeness(family: string, char: string): string | undefined {
  const stretches = LIKENESSES.get(family.toLowerCase());
  if (!stretches) return undefined;
  const code = char.charCodeAt(0) % SYMBOL_AREA_START;
  const [first = 0, chars = ""] = stretches.findLast(([start]) => start <= code) ?? [];
  return chars[code - first] ?? OTHER_MARK;
}
