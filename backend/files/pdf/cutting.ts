/**
 * Splits runs that belong to several cells. The PDF reader joins words with little space between them, and numbers
 * without any. Also joins the pieces of a word if the PDF reader has split it.
 */
import { getOrCreate } from "../../../shared/index.ts";
import { areAmounts, FIGURE, isAmount, isClauseNumber } from "./figures.ts";
import { joinedWords, type PlacesIn, piecesOf, wordsOf } from "./letter-places.ts";
import { isWide } from "./lines.ts";
import type { Run } from "./runs.ts";
import { KERNING } from "./torn-words.ts";

/** In em: the tolerance for runs that touch, and the gap that is left between two cells. */
const TOUCHING = 0.05;
const MIN_GAP = 0.15;
/**
 * In points: the tolerance for texts of a column that begin or end at the same position. `MIN_ROWS` is the minimum
 * number of such texts.
 */
const ALIGNED = 1;
const MIN_ROWS = 3;

/**
 * Matches a single amount, whose separators are in valid positions. Two amounts of neighbouring cells that touch don't
 * match. Also matches a year, which charts may write across their lines.
 */
const ONE_NUMBER = /^(?:[-−]?(?:\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+\.\d+)%?|(?:19|20)\d\d)$/;

/**
 * Splits a run near `x`, either between two words or, if it consists of figures, between two characters. Undefined if
 * there is no suitable position. Single numbers stay whole, since no program lets them overflow their cell.
 */
export function splitRunAt(run: Run, x: number, placesIn: PlacesIn): readonly [before: Run, after: Run] | undefined {
  if (run.isBlock || run.isRightToLeft || ONE_NUMBER.test(run.text.trim())) return undefined;
  const letters = [...run.text];
  const isFigure = FIGURE.test(run.text) && !run.text.trim().includes(" ");
  let best: { readonly at: number; readonly x: number } | undefined;
  for (const [at, { left, right }] of placesIn(run).entries()) {
    const place = isFigure ? left : (left + right) / 2;
    const isEnd = isFigure || letters[at] === " ";
    if (isEnd && Math.abs(place - x) < Math.abs((best?.x ?? Number.POSITIVE_INFINITY) - x)) best = { at, x: place };
  }
  if (!best || Math.abs(best.x - x) > run.size) return undefined;
  const [before, after] = [letters.slice(0, best.at).join(""), letters.slice(best.at + (isFigure ? 0 : 1)).join("")];
  if (!before.trim() || !after.trim()) return undefined;
  return [
    { ...run, text: before, right: Math.min(best.x, x) },
    { ...run, text: after, left: Math.max(best.x, x) },
  ];
}

/**
 * Splits runs with several amounts, so that each amount has its own. In narrow columns, the PDF reader joins the
 * amounts of a whole row, and the name before them.
 */
export function withSingleAmounts(runs: readonly Run[], placesIn: PlacesIn): Run[] {
  return runs.flatMap((run) => {
    const texts = run.text.trim().split(/ +/);
    const start = texts.findLastIndex((word) => !isAmount(word)) + 1;
    const amounts = texts.slice(start);
    const isRow = amounts.length > 1 && areAmounts(start > 0 ? amounts.slice(0, 1) : amounts);
    if (run.isRightToLeft || !isRow) return [run];
    const words = wordsOf(run, placesIn);
    const cells = [...joinedWords(words.slice(0, start)), ...words.slice(start)];
    // Figures in narrow columns can touch, but cells need a gap between them.
    return cells.map((cell, at) => {
      const next = cells[at + 1]?.left ?? Number.POSITIVE_INFINITY;
      return { ...cell, right: Math.min(cell.right, next - MIN_GAP * run.size) };
    });
  });
}

/**
 * Splits runs that contain several cells, because two columns are so close that the PDF reader has joined their texts,
 * including the headings. Such columns are recognised if amounts end there in several rows and other texts begin, or if
 * several texts begin there after a gap without a written space.
 */
export function withSingleCells(runs: readonly Run[], placesIn: PlacesIn): Run[] {
  const hasSpaces = (run: Run) => !run.isRightToLeft && run.text.trim().includes(" ");
  const pieces = runs.map((run) => (hasSpaces(run) ? piecesOf(run, placesIn) : [run]));
  const ends = pieces.flat().flatMap(({ text, right }) => (isAmount(text) ? [right] : []));
  const startsOf = (texts: readonly Run[]) => texts.flatMap(({ text, left }) => (isAmount(text) ? [] : [left]));
  const [starts, clearStarts] = [startsOf(pieces.flat()), startsOf(runs)];
  const isEdge = (x: number, edges: readonly number[]) =>
    edges.filter((edge) => Math.abs(edge - x) < ALIGNED).length >= MIN_ROWS;
  return runs.flatMap((run, index) => {
    if (!hasSpaces(run)) return [run];
    const words = wordsOf(run, placesIn);
    const isPiece = (word: Run) => pieces[index]?.some(({ left }) => left === word.left) === true;
    const cuts = words.flatMap((word, at) => {
      const before = words[at - 1];
      const isCell =
        !before ||
        (isEdge(before.right, ends) && isEdge(word.left, starts)) ||
        (isPiece(word) && isEdge(word.left, clearStarts) && !isHeading(before.text, word.text));
      return isCell ? [at] : [];
    });
    return cuts.length > 1 ? cuts.flatMap((cut, at) => joinedWords(words.slice(cut, cuts[at + 1]))) : [run];
  });
}

/**
 * Joins the pieces of a word. Some pages take its letters from several fonts, or write them piece by piece. `isWord`
 * tells whether two texts can belong to the same word.
 */
export function withWholeWords(runs: readonly Run[], isWord: (before: string, after: string) => boolean): Run[] {
  const words: Run[] = [];
  for (const run of runs) {
    const before = words.at(-1);
    const goesOn =
      before?.baseline === run.baseline &&
      before.size === run.size &&
      Math.abs(run.left - before.right) < KERNING * run.size &&
      isWord(before.text, run.text);
    if (before && goesOn) words.splice(-1, 1, { ...run, text: before.text + run.text, left: before.left });
    else words.push(run);
  }
  return words;
}

/**
 * Whether the second text is a Chinese heading after its number, such as 第三条. If these were split, the space between
 * them would be lost.
 */
function isHeading(before: string, after: string): boolean {
  return isClauseNumber(before) && areChinese(before, after);
}

/** Whether there are Chinese characters on both sides of the point where two texts meet. */
export function areChinese(before: string, after: string): boolean {
  return isWide(before.at(-1) ?? "") && isWide(after);
}

/**
 * Splits a run around others that are in its gaps. If a font lacks some characters, such as Chinese quotation marks,
 * word processors take them from another font. They draw all of these characters in a line before or after the rest of
 * its text.
 */
export function withFilledGaps(runs: readonly Run[], placesIn: PlacesIn): Run[] {
  const levels = new Map<number, Run[]>();
  for (const run of runs) getOrCreate(levels, run.baseline, () => []).push(run);
  return runs.flatMap((run) => {
    if (run.isRightToLeft || !run.text.trim().includes(" ")) return [run];
    const inside = (levels.get(run.baseline) ?? []).filter(({ left, right }) => run.left < left && right < run.right);
    return inside.length > 0 ? cutAround(run, inside, placesIn) : [run];
  });
}

/** Returns the whole run unless each of the others is in one of its gaps. */
function cutAround(run: Run, others: readonly Run[], placesIn: PlacesIn): Run[] {
  const words = wordsOf(run, placesIn);
  const near = TOUCHING * run.size;
  const isBetween = (other: Run, before: Run | undefined, word: Run) =>
    before !== undefined && before.right < other.left + near && other.right < word.left + near;
  const starts = words.flatMap((word, at) =>
    at === 0 || others.some((other) => isBetween(other, words[at - 1], word)) ? [at] : [],
  );
  const isInGap = (other: Run) => words.some((word, at) => isBetween(other, words[at - 1], word));
  if (!others.every(isInGap)) return [run];
  return starts.flatMap((start, at) => joinedWords(words.slice(start, starts[at + 1])));
}
