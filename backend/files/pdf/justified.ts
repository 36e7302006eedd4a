/**
 * Removes the extra space between Chinese characters in justified lines. People don't see any spaces there, and agents
 * couldn't find or quote the words if they contained some. Also joins the words of other justified lines, whose spaces
 * are as wide as the gaps between cells.
 */
import { type Box, type Matrix, placed } from "./geometry.ts";
import { joinedWords, type PlacesIn, wordsOf } from "./letter-places.ts";
import { type Letter, widthOf } from "./letters.ts";
import { CELL_GAP, isGap } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In points: the maximum difference in height between letters of the same line. */
const SAME_LINE = 0.3;
/** The minimum width of Chinese characters and of the marks between them. This and all other lengths are in em. */
const WIDE = 0.97;
/** The tolerance for letters that are evenly spaced. */
const EVEN = 0.08;
/** The maximum width of a space between two words, in addition to the space between all letters of the line. */
const SPACE = 0.45;
/**
 * The maximum space between the letters of a line. If they are further apart, each may be in a cell of its own, unless
 * there are punctuation marks among them.
 */
const MAX_ROOM = 0.45;
const MIN_GAPS = 3;
/** The tolerance for the spaces in a justified line, which kerning changes a little. */
const EVEN_SPACES = 0.1;
/** The middle of a letter above its baseline. */
const MIDDLE = 0.3;
/**
 * Matches the punctuation marks that follow a word. The letters are normalised, so a Chinese comma has become a Latin
 * one.
 */
const MARK = /^[,;:、。]$/;

interface Placed {
  readonly letter: Letter;
  readonly left: number;
  readonly right: number;
  readonly baseline: number;
  /** The part of the gap after this letter that is only due to justification. */
  room: number;
}

/** The gap between two letters of a line. */
interface Gap {
  readonly before: Placed;
  readonly width: number;
  /** Whether the letters on both sides belong to the same word. */
  readonly isInWord: boolean;
  /** Whether the gap is followed by a Chinese punctuation mark. Without justification, there is no gap before these. */
  readonly isBeforeMark: boolean;
}

/** Returns the runs without the extra space. `rules` are the lines that the page draws. */
export function withoutSpread(
  runs: readonly Run[],
  letters: readonly Letter[],
  rules: readonly Box[],
  view: Matrix,
): Run[] {
  const lines = linesOf(letters, view).filter((line) => {
    for (const text of textsOf(gapsOf(line))) measure(text, rules);
    return line.some(({ room }) => room > 0);
  });
  return runs.map((run) => {
    const line = lines.find(([first]) => first && Math.abs(first.baseline - run.baseline) < SAME_LINE);
    const near = EVEN * run.size;
    const own = line?.filter(({ left, right }) => run.left - near < left && right < run.right + near) ?? [];
    if (run.isRightToLeft || own.length === 0) return run;
    return { ...run, text: closedUp(run.text, own), right: run.right + (own.at(-1)?.room ?? 0) * run.size };
  });
}

/** The letters of each line from left to right. */
function linesOf(letters: readonly Letter[], view: Matrix): Placed[][] {
  const lines: Placed[][] = [];
  const all = letters
    .filter(({ isCovered }) => !isCovered)
    .map((letter) => {
      const [[left, baseline], [right]] = [placed(view, ...letter.start), placed(view, ...letter.end)];
      return { letter, left, right, baseline, room: 0 };
    });
  for (const letter of all.sort((one, other) => one.baseline - other.baseline)) {
    const line = lines.at(-1);
    if (line?.[0] && letter.baseline - line[0].baseline < SAME_LINE) line.push(letter);
    else lines.push([letter]);
  }
  return lines;
}

function gapsOf(line: Placed[]): Gap[] {
  line.sort((one, other) => one.left - other.left);
  return line.slice(1).map((next, at) => {
    const before = line[at] ?? next;
    const isBeforeMark = isWide(next) && MARK.test(next.letter.text);
    return {
      before,
      width: (next.left - before.right) / before.letter.size,
      isInWord: !before.letter.isBeforeSpace && isWide(next) && (isWide(before) || isBeforeMark),
      isBeforeMark,
    };
  });
}

function isWide({ letter }: Placed): boolean {
  return widthOf(letter) > WIDE;
}

/**
 * Splits the gaps of a line where another cell or column begins. The gap there is neither as wide as those beside it
 * nor as a space.
 */
function textsOf(gaps: readonly Gap[]): Gap[][] {
  const texts: Gap[][] = [[]];
  const inWords = gaps.filter(isInWord);
  let passed = 0;
  for (const gap of gaps) {
    const before = inWords[passed - 1];
    if (gap.isInWord) passed++;
    const beside = [before, inWords[passed]];
    const [isLikeBefore, isLikeNext] = beside.map((other) => {
      const more = gap.width - (other?.width ?? Number.NEGATIVE_INFINITY);
      return gap.isInWord ? Math.abs(more) < EVEN : gap.width < SPACE || (-EVEN < more && more < SPACE);
    });
    // A cell may begin with a punctuation mark, and so do some lines.
    const isFar = beside.some((other) => other && gap.width - other.width > SPACE);
    if (isLikeBefore || (gap.isBeforeMark && !isFar)) texts.at(-1)?.push(gap);
    else texts.push(isLikeNext ? [gap] : []);
  }
  return texts;
}

const isInWord = (gap: Gap) => gap.isInWord;

function measure(text: readonly Gap[], rules: readonly Box[]): void {
  const inWords = text.filter(isInWord);
  const widths = inWords.map(({ width }) => width).sort((one, other) => one - other);
  const usual = widths[widths.length >> 1] ?? 0;
  const isSpread = usual < MAX_ROOM ? widths.length >= MIN_GAPS : inWords.some(({ isBeforeMark }) => isBeforeMark);
  if (usual < EVEN || !isSpread || inWords.some((gap) => isRuled(gap, rules))) return;
  for (const { before, width, isInWord } of text)
    before.room = isInWord ? width : before.letter.isBeforeSpace || width < usual - EVEN ? 0 : usual;
}

/** Whether there is a line between two letters, as in forms that have a box for each letter. */
function isRuled({ before, width }: Gap, rules: readonly Box[]): boolean {
  const { right, baseline, letter } = before;
  const middle = baseline - MIDDLE * letter.size;
  return rules.some(
    (rule) =>
      rule.top < middle && middle < rule.bottom && right < rule.right && rule.left < right + width * letter.size,
  );
}

/** Returns the text without the spaces that are only due to justification. */
function closedUp(text: string, letters: readonly Placed[]): string {
  let closed = "";
  let at = 0;
  for (const [part, spaces = ""] of text.matchAll(/(\s*)\S/gu)) {
    const [before, next] = [letters[at - 1], letters[at]];
    const isRoom = before && next && (next.left - before.right) / before.letter.size < before.room + EVEN;
    closed += isRoom ? part.slice(spaces.length) : part;
    // Some characters, such as an ellipsis, become several letters when they are normalised.
    at += [...part.normalize("NFKC").replace(/\s/g, "")].length;
  }
  return at === letters.length ? closed + (/\s*$/.exec(text)?.[0] ?? "") : text;
}

/**
 * Joins the words of justified lines if the PDF reader has split these at their spaces. The spaces are written, unlike
 * the gaps between cells, and all are equally wide.
 */
export function withWholeLines(runs: readonly Run[], placesIn: PlacesIn): Run[] {
  const goesOn = (before: Run | undefined, run: Run) =>
    before !== undefined &&
    before.baseline === run.baseline &&
    before.size === run.size &&
    before.right < run.left &&
    !(before.isRightToLeft || run.isRightToLeft || isGap(before, run, CELL_GAP)) &&
    placesIn(before).at(-1)?.spaceEnd !== undefined;
  const starts = runs.flatMap((run, at) => (goesOn(runs[at - 1], run) ? [] : [at]));
  return starts.flatMap((start, at) => {
    const line = runs.slice(start, starts[at + 1]);
    if (line.length === 1) return line;
    const words = line.flatMap((run) => wordsOf(run, placesIn));
    const spaces = words.slice(1).map((word, index) => word.left - (words[index]?.right ?? 0));
    const usual = [...spaces].sort((one, other) => one - other)[spaces.length >> 1] ?? 0;
    const isSpace = (before: Run | undefined, run: Run) =>
      before !== undefined && Math.abs(run.left - before.right - usual) < EVEN_SPACES * run.size;
    if (spaces.length < MIN_GAPS) return line;
    const parts = line.flatMap((run, index) => (isSpace(line[index - 1], run) ? [] : [index]));
    return parts.flatMap((part, index) => joinedWords(line.slice(part, parts[index + 1])));
  });
}
