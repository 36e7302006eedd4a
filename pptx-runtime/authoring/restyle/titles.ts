/** Restyling the titles of several pages alike. */
import { compact } from "../../../shared/index.ts";
import { DEFAULT_TITLE_PT, likeliestTitle, type NodeInfo, type PageStyle } from "../../analysis/index.ts";
import type { ElementFontPatch } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp, type PageAt, targetPages, textNodes } from "../node-ops.ts";
import { buildCardReflowOps } from "./card-row.ts";

/** In shares of the page. */
const TITLE_ZONE = 0.42;
const CENTRED_WITHIN = 0.12;
const SIZE_TOLERANCE_PT = 0.5;
const SPACE_AFTER_PT = 10;
const EXECUTIVE = { titlePt: 30, spaceAfterPt: 12 };

interface Title extends NodeInfo {
  readonly slideIndex: number;
  /** Inferred from where its box stands. */
  readonly align: "left" | "center";
}

/** Makes the targets' titles look like that of the reference page. */
export function buildTitleNormalizationOps(
  slides: readonly RenderSlide[],
  referenceIndex: number,
  indexes: readonly number[],
): OpRecord[] {
  const slide = slides[referenceIndex];
  if (!slide) throw new Error(`referenceSlideIndex ${referenceIndex} is outside the deck.`);
  const {
    fontSizePt = DEFAULT_TITLE_PT,
    textColor,
    align,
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
  if (ops.length === 0) throw new Error("no editable headings were detected on the selected pages.");
  return ops;
}

/** Bold titles in one size and colour, and evened card rows. */
export function buildExecutiveStyleOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  accent: string,
  style?: PageStyle,
): OpRecord[] {
  const font = { fontSizePt: style?.title?.fontSize ?? EXECUTIVE.titlePt, color: style?.title?.color ?? accent };
  const ops = targetPages(slides, indexes).flatMap((page) => {
    const title = detectSlideTitle(page);
    return [...(title ? [boldFontOp(title, font), formatOp(title, EXECUTIVE.spaceAfterPt)] : []), ...safeCardOps(page)];
  });
  if (ops.length === 0) throw new Error("no editable title or card row was detected on the selected pages.");
  return ops;
}

function detectSlideTitle({ slide, slideIndex }: PageAt): Title | undefined {
  const { widthPx, heightPx } = slide;
  const title = likeliestTitle(
    textNodes(slide).filter(({ y }) => y <= TITLE_ZONE * heightPx),
    slide,
  );
  if (!title) return undefined;
  const isCentred = Math.abs(title.x + title.w / 2 - widthPx / 2) <= CENTRED_WITHIN * widthPx;
  return { ...title, slideIndex, align: isCentred ? "center" : "left" };
}

function requireTitle(page: PageAt, kind: "reference" | "target"): Title {
  const title = detectSlideTitle(page);
  if (!title) throw new Error(`no editable title was detected on ${kind} page P${page.slideIndex + 1}.`);
  return title;
}

function boldFontOp(title: Title, font: ElementFontPatch): OpRecord {
  return nodeOp("setFont", title.slideIndex, title, { font: compact({ ...font, bold: true }) });
}

function formatOp(title: Title, spaceAfterPt: number): OpRecord {
  return nodeOp("setParagraphFormat", title.slideIndex, title, { format: { align: title.align, spaceAfterPt } });
}

/** A page without a row that can be evened safely keeps its cards as they are. */
function safeCardOps({ slide, slideIndex }: PageAt): OpRecord[] {
  try {
    return buildCardReflowOps(slide, slideIndex);
  } catch {
    return [];
  }
}
