/**
 * Joins figures that were split between two lines for lack of space. For example, if a cell is too narrow for
 * 46,250,000.00, word processors end the line after 46,250,00. The same happens to account numbers and those of
 * identity cards.
 */

import { withWholeWords } from "./cutting.ts";
import { YEAR } from "./figures.ts";
import { endOf } from "./gaps.ts";
import { type Line, linesOf, textOf } from "./lines.ts";
import { inDrawnOrder, type Run } from "./runs.ts";
import { endsInKnownWords, endsInWord, IDENTITY, SEPARATOR } from "./torn-words.ts";

/**
 * In em: the maximum room that is left in a line before the rest of a figure. It consists of the margins of the cell,
 * and less than one digit.
 */
const MAX_ROOM = 2;
const MIN_LENGTH = 4;
/** In em: the maximum distance between two lines of a cell, and the tolerance for their alignment. */
const MAX_PITCH = 2.6;
const ALIGNED = 0.2;
/** In em: the minimum gap between two words. A struck-out figure and its replacement are closer together. */
const WORD_GAP = 0.2;
/** In em: the maximum space between two words. */
const SPACE = 0.4;

const AMOUNT = /^[-−]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,4})?%?$/;
/** Matches a complete amount. */
const WHOLE = /^[¥￥$€£]?\d{1,3}(?:,\d{3})+(?:\.\d\d)?$/;
const CENTS = /,\d{3}\.\d\d(?!\d)/;
/** Matches the figures at the start of a line, which may be the end of an amount. */
const REST = /^[\d,.]+%?/;
/** Matches an incomplete amount, which must continue in the next line. */
const CUT = /,\d{3}(?:\.|,\d{0,2})$/;
/** Matches decimals without the figure that they belong to, which must be in the line above. */
const DECIMALS = /^\.\d+%?$/;
/** Matches an amount with a single decimal, although it is large enough for two. It may be incomplete. */
const CUT_SHORT = /(?:,\d{3}|\d{4})\.\d$/;
/**
 * Match the lines of a wrapped account number: `END` matches the last line, and the others match all lines before it.
 * The digits may be in groups. Lines of a list of quantities are usually shorter than `CODE`. `CUT_CODE` is only used
 * if the cell had no room for another digit.
 */
const CODE = /^(?=.*\d)[\dA-Z]{8,}$/;
const CODE_LENGTH = 8;
const CUT_CODE = /^[\dA-Z]{4,}$/;
const GROUPS = /^\d{4}(?: \d{4})*$/;
const END = /^[\dA-Z]+(?: \d+)*$/;
const MIN_CODE = 12;
const MIN_CUT_CODE = 10;
/**
 * In em: the width of a digit, and the tolerance for the margins of a cell. If a column is exactly as wide as its
 * numbers, they are complete.
 */
const DIGIT = 0.56;
const TOLERANCE = 0.08;
/** In em: the additional room that may be left in a line, because the next group of digits didn't fit. */
const GROUP = 2.5;

interface Cell {
  readonly width: number;
  /** The margins on both sides, together. */
  readonly margins: number;
  /** The maximum length of the lines, if it is known more exactly than from the width of the cell. */
  readonly room?: number | undefined;
  /** Words that occur in one piece elsewhere. */
  readonly words?: ReadonlySet<string>;
}

export function withWholeFigures(runs: readonly Run[], cell: Cell): readonly Run[] {
  const { width, margins, words, room = width - margins } = cell;
  if (runs.length < 2 || runs.some(({ isBlock, isRightToLeft }) => isBlock || isRightToLeft)) return runs;
  const lines = linesOf(runs).map((line) => ({ ...line, runs: withWholeWords(line.runs, areLatin) }));
  const code = codeIn(lines, cell);
  if (code && lines[0]?.runs[0]) return [{ ...lines[0].runs[0], text: code }];
  const known = words && endsInKnownWords(lines, room, words);
  const written: Run[] = [];
  let above: Line | undefined;
  for (const line of lines) {
    const [first, ...others] = line.runs;
    const start = written.at(-1);
    // If there are other words before the figure, it only continues in the next line if there was hardly any room for
    // another digit.
    const isFull =
      above && width - (above.right - above.left) < (hasGaps(above) ? margins + above.size : MAX_ROOM * above.size);
    const [before, after] = [start?.text.trim() ?? "", first?.text.trim() ?? ""];
    const isOne =
      ((isFull || CUT.test(before) || DECIMALS.test(after)) && isTorn(before.split(SEPARATOR).at(-1) ?? "", after)) ||
      (above && (known?.has(above) || endsInWord(before, above, line, room)));
    if (first && start && isOne) {
      // The joined word is on the first line. If that line was the shorter one, the text after the word is moved there
      // as well, since it would no longer overlap.
      const isLonger = first.right > start.right;
      const rest = isLonger ? others.map((run) => ({ ...run, baseline: start.baseline })) : others;
      written.splice(-1, 1, { ...start, text: before + after, right: Math.max(start.right, first.right) }, ...rest);
    } else written.push(...line.runs);
    above = line;
  }
  return written;
}

/**
 * Joins split amounts that aren't in a known cell. The rest of an amount is the text that is drawn next. Amounts with a
 * single decimal only count as incomplete if others have two.
 */
export function withWholeAmounts(runs: readonly Run[]): readonly Run[] {
  const sure = withRests(runs, false);
  const hasCents = sure.some(({ text }) => CENTS.test(text));
  return hasCents ? withRests(sure, true) : sure;
}

function withRests(runs: readonly Run[], hasCents: boolean): readonly Run[] {
  const drawn = inDrawnOrder(runs.filter(({ isBlock }) => !isBlock));
  const end = Math.max(...drawn.map(endOf));
  const changed = new Map<Run, Run | undefined>();
  let start: Run | undefined;
  for (const [at, run] of drawn.entries()) {
    const [above, before] = [drawn[at - 1], drawn[at - 2]];
    const text = start && (changed.get(start) ?? start).text.trimEnd();
    const figure = text?.split(SEPARATOR).at(-1) ?? "";
    const isAlone = figure === text;
    const isInText = !isAlone || (above && before && isNextWord(before, above));
    const isNext = above && ((isAlone && isRightBelow(above, run)) || (isInText && isNextLine(above, run, end)));
    const [rest = ""] = isNext && (hasCents || !CUT_SHORT.test(figure)) ? (REST.exec(run.text.trim()) ?? []) : [];
    if (start && rest && isTorn(figure, rest)) {
      // In a sentence, the words after the figure stay on their line.
      const left = isInText ? run.text.trim().slice(rest.length).trim() : "";
      changed.set(start, { ...start, text: text + (left ? rest : run.text.trim()) });
      changed.set(run, left ? { ...run, text: left } : undefined);
      if (left) start = run;
    } else start = run;
  }
  return runs.flatMap((run) => (changed.has(run) ? (changed.get(run) ?? []) : [run]));
}

function isRightBelow(above: Run, run: Run): boolean {
  const isAligned = [run.left - above.left, run.right - above.right, run.left + run.right - above.left - above.right];
  return isBelow(above, run) && isAligned.some((off) => Math.abs(off) < ALIGNED * run.size);
}

/** Whether a text continues in the next line, because `above` ends where the longest lines end. */
function isNextLine(above: Run, run: Run, end: number): boolean {
  return (
    isBelow(above, run) &&
    run.left < above.left + ALIGNED * run.size &&
    end - above.right < DIGIT * run.size &&
    !above.isBeforeSpace
  );
}

function isBelow(above: Run, run: Run): boolean {
  const pitch = (run.baseline - above.baseline) / run.size;
  return 0 < pitch && pitch < MAX_PITCH;
}

function isNextWord(before: Run, run: Run): boolean {
  return before.baseline === run.baseline && Math.abs(run.left - before.right) < SPACE * run.size;
}

/**
 * Whether two texts are Latin where they meet. Some programs write a code piece by piece. Its pieces have to be joined
 * first, since all of them continue the line above if the first one does.
 */
function areLatin(before: string, after: string): boolean {
  return /[!-}]$/.test(before) && /^[!-}]/.test(after);
}

/**
 * The number of an account, a person or a company that was wrapped because it fills its cell. Its last line is shorter,
 * while separate numbers below each other have the same length.
 */
function codeIn(lines: readonly Line[], { width, margins, room: longest = width }: Cell): string | undefined {
  const [first, last, before] = [lines[0], lines.at(-1), lines.slice(0, -1)];
  const texts = lines.map((line) => textOf([line]).trim());
  const digits = texts.join("").replaceAll(" ", "");
  const isGrouped =
    texts.slice(0, -1).every((text) => GROUPS.test(text)) &&
    (texts.some((text) => text.includes(" ")) || (texts.length > 3 && !texts.every((text) => YEAR.test(text))));
  const room = MAX_ROOM + (isGrouped ? GROUP : 0);
  const isFull = ({ left, right, size }: Line) => longest - (right - left) < room * size;
  if (!first || !last || before.length === 0 || !before.every(isFull)) return undefined;
  // A list wouldn't match these patterns when its lines are joined.
  if ([WHOLE, IDENTITY].some((whole) => whole.test(texts.join("")))) return texts.join("");
  const hasNoRoom = ({ left, right, size }: Line) => {
    const free = (width - margins - (right - left)) / size;
    return TOLERANCE < free && free < DIGIT + TOLERANCE;
  };
  // Totals are often round, and may have no commas. If all lines end with a zero, they are probably separate amounts.
  const isCut = before.every(hasNoRoom) && !texts.every((text) => text.endsWith("0"));
  const start = isGrouped ? GROUPS : isCut ? CUT_CODE : CODE;
  if (!texts.every((text, at) => (at < before.length ? start : END).test(text))) return undefined;
  const isShorter = last.right - last.left < first.right - first.left - first.size / 3;
  // The numbers of a list often begin with the same digits. Long ones may just as well be two numbers.
  const isRest = isCut && digits.length < 2 * CODE_LENGTH && texts[0]?.slice(0, 3) !== texts[1]?.slice(0, 3);
  const isLong = digits.length >= (isCut ? MIN_CUT_CODE : MIN_CODE) && /\d{3}/.test(digits);
  return isLong && (isShorter || isRest) ? texts.join(isGrouped ? " " : "") : undefined;
}

function hasGaps({ runs, size }: Line): boolean {
  return runs.some((run, at) => run.left - (runs[at - 1]?.right ?? run.left) > WORD_GAP * size);
}

/** Whether the second line continues the amount of the first line, instead of beginning with another amount. */
function isTorn(first: string, second: string): boolean {
  const start = first.replace(/^[¥￥$€£]\s?/, "");
  const [rest = ""] = REST.exec(second) ?? [];
  // An amount with several digits doesn't begin with a zero.
  if (/^0\d/.test(start) || start.length < MIN_LENGTH || !rest || /\.\d\d$/.test(start) || !AMOUNT.test(start + rest))
    return false;
  return !isWhole(start) || !isWhole(rest) || (CUT_SHORT.test(start) && /^\d%?$/.test(rest));
}

function isWhole(figure: string): boolean {
  return AMOUNT.test(figure) && !/^0\d/.test(figure);
}
