/** Sorts the elements of a page in the order in which people read them. In the file, they are in drawing order. */
import type { EmuRect } from "../file/index.ts";

export interface Placed {
  readonly box: EmuRect;
}

/**
 * The part by which two frames can overlap and still count as separate, since frames are often larger than their
 * content.
 */
const SLACK = 0.15;

/**
 * The maximum number of elements to sort. With more, the page has some kind of drawing, and searching for gaps would
 * take too long.
 */
const MAX_ITEMS = 500;

interface Cut<Item> {
  /** The gap between the two parts, which is negative if frames overlap. */
  readonly gap: number;
  readonly parts: readonly [Item[], Item[]];
}

/**
 * Sorts elements into reading order. Those that are close together belong together: the page is divided at its widest
 * gap, be it between rows or columns, and so is each part. Columns are read from the right if the text is.
 */
export function inReadingOrder<Item extends Placed>(items: readonly Item[], fromRight = false): Item[] {
  if (items.length < 2) return [...items];
  const side = ({ x, cx }: EmuRect) => (fromRight ? -x - cx : x);
  if (items.length > MAX_ITEMS) return items.toSorted((a, b) => a.box.y - b.box.y || side(a.box) - side(b.box));
  const rows = widestCut(items, ({ box: { y, cy } }) => [y, cy]);
  const columns = widestCut(items, ({ box }) => [side(box), box.cx]);
  const cut = rows && columns && columns.gap > rows.gap ? columns : (rows ?? columns);
  if (cut) return cut.parts.flatMap((part) => inReadingOrder(part, fromRight));
  // The largest element contains the others or is behind them, so it comes first.
  const [largest, ...others] = items.toSorted((a, b) => areaOf(b.box) - areaOf(a.box));
  return largest ? [largest, ...inReadingOrder(others, fromRight)] : [];
}

function areaOf({ cx, cy }: EmuRect): number {
  return cx * cy;
}

function widestCut<Item>(
  items: readonly Item[],
  spanOf: (item: Item) => readonly [start: number, length: number],
): Cut<Item> | undefined {
  const spans = items.map((item) => {
    const [start, length] = spanOf(item);
    return {
      item,
      start,
      end: start + length,
      middle: [start + SLACK * length, start + (1 - SLACK) * length] as const,
    };
  });
  spans.sort((a, b) => a.middle[0] - b.middle[0]);
  // The earliest start of all elements after each position.
  const laterStarts = spans.map(({ start }) => start);
  for (let at = spans.length - 2; at >= 0; at--)
    laterStarts[at] = Math.min(laterStarts[at] ?? 0, laterStarts[at + 1] ?? 0);
  let widest: { readonly at: number; readonly gap: number } | undefined;
  let [middleEnd, end] = [-Infinity, -Infinity];
  for (const [at, span] of spans.entries()) {
    const gap = (laterStarts[at] ?? 0) - end;
    if (at > 0 && span.middle[0] >= middleEnd && (!widest || gap > widest.gap)) widest = { at, gap };
    middleEnd = Math.max(middleEnd, span.middle[1]);
    end = Math.max(end, span.end);
  }
  if (!widest) return undefined;
  const sorted = spans.map(({ item }) => item);
  return { gap: widest.gap, parts: [sorted.slice(0, widest.at), sorted.slice(widest.at)] };
}
