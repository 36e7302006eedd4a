/** Warns where written pages differ from their template pack and their plan. The warnings never fail a write. */
import { maxOf } from "../../../shared/index.ts";
import { areaOf, bottomOf, centreInside, countContentBlocks, pageRect, visibleRects } from "../../analysis/index.ts";
import { planEntries } from "../../authoring/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { ifAny } from "../framework/results.ts";
import { type Chrome, readChrome, readPagePlan } from "./pack-files.ts";

/** An element that covers at least this share of the page is its background. */
const BACKDROP_SHARE = 0.85;
const TOLERANCE_PX = 2;

export async function packWarnings({ slides, workingPath }: DeckSnapshot, indexes: readonly number[]) {
  const [{ contentRegion }, plan] = await Promise.all([readChrome(workingPath), readPagePlan(workingPath)]);
  const entries = planEntries(plan) ?? [];
  const rows = (rowOf: (slide: RenderSlide, page: number) => object | undefined) =>
    ifAny(indexes.flatMap((index) => (slides[index] && rowOf(slides[index], index + 1)) ?? []));
  return {
    pagePlanCheck: rows((slide, page) =>
      plannedBlockRow(slide, page, entries.find(({ index }) => index === page)?.blocks),
    ),
    contentRegionCheck: contentRegion && rows((slide, page) => overflowRow(slide, page, contentRegion)),
  };
}

function plannedBlockRow(slide: RenderSlide, page: number, plannedBlocks: unknown) {
  if (typeof plannedBlocks !== "number" || !Number.isInteger(plannedBlocks)) return undefined;
  const actualBlocks = countContentBlocks(slide);
  const ok = actualBlocks >= plannedBlocks;
  const note = `本页参考 ${plannedBlocks} 块、实际 ${actualBlocks} 块：少画的块常表现为页底留白；先补真实内容，不要把现有内容拆成更多半空卡（只告警）`;
  return { page, plannedBlocks, actualBlocks, ok, ...(!ok && { note }) };
}

function overflowRow(slide: RenderSlide, page: number, { bottom, fieldBoxes }: NonNullable<Chrome["contentRegion"]>) {
  const content = visibleRects(slide).filter(
    (rect) =>
      areaOf(rect) < BACKDROP_SHARE * areaOf(pageRect(slide)) &&
      !fieldBoxes.some((field) => centreInside(rect, widened(field))),
  );
  const contentBottom = maxOf(content.map(bottomOf), bottom);
  const overflowPx = Math.round(contentBottom - bottom);
  if (overflowPx <= TOLERANCE_PX) return undefined;
  const regionBottom = Math.round(bottom);
  const note = `内容越过正文区下沿 ${overflowPx}px（会压到页脚/页码带）：把主体块下沿收到 ${regionBottom}px 以内（只告警）`;
  return { page, contentBottom: Math.round(contentBottom), regionBottom, overflowPx, note };
}

function widened({ x, y, w, h }: PxRect): PxRect {
  return { x: x - TOLERANCE_PX, y: y - TOLERANCE_PX, w: w + 2 * TOLERANCE_PX, h: h + 2 * TOLERANCE_PX };
}
