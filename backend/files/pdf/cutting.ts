/**
 * Cuts runs in two that belong to neighbouring cells: the PDF reader joins words when little room is between them, and
 * numbers when there is none.
 */
import type { Run } from "./runs.ts";
import { letterWidth } from "./strikes.ts";

/**
 * Matches numbers without words. Struck-out ones (~~) don't count: each stands above its replacement, in the same row.
 * Nor do dates that go on in the next line, such as 2026-09-.
 */
export const FIGURE = /^[^\p{L}~]*\d[^\p{L}~]*(?<!\b\d{4}[-/](?:\d\d?[-/])?)$/u;

/** Matches a year, which may be a heading. */
export const YEAR = /^(?:19|20)\d\d\D?$/;

/**
 * Matches one amount with its separators in valid places, and so not two amounts of neighbouring cells that touch. Also
 * matches a year, which charts put over their lines.
 */
const ONE_NUMBER = /^(?:[-−]?(?:\d{1,3}(?:,\d{3})+(?:\.\d+)?|\d+\.\d+)%?|(?:19|20)\d\d)$/;

/** Gives nothing when no word ends near `x`. Single numbers stay whole, since no program lets them overflow their cell. */
export function cutOff(run: Run, x: number): readonly [before: Run, after: Run] | undefined {
  if (run.isBlock || run.isRightToLeft || ONE_NUMBER.test(run.text.trim())) return undefined;
  const letters = [...run.text];
  const isFigure = FIGURE.test(run.text) && !run.text.trim().includes(" ");
  const widths = letters.map(letterWidth);
  const unit = (run.right - run.left) / widths.reduce((sum, width) => sum + width, 0);
  let best: { readonly at: number; readonly x: number } | undefined;
  let left = run.left;
  for (const [at, letter] of letters.entries()) {
    const place = isFigure ? left : left + (unit * (widths[at] ?? 1)) / 2;
    if ((isFigure || letter === " ") && Math.abs(place - x) < Math.abs((best?.x ?? Number.POSITIVE_INFINITY) - x))
      best = { at, x: place };
    left += unit * (widths[at] ?? 1);
  }
  if (!best || Math.abs(best.x - x) > run.size) return undefined;
  const [before, after] = [letters.slice(0, best.at).join(""), letters.slice(best.at + (isFigure ? 0 : 1)).join("")];
  if (!before.trim() || !after.trim()) return undefined;
  return [
    { ...run, text: before, right: Math.min(best.x, x) },
    { ...run, text: after, left: Math.max(best.x, x) },
  ];
}
