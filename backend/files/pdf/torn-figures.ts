/**
 * Puts figures together that were torn for want of room: in a cell too narrow for 46,250,000.00, word processors end the
 * line after 46,250,00.
 */
import { type Line, linesOf } from "./lines.ts";
import type { Run } from "./runs.ts";

/** In em: a cell's margins and one more digit, for which the line had no room. */
const MAX_ROOM = 2;
const MIN_LENGTH = 4;

const AMOUNT = /^[-−]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d{1,4})?%?$/;
/** Matches the figures at the start of a line, which may be the end of an amount. */
const REST = /^[\d,.]+%?/;
/** Matches an amount with a single decimal, though it is large enough to have two. */
const CUT_SHORT = /(?:,\d{3}|\d{4})\.\d$/;

/** The runs of a cell of this width. */
export function withWholeFigures(runs: readonly Run[], width: number): readonly Run[] {
  if (runs.length < 2 || runs.some(({ isBlock, isRightToLeft }) => isBlock || isRightToLeft)) return runs;
  const written: Run[] = [];
  let above: Line | undefined;
  for (const line of linesOf(runs)) {
    const [first, ...others] = line.runs;
    const start = written.at(-1);
    const isFull = above?.runs.length === 1 && width - (above.right - above.left) < MAX_ROOM * above.size;
    if (first && start && isFull && isTorn(start.text.trim(), first.text.trim()))
      written.splice(-1, 1, { ...start, text: start.text.trim() + first.text.trim() }, ...others);
    else written.push(...line.runs);
    above = line;
  }
  return written;
}

/** Whether the second line goes on with the amount of the first, and has none of its own. */
function isTorn(first: string, second: string): boolean {
  const start = first.replace(/^[¥￥$€£]\s?/, "");
  const [rest = ""] = REST.exec(second) ?? [];
  if (start.length < MIN_LENGTH || !rest || /\.\d\d$/.test(start) || !AMOUNT.test(start + rest)) return false;
  return !isWhole(start) || !isWhole(rest) || (CUT_SHORT.test(start) && /^\d%?$/.test(rest));
}

function isWhole(figure: string): boolean {
  return AMOUNT.test(figure) && !/^0\d/.test(figure);
}
