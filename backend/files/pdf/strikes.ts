/** Marks struck-out words. A price that no longer applies must not be confused with its replacement. */
import { struckText } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import type { Box } from "./geometry.ts";
import type { PlacesIn } from "./letter-places.ts";
import type { Run } from "./runs.ts";

/**
 * In em: the minimum and maximum height of a strikethrough line above the baseline. Underlines are lower, and fraction
 * bars are between two lines.
 */
const MIN_HEIGHT = 0.12;
const MAX_HEIGHT = 0.5;
/**
 * In em: the maximum length by which a strikethrough line extends beyond the words. Longer lines belong to charts or
 * forms.
 */
const OVERHANG = 0.2;

export function withStrikes(runs: readonly Run[], rules: readonly Box[], placesIn: PlacesIn): Run[] {
  const byHeight = new Map<number, Box[]>();
  for (const rule of rules) {
    if (rule.right - rule.left > rule.bottom - rule.top)
      getOrCreate(byHeight, Math.round((rule.top + rule.bottom) / 2), () => []).push(rule);
  }
  const strikesOf = (run: Run): Box[] => {
    const strikes: Box[] = [];
    const [top, bottom] = [run.baseline - MAX_HEIGHT * run.size, run.baseline - MIN_HEIGHT * run.size];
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
    return strikes.length > 0 ? marked(run, strikes, placesIn) : [run];
  });
}

/** Splits a run where a strikethrough line begins or ends. */
function marked(run: Run, strikes: readonly Box[], placesIn: PlacesIn): Run[] {
  const places = placesIn(run);
  const parts: { text: string; left: number; right: number; isStruck: boolean }[] = [];
  for (const [at, text] of [...run.text].entries()) {
    const { left, right } = places[at] ?? run;
    const middle = (left + right) / 2;
    const isStruck = strikes.some((strike) => strike.left < middle && middle < strike.right);
    const last = parts.at(-1);
    if (last?.isStruck === isStruck) Object.assign(last, { text: last.text + text, right });
    else parts.push({ text, left, right, isStruck });
  }
  return parts.map(({ text, isStruck, ...place }) => ({ ...run, ...place, text: isStruck ? struckText(text) : text }));
}
