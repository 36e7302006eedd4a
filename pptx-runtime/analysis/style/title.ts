/** Finds the title of a page, and the short bar that may be below it. */
import { compact } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { hasText, type NodeInfo } from "../reading/node-infos.ts";
import { isMostlyBold, layoutOf } from "../reading/node-text.ts";
import { bottomOf } from "../rectangles.ts";
import { regionOf } from "../space/free-region.ts";
import { bestBy } from "../tally.ts";

export const DEFAULT_TITLE_PT = 28;
/** The maximum font size of a title on a content page. Larger ones are on covers and at the beginning of sections. */
const MAX_INTERIOR_TITLE_PT = 26;
const TITLE_ZONE = { maxY: 0.26, maxX: 0.12, minW: 0.7 };
const RULE = { maxHeightPx: 8, minHeightPx: 3, minW: 0.02, maxW: 0.45, abovePx: 24, belowPx: 40 };

/** The looks of a title, with its box in fractions of the page. */
export interface TitleStyle {
  readonly fontSize: number;
  readonly fontSizePx: number;
  readonly color?: string;
  readonly isBold: boolean;
  readonly align: "left";
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The size of the short bar below a title, in fractions of the page. Empty if there is none. */
export interface TitleRule {
  readonly width?: number;
  readonly height?: number;
}

/** The largest type wins; among equals the higher, then the wider. */
export function likeliestTitle(candidates: readonly NodeInfo[], { widthPx }: RenderSlide): NodeInfo | undefined {
  return bestBy(candidates, ({ fontSizePt = 10, y, w }) => fontSizePt * 1000 - y * 1.5 + Math.min(w, widthPx) * 0.02);
}

/** The wide text at the top left of a content page. */
export function interiorTitle(slide: RenderSlide, texts: readonly NodeInfo[]): NodeInfo | undefined {
  const { widthPx, heightPx } = slide;
  const { maxY, maxX, minW } = TITLE_ZONE;
  const title = likeliestTitle(
    texts.filter(({ x, y, w }) => y <= maxY * heightPx && x <= maxX * widthPx && w >= minW * widthPx),
    slide,
  );
  return (title?.fontSizePt ?? DEFAULT_TITLE_PT) <= MAX_INTERIOR_TITLE_PT ? title : undefined;
}

export function titleStyle(slide: RenderSlide, title: NodeInfo): TitleStyle {
  const { fontSizePt: fontSize = DEFAULT_TITLE_PT, fontSizePx = 0, textColor: color } = title;
  const { x, y, w: width, h: height } = regionOf(title, slide);
  const layout = layoutOf(nodeIndex(slide).get(title.id));
  const isBold = layout !== undefined && isMostlyBold(layout);
  return compact({ fontSize, fontSizePx, color, isBold, align: "left", x, y, width, height });
}

export function inferTitleRule(
  { widthPx, heightPx }: RenderSlide,
  infos: readonly NodeInfo[],
  title: NodeInfo,
): TitleRule {
  const bars = infos.filter((info) => {
    const drop = info.y - bottomOf(title);
    const isBar = info.h <= RULE.maxHeightPx && info.w >= RULE.minW * widthPx && info.w <= RULE.maxW * widthPx;
    return isBlankPanel(info) && isBar && drop >= -RULE.abovePx && drop <= RULE.belowPx;
  });
  const rule = bestBy(bars, ({ y }) => -y);
  return rule ? { width: rule.w / widthPx, height: Math.max(rule.h, RULE.minHeightPx) / heightPx } : {};
}

/** A filled shape of the slide's own, without text. */
export function isBlankPanel(info: NodeInfo): info is NodeInfo & { fill: string } {
  return !info.locked && info.type === "shape" && info.fill !== undefined && !hasText(info);
}
