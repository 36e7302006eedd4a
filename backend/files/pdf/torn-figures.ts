/**
 * Puts figures together that were torn for want of room: in a cell too narrow for 46,250,000.00, word processors end
 * the line after 46,250,00. Likewise the numbers of accounts and identity cards.
 */
import { endOf } from "./columns.ts";
import { withWholeWords } from "./cutting.ts";
import { YEAR } from "./figures.ts";
import { type Line, linesOf, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";
import { endsInKnownWords, endsInWord, IDENTITY, SEPARATOR } from "./torn-words.ts";

/** In em: a cell's margins and one more digit, for which the line had no room. */
const MAX_ROOM = 2;
const MIN_LENGTH = 4;
/** In em: between two lines of a cell, and how exactly these are aligned. */
const MAX_PITCH = 2.6;
const ALIGNED = 0.2;
/** In em. A struck figure and the one that replaces it stand closer together. */
const WORD_GAP = 0.2;
/** In em: the widest space between two words. */
const SPACE = 0.4;

const AMOUNT = /^[-−]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,4})?%?$/;
/** Matches a whole amount. */
const WHOLE = /^[¥￥$€£]?\d{1,3}(?:,\d{3})+(?:\.\d\d)?$/;
const CENTS = /,\d{3}\.\d\d(?!\d)/;
/** Matches the figures at the start of a line, which may be the end of an amount. */
const REST = /^[\d,.]+%?/;
/** Matches an amount that can't end there. */
const CUT = /,\d{3}(?:\.|,\d{0,2})$/;
/** Matches an amount with a single decimal, though it is large enough to have two. */
const CUT_SHORT = /(?:,\d{3}|\d{4})\.\d$/;
/**
 * Match the first lines of an account's number, which may be written in groups, and its last one. Quantities below each
 * other are shorter, unless the cell has no room for another digit.
 */
const CODE = /^(?=.*\d)[\dA-Z]{8,}$/;
const CODE_LENGTH = 8;
const CUT_CODE = /^[\dA-Z]{4,}$/;
const GROUPS = /^\d{4}(?: \d{4})*$/;
const END = /^[\dA-Z]+(?: \d+)*$/;
const MIN_CODE = 12;
const MIN_CUT_CODE = 10;
/**
 * In em: a digit, and how exactly the margins of a cell are known. Where a column is as wide as its numbers, none is
 * cut.
 */
const DIGIT = 0.56;
const TOLERANCE = 0.08;
/** In em: the room that the next group would have needed. */
const GROUP = 2.5;

interface Cell {
  readonly width: number;
  /** The empty parts at both sides, together. */
  readonly margins: number;
  /** How long its lines can be, where that is known better than by its sides. */
  readonly room?: number | undefined;
  /** The words that stand whole elsewhere. */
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
    // A line with other words before the figure goes on with it only where there is hardly room for a digit.
    const isFull =
      above && width - (above.right - above.left) < (hasGaps(above) ? margins + above.size : MAX_ROOM * above.size);
    const [before, after] = [start?.text.trim() ?? "", first?.text.trim() ?? ""];
    const isOne =
      ((isFull || CUT.test(before)) && isTorn(before.split(SEPARATOR).at(-1) ?? "", after)) ||
      (above && (known?.has(above) || endsInWord(before, above, line, room)));
    if (first && start && isOne) {
      // A word that wraps at a hyphen can begin in a short line. What follows it has the room that the longer one
      // leaves.
      const isLonger = first.right > start.right;
      const rest = isLonger ? others.map((run) => ({ ...run, baseline: start.baseline })) : others;
      written.splice(-1, 1, { ...start, text: before + after, right: Math.max(start.right, first.right) }, ...rest);
    } else written.push(...line.runs);
    above = line;
  }
  return written;
}

/**
 * Puts the torn amounts together that stand in no known cell. The rest is drawn next. Only where amounts have two
 * decimals, one with a single one goes on.
 */
export function withWholeAmounts(runs: readonly Run[]): readonly Run[] {
  const sure = withRests(runs, false);
  const hasCents = sure.some(({ text }) => CENTS.test(text));
  return hasCents ? withRests(sure, true) : sure;
}

function withRests(runs: readonly Run[], hasCents: boolean): readonly Run[] {
  const drawn = runs
    .filter(({ order, isBlock }) => order !== undefined && !isBlock)
    .sort((one, other) => (one.order ?? 0) - (other.order ?? 0));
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
      // In a sentence, the words behind the figure stay in their line.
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

/** Whether a text goes on in the next line, since `above` ends where no other one goes further. */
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

/** Some programs write a code piece by piece, all of which go on with the line above if the first one does. */
function areLatin(before: string, after: string): boolean {
  return /[!-}]$/.test(before) && /^[!-}]/.test(after);
}

/**
 * The number of an account, a person or a company that fills a cell and had to be wrapped. Its last line is shorter,
 * while numbers of their own below each other have the same length.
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
  // No list reads like these without its line breaks.
  if ([WHOLE, IDENTITY].some((whole) => whole.test(texts.join("")))) return texts.join("");
  const hasNoRoom = ({ left, right, size }: Line) => {
    const free = (width - margins - (right - left)) / size;
    return TOLERANCE < free && free < DIGIT + TOLERANCE;
  };
  // Sums are often round, also without the commas that most have.
  const isCut = before.every(hasNoRoom) && !texts.every((text) => text.endsWith("0"));
  const start = isGrouped ? GROUPS : isCut ? CUT_CODE : CODE;
  if (!texts.every((text, at) => (at < before.length ? start : END).test(text))) return undefined;
  const isShorter = last.right - last.left < first.right - first.left - first.size / 3;
  // Numbers that are listed often begin alike. Longer ones are as likely two as one.
  const isRest = isCut && digits.length < 2 * CODE_LENGTH && texts[0]?.slice(0, 3) !== texts[1]?.slice(0, 3);
  const isLong = digits.length >= (isCut ? MIN_CUT_CODE : MIN_CODE) && /\d{3}/.test(digits);
  return isLong && (isShorter || isRest) ? texts.join(isGrouped ? " " : "") : undefined;
}

function hasGaps({ runs, size }: Line): boolean {
  return runs.some((run, at) => run.left - (runs[at - 1]?.right ?? run.left) > WORD_GAP * size);
}

/** Whether the second line goes on with the amount of the first, and has none of its own. */
function isTorn(first: string, second: string): boolean {
  const start = first.replace(/^[¥￥$€£]\s?/, "");
  const [rest = ""] = REST.exec(second) ?? [];
  // No amount begins with 00.
  if (/^0\d/.test(start) || start.length < MIN_LENGTH || !rest || /\.\d\d$/.test(start) || !AMOUNT.test(start + rest))
    return false;
  return !isWhole(start) || !isWhole(rest) || (CUT_SHORT.test(start) && /^\d%?$/.test(rest));
}

function isWhole(figure: string): boolean {
  return AMOUNT.test(figure) && !/^0\d/.test(figure);
}
