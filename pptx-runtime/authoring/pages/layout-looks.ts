/** Determines the looks that texts need in a layout's placeholders to match those of the deck's pages. */
import { contrastRatio } from "../../../ooxml/drawing/portable.ts";
import { compact, sumOf } from "../../../shared/index.ts";
import {
  centreInside,
  collectNodeInfos,
  hasText,
  hex6,
  isReadableIn,
  isVacant,
  layoutOf,
  type NodeInfo,
  nodeIndex,
  tally,
  wordsOf,
} from "../../analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import type { PageLook } from "../drawn/open-looks.ts";
import type { RunLooks } from "../drawn/sent-texts.ts";
import type { ModelPage } from "../habits/model-page.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { isTitle, TEXT_TYPES } from "../habits/text-places.ts";
import type { NewPageDeck } from "./starting-page.ts";

/** The contrast at which large text is readable. */
const READABLE = 3;
/** The factor by which titles are larger than running text, for a deck without titles. */
export const TITLE_SCALE = 1.4;
/** The largest factor between the deck's text size and that of a layout, for the layout's to be used. */
const ALIKE = 1.5;
/** The minimum number of characters on a page, in placeholders for text, that show how large the deck sets its text. */
const RUNNING = 20;

/**
 * The looks that a text needs in a layout's placeholder, where the layout's own differ from those on the deck's pages
 * or aren't readable there.
 */
export function looksOn(
  empty: RenderSlide | undefined,
  role: "title" | "body",
  house: PageLook,
  slides: readonly RenderSlide[],
  titledLike?: ModelPage,
): RunLooks {
  const likeTitle = titledLike?.title;
  const samples = empty ? collectNodeInfos(empty).filter(({ locked }) => !locked) : [];
  const nodes = empty && nodeIndex(empty);
  const isFor = ({ id }: NodeInfo) => {
    const type = placeholderOf(nodes?.get(id));
    return type !== undefined && (role === "title" ? isTitle(type) : TEXT_TYPES.includes(type));
  };
  const sample = samples.find((info) => isFor(info) && hasText(info));
  const { textColor, fontSizePx } = sample ?? {};
  const ofDeck = role === "body" && empty && titledLike && textLookOf(empty, titledLike, house);
  const fontFamily = titledLike && drawnTitleFont(titledLike, slides);
  const least = Math.round(TITLE_SCALE * house.bodyPx);
  // Some programs write layouts without sample texts, which can't be measured.
  if (!empty || !sample || !textColor || !fontSizePx) {
    const color = empty && hasOwnInk(empty, samples.find(isFor), house) ? undefined : house.detail.color;
    return role === "title"
      ? { fontFamily, color: likeTitle?.textColor ?? color, fontSize: likeTitle?.fontSizePx ?? least }
      : ofDeck || { color, fontSize: Math.round(house.bodyPx) };
  }
  // The background of the text may be a band, and not that of the page.
  const isReadable = isReadableIn(empty, sample.id, textColor);
  if (role === "body" && !slides.some(writesInPlaces)) {
    if (ofDeck) return ofDeck;
    const { color } = house.detail;
    const isSeen = color && isReadableIn(empty, sample.id, color);
    return { fontFamily: house.font, fontSize: house.bodyPx, color: isSeen ? color : undefined };
  }
  if (role === "body") return { color: isReadable ? undefined : house.detail.color };
  return {
    fontFamily: fontFamily === fontIn(nodes?.get(sample.id)) ? undefined : fontFamily,
    color:
      likeTitle?.textColor === textColor || (!likeTitle && isReadable)
        ? undefined
        : (likeTitle?.textColor ?? house.detail.color),
    fontSize: fontSizePx < house.bodyPx ? (likeTitle?.fontSizePx ?? least) : undefined,
  };
}

/**
 * The looks of a layout's running text, if they go with the deck's pages: the layout's title is like most of theirs, and
 * its text is about as large. They are the deck's usual ones, even if no page has text in such a placeholder any more.
 */
function textLookOf(
  empty: RenderSlide,
  { title, usualText }: ModelPage,
  { bodyPx, background }: PageLook,
): FirstLook | undefined {
  const head = firstLook(placeOn(empty, "title"));
  const isAlike = head?.color === title.textColor && Math.abs((head?.fontSize ?? 0) - (title.fontSizePx ?? 0)) < 1;
  const place = placeOn(empty, "body");
  const look = firstLook(place);
  const info = collectNodeInfos(empty).find(({ id }) => nodeIndex(empty).get(id) === place);
  if (!isAlike || !look?.color || !info || !isSeenAt(info, look.color, empty, background)) return undefined;
  const isUsual = (px: number) => look.fontSize <= ALIKE * px && px <= ALIKE * look.fontSize;
  return isUsual(bodyPx) || isUsual(usualText?.fontSizePx ?? bodyPx) ? look : undefined;
}

function placeOn(empty: RenderSlide | undefined, role: "title" | "body"): RenderNode | undefined {
  return empty?.nodes.find((node) => {
    const type = placeholderOf(node);
    return !node.decoration && type !== undefined && (role === "title" ? isTitle(type) : TEXT_TYPES.includes(type));
  });
}

interface FirstLook {
  readonly color?: string;
  readonly fontSize: number;
}

/** The looks at the beginning of a layout's placeholder, which may have no words. */
function firstLook(place: RenderNode | undefined): FirstLook | undefined {
  const run = layoutOf(place)?.lines[0]?.runs.find(({ isBullet }) => !isBullet);
  return run && compact({ color: hex6(run.color), fontSize: run.fontSizePx });
}

/** The vertical position of the text in a page's title, if the layout's is another one. */
export function titleAnchor(
  empty: RenderSlide | undefined,
  slides: readonly RenderSlide[],
  titledLike: ModelPage | undefined,
): string | undefined {
  const page = titledLike && slides[titledLike.slideIndex];
  const anchor = page && layoutOf(nodeIndex(page).get(titledLike.title.id))?.anchor;
  return anchor === layoutOf(placeOn(empty, "title"))?.anchor ? undefined : anchor;
}

/**
 * Tells whether a layout's text placeholder is without words, so that it doesn't show whether its points have bullets.
 */
export function hidesBullets(empty: RenderSlide | undefined): boolean {
  const place = placeOn(empty, "body");
  return place !== undefined && isVacant(place);
}

/** The font of a page's title in a text box. One in a placeholder has its font from the layout, like the new title. */
function drawnTitleFont({ title, slideIndex }: ModelPage, slides: readonly RenderSlide[]): string | undefined {
  const page = slides[slideIndex];
  const node = page && nodeIndex(page).get(title.id);
  return placeholderOf(node) ? undefined : fontIn(node);
}

/** The font of most letters in a text. */
function fontIn(node: RenderNode | undefined): string | undefined {
  const words = layoutOf(node);
  return words && tally(wordsOf(words).map(({ srcFontFamily, text }) => [srcFontFamily, text.length]))[0]?.[0];
}

/**
 * Tells whether a page has running text in a placeholder. If none has, the deck's texts are in text boxes, and the sizes
 * and colours of its placeholders were never meant for anybody to see.
 */
function writesInPlaces({ nodes }: RenderSlide): boolean {
  return nodes.some((node) => {
    const isPlace = !node.decoration && TEXT_TYPES.includes(placeholderOf(node) ?? "none");
    const words = isPlace ? layoutOf(node) : undefined;
    return words !== undefined && !isVacant(node) && sumOf(wordsOf(words).map(({ text }) => text.length)) >= RUNNING;
  });
}

/** The text size of a level in a layout's placeholder, in shares of the first level's. */
export function sizeAtLevel(empty: RenderSlide | undefined, level: unknown): number {
  const place = empty?.nodes.find((node) => TEXT_TYPES.includes(placeholderOf(node) ?? "none") && layoutOf(node));
  const lines = layoutOf(place)?.lines ?? [];
  const line = lines.find((each) => each.level === level) ?? lines.at(-1);
  const [first, own] = [lines[0], line].map((each) => each?.runs.findLast(({ text }) => text.trim())?.fontSizePx);
  return level && first && own ? own / first : 1;
}

/**
 * Tells whether the template has its bullets only in the master's sample text, as some programs write it. Pages don't
 * inherit them from there.
 */
export function hasBulletsInMasterOnly({ layouts, layoutPage }: NewPageDeck, layoutPath: string | undefined): boolean {
  const master = layouts.find(({ path }) => path === layoutPath)?.masterPath;
  const firstLineOn = (path: string | undefined) => {
    const nodes = (path && layoutPage?.(path)?.nodes) || [];
    return layoutOf(nodes.find((node) => TEXT_TYPES.includes(placeholderOf(node) ?? "none")))?.lines[0];
  };
  const line = firstLineOn(layoutPath);
  const isBare = line?.runs.every(({ text }) => !text) && !line.indentPx && !line.marLPx;
  return isBare === true && firstLineOn(master)?.runs.some(({ isBullet }) => isBullet) === true;
}

/** Tells whether an empty placeholder has a visible text colour of its own. Black is only the default. */
function hasOwnInk(empty: RenderSlide, place: NodeInfo | undefined, { background }: PageLook): boolean {
  const color = place && hex6(layoutOf(nodeIndex(empty).get(place.id))?.lines[0]?.emptyLook?.color);
  if (!color || color === "#000000") return false;
  return isSeenAt(place, color, empty, background);
}

/** Tells whether a colour is visible in a placeholder, which may have a band of its own as its background. */
export function isSeenAt(place: NodeInfo, color: string, page: RenderSlide, background: string): boolean {
  const band = collectNodeInfos(page).findLast(
    ({ id, fill, ...box }) => id !== place.id && fill && centreInside(place, box),
  );
  return contrastRatio(color, band?.fill ?? background) >= READABLE;
}
