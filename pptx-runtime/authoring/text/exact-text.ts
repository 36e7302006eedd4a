/**
 * Finds and replaces text across runs. Text that doesn't match keeps its runs, and so do the words of a match that are
 * also in its replacement. Without any, new text takes the style at the start of the match.
 */

import { escapeRegExp, withoutMarks } from "../../../shared/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { GuidedError, withSubPoints } from "../../ops/index.ts";
import { replaceFullText } from "./full-text.ts";
import { rewordedPart } from "./kept-words.ts";
import { continuing, paragraphText, type SourceParagraph, shownText, sliceRuns, sourceText } from "./source-runs.ts";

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
  /** Whether each line break in the replacement starts a new paragraph. */
  readonly allowParagraphBreaks?: boolean;
  /** Whether a match may extend over several paragraphs, and its replacement as well. */
  readonly allowWholeElementReplacement?: boolean;
}

interface TextReplacement {
  readonly paragraphs: EditParagraph[];
  readonly occurrences: number;
}

/**
 * Replaces a text. If the file doesn't contain it as it is written, it is searched for as readers see it, for example
 * in capitals. If `expected` is null, the number of matches doesn't matter. With `skipExisting`, a match that is
 * already part of the replacement is left alone.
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
    return replaceAcrossParagraphs(paragraphs, find.replace(/\r\n?/g, "\n"), sent, expected);
  }
  if (findBreaks || (replacementBreaks && !allowParagraphBreaks)) {
    throw new GuidedError("Exact replacement needs non-empty find and single-paragraph find/replace text.");
  }

  // New words are highlighted like those that they replace, so marks in the replacement are removed.
  const replacement = find.includes("**") ? sent : withoutMarks(sent);
  const written = paragraphs.map(paragraphText);
  const texts = written.some((text) => matchesOf(find, text).length > 0) ? written : paragraphs.map(shownText);
  const existing = skipExisting && replacement.includes(find) ? matchesOf(replacement, texts.join(PARAGRAPH_END)) : [];
  const isSpared = (from: number, to: number) => existing.some(([start, end]) => from >= start && to <= end);
  const edited: EditParagraph[] = [];
  let [occurrences, paragraphStart] = [0, 0];
  for (const [srcPara, paragraph] of paragraphs.entries()) {
    const text = texts[srcPara] ?? "";
    const matches = matchesOf(find, text).filter(([from, to]) => !isSpared(paragraphStart + from, paragraphStart + to));
    edited.push(...replaceAt(paragraph, matches, replacement).map((runs) => continuing(srcPara, runs)));
    occurrences += matches.length;
    paragraphStart += text.length + 1;
  }
  if (expected !== null && occurrences !== expected) throw new TextMatchMismatchError(occurrences, expected);
  return { paragraphs: replacementBreaks ? withSubPoints(paragraphs, edited) : edited, occurrences };
}

/** Replaces matches in the text as a whole. Lines without a match stay as they are. */
function replaceAcrossParagraphs(
  paragraphs: readonly SourceParagraph[],
  find: string,
  replacement: string,
  expected: number | null,
): TextReplacement {
  const whole = sourceText(paragraphs);
  const written = matchesOf(find, whole);
  const matches = written.length > 0 ? written : matchesOf(find, paragraphs.map(shownText).join("\n"));
  if (expected !== null && matches.length !== expected) throw new TextMatchMismatchError(matches.length, expected);
  const ends = [0, ...matches.map(([, end]) => end)];
  const kept = [...matches.map(([start]) => start), whole.length].map((start, at) => whole.slice(ends[at], start));
  return { paragraphs: replaceFullText(paragraphs, kept.join(replacement)), occurrences: matches.length };
}

/** Separates paragraphs. A match can include soft breaks, but not this character. */
const PARAGRAPH_END = "\r";

type Span = readonly [from: number, to: number];

const BREAKING: Readonly<Record<string, string>> = { " ": "[ \\n]", "\n": "[\\n\\r]" };
/**
 * Matches an optional soft break within a match. Between two Latin letters or digits it separates words or numbers, but
 * Chinese text may break anywhere.
 */
const BREAK = String.raw`(?:(?<![\p{Script=Latin}\d])\n|\n(?![\p{Script=Latin}\d]))?`;

/** The matches from left to right, without overlap. A match may contain soft breaks, also in place of a space. */
function matchesOf(sought: string, text: string): Span[] {
  const characters = [...sought].map((each) => BREAKING[each] ?? escapeRegExp(each));
  const pattern = new RegExp(characters.join(BREAK), "gu");
  return [...text.matchAll(pattern)].map(({ index, 0: found }) => [index, index + found.length]);
}

/** Replaces the matches in a paragraph. Returns the runs of each paragraph that results from it. */
function replaceAt(paragraph: SourceParagraph, matches: readonly Span[], replacement: string): EditRun[][] {
  const closed: EditRun[][] = [];
  let open: EditRun[] = [];
  let cursor = 0;
  for (const [at, end] of matches) {
    open.push(...sliceRuns(paragraph, cursor, at));
    for (const { text, srcRun } of rewordedPart(paragraph, at, end, replacement)) {
      for (const [index, line] of text.split("\n").entries()) {
        if (index > 0) {
          closed.push(open);
          open = [];
        }
        if (line) open.push({ text: line, srcRun });
      }
    }
    cursor = end;
  }
  return [...closed, [...open, ...sliceRuns(paragraph, cursor, Infinity)]];
}
