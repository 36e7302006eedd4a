/** Finds the size of a presentation's running text, and the colour that it has directly on the background. */
import { clamp } from "../../../shared/index.ts";
import { isFooterType, TITLE_TYPES } from "../../file/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, hasText, type NodeInfo } from "../reading/node-infos.ts";
import { latinLength } from "../reading/node-text.ts";
import { bottomOf } from "../rectangles.ts";
import { median, tally } from "../tally.ts";
import type { TextRole } from "./body-text.ts";
import type { PageStyle } from "./page-style.ts";
import { likeliestTitle } from "./title.ts";

/** The usual size of a title, in sizes of the running text. */
const TITLE_RATIO = 1.4;
/** The minimum size of a page's running text, relative to that of the presentation. */
const PAGE_LEEWAY = 0.75;
/** The minimum length of running text in Latin letters, without spaces. */
const RUNNING_TEXT_LENGTH = 30;
/** The top of the area for footers, relative to the page. Many decks have theirs in plain text boxes. */
const FOOT = 0.88;
/** The lowest end of a title, relative to the page. */
const TITLE_ZONE = 0.3;

export interface RunningText {
  /** The running text of each page. Captions and labels are none. */
  readonly pages: readonly (TextRole | undefined)[];
  /** The usual size. Undefined if no page has running text. */
  readonly usualPt: number | undefined;
  /** The minimum size. Smaller text is small print. */
  readonly minPt: number;
}

export function runningTextOf(slides: readonly RenderSlide[], styles: readonly PageStyle[]): RunningText {
  const pages = styles.map(({ dominantText: text }, index) => (isRunningText(text, slides[index]) ? text : undefined));
  const usualPt = median(pages.flatMap((text) => text?.fontSize ?? []));
  return { pages, usualPt, minPt: PAGE_LEEWAY * (usualPt ?? 0) };
}

function isRunningText(role: TextRole | undefined, slide: RenderSlide | undefined): boolean {
  const nodes = slide && nodeIndex(slide);
  const isTitle = (id: string) => {
    const node = nodes?.get(id);
    return node !== undefined && "placeholder" in node && TITLE_TYPES.has(node.placeholder ?? "");
  };
  const foot = FOOT * (slide?.heightPx ?? 0);
  const texts = slide ? collectNodeInfos(slide).filter(({ id, locked, y }) => !locked && !isTitle(id) && y < foot) : [];
  return texts.some(
    ({ text, fontSizePt }) =>
      fontSizePt === Math.round(role?.fontSize ?? 0) && latinLength(text.replace(/\s/g, "")) >= RUNNING_TEXT_LENGTH,
  );
}

/**
 * The size for new running text on a page, whose own text has the size `ownPt`. Without running text in the
 * presentation, it is that of the template, `templatePt`, unless the titles are too small for that.
 */
export function bodySize(
  slides: readonly RenderSlide[],
  styles: readonly PageStyle[],
  { usualPt }: RunningText,
  ownPt: number | undefined,
  templatePt: number,
): number {
  const titlePt =
    median(styles.flatMap(({ title }, index) => title?.fontSize ?? placedTitlePt(slides[index]) ?? [])) ??
    Number.POSITIVE_INFINITY;
  const pt = usualPt ?? Math.round(Math.min(templatePt, titlePt / TITLE_RATIO));
  return clamp(ownPt ?? pt, PAGE_LEEWAY * pt, pt / PAGE_LEEWAY);
}

/** The size of a title in its placeholder, however large or narrow that is. */
function placedTitlePt(slide: RenderSlide | undefined): number | undefined {
  const nodes = slide && nodeIndex(slide);
  const isTitle = (info: NodeInfo) => {
    const node = nodes?.get(info.id);
    return node !== undefined && "placeholder" in node && node.placeholder === "title" && hasText(info);
  };
  return slide && collectNodeInfos(slide).find(isTitle)?.fontSizePt;
}

/** The colour of running text that is directly on the background of the page. */
export function bareTextColor(slide: RenderSlide, minPt: number): string | undefined {
  return tally(bareTexts(slide, minPt).map(({ textColor, text }) => [textColor, text.length]))[0]?.[0];
}

/**
 * The colours of all text that is directly on the background of these pages, the most used first. Details below coloured
 * headings may be small, but are most of the words.
 */
export function bareTextColors(slides: readonly RenderSlide[]): string[] {
  const texts = slides.flatMap((slide) => bareTexts(slide, 0));
  const used = tally(texts.map(({ textColor, text, fontSizePt = 0 }) => [textColor, fontSizePt * text.length]));
  return used.map(([color]) => color);
}

function bareTexts(slide: RenderSlide, minPt: number): NodeInfo[] {
  const nodes = nodeIndex(slide);
  const bare = collectNodeInfos(slide).filter(({ id, locked, fill, type, fontSizePt = minPt }) => {
    const node = nodes.get(id);
    const role = node && "placeholder" in node ? node.placeholder : undefined;
    // Titles and footers are ignored, since they may be on a band with another colour.
    const isRunning = !TITLE_TYPES.has(role ?? "") && !isFooterType(role);
    return !locked && !fill && type !== "table" && fontSizePt >= minPt && isRunning;
  });
  // In some presentations, titles are text boxes.
  const title = likeliestTitle(
    bare.filter((info) => hasText(info) && bottomOf(info) <= TITLE_ZONE * slide.heightPx),
    slide,
  );
  const isHeading = bare.every((info) => info === title || (info.fontSizePt ?? 0) < (title?.fontSizePt ?? 0));
  return isHeading ? bare.filter((info) => info !== title) : bare;
}
