/** One small label on several pages, in the corner that is freest on all of them. */

import { clamp, sumOf } from "../../../shared/index.ts";
import { areaOf, collectNodeInfos, intersectionArea, pageRect } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { paragraph, textBoxOp } from "../blocks/region-ops.ts";
import { emuBox, targetPages } from "../node-ops.ts";

const LABEL = { minW: 120, maxW: 180, padding: 48, characterW: 18, h: 32, margin: 24, fontSize: 11 };
/** Larger elements are backgrounds, and in nobody's way. */
const OBSTACLE_MAX_SHARE = 0.82;

const CORNERS = [
  { isRight: false, isBottom: false },
  { isRight: true, isBottom: false },
  { isRight: false, isBottom: true },
  { isRight: true, isBottom: true },
] as const;

type Corner = (typeof CORNERS)[number];

export function buildBatchLabelOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  label: string,
  accent: string,
): OpRecord[] {
  if (indexes.length === 0) throw new GuidedError("targetSlideIndexes must contain at least one page.");
  const pages = targetPages(slides, indexes).map((page) => ({ ...page, obstacles: obstaclesOn(page.slide) }));
  const covered = (corner: Corner) =>
    sumOf(
      pages.flatMap(({ slide, obstacles }) =>
        obstacles.map((rect) => intersectionArea(rect, labelBox(slide, label, corner))),
      ),
    );
  const freest = CORNERS.reduce((best: Corner, corner) => (covered(corner) < covered(best) ? corner : best));
  const text = paragraph(label, { fontSize: LABEL.fontSize, color: accent, bold: true }, { align: "center" });
  return pages.map(({ slide, slideIndex }) =>
    textBoxOp(slideIndex, emuBox(slide, labelBox(slide, label, freest)), [text]),
  );
}

function obstaclesOn(slide: RenderSlide): PxRect[] {
  return collectNodeInfos(slide).filter((info) => areaOf(info) < OBSTACLE_MAX_SHARE * areaOf(pageRect(slide)));
}

function labelBox({ widthPx, heightPx }: RenderSlide, label: string, { isRight, isBottom }: Corner): PxRect {
  const { h, margin } = LABEL;
  const w = clamp(LABEL.padding + LABEL.characterW * label.length, LABEL.minW, LABEL.maxW);
  return { x: isRight ? widthPx - margin - w : margin, y: isBottom ? heightPx - margin - h : margin, w, h };
}
