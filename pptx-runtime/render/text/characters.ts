import { getOrCreate } from "../../../shared/index.ts";

type Granularity = NonNullable<Intl.SegmenterOptions["granularity"]>;

const segmenters = new Map<Granularity, Intl.Segmenter>();

/** A segmenter, which is created on first use, since the first one would noticeably delay the program's start. */
export function segmenterBy(granularity: Granularity): Intl.Segmenter {
  return getOrCreate(segmenters, granularity, () => new Intl.Segmenter(undefined, { granularity }));
}

/**
 * Text of characters that never join a neighbour: Latin, Greek, Cyrillic, common punctuation, kana, Han and Hangul
 * syllables. Most text is such, and splitting it by hand is many times faster than segmenting it.
 */
const UNJOINED_RE =
  /^[\t\n\v\x20-\u02ff\u0370-\u0482\u2010-\u2027\u3000-\u3029\u3041-\u3096\u30a0-\u30ff\u4e00-\u9fff\uac00-\ud7a3\uff01-\uff60]*$/;

/** The extended grapheme clusters of a text. */
export function graphemes(text: string): string[] {
  if (UNJOINED_RE.test(text)) return text.split("");
  return segments(text, segmenterBy("grapheme"));
}

const WINDOW = 512;
/** How many characters at the window's end are segmented again, since the end of a segment depends on what follows it. */
const LOOKAHEAD = 64;

/**
 * Splits a text into segments. For each one, a segmenter takes time in proportion to its whole text, so it only gets a
 * part at a time.
 */
export function segments(text: string, segmenter: Intl.Segmenter): string[] {
  const found: string[] = [];
  for (let start = 0; start < text.length; ) {
    const isCutInPair = (text.codePointAt(start + WINDOW - 1) ?? 0) > 0xffff;
    const window = text.slice(start, start + WINDOW + Number(isCutInPair));
    const certain = start + window.length < text.length ? WINDOW - LOOKAHEAD : window.length;
    for (const { segment, index } of segmenter.segment(window)) {
      if (index > 0 && index + segment.length > certain) break;
      found.push(segment);
      start += segment.length;
    }
  }
  return found;
}

export type CodePointRanges = readonly (readonly [first: number, last: number])[];

export function inRanges(codePoint: number, ranges: CodePointRanges): boolean {
  return ranges.some(([first, last]) => codePoint >= first && codePoint <= last);
}

const WIDE_RANGES: CodePointRanges = [
  [0x1100, 0x115f], // Hangul initial consonants
  [0x2e80, 0x303e], // radicals, CJK symbols and punctuation
  [0x3041, 0x33ff], // kana, Bopomofo, compatibility Jamo, enclosed and compatibility CJK
  [0x3400, 0x4dbf], // CJK extension A
  [0x4e00, 0x9fff], // CJK unified ideographs
  [0xa000, 0xa4cf], // Yi
  [0xa960, 0xa97f], // Hangul Jamo extended A
  [0xac00, 0xd7a3], // Hangul syllables
  [0xf900, 0xfaff], // CJK compatibility ideographs
  [0xfe30, 0xfe4f], // CJK compatibility forms
  [0xff00, 0xff60], // full-width ASCII
  [0xffe0, 0xffe6], // full-width symbols
  [0x1b000, 0x1b2ff], // kana extensions
  [0x20000, 0x3fffd], // CJK extension B and beyond
];

/**
 * Whether a character is full-width. Such characters are one em wide, allow a line break on both sides, and are upright
 * in vertical text.
 */
export function isWideChar(codePoint: number): boolean {
  return codePoint >= 0x1100 && inRanges(codePoint, WIDE_RANGES);
}

/**
 * Marks that Chinese shares with Latin text. Among Chinese they are set in its font, but for an apostrophe within a
 * word.
 */
const SHARED_MARKS_RE = /([“”‘…‥—]+|’(?!\p{L}))/u;

/** Splits a text where a shared mark begins or ends. The marks are the pieces with odd indexes. */
export function cutAtSharedMarks(text: string): string[] {
  return text.split(SHARED_MARKS_RE);
}

/**
 * Converts text to small capitals, which are capital letters in a smaller size. A character whose capital has several
 * letters (ß) stays unchanged.
 */
export function applyCap(text: string, cap: string | undefined): string {
  if (cap !== "all" && cap !== "small") return text;
  return Array.from(text, (char) => {
    const upper = char.toUpperCase();
    return [...upper].length === 1 ? upper : char;
  }).join("");
}

export function isBlank(text: string): boolean {
  return text.trim() === "";
}

export function codePointCount(text: string): number {
  return [...text].length;
}
