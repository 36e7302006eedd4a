/** Runs of letters become lines, with spaces where people see some. */
import { loweredText, raisedText } from "../../../ooxml/index.ts";
import type { Run } from "./runs.ts";

export interface Line {
  /** From the left. */
  readonly runs: readonly Run[];
  readonly left: number;
  readonly right: number;
  /** Of its largest letters. */
  readonly baseline: number;
  readonly size: number;
}

/** In heights of a letter. */
const ASCENT = 0.8;
const DESCENT = 0.2;
const WORD_GAP = 0.12;
/** Between Chinese characters, which are spread to fill a line. */
const HAN_GAP = 0.45;
export const CELL_GAP = 1;
/** Of a power or index, to the letters beside it. */
const MAX_INDEX = 0.7;
const MAX_RISE = 0.6;
const TOUCHING = 0.25;
export const LETTER_WIDTH = 0.5;
const WIDEST_GAP = 120;
/** Of the last letter that a workbook shows of a text for which its cell has no room, at most. */
const CLIPPED = 1.1;
/** Those of two narrow columns: no figure has two points. */
const TOUCHING_AMOUNTS = /\d{1,3}(?:,\d{3})*\.\d\d(?=[-−]?\d{1,3}(?:,\d{3})*\.\d\d(?![\d.]))/g;
/** Of the lines above, so many may still get another run: the cells beside it are in the middle of their row, perhaps. */
const LINES_IN_REACH = 12;

const WIDE = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]/u;

/** Whether a text begins with a Chinese character, or with a mark or letter as wide as one. */
export function isWide(text: string): boolean {
  return WIDE.test(text);
}

export function linesOf(runs: readonly Run[]): Line[] {
  const open: Run[][] = [];
  const raisedAt = smallBeside(runs);
  const level = raisedAt.size > 0 ? runs.filter((run) => !raisedAt.has(run)) : [...runs];
  for (const run of level.sort((one, other) => one.baseline - other.baseline || one.left - other.left)) {
    const near = run.isBlock ? [] : open.slice(-LINES_IN_REACH).filter((line) => belongsTo(line, run));
    const distance = (line: readonly Run[]) => Math.abs(largest(line).baseline - run.baseline);
    const [nearest] = near.sort((one, other) => distance(one) - distance(other));
    if (nearest) nearest.push(run);
    else open.push([run]);
  }
  for (const [run, word] of raisedAt) open.find((line) => line.includes(word))?.push(run);
  return open
    .map((line) => {
      const { baseline, size } = largest(line);
      return {
        runs: line.sort((one, other) => one.left - other.left),
        left: Math.min(...line.map(({ left }) => left)),
        right: Math.max(...line.map(({ right }) => right)),
        baseline,
        size,
      };
    })
    .sort((one, other) => one.baseline - other.baseline);
}

/**
 * Powers, indices and marks of notes, each with the word that it ends. A fraction in the same line reaches as high as they
 * do, and mustn't take them from it.
 */
function smallBeside(runs: readonly Run[]): Map<Run, Run> {
  const found = new Map<Run, Run>();
  const highest = Math.max(...runs.map(({ size }) => size));
  for (const run of runs) {
    if (run.isBlock || run.size > MAX_INDEX * highest) continue;
    const word = runs.find(
      ({ isBlock, size, right, baseline }) =>
        !isBlock &&
        run.size <= MAX_INDEX * size &&
        Math.abs(run.left - right) < TOUCHING * size &&
        Math.abs(run.baseline - baseline) < MAX_RISE * size,
    );
    // The 1 in the i=1 below a sum belongs to what is before it.
    const isOfOthers = runs.some(
      ({ right, baseline, size }) =>
        size === run.size && baseline === run.baseline && Math.abs(run.left - right) < TOUCHING * size,
    );
    if (word && !isOfOthers) found.set(run, word);
  }
  // What stands beside one of them is no word.
  for (const [run, word] of found) if (found.has(word)) found.delete(run);
  return found;
}

function largest(line: readonly Run[]): Run {
  return line.reduce((best, run) => (run.size > best.size ? run : best));
}

/** Raised and lowered letters do, and nothing that stands above or below what is there. */
function belongsTo(line: readonly Run[], run: Run): boolean {
  const { isBlock, baseline, size } = largest(line);
  if (isBlock) return false;
  const top = Math.max(baseline - ASCENT * size, run.baseline - ASCENT * run.size);
  const bottom = Math.min(baseline + DESCENT * size, run.baseline + DESCENT * run.size);
  const smaller = Math.min(size, run.size);
  if (bottom - top < smaller / 2) return false;
  return line.every((other) => {
    const first = other.left < run.left ? other : run;
    const mayBeCut = isWide(first.text.trim().at(-1) ?? "") && Math.abs(baseline - run.baseline) < smaller / 8;
    const overlap = Math.min(other.right, run.right) - Math.max(other.left, run.left);
    return overlap < smaller * (mayBeCut ? CLIPPED : 0.5);
  });
}

/** Lines of a table keep their cells below each other, so that an empty one is seen. Others begin at the margin. */
export function textOf(lines: readonly Line[]): string {
  const left = Math.min(...lines.map((line) => line.left));
  const sizes = lines.flatMap(({ runs }) => runs.filter(({ isBlock }) => !isBlock).map(({ size }) => size));
  const letter = LETTER_WIDTH * (sizes.sort((one, other) => one - other)[sizes.length >> 1] ?? 1);
  const texts: string[] = [];
  for (let start = 0, end = 1; end <= lines.length; end++) {
    const [before, line] = [lines[end - 1], lines[end]];
    if (before && line && line.baseline - before.baseline < 2 * Math.max(before.size, line.size)) continue;
    const near = lines.slice(start, end);
    const grid = near.some(hasCells) ? { left, letter, columns: columnsOf(near) } : undefined;
    texts.push(...near.map((one) => lineText(one, grid)));
    start = end;
  }
  return texts.join("\n");
}

export function hasCells({ runs }: Line): boolean {
  return runs.some((run, at) => isCellGap(runs[at - 1], run));
}

/** Where cells begin in several lines: there a text ends that is cut off by its neighbour, and leaves no gap. */
export function columnsOf(lines: readonly Line[]): ReadonlySet<number> {
  const places = lines.flatMap(({ runs }) =>
    runs.filter((run, at) => isCellGap(runs[at - 1], run)).map(({ left }) => Math.round(left)),
  );
  return new Set(places.filter((place, at) => places.indexOf(place) < at));
}

export function isCellGap(before: Run | undefined, run: Run): boolean {
  return before !== undefined && run.left - before.right > CELL_GAP * Math.min(before.size, run.size);
}

interface Letters {
  readonly left: number;
  readonly letter: number;
  readonly columns: ReadonlySet<number>;
}

/** With a grid of letters, what stands below each other on the page does so here. */
function lineText(line: Line, grid?: Letters): string {
  const isRightToLeft = line.runs.filter((run) => run.isRightToLeft).length * 2 > line.runs.length;
  const runs = isRightToLeft ? fromTheRight(line.runs) : line.runs;
  let text = "";
  let before: Run | undefined;
  /** What raised and lowered figures belong to. Another text in the same line may be larger. */
  let level: Run | undefined;
  for (const run of runs) {
    const isTouching = before !== undefined && run.left - before.right < TOUCHING * line.size;
    const words = isTouching && level && !text.endsWith(" ") ? raised(run, level) : run.text;
    if (words === run.text) level = run;
    const isCell = isRightToLeft && before ? isCellGap(run, before) || isCellGap(before, run) : isCellGap(before, run);
    const isCut = before !== undefined && words === run.text && grid?.columns.has(Math.round(run.left));
    if (grid && !isRightToLeft && (isCell || isCut || !before)) {
      const column = Math.min(Math.round((run.left - grid.left) / grid.letter), widthOf(text) + WIDEST_GAP);
      text += " ".repeat(Math.max(before ? 2 : 0, column - widthOf(text)));
    } else if (isCell) text += "   ";
    else if (before && isApart(before, run, text, words)) text += " ";
    text += text.endsWith(" ") ? words.trimStart() : words;
    before = run;
  }
  // Words that are struck out in one go come in several runs.
  return text
    .trimEnd()
    .replace(/~~( ?)~~/g, "$1")
    .replace(TOUCHING_AMOUNTS, "$& ");
}

function isApart(before: Run, run: Run, text: string, words: string): boolean {
  if (text.endsWith(" ") || words.startsWith(" ")) return false;
  const gap = Math.max(run.left - before.right, before.left - run.right) / Math.min(before.size, run.size);
  return gap > (isWide(text.at(-1) ?? "") && isWide(words) ? HAN_GAP : WORD_GAP);
}

/** Figures and foreign words keep their own order. */
function fromTheRight(runs: readonly Run[]): Run[] {
  const ordered: Run[] = [];
  let foreign: Run[] = [];
  for (const run of [...runs].reverse()) {
    if (!run.isRightToLeft) {
      foreign.unshift(run);
      continue;
    }
    ordered.push(...foreign, run);
    foreign = [];
  }
  return [...ordered, ...foreign];
}

/** As wide as so many Latin letters. */
function widthOf(text: string): number {
  return [...text].reduce((width, letter) => width + (isWide(letter) ? 2 : 1), 0);
}

const MAX_SMALL = 0.9;
/** Figures, and single letters as in equations. Longer words only stand beside larger ones. */
const SMALL = /^\s*(?:[\d+\-−()]+|[a-z])\s*$/;

/** 10⁶ is not 106, nor is a word with a footnote a figure. */
function raised({ text, size, baseline, isBlock }: Run, level: Run): string {
  if (isBlock || size > MAX_SMALL * level.size || !SMALL.test(text)) return text;
  if (/[a-z]/.test(text) && !/[\p{L}\d)\]]\s*$/u.test(level.text)) return text;
  const above = (level.baseline - baseline) / level.size;
  if (above > 0.15) return raisedText(text);
  return above < -0.05 ? loweredText(text) : text;
}
