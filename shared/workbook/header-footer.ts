/** What a printed header or footer says. Files have it as one text, in which codes begin its sections and set their looks. */
import type { HeaderFooterParts } from "./sheet-states.ts";

type Side = keyof HeaderFooterParts;
const SIDES: Readonly<Record<string, Side>> = { L: "left", C: "center", R: "right" };

/** A font's name, a size, a colour, an escaped ampersand, any other code, or plain characters. */
const TOKENS = /&"[^"]*"?|&\d+|&K.{0,6}|&&|&.?|[^&]+/gis;
const LOOK = /^&(?:"|\d|[BIUESXYK])/i;

interface HeaderFooterSection {
  /** With the codes for page, date and names. */
  text: string;
  /** Those for looks that stand before it. */
  looks: string[];
  /** With all codes. */
  written: string;
}

export function readHeaderFooterText(text: string): Record<Side, HeaderFooterSection> {
  const empty = (): HeaderFooterSection => ({ text: "", looks: [], written: "" });
  const sections = { left: empty(), center: empty(), right: empty() };
  let section = sections.center;
  for (const [token] of text.matchAll(TOKENS)) {
    const side = token.length === 2 && token.startsWith("&") ? SIDES[token.charAt(1).toUpperCase()] : undefined;
    if (side) {
      section = sections[side];
      continue;
    }
    section.written += token;
    if (!LOOK.test(token)) section.text += token.length === 2 && token.startsWith("&") ? token.toUpperCase() : token;
    else if (section.text === "") section.looks.push(token);
  }
  return sections;
}

/** Sections that say the same as before stay as they were, and others go on looking as they did. */
export function writeHeaderFooterText(parts: HeaderFooterParts | null, before: string): string {
  const sections = readHeaderFooterText(before);
  return Object.entries(SIDES)
    .map(([code, side]) => {
      const [text, { looks, ...section }] = [parts?.[side] ?? "", sections[side]];
      if (text === "") return "";
      if (text === section.text) return `&${code}${section.written}`;
      const look = looks.join("");
      // Its digits would be taken for those of the size.
      return `&${code}${look}${/\d$/.test(look) && /^\d/.test(text) ? " " : ""}${text}`;
    })
    .join("");
}
