/** Tells whether a line of a cell ends within a word, because the word is wider than the cell. */
import { getOrCreate } from "../../../shared/index.ts";
import { type Matrix, placed } from "./geometry.ts";
import { letterWidth } from "./letter-widths.ts";
import type { Letter } from "./letters.ts";
import { isWide, type Line, textOf, WORD_GOES_ON } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: the maximum distance between a letter and the space after it, and between two words of a line. */
const TOUCHING = 0.2;
const WORD_GAP = 1;
/** In em: the tolerance for the margins of a cell, and the width of a space. */
const TOLERANCE = 0.25;
const SPACE = 0.35;

/** Matches a complete amount. If there is another one below it, that is the next item of a list. */
const AMOUNT = /^[-−(]?[¥￥$€£]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?[)%]?$/;
/** Matches a date, even if it has single digits, or if its last digit is missing. */
const DATE = /^(?:\d{4}([-/.])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4})$/;
/** Matches a complete date, time or telephone number. The parts of one don't match. */
const EXACT = /^(?:\d{4}([-/.])\d\d\1\d\d|\d\d:\d\d(?::\d\d)?|0\d{2,3}-\d{7,8})$/;
/** Matches the identity number of a person or a company. */
export const IDENTITY = /^(?:\d{17}[\dX]|\d{8}(?=.*[A-Z])[\dA-Z]{10})$/;
/** Matches a number that is so long that it must belong to an account or a document. */
const LONG_NUMBER = /^\d{5,}$/;
export const SEPARATOR = /[\s\p{Script=Han}，。；：、（）]+/u;
/** Match the two parts of a code such as SCB13-2500/10, and the last letters of one such as C65N-D32A/3P. */
const CODE = /^(?=.*\d)(?=.*[A-Z])[\dA-Za-z/:.×-]{5,}$/;
const REST = /^[\dA-Za-z/:.×-]*\d[\dA-Za-z/:.×-]*$/;
const LAST_LETTERS = /^[A-Z]{1,2}$/;
/** Match the two parts of a mail address. */
const ADDRESS = /^[^\s@]+@[\w-]+(?:\.[\w-]*)*$/;
const REST_OF_ADDRESS = /^[a-z\d-]*(?:\.[a-z\d-]+)*$/;
/** Match the two parts of a size such as 1400×700×750mm. */
const SIZE = /^\d[\d.]*([×*])\d[\d.]*\1\d[\d.]*$/;
const SIZE_END = /^\d[\d.]*[cm]?m$/;
/** Matches a number directly after Chinese words. A number on its own may also be an item of a list. */
const AFTER_TEXT = /[\p{Script=Han}，。；：、（]\d+$/u;
/** Matches the end of a number in brackets, but not the number of a list item, such as 2) before its text. */
const BRACKET_END = /^\d+[)）](?:$|[，。；、,.;])/;

/** In em: the maximum gap between the parts of a word that are written in different fonts. */
export const KERNING = 0.1;
/**
 * The minimum length of a word that is remembered. Shorter ones could also be two words that happen to follow each
 * other.
 */
const MIN_WORD = 5;

/** What the pages that were read so far reveal about the ends of lines. */
export class LineEnds {
  /** The words and codes that occur on a single line somewhere. */
  readonly words: Set<string>;
  /**
   * Whether the program writes a space at the end of a line, as many do. If it does, a line without one ends within a
   * word.
   */
  areSpacesWritten: boolean;

  constructor(known?: Pick<LineEnds, "words" | "areSpacesWritten">) {
    this.words = new Set(known?.words);
    this.areSpacesWritten = known?.areSpacesWritten ?? false;
  }

  /**
   * Notes for each run whether a space was written after it. If the program never writes a space at the end of a line,
   * nothing is noted.
   */
  marked(runs: readonly Run[], letters: readonly Letter[], view: Matrix): Run[] {
    const spaces = new Map<number, number[]>();
    for (const { end, isBeforeSpace } of letters) {
      if (!isBeforeSpace) continue;
      const [x, y] = placed(view, ...end);
      getOrCreate(spaces, Math.round(y), () => []).push(x);
    }
    const levels = new Map<number, Run[]>();
    for (const run of runs) getOrCreate(levels, Math.round(run.baseline), () => []).push(run);
    for (const level of levels.values()) this.#learn(level);
    const isBeforeSpace = ({ right, baseline, size }: Run) =>
      [-1, 0, 1].some((off) =>
        spaces.get(Math.round(baseline) + off)?.some((x) => Math.abs(x - right) < TOUCHING * size),
      );
    const ended = runs.filter(isBeforeSpace);
    this.areSpacesWritten ||= ended.some(
      (run) =>
        /[\p{L}\d,.]$/u.test(run.text) &&
        !levels
          .get(Math.round(run.baseline))
          ?.some(({ left }) => run.right <= left && left < run.right + WORD_GAP * run.size),
    );
    if (!this.areSpacesWritten) return [...runs];
    const before = new Set(ended);
    return runs.map((run) => ({ ...run, isBeforeSpace: before.has(run) }));
  }

  #learn(level: Run[]): void {
    level.sort((one, other) => one.left - other.left);
    const text = level.reduce((words, run, at) => {
      const gap = run.left - (level[at - 1]?.right ?? Number.NEGATIVE_INFINITY);
      // Letters that touch each other belong to two cells whose texts are cut off.
      const goesOn = gap < KERNING * run.size && !(/\p{L}$/u.test(words) && /^\p{L}/u.test(run.text));
      return words + (goesOn ? "" : " ") + run.text;
    }, "");
    for (const word of text.split(SEPARATOR)) if (word.length >= MIN_WORD) this.words.add(word);
  }
}

/** The room in em that is left in a line. */
function roomLeftIn({ left, right, size }: Line, room: number): number {
  return (room - (right - left)) / size;
}

/** Whether a line had no room for even the first letter of the text after it. */
function isFull(line: Line, next: string, room: number): boolean {
  return roomLeftIn(line, room) < letterWidth(next.charAt(0)) + TOLERANCE;
}

/**
 * The lines of a cell that end within a word that occurs in one piece elsewhere. `room` is the same as in `endsInWord`.
 */
export function endsInKnownWords(lines: readonly Line[], room: number, words: ReadonlySet<string>): ReadonlySet<Line> {
  const found = new Set<Line>();
  const texts = lines.map((line) => textOf([line]).trim().split(SEPARATOR));
  for (const start of lines.keys()) {
    let word = texts[start]?.at(-1) ?? "";
    for (let end = start + 1; word && end < lines.length; end++) {
      const [before, [rest = "", ...others] = []] = [lines[end - 1], texts[end]];
      if (!before || !rest || before.runs.at(-1)?.isBeforeSpace || !isFull(before, rest, room)) break;
      word += rest;
      if (words.has(word)) for (const line of lines.slice(start, end)) found.add(line);
      if (others.length > 0) break;
    }
  }
  return found;
}

/**
 * Whether a line ends within a word. `before` is the text up to the end of this line, as far as its lines are known to
 * belong together. `room` is the width of the cell between its margins.
 */
export function endsInWord(before: string, line: Line, next: Line, room: number): boolean {
  const [last, first] = [line.runs.at(-1), next.runs[0]];
  const after = first?.text.trim() ?? "";
  const [letter = ""] = after;
  if (!last || !before || !letter || isWide(before.at(-1) ?? "") || isWide(letter)) return false;
  if (WORD_GOES_ON.test(before) && /^\w/.test(letter)) return true;
  // The parts on both sides of the line break. If one of them has no digits, they are more often two items of a list
  // than a word that was split.
  const [start = "", end = ""] = [before.split(SEPARATOR).at(-1), after.split(SEPARATOR)[0]];
  if (last.isBeforeSpace || !isFull(line, after, room)) return false;
  if (IDENTITY.test(start + end) && start.length > end.length) return true;
  const isAlone = end === textOf([next]).trim();
  if (isAlone && ADDRESS.test(start) && REST_OF_ADDRESS.test(end)) return true;
  // A missing space is only a reliable sign if there was room for one. Otherwise, programs don't write it.
  const isSure = last.isBeforeSpace === false && roomLeftIn(line, room) > SPACE;
  if (isAlone && isSure && CODE.test(start) && LAST_LETTERS.test(end)) return true;
  if (![start, end].every((part) => /\d/.test(part))) return false;
  if (EXACT.test(start + end)) return true;
  if (shapeOf(start) === shapeOf(end) || [start, end].some((part) => DATE.test(part) || EXACT.test(part))) return false;
  if ([start, end].every((part) => AMOUNT.test(part))) {
    const isInText = AFTER_TEXT.test(textOf([line]).trim()) && /^\d+$/.test(end);
    const isRest = BRACKET_END.test(textOf([next]).trim()) || (isSure && /^\d+$/.test(end)) || isInText;
    return isRest && LONG_NUMBER.test(start);
  }
  return isSure || isCut(start, end) || (SIZE.test(start) && SIZE_END.test(end));
}

export function shapeOf(text: string): string {
  return text.replace(/\d/g, "0").replace(/\p{L}/gu, "a");
}

/** Whether the two parts themselves show that they are one code. */
function isCut(start: string, end: string): boolean {
  return CODE.test(start) && REST.test(end) && (/\d$/.test(start) ? /^[^A-Za-z]/ : /^[-/:.×]/).test(end);
}
