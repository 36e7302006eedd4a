/** Finds vertical Chinese text that a program has printed character by character. */
import { isWide } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: the minimum and maximum distance between two characters. The rows of a list are further apart. */
const MIN_DISTANCE = 0.9;
const MAX_DISTANCE = 1.12;
const MIN_LENGTH = 3;

interface Split {
  readonly level: readonly Run[];
  /** The vertical texts as if the page was rotated, so that they are horizontal and below each other. */
  readonly upright: readonly Run[];
}

export function withoutStacks(runs: readonly Run[]): Split {
  const stacks: Run[][] = [];
  const single = runs.filter(({ text, isBlock }) => !isBlock && [...text.trim()].length === 1 && isWide(text.trim()));
  for (const run of single.sort((one, other) => one.baseline - other.baseline)) {
    const above = stacks.find((stack) => isBelow(stack.at(-1), run));
    if (above) above.push(run);
    else stacks.push([run]);
  }
  const long = stacks.filter((stack) => stack.length >= MIN_LENGTH);
  const stacked = new Set(long.flat());
  return { level: runs.filter((run) => !stacked.has(run)), upright: long.map(turnedStack) };
}

/** Whether characters are below each other without the space that lines have between them. */
export function isTight(runs: readonly Run[]): boolean {
  const letters = runs.filter(({ text }) => isWide(text)).sort((one, other) => one.baseline - other.baseline);
  return letters.length >= MIN_LENGTH && letters.every((run, at) => at === 0 || isBelow(letters[at - 1], run));
}

function isBelow(above: Run | undefined, { left, baseline, size }: Run): boolean {
  if (!above || Math.abs(above.left - left) > size / 4) return false;
  const distance = (baseline - above.baseline) / size;
  return distance > MIN_DISTANCE && distance < MAX_DISTANCE;
}

function turnedStack(stack: readonly Run[]): Run {
  const text = stack.map((run) => run.text.trim()).join("");
  const [first, last] = [stack[0] as Run, stack.at(-1) as Run];
  return { text, left: first.baseline - first.size, right: last.baseline, baseline: -first.left, size: first.size };
}
