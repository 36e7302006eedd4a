/** Marks struck-out words: a price that no longer holds must not be read together with the one that does. */
import { struckText } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import type { Box } from "./geometry.ts";
import { isWide } from "./lines.ts";
import type { Run } from "./runs.ts";

/**
 * The height of a strike above the baseline, in em. Underlines are lower, and the bars of fractions lie between two
 * lines.
 */
const LOWEST = 0.12;
const HIGHEST = 0.5;
/** How far a strike may reach beyond the words, in em. A longer line belongs to a chart or a form. */
const OVERHANG = 0.2;

/** Widths of Latin letters in em. The first match counts. */
const WIDTHS: readonly (readonly [RegExp, number])[] = [
  [/[.,:;'|!iljI ()·]/, 0.3],
  [/[%‰mwMW]/, 0.9],
  [/[A-Z]/, 0.67],
];
const USUAL_WIDTH = 0.55;

/** `widths` has the width of each character in em. */
export function withStrikes(runs: readonly Run[], rules: readonly Box[], widths: ReadonlyMap<string, number>): Run[] {
  const byHeight = new Map<number, Box[]>();
  for (const rule of rules) {
    if (rule.right - rule.left > rule.bottom - rule.top)
      getOrCreate(byHeight, Math.round((rule.top + rule.bottom) / 2), () => []).push(rule);
  }
  const strikesOf = (run: Run): Box[] => {
    const strikes: Box[] = [];
    const [top, bottom] = [run.baseline - HIGHEST * run.size, run.baseline - LOWEST * run.size];
    for (let height = Math.round(top); height <= Math.round(bottom); height++) {
      for (const rule of byHeight.get(height) ?? []) {
        const at = (rule.top + rule.bottom) / 2;
        const isThrough = top <= at && at <= bottom && rule.left < run.right && run.left < rule.right;
        if (isThrough && [rule.left, rule.right].every((x) => isInWords(x, run))) strikes.push(rule);
      }
    }
    return strikes;
  };
  const isInWords = (x: number, { baseline, size }: Run) =>
    runs.some(
      (run) =>
        Math.abs(run.baseline - baseline) < size / 4 &&
        run.left - OVERHANG * size < x &&
        x < run.right + OVERHANG * size,
    );
  return runs.flatMap((run) => {
    const strikes = run.isBlock || run.isRightToLeft ? [] : strikesOf(run);
    return strikes.length > 0 ? marked(run, strikes, widths) : [run];
  });
}

/** Splits a run where a strike begins or ends. */
function marked(run: Run, strikes: readonly Box[], known: ReadonlyMap<string, number>): Run[] {
  const letters = [...run.text];
  const widths = letters.map((letter) => known.get(letter) ?? letterWidth(letter));
  const scale = (run.right - run.left) / widths.reduce((sum, width) => sum + width, 0);
  const parts: { text: string; left: number; right: number; isStruck: boolean }[] = [];
  let left = run.left;
  for (const [at, text] of letters.entries()) {
    const right = left + (widths[at] ?? 0) * scale;
    const middle = (left + right) / 2;
    const isStruck = strikes.some((strike) => strike.left < middle && middle < strike.right);
    const last = parts.at(-1);
    if (last?.isStruck === isStruck) Object.assign(last, { text: last.text + text, right });
    else parts.push({ text, left, right, isStruck });
    left = right;
  }
  return parts.map(({ text, isStruck, ...place }) => ({ ...run, ...place, text: isStruck ? struckText(text) : text }));
}

/** The approximate width of a letter in em. */
export function letterWidth(letter: string): number {
  return isWide(letter) ? 1 : (WIDTHS.find(([letters]) => letters.test(letter))?.[1] ?? USUAL_WIDTH);
}
