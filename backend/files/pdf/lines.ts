/** Groups runs of text into lines, and writes these with spaces where people see some. */
import { loweredText, raisedText } from "../../../ooxml/index.ts";
import { areAmounts, isAmount, isClauseNumber } from "./figures.ts";
import type { Run } from "./runs.ts";

export interface Line {
  /** In order from left to right. */
  readonly runs: readonly Run[];
  readonly left: number;
  readonly right: number;
  /** The baseline of the line's largest letters. `size` is their font size. */
  readonly baseline: number;
  readonly size: number;
  /** Some cells hold several lines of text, for which the page has less room. */
  readonly isJoined?: boolean;
}

/** Lengths in this file are in em, that is, multiples of the font size. */
const ASCENT = 0.8;
const DESCENT = 0.2;
const WORD_GAP = 0.12;
/** Justified lines spread Chinese characters apart, so a gap between these must be wider to count as a space. */
const HAN_GAP = 0.45;
export const CELL_GAP = 1;
/** The largest size of a superscript or subscript, relative to the letters beside it. */
const MAX_INDEX = 0.7;
const MAX_RISE = 0.6;
const TOUCHING = 0.25;
const ALIGNED = 0.5;
const LETTER_WIDTH = 0.5;
/** How much narrower the letters of a font can be. */
const NARROWEST = 0.6;
/** The least number of spaces between two cells. */
const CELL_SPACES = 2;
const WIDEST_GAP = 120;
/**
 * How far the last letter of a text may reach into the next cell. Workbooks clip a text that has no room, but in a
 * whole letter.
 */
const CLIPPED = 1.1;
/** The same for other texts. Browsers put Chinese marks that follow each other half a character nearer. */
const MAX_OVERLAP = 0.51;
/**
 * Matches an amount that another one follows without a gap, as in two narrow columns: no number has two decimal points.
 */
const TOUCHING_AMOUNTS = /\d{1,3}(?:,\d{3})*\.\d\d(?=[-−]?\d{1,3}(?:,\d{3})*\.\d\d(?![\d.]))/g;
/** How many of the last lines can still get another run. Cells beside it may be centred vertically in a high row. */
const LINES_IN_REACH = 12;

/** Matches the label of a bar or a point in a chart, such as 852 or €4.8m. */
const LABEL = /^(?=.*\d).{1,12}$/;

/** Matches a line that ends within a word or a size, such as "conflict-of-" before "law" and 1400×700× before 750mm. */
export const WORD_GOES_ON = /\w[-/]$|\d×$|\d\*\d+\*$/;

/** Matches a text that ends with a Chinese bracket or quotation mark, which has its room in itself. */
const OPENING_MARK = /[（〈《「『【]$/;
/** Matches a line that ends within a size such as 1.4m×0.7m, before its second unit. */
const BEFORE_UNIT = /\d([cm]?m)[×*]\d[\d.]*$/;

/** Whether a text goes on in the next line without a space, though it isn't Chinese. */
export function goesOnAsWord(text: string, next: string): boolean {
  const [, unit] = BEFORE_UNIT.exec(text) ?? [];
  return WORD_GOES_ON.test(text) || OPENING_MARK.test(text) || (unit !== undefined && next.startsWith(unit));
}

/** Matches the marks within and after sentences, but not those of numbers. */
const CLAUSE_MARK = /[，。；]|[,.;](?:\s|$)/;

const LETTER = /\p{L}/u;
const WIDE = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]/u;

/** Whether a text begins with a Chinese character, or with a mark or letter as wide as one. */
export function isWide(text: string): boolean {
  return WIDE.test(text);
}

const OPENING = "[（〈《「『【“‘]";
const CLOSING = "[，。；：、！？）〉》」』】”’]";
/** A Chinese character, or a Latin word. */
const WORD = "(?:[^\\s\\p{Script=Han}，。；：、！？（）〈〉《》「」『』【】]+|.)";
/** Matches a text up to where its first line can end: not between a word and the marks beside it. */
const FIRST_WORD = new RegExp(`^(?:${WORD}?${CLOSING}*${OPENING}+)*${WORD}${CLOSING}*`, "u");

/** What has to fit into a line at least if a text begins there: a word, or a Chinese character, with its marks. */
export function firstWordOf(text: string): string {
  return FIRST_WORD.exec(text.trimStart())?.[0] ?? "";
}

/** The room in em that a text needs at least at the end of a line. */
export function neededRoom(text: string): number {
  const word = firstWordOf(text);
  return [...word].reduce(
    (room, letter) => room + (isWide(letter) ? 1 : LETTER_WIDTH),
    isWide(word) ? 0 : LETTER_WIDTH,
  );
}

export function linesOf(runs: readonly Run[]): Line[] {
  const open: Run[][] = [];
  const wordOfScript = scriptsOf(runs);
  const level = wordOfScript.size > 0 ? runs.filter((run) => !wordOfScript.has(run)) : [...runs];
  for (const run of level.sort((one, other) => one.baseline - other.baseline || one.left - other.left)) {
    const near = run.isBlock ? [] : open.slice(-LINES_IN_REACH).filter((line) => belongsTo(line, run));
    const distance = (line: readonly Run[]) => Math.abs(largest(line).baseline - run.baseline);
    const [nearest] = near.sort((one, other) => distance(one) - distance(other));
    if (nearest) nearest.push(run);
    else open.push([run]);
  }
  for (const [run, word] of wordOfScript) open.find((line) => line.includes(word))?.push(run);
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
 * Superscripts, subscripts and footnote marks, each with the word that it follows. They are found first, because a
 * fraction in the same line is just as high and would otherwise attract them.
 */
function scriptsOf(runs: readonly Run[]): Map<Run, Run> {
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
    // The 1 in the i=1 below a sum sign continues the run before it.
    const isOfOthers = runs.some(
      ({ right, baseline, size }) =>
        size === run.size && baseline === run.baseline && Math.abs(run.left - right) < TOUCHING * size,
    );
    if (word && !isOfOthers) found.set(run, word);
  }
  // A superscript or subscript can't carry another one.
  for (const [run, word] of found) if (found.has(word)) found.delete(run);
  return found;
}

function largest(line: readonly Run[]): Run {
  return line.reduce((best, run) => (run.size > best.size ? run : best));
}

/** Whether a run is part of a line. Text above or below the line's own isn't, but raised and lowered letters are. */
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
    return overlap < smaller * (mayBeCut ? CLIPPED : MAX_OVERLAP);
  });
}

/**
 * The text of some lines. Tables keep their columns aligned with spaces, so that an empty cell shows; all other lines
 * begin at the margin.
 */
export function textOf(lines: readonly Line[]): string {
  return textsOf(lines).join("\n");
}

/** The text of each line, as in `textOf`. */
export function textsOf(lines: readonly Line[]): string[] {
  const left = Math.min(...lines.map((line) => line.left));
  const sizes = lines.flatMap(({ runs }) => runs.filter(({ isBlock }) => !isBlock).map(({ size }) => size));
  const size = sizes.sort((one, other) => one - other)[sizes.length >> 1] ?? 1;
  const ends = amountEndsOf(lines);
  const letter = letterIn(lines, ends, LETTER_WIDTH * size);
  const isAligned = lines.some(hasCells);
  const texts: string[] = [];
  for (let start = 0, end = 1; end <= lines.length; end++) {
    const [before, line] = [lines[end - 1], lines[end]];
    if (before && line && line.baseline - before.baseline < 2 * Math.max(before.size, line.size)) continue;
    const near = lines.slice(start, end);
    const isPlaced = near.some((one) => hasCells(one) || (isAligned && isLabel(one)));
    const grid = isPlaced ? { left, letter, columns: columnsOf(near), ends } : undefined;
    texts.push(...near.map((one) => lineText(one, grid)));
    start = end;
  }
  return texts;
}

/**
 * The width at which letters are counted, so that each text ends before the next cell. Those of narrow fonts would
 * otherwise push an amount below the next heading.
 */
function letterIn(lines: readonly Line[], ends: readonly number[], usual: number): number {
  const isStart = (before: Run | undefined, run: Run) =>
    isCellGap(before, run) || (before !== undefined && isAmountBelow(ends, before, run));
  const fitting = lines.flatMap((line) => {
    const cells = cellsOf(line.runs, isStart);
    return cells.slice(line.isJoined ? cells.length : 1).map((next, at) => {
      const cell = cells[at] ?? [];
      const room = (next[0]?.left ?? 0) - (cell[0]?.left ?? 0);
      return room / (widthOf(lineText({ ...line, runs: cell })) + CELL_SPACES);
    });
  });
  return Math.max(NARROWEST * usual, Math.min(usual, ...fitting));
}

/**
 * Whether a line has only a short figure, as above a bar, or only amounts, as beside a wrapped name: their places alone
 * tell to what they belong.
 */
function isLabel({ runs }: Line): boolean {
  const isFigure = (text: string) => (runs.length > 1 ? isAmount(text) : LABEL.test(text.trim()));
  return runs.every(({ text, isBlock }) => !isBlock && isFigure(text));
}

export function hasCells({ runs }: Line): boolean {
  return runs.some((run, at) => isCellGap(runs[at - 1], run));
}

/**
 * The left edges that cells share in several lines. By these a cell is also found where the text before it was clipped,
 * and leaves no gap.
 */
export function columnsOf(lines: readonly Line[], minGap = CELL_GAP): ReadonlySet<number> {
  const places = lines.flatMap(({ runs }) =>
    runs.filter((run, at) => isGap(runs[at - 1], run, minGap)).map(({ left }) => Math.round(left)),
  );
  return new Set(places.filter((place, at) => places.indexOf(place) < at));
}

/** Where the amounts of columns end: these are aligned at their right. */
function amountEndsOf(lines: readonly Line[]): readonly number[] {
  const amounts = lines.flatMap(({ runs }) =>
    runs.filter((run, at) => isAmount(run.text) && isCellGap(runs[at - 1], run)),
  );
  return [...new Set(amounts.map(({ right }) => Math.round(right)))];
}

/** Whether a run is an amount in a column, though a long name before it leaves hardly any gap. */
function isAmountBelow(ends: readonly number[], before: Run, run: Run): boolean {
  const isBeside = isAmount(run.text) && isGap(before, run, WORD_GAP);
  return isBeside && ends.some((end) => Math.abs(end - run.right) < ALIGNED * run.size);
}

export function isCellGap(before: Run | undefined, run: Run): boolean {
  return isGap(before, run, before && areAmounts([before.text, run.text]) ? WORD_GAP : CELL_GAP);
}

/** Splits the runs of a line where a cell begins. */
export function cellsOf(
  runs: readonly Run[],
  isStart: (before: Run | undefined, run: Run) => boolean = isCellGap,
): (readonly Run[])[] {
  const starts = runs.flatMap((run, at) => (at === 0 || isStart(runs[at - 1], run) ? [at] : []));
  return starts.map((start, at) => runs.slice(start, starts[at + 1]));
}

/** Whether two runs are further apart than `width`, which is in em. */
export function isGap(before: Run | undefined, run: Run, width: number): boolean {
  return before !== undefined && run.left - before.right > width * Math.min(before.size, run.size);
}

interface Letters {
  readonly left: number;
  readonly letter: number;
  readonly columns: ReadonlySet<number>;
  readonly ends: readonly number[];
}

/** The text of one line. With a `grid`, spaces keep each text at its horizontal position. */
function lineText(line: Line, grid?: Letters): string {
  const isRightToLeft = areRightToLeft(line.runs);
  const runs = isRightToLeft ? fromTheRight(line.runs) : line.runs;
  const sentence = grid ? sentenceIn(runs) : [];
  let text = "";
  let before: Run | undefined;
  /**
   * The last run on the baseline, with which superscripts and subscripts are compared. Other text in the line may be
   * larger.
   */
  let level: Run | undefined;
  for (const run of runs) {
    const isTouching = before !== undefined && run.left - before.right < TOUCHING * line.size;
    const words = isTouching && level && !text.endsWith(" ") ? raised(run, level) : run.text;
    if (words === run.text) level = run;
    const isCell = isRightToLeft && before ? isCellGap(run, before) || isCellGap(before, run) : isCellGap(before, run);
    const isCut =
      before !== undefined &&
      words === run.text &&
      !sentence.includes(run) &&
      (grid?.columns.has(Math.round(run.left)) || isAmountBelow(grid?.ends ?? [], before, run));
    if (grid && !isRightToLeft && (isCell || isCut || !before)) {
      const column = Math.min(Math.round((run.left - grid.left) / grid.letter), widthOf(text) + WIDEST_GAP);
      text += " ".repeat(Math.max(before ? CELL_SPACES : 0, column - widthOf(text)));
    } else if (isCell) text += "   ";
    else if (before && isApart(before, run, text, words)) text += " ";
    text += text.endsWith(" ") ? words.trimStart() : words;
    before = run;
  }
  // A phrase that is struck out as a whole comes in several runs, each with marks of its own.
  return text
    .trimEnd()
    .replace(/~~( ?)~~/g, "$1")
    .replace(TOUCHING_AMOUNTS, "$& ");
}

/**
 * The runs of a line of prose that its text goes on behind. These can begin or end where the texts of a column near by
 * do, but only by chance. Such a line has no cells, though a number may stand before it.
 */
function sentenceIn(runs: readonly Run[]): readonly Run[] {
  const cells = cellsOf(runs);
  const [number] = cells.length > 1 ? cells : [];
  const isProse =
    cells.length < 2 || (cells.length === 2 && isClauseNumber(number?.map(({ text }) => text).join("") ?? ""));
  return isProse ? runs.slice(0, runs.findLastIndex(({ text }) => CLAUSE_MARK.test(text)) + 1) : [];
}

function isApart(before: Run, run: Run, text: string, words: string): boolean {
  if (text.endsWith(" ") || words.startsWith(" ")) return false;
  // The limits of a tolerance, such as +0.021 and 0, touch at different heights.
  if (/\d$/.test(text) && /^\d/.test(words) && Math.abs(run.baseline - before.baseline) > run.size / 4) return true;
  const gap = Math.max(run.left - before.right, before.left - run.right) / Math.min(before.size, run.size);
  const isWithinText = isWide(text.at(-1) ?? "") && isWide(words) && !isClauseNumber(text);
  return gap > (isWithinText ? HAN_GAP : WORD_GAP);
}

/** Whether most texts are Arabic or Hebrew. Figures and signs stand in texts of any direction. */
export function areRightToLeft(runs: readonly Run[]): boolean {
  const words = runs.filter((run) => run.isRightToLeft || LETTER.test(run.text));
  return words.filter((run) => run.isRightToLeft).length * 2 > words.length;
}

/**
 * Puts the runs of a right-to-left line into reading order. Foreign words in it keep theirs, and so do the parts of a
 * figure.
 */
function fromTheRight(runs: readonly Run[]): Run[] {
  const ordered: Run[] = [];
  let foreign: Run[] = [];
  for (const run of [...runs].reverse()) {
    const [next] = foreign;
    const isApart = next && isGap(run, next, WORD_GAP) && ![run, ...foreign].some(({ text }) => LETTER.test(text));
    if (run.isRightToLeft || isApart) {
      ordered.push(...foreign);
      foreign = [];
    }
    if (run.isRightToLeft) ordered.push(run);
    else foreign.unshift(run);
  }
  return [...ordered, ...foreign];
}

/** The width of a text in Latin letters. A Chinese character is as wide as two. */
function widthOf(text: string): number {
  return [...text].reduce((width, letter) => width + (isWide(letter) ? 2 : 1), 0);
}

const MAX_SCRIPT = 0.9;
/**
 * Matches what can be a superscript or subscript: numbers, and single letters as in equations. A longer text is merely
 * small.
 */
const SCRIPT = /^\s*(?:[\d+\-−()]+|[a-z])\s*$/;

/** Writes superscripts and subscripts as such: 10⁶ is not 106, and a footnote's mark is not part of the word. */
function raised({ text, size, baseline, isBlock }: Run, level: Run): string {
  if (isBlock || size > MAX_SCRIPT * level.size || !SCRIPT.test(text)) return text;
  if (/[a-z]/.test(text) && !/[\p{L}\d)\]]\s*$/u.test(level.text)) return text;
  const above = (level.baseline - baseline) / level.size;
  if (above > 0.15) return raisedText(text);
  return above < -0.05 ? loweredText(text) : text;
}
