/**
 * Replaces the whole text of an element. Each new line replaces an old one, and keeps the runs of the part that both
 * have in common.
 */

import { type MarkedPart, markedParts } from "../../../shared/index.ts";
import { RIGHT_TO_LEFT } from "../../analysis/index.ts";
import { continuedLines, continuedRuns, outerBlanks, plainest, setInLike, stretchesOf } from "../../file/index.ts";
import {
  continuableLines,
  type EditParagraph,
  type EditRun,
  joinedLines,
  placesOf,
  sourceLines,
  withSubPoints,
} from "../../ops/index.ts";
import { insertedAt, paragraphText, type SourceParagraph, sliceRuns } from "./source-runs.ts";
import { stressedAs } from "./stress.ts";

/** Matches a letter or digit of scripts that put spaces between words. */
const WORD = /(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])[\p{L}\p{N}]/u;

/**
 * Replaces a text. Soft breaks stay soft, also if lines were added or removed. With `keepsSide`, the alignment stays,
 * whatever the language.
 */
export function replaceFullText(
  paragraphs: readonly SourceParagraph[],
  replacement: string,
  { keepsSide = false } = {},
): EditParagraph[] {
  return inDirection(
    paragraphs,
    withSubPoints(paragraphs, replaceLines(paragraphs, replacement.split("\n"))),
    keepsSide,
  );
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
 * Replaces the lines of a text. Words between `**` are highlighted, unless the old text contains asterisks itself. If
 * the whole new text is highlighted, it keeps the looks of the old text.
 */
function replaceLines(paragraphs: readonly SourceParagraph[], sent: readonly string[]): EditParagraph[] {
  const plainPart = (text: string): MarkedPart[] => [{ text, isStressed: false }];
  const hasAsterisks = paragraphs.some((paragraph) => paragraphText(paragraph).includes("**"));
  const parts = sent.map(hasAsterisks ? plainPart : markedParts);
  const words = parts.map(textOf);
  const sources = continuableLines(paragraphs, sourceLines(paragraphs, words), words);
  const texts = sources.map(paragraphText);
  const { before, after } = outerBlanks(texts, words);
  const lines = [...before.map(plainPart), ...parts, ...after.map(plainPart)];
  const continued = continuedLines(texts, lines.map(textOf), placesOf(paragraphs, sources));
  const reworded = lines.map((line, index) => ({
    runs: rewordedLine(sources[continued[index]?.source ?? 0] ?? { runs: [] }, textOf(line)),
  }));
  const replaced = joinedLines(sources, continued, reworded);
  if (lines.flat().every(({ text, isStressed }) => isStressed || !text.trim())) return replaced;
  let next = 0;
  return replaced.map((paragraph) => {
    const own = lines.slice(next, next + paragraphText(paragraph).split("\n").length);
    next += own.length;
    const marked = own.flatMap((line, at) => (at > 0 ? [...plainPart("\n"), ...line] : line));
    const donor = paragraphs[paragraph.srcPara ?? 0];
    return donor && marked.some(({ isStressed }) => isStressed) ? stressedAs(paragraph, donor, marked) : paragraph;
  });
}

function textOf(parts: readonly MarkedPart[]): string {
  return parts.map(({ text }) => text).join("");
}

/** The runs of a new line, which refer to those of the old line that it replaces. */
function rewordedLine(donor: SourceParagraph, sent: string): EditRun[] {
  const old = paragraphText(donor);
  const line = setInLike(old, sent);
  // The comparison is by code points, since a run must not end within a surrogate pair.
  const prefix = commonLength([...old], [...line]);
  const suffix = commonLength([...old.slice(prefix)].reverse(), [...line.slice(prefix)].reverse());
  const [from, to] = [prefix, old.length - suffix];
  if (sliceRuns(donor, from, to).length > 1) return reworded(donor, old, line, from, suffix);
  const words = line.slice(from, line.length - suffix);
  return [
    ...sliceRuns(donor, 0, from),
    ...(from === to ? addedAt(donor, from, words) : insertedAt(donor, from, words)),
    ...sliceRuns(donor, to, old.length),
  ];
}

/**
 * Inserts text between two runs, with the looks of the plainer one. This also applies after highlighted words at the
 * end of a line, if the new text begins with a punctuation mark.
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
