/**
 * Divides a text into its lines, and joins new lines to paragraphs in the same way. Whoever sends a new text doesn't see
 * which of the old lines ended with a soft break.
 */
import {
  type ContinuedLine,
  type DressedRun,
  isWritten,
  leadingLook,
  likenessInOrder,
  paragraphPlainText,
} from "../../file/index.ts";
import type { EditParagraph, EditRun } from "./edit-paragraphs.ts";

interface Run {
  readonly text: string;
}

/** A line of a text, or a whole paragraph if its soft breaks don't matter. */
export interface SourceLine<Source extends Run = Run> {
  /** The index of its paragraph. */
  readonly paragraph: number;
  readonly runs: readonly Source[];
  /** The index of each run in the paragraph. */
  readonly srcRuns: readonly number[];
  /** The index of the run with the soft break before the line. */
  readonly srcBreak?: number;
}

/**
 * The old lines that those of a new text can continue. They are whole paragraphs if the new text has soft breaks of its
 * own, or if it has one line for each paragraph and doesn't resemble the single lines more.
 */
export function sourceLines<Source extends Run>(
  paragraphs: readonly { readonly runs: readonly Source[] }[],
  sent: readonly string[],
): SourceLine<Source>[] {
  const whole = paragraphs.map(({ runs }, paragraph) => ({ paragraph, runs, srcRuns: [...runs.keys()] }));
  if (sent.some((line) => line.includes("\n"))) return whole;
  const lines = paragraphs.flatMap(({ runs }, paragraph) => linesOf(runs, paragraph));
  const written = sent.filter(isWritten);
  const textsOf = (sources: readonly SourceLine[]) => sources.map(paragraphPlainText).filter(isWritten);
  const likeness = (sources: readonly SourceLine[]) => likenessInOrder(textsOf(sources), written);
  return written.length === textsOf(whole).length && likeness(whole) >= likeness(lines) ? whole : lines;
}

/** What tells the old lines apart, for finding those that new ones continue. */
export function placesOf(
  paragraphs: readonly { readonly level?: number }[],
  sources: readonly SourceLine<DressedRun>[],
) {
  return {
    levels: sources.map(({ paragraph }) => paragraphs[paragraph]?.level),
    looks: sources.map(({ runs }) => leadingLook(runs)),
    areSoft: sources.map(({ srcBreak }) => srcBreak !== undefined),
  };
}

function linesOf<Source extends Run>(runs: readonly Source[], paragraph: number): SourceLine<Source>[] {
  const lines: { runs: Source[]; srcRuns: number[]; srcBreak?: number }[] = [{ runs: [], srcRuns: [] }];
  for (const [srcRun, run] of runs.entries()) {
    for (const [at, text] of run.text.split("\n").entries()) {
      if (at > 0) lines.push({ runs: [], srcRuns: [], srcBreak: srcRun });
      if (text === "" && run.text !== "") continue;
      lines.at(-1)?.runs.push({ ...run, text });
      lines.at(-1)?.srcRuns.push(srcRun);
    }
  }
  return lines.map((line) => ({ ...line, paragraph }));
}

/**
 * Joins edited lines to paragraphs. A line follows a soft break if the old one did, and an added line if those beside it
 * do. The lines and their runs refer to `sources`, and the result refers to the old paragraphs.
 */
export function joinedLines(
  sources: readonly SourceLine[],
  continued: readonly ContinuedLine[],
  lines: readonly EditParagraph[],
): EditParagraph[] {
  const paragraphs: EditParagraph[] = [];
  for (const [index, line] of lines.entries()) {
    const { paragraph = 0, srcRuns = [], srcBreak = 0 } = sources[continued[index]?.source ?? 0] ?? {};
    const runs = line.runs.map((run, place): EditRun => {
      // For a run that is only said to be emphasised or not, a run with the same emphasis is chosen later.
      if (run.srcRun === undefined && run.stressed !== undefined) return run;
      return { ...run, srcRun: srcRuns[run.srcRun ?? place] ?? srcRuns[0] ?? srcBreak };
    });
    if (runs.length === 0) runs.push({ text: "", srcRun: srcRuns[0] ?? srcBreak });
    const open = paragraphs.at(-1);
    const softBreak = softBreakBefore(sources, continued, index);
    if (open && softBreak !== undefined && !hasFormat(open) && !hasFormat(line)) {
      open.runs = [...open.runs, { text: "\n", srcRun: softBreak }, ...runs].filter(({ text }) => text);
    } else paragraphs.push({ ...line, srcPara: paragraph, runs });
  }
  return paragraphs;
}

/** Whether an edit names a format for the paragraph, such as bullets. Then its lines are meant as paragraphs. */
function hasFormat({ runs, srcPara, ...format }: EditParagraph): boolean {
  return Object.values(format).some((value) => value !== undefined);
}

/** The run with the soft break before a new line. Undefined if a paragraph begins there. */
function softBreakBefore(
  sources: readonly SourceLine[],
  continued: readonly ContinuedLine[],
  index: number,
): number | undefined {
  const [before, line] = [continued[index - 1], continued[index]];
  const paragraphOf = (each?: ContinuedLine) => each && sources[each.source]?.paragraph;
  const paragraph = paragraphOf(line);
  if (!before || !line || paragraphOf(before) !== paragraph) return undefined;
  const own = sources[line.source]?.srcBreak;
  const inParagraph =
    own ?? sources.find((each) => each.paragraph === paragraph && each.srcBreak !== undefined)?.srcBreak;
  if (!before.isAdded && !line.isAdded) return inParagraph;
  // Added groups of lines are divided like those that they resemble.
  if (before.source !== line.source) return own;
  const above = continued.slice(0, index).findLast(({ isAdded }) => !isAdded);
  const below = continued.slice(index).find(({ isAdded }) => !isAdded);
  const isWithin = above && below && paragraphOf(above) === paragraphOf(below);
  const softBreaks = sources.filter(({ srcBreak }) => srcBreak !== undefined).length;
  return isWithin || softBreaks >= sources.length - 1 - softBreaks ? inParagraph : undefined;
}
