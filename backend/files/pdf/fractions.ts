/** Writes fractions, which are set over three lines, in one line as people type them: (a+b)/2. */
import { fractionText, separatedFraction } from "../../../ooxml/index.ts";
import type { Box } from "./geometry.ts";
import { linesOf, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In points: the maximum length of a bar, and the tolerance for lines that touch. */
const MAX_BAR = 250;
const TOUCH = 1;
/**
 * The range of distances from the bar up to the numerator's baseline. This and all other lengths are in em, that is,
 * multiples of the font size.
 */
const ABOVE = [-0.1, 0.9] as const;
/** The range of distances from the bar down to the denominator's baseline. */
const BELOW = [0.6, 1.6] as const;
/**
 * The range of distances from the bar down to the baseline of the line around it. The bar is as high there as a minus
 * sign.
 */
const MINUS = [0.1, 0.6] as const;
const OVERHANG = 0.5;
const MAX_GAP = 0.7;

/**
 * Replaces each fraction by a single run. Underlines and the lines above totals aren't taken for fraction bars, since
 * they have no text beside them at their height.
 */
export function withFractions(runs: readonly Run[], rules: readonly Box[]): readonly Run[] {
  return rules
    .filter((rule) => isLevel(rule) && rule.right - rule.left < MAX_BAR)
    .sort((one, other) => one.right - one.left - (other.right - other.left))
    .reduce((runs, bar) => withFraction(runs, bar, rules), runs);
}

function isLevel({ left, top, right, bottom }: Box): boolean {
  return right - left > bottom - top;
}

/** Whether a line ends at a vertical line or continues in another one, as the borders of cells do. */
function isBorder(bar: Box, rules: readonly Box[]): boolean {
  const isAt = (one: number, other: number) => Math.abs(one - other) < TOUCH;
  return rules.some((rule) => {
    if (rule.top - TOUCH >= bar.bottom || rule.bottom + TOUCH <= bar.top) return false;
    if (isLevel(rule)) return isAt(rule.left, bar.right) || isAt(rule.right, bar.left);
    return [bar.left, bar.right].some((end) => rule.left - TOUCH < end && end < rule.right + TOUCH);
  });
}

function withFraction(runs: readonly Run[], bar: Box, rules: readonly Box[]): readonly Run[] {
  const height = (bar.top + bar.bottom) / 2;
  const isAt = ({ baseline, size }: Run, [from, to]: readonly [number, number], sign: 1 | -1) =>
    from * size <= sign * (baseline - height) && sign * (baseline - height) <= to * size;
  const near = runs.filter((run) => !run.isBlock && Math.abs(run.baseline - height) < BELOW[1] * run.size);
  const over = near.filter(({ left, right }) => right > bar.left && left < bar.right);
  // The distance of a superscript from the bar is relative to the size of the letters that it belongs to.
  const tallest = Math.max(...over.map(({ size }) => size));
  const isPart = (run: Run, range: readonly [number, number], sign: 1 | -1) =>
    isAt({ ...run, size: tallest }, range, sign);
  const [above, below] = [over.filter((run) => isPart(run, ABOVE, -1)), over.filter((run) => isPart(run, BELOW, 1))];
  const isWithin = ({ left, right, size }: Run) =>
    left > bar.left - OVERHANG * size && right < bar.right + OVERHANG * size;
  if (above.length === 0 || below.length === 0 || ![...above, ...below].every(isWithin)) return runs;
  const beside = near.filter(
    (run) =>
      isAt(run, MINUS, 1) &&
      Math.min(Math.abs(bar.left - run.right), Math.abs(run.left - bar.right)) < MAX_GAP * run.size,
  );
  const [lines, neighbour] = [[above, below].map(linesOf), beside.find((run) => run.left < bar.left) ?? beside[0]];
  if (!neighbour || lines.some((line) => line.length > 1) || isBorder(bar, rules)) return runs;
  const [numerator = "", denominator = ""] = lines.map((line) => textOf(line).trim());
  const before = neighbour.left < bar.left ? neighbour.text : "";
  const { baseline, size } = neighbour;
  const text = separatedFraction(before, fractionText(numerator, denominator));
  const parts = new Set([...above, ...below]);
  return [...runs.filter((run) => !parts.has(run)), { text, left: bar.left, right: bar.right, baseline, size }];
}
