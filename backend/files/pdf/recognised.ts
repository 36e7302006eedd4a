/**
 * Corrects the positions of letters that a program has recognised on a scan. It only places them roughly over the
 * picture: they are narrower than the letters in the picture, overlap each other, and have spaces between Chinese
 * characters.
 */
import { textWidth } from "./letter-widths.ts";
import { isWide } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: the minimum gap between two words, and the maximum difference in height between letters of a line. */
const WORD_GAP = 0.2;
const SAME_LINE = 0.3;
/** The maximum gap within a text, in letters. Wider gaps are between columns or cells. */
const MAX_GAP = 0.8;

const SPACES = /(?<=[\p{Script=Han}\u3000-\u303f\uff00-\uffef]) +(?=[\p{Script=Han}\u3000-\u303f\uff00-\uffef])/gu;

export function respaced(runs: readonly Run[]): readonly Run[] {
  const lines = levelLines(runs);
  const pairs = lines.flatMap((line) => line.slice(1).map((next, at) => [line[at] ?? next, next] as const));
  const distances = pairs.map(([run, next]) => distanceOf(run, next) / run.size).sort((one, other) => one - other);
  const usual = distances[distances.length >> 1] ?? 1;
  const ends = new Map(pairs.map(([run, next]) => [run, endOf(run, next, usual * run.size)]));
  return lines.flat().map((run) => ({ ...run, right: ends.get(run) ?? run.right }));
}

/** Groups the runs into lines, from left to right. All runs of a line get the same baseline and size. */
function levelLines(runs: readonly Run[]): Run[][] {
  const lines: Run[][] = [];
  for (const run of [...runs].sort((one, other) => one.baseline - other.baseline)) {
    const last = lines.at(-1)?.at(-1);
    if (last && run.baseline - last.baseline < SAME_LINE * Math.min(last.size, run.size)) lines.at(-1)?.push(run);
    else lines.push([run]);
  }
  return lines.map((line) => {
    const { baseline, size } = line[line.length >> 1] as Run;
    return line
      .map((run) => ({ ...run, text: run.text.replace(SPACES, ""), baseline, size }))
      .sort((one, other) => one.left - other.left);
  });
}

/** The distance from one letter to the next. The font size isn't reliable for this. */
function distanceOf(run: Run, next: Run): number {
  return (next.left - run.left) / textWidth(run.text);
}

function endOf(run: Run, next: Run, distance: number): number {
  if (next.left - run.left > (textWidth(run.text) + MAX_GAP) * distance) return run.right;
  const isInWord = isWide(run.text.trimEnd().at(-1) ?? "") && isWide(next.text);
  return next.left - (isInWord ? 0 : Math.min(WORD_GAP * run.size, Math.max(0, next.left - run.right)));
}
