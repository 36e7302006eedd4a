/** Finds the gaps that all lines of a text leave free, and by these its columns. */
import { type Line, linesOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: the tolerance for a text that begins directly after another one. */
const TOUCHING = 0.05;

/** The gap between two columns. */
export interface Gap {
  readonly left: number;
  readonly right: number;
}

export const EVERYWHERE: readonly Gap[] = [{ left: Number.NEGATIVE_INFINITY, right: Number.POSITIVE_INFINITY }];

/** The gaps that are free in all lines. `minGap` is in em. */
export function gapsIn(lines: readonly Line[], minGap: number): readonly Gap[] {
  const free = lines.reduce(
    (gaps, line) => gaps.flatMap((gap) => freeParts(gap, line, minGap * line.size)),
    EVERYWHERE,
  );
  return free.slice(1, -1);
}

/** The parts of a gap that a line leaves free. */
export function freeParts(gap: Gap, { runs }: Line, min: number): Gap[] {
  let { left } = gap;
  const parts: Gap[] = [];
  for (const [at, run] of runs.entries()) {
    if (endOf(run) <= left || run.left >= gap.right) continue;
    // Chinese punctuation marks are mostly empty on their right. This isn't a gap if the next text begins directly
    // after the mark.
    const goesOn = Math.abs(run.left - (runs[at - 1]?.right ?? gap.left)) < TOUCHING * run.size;
    if (!goesOn) parts.push({ left, right: run.left });
    left = endOf(run);
  }
  return [...parts, { left, right: gap.right }].filter((part) => part.right - part.left > min);
}

export function columnsBetween(gaps: readonly Gap[], runs: readonly Run[]): (readonly Line[])[] {
  const inside: Run[][] = [[], ...gaps.map(() => [])];
  for (const run of runs) inside[gaps.filter((gap) => gap.left < (run.left + run.right) / 2).length]?.push(run);
  return inside.map(linesOf);
}

/**
 * The right end of a run, including its underline. Chinese punctuation marks are mostly empty on their right, and this
 * part may extend into the gutter.
 */
export function endOf({ text, right, size, reach }: Run): number {
  if (reach && reach.to > right) return reach.to;
  return /[，。、；：！？）》”」』】]$/.test(text) ? right - 0.7 * size : right;
}

/** The median font size. */
export function usualSize(runs: readonly Run[]): number {
  const sizes = runs.map(({ size }) => size).sort((one, other) => one - other);
  return sizes[sizes.length >> 1] ?? 1;
}
