/** Finds the fonts that a write uses for the first time in a deck, since the computer may lack them. */
import { depthFirst, layoutOf, runsOf } from "../analysis/index.ts";
import type { RenderSlide } from "../render/index.ts";

const FONT_FIELDS = ["fontFamily", "eaFont", "majorFont", "minorFont"];

export function newFonts(families: readonly string[], slides: readonly RenderSlide[]): string[] {
  const named = new Set(families);
  if (named.size === 0) return [];
  const lines = slides.flatMap(({ nodes }) => depthFirst(nodes)).flatMap((node) => layoutOf(node)?.lines ?? []);
  for (const { srcFontFamily = "" } of lines.flatMap(({ runs }) => runs)) named.delete(srcFontFamily);
  return [...named];
}

/** The pages, counted from 1, by the fonts that they use besides these families. */
export function otherFonts(families: readonly string[], slides: readonly RenderSlide[]): Record<string, number[]> {
  const fontsOn = slides.map(({ nodes }) => {
    const layouts = depthFirst(nodes).flatMap((node) =>
      node.type === "table" ? node.cells.map(({ text }) => text) : [layoutOf(node)],
    );
    const runs = layouts.flatMap(runsOf).filter(({ text }) => text.trim());
    return new Set(runs.map(({ srcFontFamily = "" }) => srcFontFamily));
  });
  const others = [...new Set(fontsOn.flatMap((fonts) => [...fonts]))].filter(
    (font) => font && !families.includes(font),
  );
  const pagesWith = (font: string) => fontsOn.flatMap((fonts, index) => (fonts.has(font) ? index + 1 : []));
  return Object.fromEntries(others.map((font) => [font, pagesWith(font)]));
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
