/**
 * Marks struck-out words. A price that no longer applies must not be confused with its replacement. Also marks the
 * insertions in a comparison of two drafts.
 */
import { struckText } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { type Box, holdsPoint } from "./geometry.ts";
import type { Place, PlacesIn } from "./letter-places.ts";
import type { Run } from "./runs.ts";

/**
 * In em: the minimum and maximum height of a strikethrough line above the baseline. Underlines are lower, and fraction
 * bars are between two lines.
 */
const MIN_HEIGHT = 0.12;
const MAX_HEIGHT = 0.5;
/** In em: the maximum distance between the baseline and an underline. */
const MAX_DEPTH = 0.25;
/**
 * In em: the maximum length by which a strikethrough line extends beyond the words and the spaces after them. Longer
 * lines belong to charts or forms.
 */
const OVERHANG = 0.2;
/** The minimum difference between the parts of a colour, from 0 to 255, that distinguishes it from grey. */
const MIN_COLOUR = 48;

type Mark = "struck" | "inserted";

/**
 * `links` are the places of links, which are coloured and underlined as well. `insertionInks` are the colours of the
 * insertions found so far. Those of this page are added, since later pages may have insertions without any deletion.
 */
export function withStrikes(
  runs: readonly Run[],
  rules: readonly Box[],
  links: readonly Box[],
  insertionInks: Set<string>,
  placesIn: PlacesIn,
): Run[] {
  const byHeight = new Map<number, Box[]>();
  for (const rule of rules) {
    if (rule.right - rule.left > rule.bottom - rule.top)
      getOrCreate(byHeight, Math.round((rule.top + rule.bottom) / 2), () => []).push(rule);
  }
  /** The lines between two heights above the baseline that begin and end at words. */
  const linesAt = (run: Run, highest: number, lowest: number): Box[] => {
    if (run.isBlock || run.isRightToLeft) return [];
    const found: Box[] = [];
    const [top, bottom] = [run.baseline - highest * run.size, run.baseline - lowest * run.size];
    for (let height = Math.round(top); height <= Math.round(bottom); height++) {
      for (const rule of byHeight.get(height) ?? []) {
        const at = (rule.top + rule.bottom) / 2;
        const isLevel = top <= at && at <= bottom && rule.left < run.right && run.left < rule.right;
        if (isLevel && [rule.left, rule.right].every((x) => isInWords(x, run))) found.push(rule);
      }
    }
    return found;
  };
  const isInWords = (x: number, { baseline, size }: Run) =>
    runs.some(
      (run) =>
        Math.abs(run.baseline - baseline) < size / 4 &&
        run.left - OVERHANG * size < x &&
        (x < run.right + OVERHANG * size || x < spaceEndOf(run) + OVERHANG * size),
    );
  // Word processors also strike out the space at the end of a line.
  const spaceEndOf = (run: Run) => placesIn(run).at(-1)?.spaceEnd ?? run.right;
  const strikes = runs.map((run) => linesAt(run, MAX_HEIGHT, MIN_HEIGHT));
  // Comparisons show both deletions and insertions in colour.
  const isComparison = runs.some((run, at) => {
    const own = strikes[at] ?? [];
    return own.length > 0 && placesIn(run).some((place) => isColoured(place) && isAlong(place, own));
  });
  return runs.flatMap((run, at) => {
    const struck = strikes[at] ?? [];
    const underlines = isComparison || insertionInks.size > 0 ? linesAt(run, 0, -MAX_DEPTH) : [];
    if (struck.length === 0 && underlines.length === 0) return [run];
    const isInLink = ({ left, right }: Place) =>
      links.some((link) => holdsPoint(link, [(left + right) / 2, run.baseline - MIN_HEIGHT * run.size]));
    return marked(run, placesIn(run), (place) => {
      if (isAlong(place, struck)) return "struck";
      const { ink = "" } = place;
      const isMarked = isComparison ? isColoured(place) : insertionInks.has(ink);
      if (!isMarked || !isAlong(place, underlines) || isInLink(place)) return undefined;
      insertionInks.add(ink);
      return "inserted";
    });
  });
}

function isAlong({ left, right }: Place, lines: readonly Box[]): boolean {
  const middle = (left + right) / 2;
  return lines.some((line) => line.left < middle && middle < line.right);
}

function isColoured({ ink = "" }: Place): boolean {
  const parts = [1, 3, 5].map((at) => Number.parseInt(ink.slice(at, at + 2), 16));
  return Math.max(...parts) - Math.min(...parts) >= MIN_COLOUR;
}

/** Splits a run where its mark changes. */
function marked(run: Run, places: readonly Place[], markOf: (place: Place) => Mark | undefined): Run[] {
  const parts: { text: string; left: number; right: number; mark: Mark | undefined }[] = [];
  for (const [at, text] of [...run.text].entries()) {
    const { left, right } = places[at] ?? run;
    const last = parts.at(-1);
    // The place of a space has no colour.
    const mark = text === " " && last?.mark === "inserted" ? last.mark : markOf(places[at] ?? run);
    if (last && last.mark === mark) Object.assign(last, { text: last.text + text, right });
    else parts.push({ text, left, right, mark });
  }
  if (parts.every(({ mark }) => !mark)) return [run];
  return parts.map(({ text, mark, ...place }) => ({ ...run, ...place, text: textWith(mark, text) }));
}

function textWith(mark: Mark | undefined, text: string): string {
  if (mark === "struck") return struckText(text);
  const words = text.trim();
  return mark && words ? text.replace(words, () => `[inserted: ${words}]`) : text;
}
