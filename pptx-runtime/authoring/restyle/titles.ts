/** Restyling the titles of several pages alike. */

import { compact } from "../../../shared/index.ts";
import { DEFAULT_TITLE_PT, isReadableIn, likeliestTitle, type NodeInfo, type PageStyle } from "../../analysis/index.ts";
import type { ElementFontPatch } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp, type PageAt, targetPages, textNodes } from "../node-ops.ts";
import { buildCardReflowOps } from "./card-row.ts";

/** A share of the page's height. */
const TITLE_ZONE = 0.42;
const USUAL_SIZE_LEEWAY = 0.15;
const SIZE_TOLERANCE_PT = 0.5;
const SPACE_AFTER_PT = 10;
const EXECUTIVE_SPACE_AFTER_PT = 12;

interface Title extends NodeInfo {
  readonly slideIndex: number;
}

/** Makes the targets' titles look like that of the reference page. */
export function buildTitleNormalizationOps(
  slides: readonly RenderSlide[],
  referenceIndex: number,
  indexes: readonly number[],
): OpRecord[] {
  const slide = slides[referenceIndex];
  if (!slide) throw new GuidedError(`referenceSlideIndex ${referenceIndex} is outside the deck.`);
  const {
    fontSizePt = DEFAULT_TITLE_PT,
    textColor,
    align = "left",
  } = requireTitle({ slide, slideIndex: referenceIndex }, "reference");
  return targetPages(slides, indexes).flatMap((page) => {
    const title = requireTitle(page, "target");
    return [boldFontOp(title, { fontSizePt, color: textColor }), formatOp({ ...title, align }, SPACE_AFTER_PT)];
  });
}

/** Brings titles to the style's size, and leaves their colours and alignment as they appear. */
export function buildLightCleanupOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  style?: PageStyle,
): OpRecord[] {
  const ops = targetPages(slides, indexes).flatMap((page) => {
    const title = detectSlideTitle(page);
    if (!title) return [];
    const current = title.fontSizePt ?? DEFAULT_TITLE_PT;
    const fontSizePt = style?.title?.fontSize ?? current;
    const resized =
      Math.abs(fontSizePt - current) > SIZE_TOLERANCE_PT
        ? [boldFontOp(title, { fontSizePt, color: title.textColor })]
        : [];
    return [...resized, formatOp(title, SPACE_AFTER_PT)];
  });
  if (ops.length === 0) throw new GuidedError("no editable headings were detected on the selected pages.");
  return ops;
}

/** Whether titles mostly have about this size, so that a page with it can set the example. */
export function isUsualTitleSize(slides: readonly RenderSlide[], fontSizePt: number): boolean {
  const usual = usualTitleSize(slides) ?? fontSizePt;
  return Math.abs(fontSizePt - usual) <= USUAL_SIZE_LEEWAY * usual;
}

/** Of a cover's and a page's, the page's. */
function usualTitleSize(slides: readonly RenderSlide[]): number | undefined {
  const titles = slides.flatMap((slide, slideIndex) => detectSlideTitle({ slide, slideIndex }) ?? []);
  const sizes = titles.flatMap(({ fontSizePt }) => fontSizePt ?? []).sort((a, b) => a - b);
  return sizes[Math.floor((sizes.length - 1) / 2)];
}

/** Bold titles in one size, which is the deck's own, and in one colour wherever that can be read, and evened card rows. */
export function buildExecutiveStyleOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  accent: string,
  style?: PageStyle,
): OpRecord[] {
  const fontSizePt = style?.title?.fontSize ?? usualTitleSize(slides) ?? DEFAULT_TITLE_PT;
  const color = style?.title?.color ?? accent;
  const ops = targetPages(slides, indexes).flatMap((page) => {
    const title = detectSlideTitle(page);
    const font = title && isReadableIn(page.slide, title.id, color) ? { fontSizePt, color } : { fontSizePt };
    return [
      ...(title ? [boldFontOp(title, font), formatOp(title, EXECUTIVE_SPACE_AFTER_PT)] : []),
      ...safeCardOps(page),
    ];
  });
  if (ops.length === 0) throw new GuidedError("no editable title or card row was detected on the selected pages.");
  return ops;
}

function detectSlideTitle({ slide, slideIndex }: PageAt): Title | undefined {
  const title = likeliestTitle(
    textNodes(slide).filter(({ type, y }) => type !== "table" && y <= TITLE_ZONE * slide.heightPx),
    slide,
  );
  return title && { ...title, slideIndex };
}

function requireTitle(page: PageAt, kind: "reference" | "target"): Title {
  const title = detectSlideTitle(page);
  if (!title) throw new GuidedError(`no editable title was detected on ${kind} page P${page.slideIndex + 1}.`);
  return title;
}

function boldFontOp(title: Title, font: ElementFontPatch): OpRecord {
  return nodeOp("setFont", title.slideIndex, title, { font: compact({ ...font, bold: true }) });
}

function formatOp(title: Title, spaceAfterPt: number): OpRecord {
  return nodeOp("setParagraphFormat", title.slideIndex, title, {
    format: compact({ align: title.align, spaceAfterPt }),
  });
}

/** A page without a row that can be evened safely keeps its cards as they are. */
function safeCardOps({ slide, slideIndex }: PageAt): OpRecord[] {
  try {
    return buildCardReflowOps(slide, slideIndex);
  } catch {
    return [];
  }
}
