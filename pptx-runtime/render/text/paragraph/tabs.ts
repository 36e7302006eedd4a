/**
 * Measures tabs. Each extends to the next tab stop of its paragraph, or after the last one to the next default stop.
 */
import type { ParagraphModel, TabStop } from "../../../file/index.ts";
import { DEFAULT_TAB_SPACING } from "../../../file/portable.ts";
import { emuToPx } from "../../tree/index.ts";

/** A paragraph's tab stops, in pixels from the edge of the column at which it starts. */
export interface TabRuler {
  readonly firstLineStart: number;
  readonly lineStart: number;
  readonly stops: readonly { readonly at: number; readonly align: TabStop["align"] }[];
  readonly spacing: number;
}

/** The part of the text after a tab that is placed before its stop. */
const SHARES_BEFORE_STOP: Record<TabStop["align"], number> = { left: 0, center: 0.5, right: 1 };
/** The distance at which text counts as having reached a stop, in pixels. */
const REACHED_PX = 0.01;

/** The tab stops of a paragraph. If its first line hangs, the margin of the others is a stop too. */
export function tabRuler(
  paragraph: ParagraphModel,
  lineStart: number,
  firstLineStart: number,
  scale: number,
): TabRuler {
  const { tabStops = [], tabSpacing } = paragraph;
  const stated = tabStops.map(({ pos, align }) => ({ at: emuToPx(pos, scale), align }));
  const hanging = firstLineStart < lineStart ? [{ at: lineStart, align: "left" as const }] : [];
  return {
    firstLineStart,
    lineStart,
    stops: [...stated, ...hanging].sort((a, b) => a.at - b.at),
    spacing: emuToPx(tabSpacing || DEFAULT_TAB_SPACING, scale),
  };
}

/** The width of a tab. `used` is the width of the line so far, and `following` that of the text up to the next tab. */
export function tabWidth(ruler: TabRuler, isFirstLine: boolean, used: number, following: () => number): number {
  const x = used + (isFirstLine ? ruler.firstLineStart : ruler.lineStart);
  const stop = ruler.stops.find(({ at }) => at > x + REACHED_PX);
  if (!stop) return (Math.floor((x + REACHED_PX) / ruler.spacing) + 1) * ruler.spacing - x;
  const share = SHARES_BEFORE_STOP[stop.align];
  return Math.max(stop.at - x - (share && share * following()), 0);
}
