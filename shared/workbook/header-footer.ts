/** Headers and footers of printed pages. Files store each as one text with codes for sections and formats. */
import type { HeaderFooterParts } from "./sheet-states.ts";

type Side = keyof HeaderFooterParts;
const SIDES: Readonly<Record<string, Side>> = { L: "left", C: "center", R: "right" };

/** Matches a font's name, a size, a colour, an escaped ampersand, any other code, or plain characters. */
const TOKENS = /&"[^"]*"?|&\d+|&K.{0,6}|&&|&.?|[^&]+/gis;
const LOOK = /^&(?:"|\d|[BIUESXYK])/i;

interface HeaderFooterSection {
  /** The text, with the codes for page numbers, dates and names. */
  text: string;
  /** The preceding codes for formats. */
  looks: string[];
  /** The text with all codes. */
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

/** Sections whose text hasn't changed are kept, and the others keep their formats. */
export function writeHeaderFooterText(parts: HeaderFooterParts | null, before: string): string {
  const sections = readHeaderFooterText(before);
  return Object.entries(SIDES)
    .map(([code, side]) => {
      const [text, { looks, ...section }] = [parts?.[side] ?? "", sections[side]];
      if (text === "") return "";
      if (text === section.text) return `&${code}${section.written}`;
      const look = looks.join("");
      // Without a space, digits at the beginning of the text would become part of the size.
      return `&${code}${look}${/\d$/.test(look) && /^\d/.test(text) ? " " : ""}${text}`;
    })
    .join("");
}
