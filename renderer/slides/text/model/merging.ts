/** Combines a text that is still being typed with the changes that others have made to it meanwhile, line by line. */
import { commonTexts } from "../../../../shared/index.ts";

/** A range of lines in an earlier text, and the lines of the later text that replace them. The ends aren't included. */
interface ReplacedLines {
  readonly from: number;
  readonly to: number;
  readonly newFrom: number;
  readonly newTo: number;
}

/** Each reworded line counts separately, so that it can be combined with changes to the others. */
export function replacedLines(earlier: readonly string[], later: readonly string[]): ReplacedLines[] {
  const replaced: ReplacedLines[] = [];
  let [from, newFrom] = [0, 0];
  for (const [newTo, to] of [...commonTexts(earlier, later), earlier.length].entries()) {
    if (to === undefined) continue;
    for (; from < to && newFrom < newTo; from++, newFrom++)
      replaced.push({ from, to: from + 1, newFrom, newTo: newFrom + 1 });
    if (from < to || newFrom < newTo) replaced.push({ from, to, newFrom, newTo });
    [from, newFrom] = [to + 1, newTo + 1];
  }
  return replaced;
}

const areApart = (one: ReplacedLines, other: ReplacedLines) => one.to <= other.from || other.to <= one.from;

/**
 * The changes of others that don't affect the person's own changes, with their positions in the person's text. They are
 * in the order in which they can be applied: from the last line to the first.
 */
export function changesBeside(own: readonly ReplacedLines[], others: readonly ReplacedLines[]): ReplacedLines[] {
  return others
    .filter((change) => own.every((one) => areApart(one, change)))
    .map((change) => {
      const above = own.filter(({ to }) => to <= change.from);
      const shift = above.reduce((sum, { from, to, newFrom, newTo }) => sum + newTo - newFrom - (to - from), 0);
      return { ...change, from: change.from + shift, to: change.to + shift };
    })
    .toReversed();
}
