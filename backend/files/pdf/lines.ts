/** Groups runs into lines, and converts these to text with spaces where people see some. */
import { loweredText, raisedText } from "../../../ooxml/index.ts";
import { areAmounts, isAmount, isClauseNumber } from "./figures.ts";
import type { Run } from "./runs.ts";

export interface Line {
  /** The runs from left to right. */
  readonly runs: readonly Run[];
  readonly left: number;
  readonly right: number;
  /** The baseline of the line's largest letters. `size` is their font size. */
  readonly baseline: number;
  readonly size: number;
  /** Whether the cells of the line contain several lines of the page, and so more text than there is room for. */
  readonly isJoined?: boolean;
}

/** Lengths in this file are in em, that is, multiples of the font size. */
const ASCENT = 0.8;
const DESCENT = 0.2;
const WORD_GAP = 0.12;
/** Justified lines spread Chinese characters apart, so a gap between these must be wider to count as a space. */
const HAN_GAP = 0.45;
export const CELL_GAP = 1;
/** The maximum size of a superscript or subscript, relative to the letters beside it. */
const MAX_INDEX = 0.7;
const MAX_RISE = 0.6;
const TOUCHING = 0.25;
const ALIGNED = 0.5;
const LETTER_WIDTH = 0.5;
/** The minimum width of the letters in a font, relative to the usual width. */
const MIN_LETTER_WIDTH = 0.6;
/** The minimum number of spaces between two cells. */
const CELL_SPACES = 2;
const MAX_GAP = 120;
/**
 * The maximum overlap of a text with the next cell. Workbooks clip text that doesn't fit, but leave its last letter
 * whole.
 */
const CLIPPED = 1.1;
/**
 * The maximum overlap of other texts. Browsers move consecutive Chinese punctuation marks together by half a character.
 */
const MAX_OVERLAP = 0.51;
/**
 * Matches an amount that is directly followed by another one, as in two narrow columns. A single number wouldn't have
 * two decimal points.
 */
const TOUCHING_AMOUNTS = /\d{1,3}(?:,\d{3})*\.\d\d(?=[-−]?\d{1,3}(?:,\d{3})*\.\d\d(?![\d.]))/g;
/**
 * The number of last lines to which further runs can be added. In a high row, the other cells may be centred
 * vertically.
 */
const LINES_IN_REACH = 12;

/** Matches the label of a bar or a point in a chart, such as 852 or €4.8m. */
const LABEL = /^(?=.*\d).{1,12}$/;

/** Matches a line that ends within a word or a size, such as "conflict-of-" before "law" and 1400×700× before 750mm. */
export const WORD_GOES_ON = /\w[-/]$|\d×$|\d\*\d+\*$/;

/**
 * Matches a text that ends with an opening Chinese bracket or quotation mark. These already include the space beside
 * them.
 */
const OPENING_MARK = /[（〈《「『【]$/;
/** Matches a line that ends within a size such as 1.4m×0.7m, before the second unit. */
const BEFORE_UNIT = /\d([cm]?m)[×*]\d[\d.]*$/;

/** Whether a text continues in the next line without a space, although it isn't Chinese. */
export function continuesAsWord(text: string, next: string): boolean {
  const [, unit] = BEFORE_UNIT.exec(text) ?? [];
  return WORD_GOES_ON.test(text) || OPENING_MARK.test(text) || (unit !== undefined && next.startsWith(unit));
}

/** Matches the punctuation marks within and after sentences, but not those in numbers. */
const CLAUSE_MARK = /[，。；]|[,.;](?:\s|$)/;

const LETTER = /\p{L}/u;
const WIDE = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef]/u;

/** Whether a text begins with a Chinese character, or with a mark or letter as wide as one. */
export function isWide(text: string): boolean {
  return WIDE.test(text);
}

const OPENING = "[（〈《「『【“‘]";
const CLOSING = "[，。；：、！？）〉》」』】”’]";
/** Matches a Chinese character or a Latin word. */
const WORD = "(?:[^\\s\\p{Script=Han}，。；：、！？（）〈〉《》「」『』【】]+|.)";
/**
 * Matches the beginning of a text up to the first possible line break, which can't be between a word and the
 * punctuation marks beside it.
 */
const FIRST_WORD = new RegExp(`^(?:${WORD}?${CLOSING}*${OPENING}+)*${WORD}${CLOSING}*`, "u");

/**
 * The part of a text that must at least fit into a line for the text to begin there: a word or a Chinese character,
 * with its punctuation marks.
 */
export function firstWordOf(text: string): string {
  return FIRST_WORD.exec(text.trimStart())?.[0] ?? "";
}

/** The minimum room in em that a text needs to begin at the end of a line. */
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
 * Finds superscripts, subscripts and footnote marks, each with the word that it follows. They are found before the
 * lines, because a fraction in the same line is at the same height, and would otherwise attract them.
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

/** Whether a run is part of a line. Raised and lowered letters are, but text above or below the line isn't. */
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
 * Converts lines to text. In tables, spaces keep the columns aligned, so that empty cells remain visible. All other
 * lines begin at the margin.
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
  const letter = letterWidthIn(lines, ends, LETTER_WIDTH * size);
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
 * The letter width by which positions are converted to a number of characters. Each text must end before the next cell
 * begins. Otherwise, texts in narrow fonts would push amounts below the next heading.
 */
function letterWidthIn(lines: readonly Line[], ends: readonly number[], usual: number): number {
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
  return Math.max(MIN_LETTER_WIDTH * usual, Math.min(usual, ...fitting));
}

/**
 * Whether a line only has a short figure, such as the label of a bar, or only amounts, such as those beside a wrapped
 * name. Only their positions show what they belong to.
 */
function isLabel({ runs }: Line): boolean {
  const isFigure = (text: string) => (runs.length > 1 ? isAmount(text) : LABEL.test(text.trim()));
  return runs.every(({ text, isBlock }) => !isBlock && isFigure(text));
}

export function hasCells({ runs }: Line): boolean {
  return runs.some((run, at) => isCellGap(runs[at - 1], run));
}

/**
 * The left edges that cells have in common in several lines. They also reveal cells without a gap before them, because
 * the text on their left was clipped.
 */
export function columnsOf(lines: readonly Line[], minGap = CELL_GAP): ReadonlySet<number> {
  const places = lines.flatMap(({ runs }) =>
    runs.filter((run, at) => isGap(runs[at - 1], run, minGap)).map(({ left }) => Math.round(left)),
  );
  return new Set(places.filter((place, at) => places.indexOf(place) < at));
}

/** The right edges of columns with amounts, which are right-aligned. */
function amountEndsOf(lines: readonly Line[]): readonly number[] {
  const amounts = lines.flatMap(({ runs }) =>
    runs.filter((run, at) => isAmount(run.text) && isCellGap(runs[at - 1], run)),
  );
  return [...new Set(amounts.map(({ right }) => Math.round(right)))];
}

/** Whether a run is an amount in such a column, even if a long name before it leaves hardly any gap. */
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
      const column = Math.min(Math.round((run.left - grid.left) / grid.letter), widthOf(text) + MAX_GAP);
      text += " ".repeat(Math.max(before ? CELL_SPACES : 0, column - widthOf(text)));
    } else if (isCell) text += "   ";
    else if (before && isApart(before, run, text, words)) text += " ";
    text += text.endsWith(" ") ? words.trimStart() : words;
    before = run;
  }
  // A phrase that is struck out or inserted as a whole consists of several runs, each with its own marks.
  return text
    .trimEnd()
    .replace(/~~( ?)~~/g, "$1")
    .replace(/(?<=\[inserted: [^[\]]*)\]( ?)\[inserted: /g, "$1")
    .replace(TOUCHING_AMOUNTS, "$& ");
}

/**
 * The runs of a line of prose up to its last punctuation mark. Their edges may coincide with those of a column nearby,
 * but only by chance. Such a line has no cells, although it may begin with a clause number.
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
  // The limits of a tolerance, such as +0.021 and 0, can touch, but they are at different heights.
  if (/\d$/.test(text) && /^\d/.test(words) && Math.abs(run.baseline - before.baseline) > run.size / 4) return true;
  const gap = Math.max(run.left - before.right, before.left - run.right) / Math.min(before.size, run.size);
  // The marks in numbers such as （二） and 三、 already include the space after them.
  const isNumber = isClauseNumber(text) && !/[）、]$/.test(text);
  const isWithinText = isWide(text.at(-1) ?? "") && isWide(words) && !isNumber;
  return gap > (isWithinText ? HAN_GAP : WORD_GAP);
}

/** Whether most words are Arabic or Hebrew. Figures and signs occur in texts of any direction. */
export function areRightToLeft(runs: readonly Run[]): boolean {
  const words = runs.filter((run) => run.isRightToLeft || LETTER.test(run.text));
  return words.filter((run) => run.isRightToLeft).length * 2 > words.length;
}

/**
 * Puts the runs of a right-to-left line into reading order. Foreign words keep their order, and so do the parts of a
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

/** The width of a text in Latin letters. A Chinese character counts as two. */
function widthOf(text: string): number {
  return [...text].reduce((width, letter) => width + (isWide(letter) ? 2 : 1), 0);
}

const MAX_SCRIPT = 0.9;
/**
 * Matches a possible superscript or subscript: a number, or a single letter as in equations. Longer texts are just
 * small.
 */
const SCRIPT = /^\s*(?:[\d+\-−()]+|[a-z])\s*$/;

/**
 * Marks superscripts and subscripts, so that 10⁶ doesn't become 106, and footnote marks don't become part of the word.
 */
function raised({ text, size, baseline, isBlock }: Run, level: Run): string {
  if (isBlock || size > MAX_SCRIPT * level.size || !SCRIPT.test(text)) return text;
  if (/[a-z]/.test(text) && !/[\p{L}\d)\]]\s*$/u.test(level.text)) return text;
  const above = (level.baseline - baseline) / level.size;
  if (above > 0.15) return raisedText(text);
  return above < -0.05 ? loweredText(text) : text;
}
