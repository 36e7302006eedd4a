/** Restores the reading order of a line, whose runs are stored from left to right. */
import type { GlyphRun, TextLine } from "./text-layout.ts";

/** Matches the two joiners between the parts of a divided word. */
const CUT_WORD = /\u200d{2}/g;

/** The runs of a line in reading order, with its bullet first. */
export function inReadingOrder(runs: readonly GlyphRun[]): GlyphRun[] {
  return [...runs].sort((a, b) => (a.logicalOrder ?? -1) - (b.logicalOrder ?? -1));
}

/** A line's text as it was typed, without its bullet. */
export function lineText({ runs }: Pick<TextLine, "runs">): string {
  return inReadingOrder(runs)
    .map(({ text }) => text)
    .join("")
    .replace(CUT_WORD, "");
}
