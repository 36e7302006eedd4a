/** Tells whether a line of a cell ends within a word, as it does where the word is wider than the cell. */
import { getOrCreate } from "../../../shared/index.ts";
import { type Matrix, placed } from "./geometry.ts";
import { letterWidth } from "./letter-widths.ts";
import type { Letter } from "./letters.ts";
import { isWide, type Line } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: between a letter and the space behind it, and between two words of a line. */
const TOUCHING = 0.2;
const WORD_GAP = 1;
/** In em: how exactly the margins of a cell are known. */
const TOLERANCE = 0.25;
const SPACE = 0.35;

/** Matches what is whole by itself, so that another one below it is the next of a list. */
const AMOUNT = /^[-−(]?[¥￥$€£]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?[)%]?$/;
/** Also matches dates with single digits, and those that are cut before the last one. */
const DATE = /^(?:\d{4}([-/.])\d\d?\1\d\d?|\d\d?([-/.])\d\d?\2\d{4})$/;
/** Matches a date, a time or a telephone number. No part of these is one as well. */
const EXACT = /^(?:\d{4}([-/.])\d\d\1\d\d|\d\d:\d\d(?::\d\d)?|0\d{2,3}-\d{7,8})$/;
/** Matches what can only be the number of an account or a document. */
const LONG_NUMBER = /^\d{5,}$/;
const SEPARATOR = /[\s\p{Script=Han}，。；：、（）]+/u;
/** Match the two parts of a code such as SCB13-2500/10. */
const CODE = /^(?=.*\d)(?=.*[A-Z])[\dA-Za-z/:.×-]{5,}$/;
const REST = /^[\dA-Za-z/:.×-]*\d[\dA-Za-z/:.×-]*$/;

/** What a page knows about the ends of its lines. */
export class LineEnds {
  /** Many programs write the space at which a line ends. Once they did, a line without one ends within a word. */
  #areWritten = false;

  /** Marks the runs behind which a space was written. Where the program writes none, that says nothing. */
  marked(runs: readonly Run[], letters: readonly Letter[], view: Matrix): Run[] {
    const spaces = new Map<number, number[]>();
    for (const { end, isBeforeSpace } of letters) {
      if (!isBeforeSpace) continue;
      const [x, y] = placed(view, ...end);
      getOrCreate(spaces, Math.round(y), () => []).push(x);
    }
    const levels = new Map<number, Run[]>();
    for (const run of runs) getOrCreate(levels, Math.round(run.baseline), () => []).push(run);
    const isBeforeSpace = ({ right, baseline, size }: Run) =>
      [-1, 0, 1].some((off) =>
        spaces.get(Math.round(baseline) + off)?.some((x) => Math.abs(x - right) < TOUCHING * size),
      );
    const ended = runs.filter(isBeforeSpace);
    this.#areWritten ||= ended.some(
      (run) =>
        /[\p{L}\d,.]$/u.test(run.text) &&
        !levels
          .get(Math.round(run.baseline))
          ?.some(({ left }) => run.right <= left && left < run.right + WORD_GAP * run.size),
    );
    if (!this.#areWritten) return [...runs];
    const before = new Set(ended);
    return runs.map((run) => ({ ...run, isBeforeSpace: before.has(run) }));
  }
}

/**
 * `before` is the text that the line belongs to, as far as it is known to go on. `room` is what the cell has between its
 * margins.
 */
export function endsInWord(before: string, line: Line, next: Line, room: number): boolean {
  const [last, first] = [line.runs.at(-1), next.runs[0]];
  const after = first?.text.trim() ?? "";
  const [letter = ""] = after;
  if (!last || !before || !letter || isWide(before.at(-1) ?? "") || isWide(letter)) return false;
  if (/\w[-/]$/.test(before) && /^\w/.test(letter)) return true;
  const left = (room - (line.right - line.left)) / line.size;
  const isFull = left < letterWidth(letter) + TOLERANCE;
  // Words without figures are more often a list than one that was cut.
  const [start = "", end = ""] = [before.split(SEPARATOR).at(-1), after.split(SEPARATOR)[0]];
  if (last.isBeforeSpace || !isFull || ![start, end].every((part) => /\d/.test(part))) return false;
  if (EXACT.test(start + end)) return true;
  if (shapeOf(start) === shapeOf(end) || [start, end].some((part) => DATE.test(part) || EXACT.test(part))) return false;
  // A space that had no room itself isn't written.
  const isSure = last.isBeforeSpace === false && left > SPACE;
  if ([start, end].every((part) => AMOUNT.test(part))) return isSure && LONG_NUMBER.test(start) && /^\d+$/.test(end);
  return isSure || isCut(start, end);
}

function shapeOf(text: string): string {
  return text.replace(/\d/g, "0").replace(/\p{L}/gu, "a");
}

/** Whether the words themselves tell that they are one. */
function isCut(start: string, end: string): boolean {
  return CODE.test(start) && REST.test(end) && (/\d$/.test(start) ? /^[^A-Za-z]/ : /^[-/:.×]/).test(end);
}
