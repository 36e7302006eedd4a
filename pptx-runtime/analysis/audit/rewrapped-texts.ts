/**
 * Finds texts that have got more lines than before, whether they, their boxes or their letters were changed: labels that
 * now break in the wrong place, and texts that now reach the next one.
 */
import { maxOf } from "../../../shared/index.ts";
import type { PxRect, RenderSlide, TextLine } from "../../render/index.ts";
import { lineText, segmenterBy } from "../../render/portable.ts";
import { latinLength } from "../reading/node-text.ts";
import { bottomOf, rightOf, unionRect } from "../rectangles.ts";
import { neighbours } from "../tally.ts";
import { type AuditEntry, collectEntries } from "./entries.ts";

/** Matches the signs of sentences, which labels don't have. */
const PROSE = /[，。；：！？,;!?]|\. /;
/** In full-width characters: the maximum length of a label. In longer texts, lines may end within a Chinese word. */
const MAX_LABEL = 16;
const HAN_BREAK = /\p{Script=Han}\n\p{Script=Han}/u;
const HAN = /\p{Script=Han}/u;
const LETTER = /[\p{L}\p{N}]/gu;
/** The gap between two texts below which they seem to be one, in shares of the letters' size. */
const MIN_GAP = 0.25;
/** The growth of a text that nobody notices. */
const NOISE_PX = 2;

export function rewrappedTextIssues(before: RenderSlide, after: RenderSlide): string[] {
  const earlier = new Map(collectEntries(before).map((entry) => [entry.id, entry]));
  const entries = collectEntries(after).filter(({ text, node }) => text && node.type !== "table");
  return entries.flatMap((entry) => [
    ...badBreaks(earlier.get(entry.id), entry),
    ...reachedTexts(entry, entries, earlier),
  ]);
}

/** A text without an earlier state only counts if it is a label. */
function badBreaks(old: AuditEntry | undefined, { text, label }: AuditEntry): string[] {
  const paragraphs = paragraphsOf(text?.lines ?? []);
  const oldParagraphs = paragraphsOf(old?.text?.lines ?? []);
  const broken = paragraphs.find((lines, at) => {
    const wasOnOneLine = oldParagraphs.length === paragraphs.length && oldParagraphs[at]?.length === 1;
    const isNew = !old && isLabel(lines);
    return (wasOnOneLine || isNew) && (endsInOneLetter(lines) || (isLabel(lines) && breaksWord(lines)));
  });
  if (!broken) return [];
  const shown = broken.map((line) => wordsOn(line).trim()).join(" / ");
  return [`Label broken: ${label} doesn't fit on one line, and reads "${shown}"; give it more room, or shorten it`];
}

function paragraphsOf(lines: readonly TextLine[]): TextLine[][] {
  const paragraphs: TextLine[][] = [];
  for (const line of lines) {
    if (line.paraStart || paragraphs.length === 0) paragraphs.push([]);
    paragraphs.at(-1)?.push(line);
  }
  return paragraphs;
}

function wordsOn({ runs }: TextLine): string {
  return lineText({ runs: runs.filter(({ isBullet }) => !isBullet) });
}

function isLabel(lines: readonly TextLine[]): boolean {
  const text = lines.map(wordsOn).join("");
  const isPoint = lines[0]?.runs.some(({ isBullet }) => isBullet);
  return !isPoint && latinLength(text) <= 2 * MAX_LABEL && !PROSE.test(text);
}

/** Broken words of other scripts than Chinese are an issue of their own. */
function endsInOneLetter(lines: readonly TextLine[]): boolean {
  const [above, last] = lines.slice(-2);
  const text = last && above?.softBreakAfter === undefined ? wordsOn(last) : "";
  return text.match(LETTER)?.length === 1 && (HAN.test(text) || above?.trailingSpace === true);
}

/** Tells whether a line ends within a Chinese word. */
function breaksWord(lines: readonly TextLine[]): boolean {
  const words = segmenterBy("word").segment(lines.map(wordsOn).join(""));
  let end = 0;
  return neighbours(lines).some(([line, next]) => {
    end += wordsOn(line).length;
    const isWrapped = line.softBreakAfter === undefined && HAN_BREAK.test(`${wordsOn(line)}\n${wordsOn(next)}`);
    return isWrapped && words.containing(end)?.index !== end;
  });
}

/** The next text below, if this one has grown and now touches it. If their letters overlap, that is an issue of its own. */
function reachedTexts(
  entry: AuditEntry,
  entries: readonly AuditEntry[],
  earlier: ReadonlyMap<string, AuditEntry>,
): string[] {
  const [old, now] = [wordsIn(earlier.get(entry.id)), wordsIn(entry)];
  if (!old || !now || now.h <= old.h + NOISE_PX) return [];
  const reached = entries.find((other) => {
    const [wasAt, isAt] = [wordsIn(earlier.get(other.id)), wordsIn(other)];
    if (other === entry || !wasAt || !isAt || isAt.x >= rightOf(now) || rightOf(isAt) <= now.x) return false;
    const heights = other.textRuns.map(({ h }) => h);
    const least = MIN_GAP * maxOf(heights, 0);
    return wasAt.y - bottomOf(old) >= least && Math.abs(isAt.y - bottomOf(now)) < least;
  });
  return reached ? [`Text grown: ${entry.label} now reaches ${reached.label} below it; make room between them`] : [];
}

function wordsIn(entry: AuditEntry | undefined): PxRect | undefined {
  return unionRect(entry?.textRuns ?? []);
}
