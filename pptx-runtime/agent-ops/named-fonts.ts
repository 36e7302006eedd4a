/** Finds the fonts that a write uses for the first time in a deck, since the computer may lack them. */
import { depthFirst, layoutOf } from "../analysis/index.ts";
import type { RenderSlide } from "../render/index.ts";

const FONT_FIELDS = ["fontFamily", "eaFont", "majorFont", "minorFont"];

export function newFonts(families: readonly string[], slides: readonly RenderSlide[]): string[] {
  const named = new Set(families);
  if (named.size === 0) return [];
  const lines = slides.flatMap(({ nodes }) => depthFirst(nodes)).flatMap((node) => layoutOf(node)?.lines ?? []);
  for (const { srcFontFamily = "" } of lines.flatMap(({ runs }) => runs)) named.delete(srcFontFamily);
  return [...named];
}

/** The font families in ops or in a page's description. */
export function fontsNamedIn(write: unknown): string[] {
  if (typeof write !== "object" || write === null) return [];
  return Object.entries(write).flatMap(([key, field]) =>
    typeof field === "string" ? (FONT_FIELDS.includes(key) && field ? field : []) : fontsNamedIn(field),
  );
}

export function missingFontsNotice(fonts: readonly string[]): string {
  return (
    `This computer has no font ${fonts.map((font) => JSON.stringify(font)).join(", ")}: the pages are laid out here with another, ` +
    "and look different wherever the font is installed. Unless it was asked for, take one that the deck already uses, and tell the person otherwise."
  );
}
