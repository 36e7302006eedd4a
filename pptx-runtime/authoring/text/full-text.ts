/** Replacing an element's whole text, line for paragraph. What a line shares with its paragraph keeps its runs. */

import { continuedLines } from "../../file/index.ts";
import type { EditParagraph } from "../../ops/index.ts";
import { continuing, insertedAt, paragraphText, type SourceParagraph, sliceRuns } from "./source-runs.ts";

/** Soft breaks stay soft when the replacement has exactly the source's lines. */
export function replaceFullText(paragraphs: readonly SourceParagraph[], replacement: string): EditParagraph[] {
  return replaceParagraphLines(
    paragraphs,
    replacementParagraphLines(paragraphs, replacement) ?? replacement.split("\n"),
  );
}

/** Every line becomes a paragraph. */
export function replaceParagraphText(paragraphs: readonly SourceParagraph[], replacement: string): EditParagraph[] {
  return replaceParagraphLines(paragraphs, replacement.split("\n"));
}

function replaceParagraphLines(paragraphs: readonly SourceParagraph[], lines: readonly string[]): EditParagraph[] {
  const sources = continuedLines(paragraphs.map(paragraphText), lines);
  return lines.map((line, index) => {
    const srcPara = sources[index] ?? 0;
    const donor = paragraphs[srcPara] ?? { runs: [] };
    const old = paragraphText(donor);
    // By code points: a cut inside a surrogate pair would leave half a character in each of two runs.
    const prefix = commonLength([...old], [...line]);
    const suffix = commonLength([...old.slice(prefix)].reverse(), [...line.slice(prefix)].reverse());
    return continuing(srcPara, [
      ...sliceRuns(donor, 0, prefix),
      ...insertedAt(donor, prefix, line.slice(prefix, line.length - suffix)),
      ...sliceRuns(donor, old.length - suffix, old.length),
    ]);
  });
}

/** In code units. */
function commonLength(first: readonly string[], second: readonly string[]): number {
  const differsAt = first.findIndex((character, index) => character !== second[index]);
  return (differsAt < 0 ? first : first.slice(0, differsAt)).join("").length;
}

function replacementParagraphLines(paragraphs: readonly SourceParagraph[], replacement: string): string[] | undefined {
  const parts = replacement.split("\n");
  let taken = 0;
  const lines = paragraphs.map((paragraph) => {
    const from = taken;
    taken += paragraphText(paragraph).split("\n").length;
    return parts.slice(from, taken).join("\n");
  });
  return taken === parts.length ? lines : undefined;
}
