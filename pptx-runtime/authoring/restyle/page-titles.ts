/**
 * Finds the title of each page. This is the text in its placeholder or, without one, the text whose position and size
 * are most similar to those of the deck's titles.
 */

import { chromaOf } from "../../../ooxml/drawing/portable.ts";
import { maxOf, sumOf } from "../../../shared/index.ts";
import {
  bestBy,
  collectNodeInfos,
  editable,
  hasText,
  hex6,
  isMostlyBold,
  layoutOf,
  type NodeInfo,
  nodeIndex,
  tally,
  wordsOf,
} from "../../analysis/index.ts";
import { isFooterType, TITLE_TYPES } from "../../file/portable.ts";
import { type RenderSlide, statedSizePx, type TextLayout } from "../../render/index.ts";
import { isFigure, placeholderOf } from "../habits/page-frame.ts";
import { textNodes } from "../node-ops.ts";

/** The lowest position at which a title may begin, relative to the page's height. */
const TITLE_ZONE = 0.42;
/** The maximum distance between a title's middle and the usual one, relative to the page's height. */
const USUAL_PLACE = 0.1;
/** The minimum width of a title, relative to the usual width. Narrower texts are labels. */
const NARROW = 0.5;
/** The range of a title's size, as a multiple of the usual one. */
const ABOUT_AS_LARGE = { least: 0.5, most: 2 };
/** The minimum size of a cover's title, as a multiple of the usual one. It may have any position. */
const COVER_SIZE = 1.25;
/** The minimum number of pages in a deck with a cover. */
const WITH_COVER = 4;
/** The minimum size of a heading, relative to the largest text at the top that isn't a callout. */
const HEADING_SIZE = 0.8;
/** The maximum width of a callout at the top, relative to the page. */
const CALL_OUT = 0.4;
/**
 * The maximum number of lines in a title, and its maximum height, relative to the page. Longer texts are running text.
 */
const MAX_TITLE = { lines: 3, h: 0.5 };
const TINTED_CHROMA = 30;
/** The share of a title's letters that must have the same size. */
const ONE_SIZE = 0.9;
/**
 * In px: the maximum distance between the tops of texts in a row. If these have the same size, they are headings or
 * labels of cards.
 */
const ROW_PX = 4;
const HAN = /\p{Script=Han}/u;
/** Matches a text with a real word, unlike "X2", which may name an axis. */
const WORDED = /\p{Script=Han}{2}|\p{L}{3}/u;
/**
 * Matches numbered headings such as "01 背景" or "2025年总结". Being short, they would otherwise be taken for figures with a
 * unit.
 */
const NUMBERED_HEADING =
  /^(0\d\s*|\d{1,2}[.、．]\s*|(19|20)\d\d\s*年?|\d{1,2}\s+(?!万|亿|千|百|个|小时|人次|公里|分钟))\p{L}{2}/u;

export interface Title extends NodeInfo {
  readonly slideIndex: number;
  readonly layout: TextLayout;
  readonly isBold: boolean;
  /**
   * Whether this is the title of a cover or a chapter, or a caption. Its position, and possibly its size, differ from
   * those of the other titles.
   */
  readonly standsApart: boolean;
}

interface UsualTitle {
  /** The vertical middle of the usual titles, relative to the page's height. */
  readonly middle: number;
  /** The width of their frames, relative to the page. */
  readonly width: number;
  readonly sizePt: number;
}

/** The title of each page, or undefined where it has none. */
export function pageTitles(slides: readonly RenderSlide[]): (Title | undefined)[] {
  const usual = usualTitle(slides);
  return slides.map((slide, slideIndex) => {
    const info = placeholderTitle(slide) ?? topmostHeading(slide, usual);
    const layout = info && editable(info) ? layoutOf(nodeIndex(slide).get(info.id)) : undefined;
    if (!info || !layout) return undefined;
    const isCover =
      slideIndex === 0 && slides.length >= WITH_COVER && sizeOf(info) >= COVER_SIZE * (usual?.sizePt ?? Infinity);
    const standsApart = isCover || !hasUsualPosition(info, slide, usual) || isNarrowPlace(info, slide, usual);
    return { ...info, slideIndex, layout, isBold: isMostlyBold(layout), standsApart };
  });
}

/** The page's longest text besides its title. */
export function runningText(slide: RenderSlide, title: Title): NodeInfo | undefined {
  const texts = textNodes(slide).filter(({ id, type }) => id !== title.id && type !== "table");
  return bestBy(texts, ({ text }) => text.length);
}

/** The usual size of titles. The median prefers that of content pages to a cover's. */
export function usualTitleSize(titles: readonly (Title | undefined)[]): number | undefined {
  return lowerMedian(titles.flatMap((title) => title?.fontSizePt ?? []));
}

/** The colour of most titles, unless it is black or grey, which isn't a design decision. */
export function usualTitleColor(titles: readonly (Title | undefined)[]): string | undefined {
  const colors = titles.flatMap((title) => (title && !title.standsApart ? [title.textColor] : []));
  const [most] = tally(colors.map((color) => [color, 1]));
  return most && 2 * most[1] > colors.length && chromaOf(most[0]) >= TINTED_CHROMA ? most[0] : undefined;
}

/** Tells whether parts of the title have different sizes. A full stop of another size doesn't count. */
export function hasSizes({ layout }: Title): boolean {
  const words = wordsOf(layout);
  const sizes = tally(words.map((run) => [Math.round(statedSizePx(run)), run.text.length]));
  const letters = sumOf(words.map(({ text }) => text.length));
  return (sizes[0]?.[1] ?? 0) < ONE_SIZE * letters;
}

/** Tells whether only some of the title's words are bold. */
export function hasBoldWords({ layout }: Title): boolean {
  return new Set(wordsOf(layout).map(({ bold }) => bold)).size > 1;
}

/** The colour of most of a title's words, as the file writes it, if other words have another colour. */
export function colorAmongOthers({ layout, textColor }: Title): string | undefined {
  const colors = new Set(wordsOf(layout).map(({ color }) => color));
  return colors.size > 1 ? [...colors].find((color) => hex6(color) === textColor) : undefined;
}

function usualTitle(slides: readonly RenderSlide[]): UsualTitle | undefined {
  const titles = slides.flatMap((slide) => {
    const title = placeholderTitle(slide) ?? topmostHeading(slide);
    return title ? { middle: middleOf(title, slide), width: title.w / slide.widthPx, sizePt: sizeOf(title) } : [];
  });
  const middleAmong = (key: keyof UsualTitle) => lowerMedian(titles.map((title) => title[key])) ?? 0;
  if (titles.length === 0) return undefined;
  return { middle: middleAmong("middle"), width: middleAmong("width"), sizePt: middleAmong("sizePt") };
}

function lowerMedian(values: readonly number[]): number | undefined {
  return values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) / 2)];
}

/** The text in the page's title placeholder. If there are several, they are used for something else, such as a list. */
function placeholderTitle(slide: RenderSlide): NodeInfo | undefined {
  const [title, another] = textsAtTop(slide).filter(({ role }) => TITLE_TYPES.has(role));
  return another ? undefined : title?.info;
}

/** The topmost text that looks like the deck's usual titles. In a deck without usual titles, any heading counts. */
function topmostHeading(slide: RenderSlide, usual?: UsualTitle): NodeInfo | undefined {
  const nodes = nodeIndex(slide);
  const all = textsAtTop(slide);
  if (all.some(({ role }) => TITLE_TYPES.has(role))) return undefined;
  const texts = all.flatMap(({ role, info }) =>
    isFooterType(role) || !WORDED.test(linesOf(info)[0] ?? "") ? [] : info,
  );
  const isList = ({ id }: NodeInfo) => layoutOf(nodes.get(id))?.lines[0]?.runs.some(({ isBullet }) => isBullet);
  const isInCircle = ({ id }: NodeInfo) => {
    const node = nodes.get(id);
    return node?.type === "shape" && node.presetGeometry === "ellipse";
  };
  // Texts of the same size side by side are headings of cards. A title's number or translation beside it doesn't count.
  const isInRow = (info: NodeInfo) =>
    texts.some(
      (each) =>
        each !== info &&
        Math.abs(each.y - info.y) <= ROW_PX &&
        sizeOf(each) === sizeOf(info) &&
        HAN.test(each.text) === HAN.test(info.text),
    );
  // Recognises titles that look like figures, such as "5G应用" or "3项措施", by the position and size of the other pages'
  // titles.
  const isTitleOfFigures = (info: NodeInfo) =>
    usual !== undefined && sizeOf(info) === usual.sizePt && hasUsualPosition(info, slide, usual);
  const words = texts.filter((info) => {
    const [first = ""] = linesOf(info);
    const isWorded = !isFigure(first) || NUMBERED_HEADING.test(first) || isTitleOfFigures(info);
    return isWorded && !isInRow(info) && !isList(info) && !isInCircle(info);
  });
  const broad = words.filter(({ w }) => w >= CALL_OUT * slide.widthPx);
  const least = HEADING_SIZE * maxOf((broad.length > 0 ? broad : words).map(sizeOf), 0);
  const headings = words.filter(
    (info) =>
      sizeOf(info) >= least &&
      linesOf(info).length <= MAX_TITLE.lines &&
      info.h <= MAX_TITLE.h * slide.heightPx &&
      (!usual || (hasUsualPosition(info, slide, usual) && isAboutAsLarge(info, usual))),
  );
  return bestBy(headings, ({ y }) => -y);
}

/**
 * The texts at the top. They include those that ops can't change: without such a title, the line below it would be
 * taken for one.
 */
function textsAtTop(slide: RenderSlide): { info: NodeInfo; role: string }[] {
  const nodes = nodeIndex(slide);
  return collectNodeInfos(slide)
    .filter((info) => !info.locked && hasText(info))
    .filter(({ type, y }) => type !== "table" && y <= TITLE_ZONE * slide.heightPx)
    .map((info) => ({ info, role: placeholderOf(nodes.get(info.id)) ?? "" }));
}

function hasUsualPosition(info: NodeInfo, slide: RenderSlide, usual: UsualTitle | undefined): boolean {
  return !usual || Math.abs(middleOf(info, slide) - usual.middle) <= USUAL_PLACE;
}

/** Tells whether a text is too narrow for a title. The frame of a text box may be as narrow as its words. */
function isNarrowPlace(info: NodeInfo, slide: RenderSlide, usual: UsualTitle | undefined): boolean {
  const isPlace = placeholderOf(nodeIndex(slide).get(info.id)) !== undefined;
  return isPlace && usual !== undefined && info.w < NARROW * usual.width * slide.widthPx;
}

function isAboutAsLarge(info: NodeInfo, { sizePt }: UsualTitle): boolean {
  return sizeOf(info) >= ABOUT_AS_LARGE.least * sizePt && sizeOf(info) <= ABOUT_AS_LARGE.most * sizePt;
}

function middleOf({ y, h }: NodeInfo, { heightPx }: RenderSlide): number {
  return (y + h / 2) / heightPx;
}

function sizeOf({ fontSizePt = 0 }: NodeInfo): number {
  return fontSizePt;
}

function linesOf({ text }: NodeInfo): string[] {
  return text.split("\n").flatMap((line) => line.trim() || []);
}
