/** Fractions, which are set over three lines, as people type them in one: (a+b)/2. */
import { apartFrom, fractionText } from "../../../ooxml/index.ts";
import type { Box } from "./geometry.ts";
import { linesOf, textOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In points. */
const LONGEST_BAR = 250;
/** All else in heights of a letter: how far the bar may be below the upper line's letters, and above the feet of the lower. */
const ABOVE = [-0.1, 0.9] as const;
const BELOW = [0.6, 1.6] as const;
/** The bar is at the height of a minus sign in the line that it belongs to. */
const MINUS = [0.1, 0.6] as const;
const OVERHANG = 0.5;
const MAX_GAP = 0.7;

/** An underlined word has others beside it on its own line, and a sum below a rule has them beside itself. */
export function withFractions(runs: readonly Run[], rules: readonly Box[]): readonly Run[] {
  return rules
    .filter(({ left, top, right, bottom }) => right - left > bottom - top && right - left < LONGEST_BAR)
    .sort((one, other) => one.right - one.left - (other.right - other.left))
    .reduce(withFraction, runs);
}

function withFraction(runs: readonly Run[], bar: Box): readonly Run[] {
  const height = (bar.top + bar.bottom) / 2;
  const isAt = ({ baseline, size }: Run, [from, to]: readonly [number, number], sign: 1 | -1) =>
    from * size <= sign * (baseline - height) && sign * (baseline - height) <= to * size;
  const near = runs.filter((run) => !run.isBlock && Math.abs(run.baseline - height) < BELOW[1] * run.size);
  const over = near.filter(({ left, right }) => right > bar.left && left < bar.right);
  // Powers are as far from the bar as the letters that they belong to allow.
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
  if (!neighbour || lines.some((line) => line.length > 1)) return runs;
  const [numerator = "", denominator = ""] = lines.map((line) => textOf(line).trim());
  const before = neighbour.left < bar.left ? neighbour.text : "";
  const { baseline, size } = neighbour;
  const text = apartFrom(before, fractionText(numerator, denominator));
  const parts = new Set([...above, ...below]);
  return [...runs.filter((run) => !parts.has(run)), { text, left: bar.left, right: bar.right, baseline, size }];
}
