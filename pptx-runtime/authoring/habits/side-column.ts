/** Finds titles that are in a column along a side of the page, with the content beside them. */
import {
  areaOf,
  type BlockRegion,
  bestBy,
  bottomOf,
  centreInside,
  collectNodeInfos,
  contentArea,
  hasText,
  type NodeInfo,
  rightOf,
} from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isFigure, isSamePlace } from "./page-frame.ts";

/** The gap between a title and the content below it, relative to the page's height. */
export const BELOW_TITLE = 0.04;
export const SAME_PLACE_PX = 4;
const COLUMN = { minW: 0.12, maxW: 0.45, minH: 0.9 };
const MARGIN = 0.04;
/** The frame of a title that is alone in a column without a fill, relative to the page. */
const TALL_TITLE = { maxX: 0.1, minW: 0.12, maxW: 0.35, minH: 0.25 };

/** The column that contains this title. */
export function columnOf(title: PxRect, slide: RenderSlide): PxRect | undefined {
  return paintedColumn(title, slide) ?? (isTall(title, slide) ? openColumn(title, slide) : undefined);
}

function openColumn(title: PxRect, { heightPx }: RenderSlide): PxRect {
  return { x: 0, y: 0, w: rightOf(title), h: heightPx };
}

function isTall({ x, w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  const { maxX, minW, maxW, minH } = TALL_TITLE;
  return x <= maxX * widthPx && w >= minW * widthPx && w <= maxW * widthPx && h >= minH * heightPx;
}

/**
 * Recognises the titles of a deck that has them in tall frames at the left without a fill: the largest type of each
 * page, in the same position on several.
 */
export function tallTitles(slides: readonly RenderSlide[]): (text: NodeInfo) => boolean {
  const largest = slides.flatMap((slide) => {
    const texts = collectNodeInfos(slide).filter((info) => !info.locked && hasText(info) && !isFigure(info.text));
    const [first, second] = texts.sort((a, b) => (b.fontSizePt ?? 0) - (a.fontSizePt ?? 0));
    const isLargest = first && (first.fontSizePt ?? 0) > (second?.fontSizePt ?? 0);
    return isLargest && !first.inGroup && isTall(first, slide) ? first : [];
  });
  const isAlike = (one: NodeInfo, other: NodeInfo) => one.fontSizePt === other.fontSizePt && isSamePlace(one, other);
  const titles = largest.filter((one) => largest.some((other) => other.text !== one.text && isAlike(one, other)));
  return (text) => titles.some((title) => isAlike(title, text));
}

/** The filled column that contains this text. */
export function paintedColumn(text: PxRect, slide: RenderSlide): PxRect | undefined {
  const { widthPx, heightPx } = slide;
  const columns = collectNodeInfos(slide).filter(
    (info) =>
      info.fill !== undefined &&
      !hasText(info) &&
      (info.x <= 1 || rightOf(info) >= widthPx - 1) &&
      info.w >= COLUMN.minW * widthPx &&
      info.w <= COLUMN.maxW * widthPx &&
      info.h >= COLUMN.minH * heightPx,
  );
  return bestBy(
    columns.filter((column) => text.w <= column.w && centreInside(text, column)),
    areaOf,
  );
}

/** The part of an area that the column leaves free, from the top of its title down. */
export function besideColumn({ x, w, y, h }: PxRect, column: PxRect, title: PxRect, { widthPx }: RenderSlide): PxRect {
  const margin = MARGIN * widthPx;
  const isAtLeft = column.x <= 1;
  const left = isAtLeft ? Math.max(x, rightOf(column) + margin) : x;
  const right = isAtLeft ? x + w : Math.min(x + w, column.x - margin);
  const top = Math.max(y, title.y);
  return { x: left, w: right - left, y: top, h: y + h - top };
}

/**
 * The area that a title leaves for content. A title beside the content, often in a column as high as the page, takes no
 * height from it, and one at the foot of the page has the content above it.
 */
export function areaBelow(title: PxRect, slide: RenderSlide, area: BlockRegion | undefined): PxRect {
  const whole = contentArea(slide, area);
  const { x, w, y, h } = whole;
  if (area && (rightOf(title) <= x + SAME_PLACE_PX || title.x >= rightOf(whole) - SAME_PLACE_PX)) return whole;
  const column = columnOf(title, slide);
  if (column) return besideColumn(contentArea(slide), column, title, slide);
  const gap = BELOW_TITLE * slide.heightPx;
  if (title.y + title.h / 2 > y + h / 2) return { x, w, y, h: Math.min(y + h, title.y - gap) - y };
  const top = Math.max(y, bottomOf(title) + gap);
  return { x, w, y: top, h: y + h - top };
}
