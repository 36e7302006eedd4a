/**
 * Adds the same small label to several pages. Its position, near one of the corners, is the one where it covers the
 * least of them.
 */

import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { clamp, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  groundOf,
  inferDeckAccent,
  intersectionArea,
  type PictureColors,
  pageRect,
  visibleRects,
} from "../../analysis/index.ts";
import { GuidedError, type OpRecord } from "../../ops/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { paragraph, textBoxOp } from "../blocks/region-ops.ts";
import { emuBox, targetPages } from "../node-ops.ts";
import { readableOn, readableShade } from "./themes.ts";

const LABEL = { minW: 120, maxW: 180, padding: 48, characterW: 18, h: 32, margin: 24, fontSize: 11 };
/** The maximum size of elements that a label shouldn't cover, relative to the page. Larger ones are backgrounds. */
const OBSTACLE_MAX_SHARE = 0.82;
/** In px: the distance to keep from each obstacle, even from a thin rule. */
const GAP_PX = 4;
/**
 * The steps from each corner towards the middle of the page, for trying positions. The corner itself may already have a
 * page number, a line or a logo.
 */
const STEPS = { count: 8, px: 12 };
const READABLE_CONTRAST = 4.5;
const INKS = { dk1: "#000000", lt1: "#FFFFFF" };

const CORNERS = [
  { isRight: false, isBottom: false },
  { isRight: true, isBottom: false },
  { isRight: false, isBottom: true },
  { isRight: true, isBottom: true },
] as const;

/** The positions to try, with those nearest to a corner first. */
const SPOTS = Array.from({ length: STEPS.count }, (_, step) =>
  CORNERS.map((corner) => ({ ...corner, inset: LABEL.margin + step * STEPS.px })),
).flat();

type Spot = (typeof SPOTS)[number];

interface LabelColors {
  /** The requested colour. Without it, the labels have a readable shade of the deck's accent. */
  readonly accent?: string | undefined;
  readonly pictureColors?: PictureColors;
}

export function buildBatchLabelOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  label: string,
  { accent, pictureColors }: LabelColors = {},
): OpRecord[] {
  if (indexes.length === 0) throw new GuidedError("targetSlideIndexes must contain at least one page.");
  const pages = targetPages(slides, indexes).map((page) => ({ ...page, obstacles: obstaclesOn(page.slide) }));
  const covered = (spot: Spot) =>
    sumOf(
      pages.flatMap(({ slide, obstacles }) =>
        obstacles.map((rect) => intersectionArea(rect, labelBox(slide, label, spot))),
      ),
    );
  const freest = SPOTS.reduce((best, spot) => (covered(spot) < covered(best) ? spot : best));
  const deckAccent = accent ?? inferDeckAccent(slides);
  return pages.map(({ slide, slideIndex }) => {
    const color = accent ?? readableHere(deckAccent, groundOf(slide, "#FFFFFF", pictureColors).color);
    const text = paragraph(label, { fontSize: LABEL.fontSize, color, bold: true }, { align: "center" });
    return textBoxOp(slideIndex, emuBox(slide, labelBox(slide, label, freest)), [text]);
  });
}

function readableHere(color: string, ground: string | undefined): string {
  if (!ground || contrastRatio(color, ground) >= READABLE_CONTRAST) return color;
  return readableShade(color, [ground]) ?? readableOn([ground], INKS);
}

function obstaclesOn(slide: RenderSlide): PxRect[] {
  return visibleRects(slide)
    .filter((rect) => areaOf(rect) < OBSTACLE_MAX_SHARE * areaOf(pageRect(slide)))
    .map(({ x, y, w, h }) => ({ x: x - GAP_PX, y: y - GAP_PX, w: w + 2 * GAP_PX, h: h + 2 * GAP_PX }));
}

function labelBox({ widthPx, heightPx }: RenderSlide, label: string, { isRight, isBottom, inset }: Spot): PxRect {
  const { h, margin } = LABEL;
  const w = clamp(LABEL.padding + LABEL.characterW * label.length, LABEL.minW, LABEL.maxW);
  return { x: isRight ? widthPx - margin - w : margin, y: isBottom ? heightPx - inset - h : inset, w, h };
}
