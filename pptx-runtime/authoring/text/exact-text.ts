/** Find and replace across runs. Text that isn't matched keeps its runs; new text takes the style of the match's start. */

import { withoutMarks } from "../../../shared/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { replaceFullText } from "./full-text.ts";
import { continuing, insertedAt, paragraphText, type SourceParagraph, shownText, sliceRuns } from "./source-runs.ts";

export class TextMatchMismatchError extends GuidedError {
  override readonly name = "TextMatchMismatchError";

  constructor(
    readonly actualOccurrences: number,
    readonly expectedOccurrences: number,
  ) {
    super(
      `Found ${actualOccurrences} occurrence(s), expected ${expectedOccurrences}; re-read the target before replacing.`,
    );
  }
}

interface ReplacementOptions {
  /** Each line break of the replacement starts a new paragraph. */
  readonly allowParagraphBreaks?: boolean;
  /** With a line break in either text, the whole text is replaced. */
  readonly allowWholeElementReplacement?: boolean;
}

interface TextReplacement {
  readonly paragraphs: EditParagraph[];
  readonly occurrences: number;
}

/**
 * What isn't there as it was written is sought as it is shown. `expected` null admits any count. `skipExisting` spares a
 * match that is already part of the replacement.
 */
export function replaceExactText(
  paragraphs: readonly SourceParagraph[],
  find: string,
  replace: string,
  expected: number | null = 1,
  skipExisting = false,
  { allowParagraphBreaks, allowWholeElementReplacement }: ReplacementOptions = {},
): TextReplacement {
  if (find === "") throw new GuidedError("Exact replacement needs non-empty find text.");
  const sent = replace.replace(/\r\n?/g, "\n");
  const [findBreaks, replacementBreaks] = [/[\r\n]/.test(find), sent.includes("\n")];
  if (allowWholeElementReplacement && (findBreaks || replacementBreaks)) {
    return { paragraphs: replaceFullText(paragraphs, sent), occurrences: 1 };
  }
  if (findBreaks || (replacementBreaks && !allowParagraphBreaks)) {
    throw new GuidedError("Exact replacement needs non-empty find and single-paragraph find/replace text.");
  }

  // A phrase is stressed where the one in whose place it comes was.
  const replacement = find.includes("**") ? sent : withoutMarks(sent);
  const written = paragraphs.map(paragraphText);
  const texts = written.some((text) => text.includes(find)) ? written : paragraphs.map(shownText);
  const existing = skipExisting && replacement.includes(find) ? offsetsOf(replacement, texts.join("\n")) : [];
  const isSpared = (at: number) =>
    existing.some((start) => at >= start && at + find.length <= start + replacement.length);
  const edited: EditParagraph[] = [];
  let [occurrences, paragraphStart] = [0, 0];
  for (const [srcPara, paragraph] of paragraphs.entries()) {
    const text = texts[srcPara] ?? "";
    const matches = offsetsOf(find, text).filter((at) => !isSpared(paragraphStart + at));
    edited.push(...replaceAt(paragraph, matches, find.length, replacement).map((runs) => continuing(srcPara, runs)));
    occurrences += matches.length;
    paragraphStart += text.length + 1;
  }
  if (expected !== null && occurrences !== expected) throw new TextMatchMismatchError(occurrences, expected);
  return { paragraphs: edited, occurrences };
}

/** From left to right, without overlap. */
function offsetsOf(sought: string, text: string): number[] {
  const offsets: number[] = [];
  for (let at = text.indexOf(sought); at >= 0; at = text.indexOf(sought, at + sought.length)) offsets.push(at);
  return offsets;
}

/** The runs of each paragraph that this one becomes. */
function replaceAt(
  paragraph: SourceParagraph,
  matches: readonly number[],
  length: number,
  replacement: string,
): EditRun[][] {
  const closed: EditRun[][] = [];
  let open: EditRun[] = [];
  let cursor = 0;
  for (const at of matches) {
    open.push(...sliceRuns(paragraph, cursor, at));
    for (const [index, line] of replacement.split("\n").entries()) {
      if (index > 0) {
        closed.push(open);
        open = [];
      }
      open.push(...insertedAt(paragraph, at, line));
    }
    cursor = at + length;
  }
  return [...closed, [...open, ...sliceRuns(paragraph, cursor, Infinity)]];
}
