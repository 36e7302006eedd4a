/** Words that are set off from the rest of their paragraph, as by bold type or colour, before and after a rewrite. */
import type { MarkedPart } from "../../../shared/index.ts";
import { hasStress, plainest, stressedIn, stretchesOf } from "../../file/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { paragraphText, type SourceParagraph, sliceRuns } from "./source-runs.ts";

/** Gives each highlighted part the looks of its counterpart in the old text, or else makes it bold. */
export function stressedAs(
  paragraph: EditParagraph,
  donor: SourceParagraph,
  parts: readonly MarkedPart[],
): EditParagraph {
  const plain = plainest(stretchesOf(donor.runs));
  const stressed = stressedIn(donor.runs);
  const stressOf = (at: number) => stretchesOf(donor.runs.slice(at, at + 1))[0]?.stress ?? 0;
  const ends = endsOf(paragraphText(paragraph), parts);
  const runs = parts.flatMap(({ isStressed }, index) => {
    const words = sliceRuns({ runs: paragraph.runs }, ends[index - 1] ?? 0, ends[index] ?? 0);
    const counterpart = stressed[parts.slice(0, index).filter((part) => part.isStressed).length] ?? stressed.at(-1);
    return words.map(({ text: word, srcRun: at = 0 }): EditRun => {
      const run = { ...paragraph.runs[at], text: word };
      const isOldStress = stressOf(run.srcRun ?? 0) > (plain?.stress ?? 0);
      if (isStressed === isOldStress) return run;
      if (!isStressed) return { ...run, srcRun: plain?.srcRun ?? 0 };
      return counterpart ? { ...run, srcRun: counterpart.srcRun } : { ...run, bold: true };
    });
  });
  return { ...paragraph, runs };
}

/** The offsets at which the parts end in their line, whose blanks may have been changed to those of the old line. */
function endsOf(line: string, parts: readonly MarkedPart[]): number[] {
  let at = 0;
  return parts.map(({ text }, index) => {
    if (index === parts.length - 1) return line.length;
    for (const character of text.replace(/\s/g, "")) at = line.indexOf(character, at) + character.length;
    if (/\s$/.test(text)) while (/\s/.test(line.charAt(at))) at++;
    return at;
  });
}

/**
 * The lines that have fewer highlighted words than those that they replace. A line that was highlighted as a whole
 * still is.
 */
export function linesWithoutStress(paragraphs: readonly SourceParagraph[], edited: readonly EditParagraph[]): string[] {
  return edited.flatMap(({ srcPara = 0, runs }) => {
    const old = paragraphs[srcPara]?.runs ?? [];
    const line = runs.map(({ text }) => text).join("");
    if (!line.trim() || !hasStress(old)) return [];
    const plain = plainest(stretchesOf(old))?.stress ?? 0;
    const now = stretchesOf(runs.map(({ text, srcRun = 0 }) => ({ ...old[srcRun], text })));
    const stressed = now.filter(({ text, stress }) => stress > plain && text.trim());
    return stressed.length < stressedIn(old).length ? line : [];
  });
}
