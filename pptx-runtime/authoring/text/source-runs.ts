/** Builds new text that refers to the old runs and paragraphs, so that their formatting and links are kept. */
import type { DressedRun, ParagraphModel } from "../../file/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { applyCap } from "../../render/index.ts";

export interface SourceParagraph extends Pick<ParagraphModel, "align" | "rtl" | "marL" | "bullet"> {
  /** A line feed in a run is a soft break. */
  readonly runs: readonly (DressedRun & { readonly cap?: string })[];
  /** The level in a list. */
  readonly level?: number;
}

/** A paragraph of the old or of the new text. */
type WithRuns = Pick<SourceParagraph, "runs">;

export function paragraphText({ runs }: WithRuns): string {
  return runs.map(({ text }) => text).join("");
}

/**
 * The text as readers see it, for example in capitals. Each capital replaces exactly one letter, so offsets are the
 * same for both.
 */
export function shownText({ runs }: SourceParagraph): string {
  return runs.map(({ text, cap }) => applyCap(text, cap)).join("");
}

export function sourceText(paragraphs: readonly WithRuns[]): string {
  return paragraphs.map(paragraphText).join("\n");
}

/** The parts of the runs between two offsets. */
export function sliceRuns({ runs }: WithRuns, from: number, to: number): EditRun[] {
  let start = 0;
  return runs.flatMap(({ text }, srcRun) => {
    const piece = text.slice(Math.max(0, from - start), Math.max(0, to - start));
    start += text.length;
    return piece ? [{ text: piece, srcRun }] : [];
  });
}

/**
 * Inserts text in the style of the character at the offset, or of the last run at the very end. Empty text makes no
 * run.
 */
export function insertedAt(paragraph: SourceParagraph, offset: number, text: string): EditRun[] {
  const srcRun = sliceRuns(paragraph, offset, offset + 1)[0]?.srcRun ?? Math.max(0, paragraph.runs.length - 1);
  return text ? [{ text, srcRun }] : [];
}

export function continuing(srcPara: number, runs: EditRun[]): EditParagraph {
  return { srcPara, runs: runs.length > 0 ? runs : [{ text: "", srcRun: 0 }] };
}
