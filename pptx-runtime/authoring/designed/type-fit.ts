/** Estimates the height of text, and the largest size at which it fits. Everything is in px. */
import { maxOf, sumOf } from "../../../shared/index.ts";
import { HeuristicMetrics } from "../../render/portable.ts";

/** The line height of the tallest Chinese font in use. */
const LINE_HEIGHT = 1.42;
/** Reserves for what no estimate foresees: punctuation that may not begin a line, and fonts that run wider than others. */
const SLACK = { chinese: 1.03, latin: 1.08 };
const LATIN = /\p{Script=Latin}/u;
/** Text without spaces between its words can break anywhere. */
const UNITS =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]|[^\s\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]+\s*|\s+/gu;

export interface TextLine {
  readonly text: string;
  readonly size: number;
  readonly isBold?: boolean;
  /** The line spacing in percent. */
  readonly spacing?: number;
  readonly before?: number;
}

const metrics = new HeuristicMetrics();

export function widthOf(text: string, size: number, bold = false): number {
  return (
    metrics.measure(text, { fontFamily: "", fontSizePx: size, bold, italic: false }) *
    SLACK[LATIN.test(text) ? "latin" : "chinese"]
  );
}

/** The width of the widest of several bold texts. */
export function maxWidthOf(texts: readonly string[], size: number): number {
  return maxOf(
    texts.map((text) => widthOf(text, size, true)),
    0,
  );
}

export function lineCount(line: TextLine, width: number): number {
  return wrapped(line, width).count;
}

/** How many lines there are, and how much of the last one is used. */
function wrapped({ text, size, isBold }: TextLine, width: number): { count: number; used: number } {
  let count = 0;
  let used = 0;
  for (const part of text.split("\n")) {
    count++;
    used = 0;
    for (const [unit] of part.matchAll(UNITS)) {
      const wide = widthOf(unit, size, isBold);
      if (used > 0 && used + wide > width) {
        count++;
        used = 0;
      }
      // A word that is longer than the line is broken within.
      const broken = Math.max(0, Math.ceil(wide / width) - 1);
      count += broken;
      used += wide - broken * width;
    }
  }
  return { count, used };
}

const words = new Intl.Segmenter("zh", { granularity: "word" });
const HAN_START = /^\p{Script=Han}/u;
const DIGIT_END = /\d\s*$/;
const HAN_END = /\p{Script=Han}$/u;
const SINGLE_HAN = /^\p{Script=Han}$/u;
/** Matches single characters that belong to the word after them. */
const OPENER = /^[一二两三四五六七八九十几每各第不从在把被让向对与和及]$/u;
const NUMERALS = /^[〇零一二两三四五六七八九十百千万亿]+/u;
const PAUSE = /[，：；。！？,:;.!?–—]$/u;
/** Match the characters that can't begin a line, and those that can't end one. */
const NOT_FIRST = /^\s*[\p{Pe}\p{Pf}\p{Po}\p{Pd}]/u;
const NOT_LAST = /[\p{Ps}\p{Pi}\p{Sc}]$/u;
/**
 * The maximum width of a title's line, relative to its frame. If the line was as wide as the frame, its last word would
 * be on a second line in a wider font.
 */
const TITLE_SHARE = 0.95;
/**
 * In ems: the minimum width of the last line. A narrower one only has room for two characters and a punctuation mark.
 */
const LEFT_OVER = 3.1;
/** The steps in which lines are narrowed to even them out, relative to the width. */
const NARROWER = 0.04;
/** The advantage of ending a title's line at a pause, compared with the square of the line's empty share. */
const PAUSE_GAIN = 0.3;
/** The disadvantage of breaking a title within a word such as "Inscrivez-vous". */
const HYPHEN_LOSS = 0.5;
const HYPHEN = /\p{L}[-‐]$/u;

/**
 * The offsets at which a text may break. A single character mostly belongs to the word before it, a unit to its number,
 * and a number's parts to each other. Running text breaks more often, and may do so before a single character.
 */
function wordEnds(text: string, isRunning = false): number[] {
  const segments = Array.from(words.segment(text));
  return segments.flatMap(({ index, segment }, at) => {
    const next = segments[at + 1]?.segment ?? "";
    const isTorn =
      OPENER.test(segment) ||
      (NUMERALS.exec(segment)?.[0] === segment && NUMERALS.test(next)) ||
      (!isRunning && HAN_END.test(segment) && SINGLE_HAN.test(next) && !OPENER.test(next)) ||
      (DIGIT_END.test(text.slice(0, index + segment.length)) && HAN_START.test(next));
    return isTorn ? [] : [index + segment.length];
  });
}

/** Breaks a title into lines of similar length, between words and at a pause if there is one. */
export function titleLines(text: string, size: number, frameWidth: number): string[] {
  const width = frameWidth * TITLE_SHARE;
  if (widthOf(text, size, true) <= width) return [text];
  const ends = [0, ...wordEnds(text)];
  const best: { cost: number; lines: string[] }[] = [{ cost: 0, lines: [] }];
  for (const [at, end] of ends.entries()) {
    for (const [from, before] of best.slice(0, at).entries()) {
      const line = text.slice(ends[from], end).trim();
      const empty = 1 - widthOf(line, size, true) / width;
      if (NOT_FIRST.test(text.slice(end)) || NOT_LAST.test(line) || (empty < 0 && from < at - 1)) continue;
      const isWithinWord = HYPHEN.test(line) && /^\p{L}/u.test(text.slice(end));
      const ending = (isWithinWord ? HYPHEN_LOSS : 0) - (PAUSE.test(line) ? PAUSE_GAIN : 0);
      const cost = before.cost + 1 + empty ** 2 + ending;
      if (cost < (best[at]?.cost ?? Number.POSITIVE_INFINITY)) best[at] = { cost, lines: [...before.lines, line] };
    }
    best[at] ??= { cost: Number.POSITIVE_INFINITY, lines: [text] };
  }
  return best.at(-1)?.lines ?? [text];
}

/** Evens out the lines of Chinese text that would leave only a character or two for the last one. */
export function evenLines(line: TextLine, width: number): string {
  const { text, size, isBold } = line;
  const { count, used } = wrapped(line, width);
  if (count < 2 || used > LEFT_OVER * size || !/\p{Script=Han}/u.test(text) || text.includes("\n")) return text;
  const asTitle = titleLines(text, size, width);
  if (count === 2 && asTitle.length === 2) return asTitle.join("\n");
  const words = unbrokenParts(text);
  for (let share = 1 / count; share <= 1; share += NARROWER) {
    const lines: string[] = [];
    for (const word of words) {
      const longer = (lines.at(-1) ?? "") + word;
      if (lines.length > 0 && widthOf(longer, size, isBold) <= share * width) lines[lines.length - 1] = longer;
      else lines.push(word);
    }
    const fits = lines.every((each) => widthOf(each, size, isBold) <= width);
    if (fits && lines.length <= count) return lines.join("\n");
  }
  return text;
}

/** Splits a text into parts that don't break: words with the marks that neither begin nor end a line. */
function unbrokenParts(text: string): string[] {
  const ends = wordEnds(text, true).filter(
    (end) => !NOT_FIRST.test(text.slice(end)) && !NOT_LAST.test(text.slice(0, end)),
  );
  return [0, ...ends].map((start, at) => text.slice(start, ends[at])).filter(Boolean);
}

export function heightOf(lines: readonly TextLine[], width: number): number {
  return sumOf(
    lines.map(
      (line) => lineCount(line, width) * line.size * LINE_HEIGHT * ((line.spacing ?? 100) / 100) + (line.before ?? 0),
    ),
  );
}

/** The height of the highest of several texts. */
export function maxHeightOf(texts: readonly (readonly TextLine[])[], width: number): number {
  return maxOf(
    texts.map((lines) => heightOf(lines, width)),
    0,
  );
}

/** Tells whether any word is longer than a line. */
export function breaksWords(lines: readonly TextLine[], width: number): boolean {
  return lines.some(({ text, size, isBold }) =>
    Array.from(text.matchAll(UNITS)).some(([unit]) => widthOf(unit.trimEnd(), size, isBold) > width),
  );
}

/** The first size that fits, or the last one if none does. `sizes` go from the largest to the smallest. */
export function largestFit<Size>(sizes: readonly [Size, ...Size[]], fits: (size: Size) => boolean): Size {
  return sizes.find(fits) ?? (sizes.at(-1) as Size);
}
