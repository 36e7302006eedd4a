/**
 * Replaces an element's whole text, with one line for each paragraph. The part that a line has in common with its old
 * paragraph keeps its runs.
 */

import { markedParts } from "../../../shared/index.ts";
import { RIGHT_TO_LEFT } from "../../analysis/index.ts";
import {
  continuedLines,
  continuedRuns,
  leadingLook,
  outerBlanks,
  plainest,
  setInLike,
  stretchesOf,
} from "../../file/index.ts";
import type { EditParagraph, EditRun } from "../../ops/index.ts";
import { continuing, insertedAt, paragraphText, type SourceParagraph, sliceRuns, sourceText } from "./source-runs.ts";
import { stressedAs } from "./stress.ts";

/** Matches a letter or digit of scripts that put spaces between words. */
const WORD = /(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])[\p{L}\p{N}]/u;

/** Replaces a text. Soft breaks stay soft if the replacement has exactly as many lines as the source. */
export function replaceFullText(paragraphs: readonly SourceParagraph[], replacement: string): EditParagraph[] {
  const sent = withOuterBlanks(sourceText(paragraphs).split("\n"), replacement.split("\n"));
  const lines = replacementParagraphLines(paragraphs, sent);
  return lines
    ? inDirection(paragraphs, replaceMarkedLines(paragraphs, lines))
    : replaceParagraphText(paragraphs, replacement);
}

/** Replaces a text, with one line for each paragraph. Its alignment stays, whatever the language. */
export function replaceParagraphText(paragraphs: readonly SourceParagraph[], replacement: string): EditParagraph[] {
  const lines = withOuterBlanks(paragraphs.map(paragraphText), replacement.split("\n"));
  return inDirection(paragraphs, replaceMarkedLines(paragraphs, lines), true);
}

function withOuterBlanks(old: readonly string[], lines: readonly string[]): string[] {
  const { before, after } = outerBlanks(old, lines);
  return [...before, ...lines, ...after];
}

/**
 * Changes the text direction, including that of bullets, if the text is translated from or into Arabic or Hebrew. With
 * `keepsSide`, the alignment stays, as for a single text whose page isn't translated.
 */
function inDirection(
  old: readonly SourceParagraph[],
  edited: readonly EditParagraph[],
  keepsSide = false,
): EditParagraph[] {
  const words = edited.map(paragraphText).join("");
  const rtl = RIGHT_TO_LEFT.test(words);
  if (!/\p{L}/u.test(words) || rtl === RIGHT_TO_LEFT.test(old.map(paragraphText).join(""))) return [...edited];
  return edited.map((paragraph) => {
    const source = old[paragraph.srcPara ?? 0];
    if (!source || (source.rtl ?? false) === rtl) return paragraph;
    const isAtSide = [undefined, "left", "right"].includes(source.align);
    const side = keepsSide ? (source.align ?? (source.rtl ? "right" : "left")) : rtl ? "right" : "left";
    return { ...paragraph, rtl, ...(isAtSide && { align: side }) };
  });
}

/**
 * Replaces lines in which `**` marks highlighted words. Text with asterisks of its own keeps them, and a text that is
 * highlighted as a whole looks like the one that it replaces.
 */
function replaceMarkedLines(paragraphs: readonly SourceParagraph[], sent: readonly string[]): EditParagraph[] {
  if (paragraphs.some((paragraph) => paragraphText(paragraph).includes("**")))
    return replaceParagraphLines(paragraphs, sent);
  const lines = sent.map(markedParts);
  const replaced = replaceParagraphLines(
    paragraphs,
    lines.map((parts) => parts.map(({ text }) => text).join("")),
  );
  if (lines.flat().every(({ text, isStressed }) => isStressed || !text.trim())) return replaced;
  return replaced.map((paragraph, index) => {
    const parts = lines[index] ?? [];
    const donor = paragraphs[paragraph.srcPara ?? 0];
    return donor && parts.some(({ isStressed }) => isStressed) ? stressedAs(paragraph, donor, parts) : paragraph;
  });
}

function replaceParagraphLines(paragraphs: readonly SourceParagraph[], lines: readonly string[]): EditParagraph[] {
  const sources = continuedLines(paragraphs.map(paragraphText), lines, {
    levels: paragraphs.map(({ level }) => level),
    looks: paragraphs.map(({ runs }) => leadingLook(runs)),
  });
  return lines.map((sent, index) => {
    const srcPara = sources[index] ?? 0;
    const donor = paragraphs[srcPara] ?? { runs: [] };
    const old = paragraphText(donor);
    const line = setInLike(old, sent);
    // The comparison is by code points, since a run must not end within a surrogate pair.
    const prefix = commonLength([...old], [...line]);
    const suffix = commonLength([...old.slice(prefix)].reverse(), [...line.slice(prefix)].reverse());
    const [from, to] = [prefix, old.length - suffix];
    if (sliceRuns(donor, from, to).length > 1) return continuing(srcPara, reworded(donor, old, line, from, suffix));
    const words = line.slice(from, line.length - suffix);
    return continuing(srcPara, [
      ...sliceRuns(donor, 0, from),
      ...(from === to ? addedAt(donor, from, words) : insertedAt(donor, from, words)),
      ...sliceRuns(donor, to, old.length),
    ]);
  });
}

/**
 * Inserts text between two runs in the looks of the plainer one. The same goes for text after a highlighted end, if it
 * begins with a punctuation mark.
 */
function addedAt(donor: SourceParagraph, at: number, text: string): EditRun[] {
  const goesOn = at === paragraphText(donor).length && /^\p{P}/u.test(text);
  const beside = sliceRuns(donor, goesOn ? 0 : at - 1, at + 1).map(({ srcRun }) => srcRun);
  const runs = donor.runs.map((run, index) => (beside.includes(index) ? run : { ...run, text: "" }));
  return text ? [{ text, srcRun: plainest(stretchesOf(runs))?.srcRun ?? 0 }] : [];
}

/** Replaces text that spans several runs. Runs and words are only kept as a whole. */
function reworded(donor: SourceParagraph, old: string, line: string, prefix: number, suffix: number): EditRun[] {
  let [start, end] = [prefix, suffix];
  while (start > 0 && WORD.test(old.charAt(start - 1)) && isInWord(old, line, start)) start--;
  while (end > 0 && WORD.test(old.charAt(old.length - end)) && isInWord(old, line, -end - 1)) end--;
  let runStart = 0;
  for (const { text } of donor.runs) {
    const runEnd = runStart + text.length;
    if (runStart < start && start < runEnd) start = runStart;
    if (runStart < old.length - end && old.length - end < runEnd) end = old.length - runEnd;
    runStart = runEnd;
  }
  let at = 0;
  const replaced = donor.runs.map((run) => {
    const [from, to] = [Math.max(0, start - at), Math.max(0, old.length - end - at)];
    at += run.text.length;
    return { ...run, text: run.text.slice(from, to) };
  });
  return [
    ...sliceRuns(donor, 0, start),
    ...continuedRuns(replaced, line.slice(start, line.length - end)).filter(({ text }) => text),
    ...sliceRuns(donor, old.length - end, old.length),
  ];
}

function isInWord(old: string, line: string, at: number): boolean {
  return WORD.test(old.at(at) ?? "") || WORD.test(line.at(at) ?? "");
}

/** The length, in code units, of the beginning that two texts have in common. */
function commonLength(first: readonly string[], second: readonly string[]): number {
  const differsAt = first.findIndex((character, index) => character !== second[index]);
  return (differsAt < 0 ? first : first.slice(0, differsAt)).join("").length;
}

function replacementParagraphLines(
  paragraphs: readonly SourceParagraph[],
  parts: readonly string[],
): string[] | undefined {
  let taken = 0;
  const lines = paragraphs.map((paragraph) => {
    const from = taken;
    taken += paragraphText(paragraph).split("\n").length;
    return parts.slice(from, taken).join("\n");
  });
  return taken === parts.length ? lines : undefined;
}
