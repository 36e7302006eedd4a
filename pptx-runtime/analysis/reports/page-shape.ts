/** Summarises the composition of a page in a few numbers. */
import { sumOf } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { collectNodeInfos, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { type BlockRegion, isBackdrop, largestFreeRegion, occupancy } from "../space/free-region.ts";

const BANDS = 22;
/** The maximum width of body elements, relative to the page. Wider ones are titles, footers and bars. */
const BODY_MAX_WIDTH = 0.8;
const ALIGNMENT_TOLERANCE_PX = 8;

export interface PageShape {
  readonly elements: number;
  readonly chars: number;
  readonly charsPerBlock: number;
  /** The number of horizontal bands with content, out of `bandTotal`. */
  readonly bandsUsed: number;
  readonly bandTotal: number;
  /** The share of the page that the body touches. */
  readonly ink: number;
  /** The left edges that several elements share. */
  readonly alignColumns: number;
  /** The distinct font sizes in pixels, largest first. */
  readonly typeLadder: number[];
  readonly free: BlockRegion;
}

export interface Band {
  low: number;
  high: number;
  /** The number of intervals that were merged into this one. */
  count: number;
}

export function foregroundInfos(slide: RenderSlide): NodeInfo[] {
  return collectNodeInfos(slide).filter((info) => !isBackdrop(info, slide));
}

/** Merges the intervals that lie at most `gap` apart. */
export function bands(intervals: readonly (readonly [low: number, high: number])[], gap: number): Band[] {
  const merged: Band[] = [];
  for (const [low, high] of intervals.toSorted(([a], [b]) => a - b)) {
    const last = merged.at(-1);
    if (last && low <= last.high + gap) Object.assign(last, { high: Math.max(last.high, high), count: last.count + 1 });
    else merged.push({ low, high, count: 1 });
  }
  return merged;
}

export function pageShape(slide: RenderSlide, infos: readonly NodeInfo[] = foregroundInfos(slide)): PageShape {
  const body = infos.filter(({ w }) => w < BODY_MAX_WIDTH * slide.widthPx);
  const inkByRow = occupancy(slide, body).map((row) => row.reduce((count, cell) => count + cell, 0) / row.length);
  const chars = sumOf(infos.map(({ text }) => text.trim().length));
  const sizes = infos.filter(hasText).flatMap(({ fontSizePx }) => (fontSizePx ? Math.round(fontSizePx) : []));
  return {
    elements: infos.length,
    chars,
    charsPerBlock: chars / Math.max(1, infos.length),
    bandsUsed: occupancy(slide, body, BANDS).filter((row) => row.includes(1)).length,
    bandTotal: BANDS,
    ink: sumOf(inkByRow) / inkByRow.length,
    alignColumns: bands(
      body.map(({ x }) => [x, x]),
      ALIGNMENT_TOLERANCE_PX,
    ).filter(({ count }) => count > 1).length,
    typeLadder: [...new Set(sizes)].sort((a, b) => b - a),
    free: largestFreeRegion(slide, undefined, infos),
  };
}
