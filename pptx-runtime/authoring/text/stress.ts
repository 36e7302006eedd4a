/** Preserves highlighting, such as bold type or a colour for single words, when a text is rewritten. */
import type { MarkedPart } from "../../../shared/index.ts";
import { hasStress, plainest, stressedIn, stretchesOf } from "../../file/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { paragraphText, type SourceParagraph, sliceRuns } from "./source-runs.ts";

/** Gives each highlighted part the looks of its counterpart in the old text, or else bold type. */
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

/**
 * The offsets at which the parts end in their line. Its white space may differ from the parts', since it follows the
 * old line.
 */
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
 * The lines that have fewer highlighted words than the ones that they replace. Lines that were highlighted as a whole
 * aren't included.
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
