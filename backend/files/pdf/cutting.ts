/**
 * Cuts runs that belong to neighbouring cells: the PDF reader joins words when little room is between them, and numbers
 * when there is none. Also joins those of a word that it cut.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { areAmounts, FIGURE, isAmount } from "./figures.ts";
import { letterWidth, textWidth, type Widths } from "./letter-widths.ts";
import { isWide } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em. */
const TOUCHING = 0.05;
const MIN_GAP = 0.15;
/** How far a gap can be from where the widths of the letters before it put it. */
const NEAR = 0.4;

/**
 * Matches one amount with its separators in valid places, and so not two amounts of neighbouring cells that touch. Also
 * matches a year, which charts put over their lines.
 */
const ONE_NUMBER = /^(?:[-−]?(?:\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+\.\d+)%?|(?:19|20)\d\d)$/;

/**
 * Cuts a run near `x`: between two words, or in a run of figures between two characters. Undefined if there is no such
 * place. Single numbers stay whole, since no program lets them overflow their cell.
 */
export function cutOff(run: Run, x: number): readonly [before: Run, after: Run] | undefined {
  if (run.isBlock || run.isRightToLeft || ONE_NUMBER.test(run.text.trim())) return undefined;
  const letters = [...run.text];
  const isFigure = FIGURE.test(run.text) && !run.text.trim().includes(" ");
  const unit = (run.right - run.left) / textWidth(run.text);
  let best: { readonly at: number; readonly x: number } | undefined;
  let left = run.left;
  for (const [at, letter] of letters.entries()) {
    const width = unit * letterWidth(letter);
    const place = isFigure ? left : left + width / 2;
    if ((isFigure || letter === " ") && Math.abs(place - x) < Math.abs((best?.x ?? Number.POSITIVE_INFINITY) - x))
      best = { at, x: place };
    left += width;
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
 * Makes a run of each amount: in narrow columns, the PDF reader joins those of a whole row, and the name before them.
 */
export function withSingleAmounts(runs: readonly Run[], widths: Widths): Run[] {
  return runs.flatMap((run) => {
    const words = run.text.trim().split(/ +/);
    const start = words.findLastIndex((word) => !isAmount(word)) + 1;
    const amounts = words.slice(start);
    const isRow = amounts.length > 1 && areAmounts(start > 0 ? amounts.slice(0, 1) : amounts);
    if (run.isRightToLeft || !isRow) return [run];
    const cells = [...(start > 0 ? [words.slice(0, start).join(" ")] : []), ...amounts];
    const lengths = cells.map((text) => textWidth(text, widths) * run.size);
    const [whole, written] = [run.right - run.left, sumOf(lengths)];
    const gap = Math.max(MIN_GAP * run.size, (whole - written) / (cells.length - 1));
    const scale = (whole - gap * (cells.length - 1)) / written;
    let right = run.left - gap;
    return cells.map((text, at) => {
      const left = right + gap;
      right = left + (lengths[at] ?? 0) * scale;
      return { ...run, text, left, right };
    });
  });
}

/** Joins Chinese words whose letters the page takes from several fonts. They are drawn one after the other. */
export function withWholeWords(runs: readonly Run[]): Run[] {
  const words: Run[] = [];
  for (const run of runs) {
    const before = words.at(-1);
    const goesOn =
      before?.baseline === run.baseline &&
      before.size === run.size &&
      Math.abs(run.left - before.right) < TOUCHING * run.size &&
      isWide(before.text.at(-1) ?? "") &&
      isWide(run.text);
    if (before && goesOn) words.splice(-1, 1, { ...before, text: before.text + run.text, right: run.right });
    else words.push(run);
  }
  return words;
}

/**
 * Cuts a run around those that stand in its gaps. Where a font lacks some characters, such as Chinese quotation marks,
 * word processors take them from another one, and draw these of a whole line before or after the rest of its text.
 */
export function withFilledGaps(runs: readonly Run[], widths: Widths): Run[] {
  const levels = new Map<number, Run[]>();
  for (const run of runs) getOrCreate(levels, run.baseline, () => []).push(run);
  return runs.flatMap((run) => {
    if (run.isRightToLeft || !run.text.trim().includes(" ")) return [run];
    const inside = (levels.get(run.baseline) ?? []).filter(({ left, right }) => run.left < left && right < run.right);
    return inside.length > 0 ? cutAround(run, inside, widths) : [run];
  });
}

/** Leaves the run whole unless each of the others has a gap of its own. */
function cutAround(run: Run, others: readonly Run[], widths: Widths): Run[] {
  const waiting = [...others].sort((one, other) => one.left - other.left);
  const words = run.text.trim().split(" ");
  const lengthOf = (word: string) => textWidth(word, widths) * run.size;
  const space = lengthOf(" ");
  const filled = sumOf(others.map(({ left, right }) => right - left));
  const spaces = Math.max(0, words.length - 1 - others.length) * space;
  // Justified lines spread their letters.
  const spread = (run.right - run.left - filled - spaces) / lengthOf(words.join(""));
  const parts: Run[] = [];
  let part = { ...run, text: "" };
  let x = run.left;
  for (const word of words) {
    const isInGap = () => Math.abs((waiting[0]?.left ?? Number.POSITIVE_INFINITY) - x) < NEAR * run.size;
    if (part.text && isInGap()) {
      parts.push({ ...part, right: x });
      while (isInGap()) x = waiting.shift()?.right ?? x;
      part = { ...run, text: word, left: x };
    } else {
      if (part.text) x += space;
      part.text += part.text ? ` ${word}` : word;
    }
    x += lengthOf(word) * spread;
  }
  return waiting.length > 0 ? [run] : [...parts, part];
}
