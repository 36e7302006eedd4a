/** Gives the titles of several pages the same looks. */

import { compact } from "../../../shared/index.ts";
import { DEFAULT_TITLE_PT, isReadableIn, type PageStyle } from "../../analysis/index.ts";
import type { ElementFontPatch, TextAlign } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeOp, type PageAt, targetPages } from "../node-ops.ts";
import { unevenRowOps } from "../rows/reflow.ts";
import {
  colorAmongOthers,
  hasBoldWords,
  hasSizes,
  pageTitles,
  runningText,
  type Title,
  usualTitleColor,
  usualTitleSize,
} from "./page-titles.ts";
import { holdsGap, sizeWithRoom, type TitleSetting } from "./title-room.ts";

const USUAL_SIZE_LEEWAY = 0.15;
const SIZE_TOLERANCE_PT = 0.5;
const SPACE_AFTER_PT = 10;
const EXECUTIVE_SPACE_AFTER_PT = 12;
/** The accent for a deck whose titles have no colour of their own. */
export const EXECUTIVE_ACCENT = "#0F3C78";

/** The new looks of a title. */
interface TitleLook {
  readonly fontSizePt: number;
  readonly isBold?: boolean;
  readonly color?: string;
  readonly align?: TextAlign;
}

/** Makes the targets' titles look like that of the reference page. */
export function buildTitleNormalizationOps(
  slides: readonly RenderSlide[],
  referenceIndex: number,
  indexes: readonly number[],
): OpRecord[] {
  if (!slides[referenceIndex]) throw new GuidedError(`referenceSlideIndex ${referenceIndex} is outside the deck.`);
  const titles = pageTitles(slides);
  const example = requireTitle(titles, referenceIndex, "reference");
  const { fontSizePt = DEFAULT_TITLE_PT, isBold, textColor: color, align = "left" } = example;
  return targetPages(slides, indexes).flatMap((page) => {
    const title = requireTitle(titles, page.slideIndex, "target", indexes);
    const isOfItsKind = title.standsApart === example.standsApart;
    // On covers and similar pages, a left-aligned title wouldn't match the centred text below it.
    const isOnAxis = title.align === "center" && runningText(page.slide, title)?.align === "center";
    const look = isOfItsKind ? { fontSizePt, align: isOnAxis ? title.align : align } : { fontSizePt: sizeOf(title) };
    return restyleOps(page, title, { ...look, isBold, color }, SPACE_AFTER_PT);
  });
}

/** The pages whose titles differ in size from the example, with their sizes. */
export function titlesInOtherSizes(
  slides: readonly RenderSlide[],
  referenceIndex: number,
  indexes: readonly number[],
): { page: number; fontSizePt: number }[] {
  const titles = pageTitles(slides);
  const example = titles[referenceIndex];
  return indexes.flatMap((index) => {
    const title = titles[index];
    const isOther = title && example && Math.abs(sizeOf(title) - sizeOf(example)) > SIZE_TOLERANCE_PT;
    return isOther ? { page: index + 1, fontSizePt: sizeOf(title) } : [];
  });
}

/** Changes titles to the style's size. Their colours and alignment stay. */
export function buildLightCleanupOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  style?: PageStyle,
): OpRecord[] {
  const titles = pageTitles(slides);
  const ops = targetPages(slides, indexes).flatMap((page) => {
    const title = titles[page.slideIndex];
    if (!title) return [];
    const { fontSize = sizeOf(title), isBold } = style?.title ?? {};
    const isOff = !title.standsApart && Math.abs(fontSize - sizeOf(title)) > SIZE_TOLERANCE_PT;
    if (isOff) return restyleOps(page, title, { fontSizePt: fontSize, isBold }, SPACE_AFTER_PT);
    const setting = { fontSizePt: sizeOf(title), isBold: title.isBold };
    return formatOps(page.slide, title, setting, title.align, SPACE_AFTER_PT);
  });
  if (indexes.every((index) => !titles[index])) {
    throw new GuidedError("no editable headings were detected on the selected pages.");
  }
  if (ops.length === 0) throw new GuidedError("the headings of the selected pages are tidy; nothing was changed.");
  return ops;
}

/** Tells whether a size is about that of most titles. A page whose title has it can be the reference for the others. */
export function isUsualTitleSize(slides: readonly RenderSlide[], fontSizePt: number): boolean {
  const usual = usualTitleSize(pageTitles(slides)) ?? fontSizePt;
  return Math.abs(fontSizePt - usual) <= USUAL_SIZE_LEEWAY * usual;
}

/**
 * Builds a uniform style: bold titles in the deck's usual size, in one colour wherever it can be read, and evened rows
 * of cards.
 */
export function buildExecutiveStyleOps(
  slides: readonly RenderSlide[],
  indexes: readonly number[],
  accent: string | undefined,
  style?: PageStyle,
): OpRecord[] {
  const titles = pageTitles(slides);
  const { fontSize, color = accent ?? usualTitleColor(titles) ?? EXECUTIVE_ACCENT } = style?.title ?? {};
  const usual = fontSize ?? usualTitleSize(titles) ?? DEFAULT_TITLE_PT;
  const ops = targetPages(slides, indexes).flatMap((page) => {
    const title = titles[page.slideIndex];
    const fontSizePt = title?.standsApart ? sizeOf(title) : usual;
    const look = { fontSizePt, isBold: true, color };
    return [...(title ? restyleOps(page, title, look, EXECUTIVE_SPACE_AFTER_PT) : []), ...unevenRowOps(page)];
  });
  if (ops.length === 0) throw new GuidedError("no editable title or card row was detected on the selected pages.");
  return ops;
}

/**
 * Returns a page's title. If it has none, the error names all pages without a title at once, so that the caller can
 * leave them out.
 */
function requireTitle(
  titles: readonly (Title | undefined)[],
  index: number,
  kind: "reference" | "target",
  indexes: readonly number[] = [],
): Title {
  const title = titles[index];
  if (title) return title;
  const others = indexes.flatMap((other) => (other === index || titles[other] ? [] : `P${other + 1}`));
  const more = others.length > 0 ? ` Nor was there one on ${others.join(", ")}.` : "";
  throw new GuidedError(`no editable title was detected on ${kind} page P${index + 1}.${more}`);
}

/** Restyles a title. Words that somebody has highlighted in it stay highlighted. */
function restyleOps({ slide, slideIndex }: PageAt, title: Title, look: TitleLook, spaceAfterPt: number): OpRecord[] {
  const { isBold = title.isBold } = look;
  const sized = hasSizes(title) ? undefined : sizeWithRoom(slide, title, { fontSizePt: look.fontSizePt, isBold });
  const color = look.color && isReadableIn(slide, title.id, look.color) ? look.color : undefined;
  const ofColor = color && colorAmongOthers(title);
  const bold = isBold || !hasBoldWords(title) ? isBold : undefined;
  const font: ElementFontPatch = compact({ fontSizePt: sized, bold, color: ofColor ? undefined : color });
  return [
    ...(Object.keys(font).length > 0 ? [nodeOp("setFont", slideIndex, title, { font })] : []),
    ...(ofColor ? [nodeOp("setFont", slideIndex, title, { font: { color }, ofColor })] : []),
    ...formatOps(slide, title, { fontSizePt: sized ?? sizeOf(title), isBold }, look.align ?? title.align, spaceAfterPt),
  ];
}

/**
 * Sets the alignment and the gap below the title. Only the last paragraph gets the gap, since it would separate the
 * lines of a longer title.
 */
function formatOps(
  slide: RenderSlide,
  title: Title,
  setting: TitleSetting,
  align: TextAlign | undefined,
  gapPt: number,
): OpRecord[] {
  const isOneParagraph = title.layout.lines.filter(({ paraStart }) => paraStart).length <= 1;
  const spaceAfterPt = isOneParagraph && holdsGap(slide, title, setting, gapPt) ? gapPt : undefined;
  if (align === undefined && spaceAfterPt === undefined) return [];
  return [nodeOp("setParagraphFormat", title.slideIndex, title, { format: compact({ align, spaceAfterPt }) })];
}

function sizeOf({ fontSizePt = DEFAULT_TITLE_PT }: Title): number {
  return fontSizePt;
}
