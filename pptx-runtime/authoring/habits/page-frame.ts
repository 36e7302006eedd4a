/**
 * Distinguishes a page's own content from what it has in common with the deck: background shapes, bars, footer, page
 * number, logo, menu.
 */
import { getOrCreate } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  centreInside,
  collectNodeInfos,
  depthFirst,
  hasText,
  isVacant,
  type NodeInfo,
  nodeIndex,
  rightOf,
} from "../../analysis/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { PictureRenderNode, PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { lineText } from "../../render/portable.ts";
import { chapterMenus } from "./chapter-menu.ts";
import { sectionTags } from "./section-tags.ts";

/**
 * The types of elements that pages may have in common. Charts and tables are always a page's own content, even if
 * others have one in the same position.
 */
const FIXTURE_TYPES = ["shape", "text", "picture", "group"];
/**
 * How many pages must show an element in the same position for it to belong to the deck. The share is low at the
 * margins, since a long deck may have its buttons in one position on the first pages and in another on the later ones.
 */
const FIXTURE_PAGES = { min: 3, minAtMargin: 2, share: 0.5, shareAtMargin: 0.1 };
/** The share of all pages on which a picture must be to belong to the deck in any position. */
const ANYWHERE_SHARE = 0.5;
const PLACE_BUCKET_PX = 8;
const SIDES = ["x", "y", "w", "h"] as const;
/** How many characters of a picture's data are compared. They tell two pictures of the same length apart. */
const PICTURE_SAMPLE = 64;
/** The height of the areas for headers and footers at the top and bottom, relative to the page. */
const MARGIN = 0.1;
const GROUND = 0.98;
const MAX_BAR = 0.15;
const RULE_PX = 8;
/** The maximum size of a card, relative to the page. A larger shape is the background of all content. */
const MAX_CARD = 0.5;
/**
 * The maximum size of a mark before a line of a list, relative to the page's height, and its maximum distance from the
 * text, relative to the page's width.
 */
const MAX_MARK = 0.12;
const MAX_MARK_GAP = 0.03;
/** The maximum distance between a heading and its text, relative to the page's height. */
const MAX_HEADING_GAP = 0.03;
/** Matches a reference to a source. It belongs to its page, even if many pages name the same source. */
const SOURCE =
  /^(?:sources?|quellen?|fuentes?|fontes?|fonti|bron|źródło|источник|المصدر|מקור|note|(?:资料|数据|資料|數據)?(?:来源|來源)|出典|出所|출처|注)\s*[:：]/iu;
/** Matches a number with its unit that is shown as a large figure: "128%", "¥3.2亿". */
const FIGURE = /^[^\p{L}]*\d[^\p{L}]*\p{L}{0,4}$/u;
/**
 * Matches a page number such as "7", "07", "- 7 -" or "第 7 页", but no figure such as "7%" or "$7". The number of all
 * pages may follow.
 */
export const PAGE_NUMBER =
  /^([^\p{L}\d\p{Sc}#+]*|第\s*|page\s*|p\.?\s*)(\d{1,3})([^\p{L}\d\p{Sc}%‰°+]*|\s*页|\s*(?:[/|]|of|页\s*[/|,，]?\s*共)\s*\d{1,3}\s*页?)$/iu;

/** Matches the number of a section or a page beside its title. */
const HEADING_NUMBER = /^\d{1,2}(?:\.\d{1,2})?$/;
/** The end of the page's header, relative to the page's height. */
const HEAD = 0.3;

export interface DeckFrame {
  readonly pageCount: number;
  readonly isDrawnFreely: boolean;
  /** The number of pages that show an element in the same position. Numbers in its text may differ. */
  readonly counts: ReadonlyMap<string, number>;
  /** The different texts of these elements, with their numbers. */
  readonly spelt: ReadonlyMap<string, ReadonlySet<string>>;
  /**
   * The elements that name a page's section: tags, groups without any other text, and the shapes that highlight a
   * chapter in a menu.
   */
  readonly tags: ReadonlySet<RenderNode>;
}

const frames = new WeakMap<readonly RenderSlide[], DeckFrame>();

/** The result is kept for each state of a deck, since planning a page needs it many times. */
export function deckFrame(slides: readonly RenderSlide[]): DeckFrame {
  return getOrCreate(frames, slides, () => measuredFrame(slides));
}

function measuredFrame(slides: readonly RenderSlide[]): DeckFrame {
  const counts = new Map<string, number>();
  const spelt = new Map<string, Set<string>>();
  for (const slide of slides) {
    const nodes = nodeIndex(slide);
    const keys = collectNodeInfos(slide).flatMap((info) => {
      const node = nodes.get(info.id);
      const key = placeKey(info, node);
      if (info.text) getOrCreate(spelt, key, () => new Set()).add(info.text);
      return [key, ...pictureKey(info, node)];
    });
    for (const key of new Set(keys)) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return { pageCount: slides.length, isDrawnFreely: isDrawnFreely(slides), counts, spelt, tags: tagNodes(slides) };
}

/** The tags of sections with the groups around them, and the marks of the current chapter in menus. */
function tagNodes(slides: readonly RenderSlide[]): ReadonlySet<RenderNode> {
  const tags = sectionTags(slides).flat();
  const marks = chapterMenus(slides).flatMap((menu, at) => {
    const index = slides[at] && nodeIndex(slides[at]);
    return menu?.current.marks.map(({ id }) => index?.get(id)) ?? [];
  });
  const nodes = tags.flatMap(({ slideIndex, info }) => {
    const slide = slides[slideIndex];
    const index = slide && nodeIndex(slide);
    const group = info.groupId === undefined ? undefined : index?.get(info.groupId);
    return [index?.get(info.id), group && wordsOf(group) === info.text.trim() ? group : undefined];
  });
  return new Set([...nodes, ...marks].filter((node) => node !== undefined));
}

/**
 * Tells whether the deck's pages have no placeholders, except perhaps for their footer and number. Their looks were
 * drawn by hand then, and don't come from the template.
 */
export function isDrawnFreely(slides: readonly RenderSlide[]): boolean {
  const isPlace = (type: string | undefined) => type !== undefined && !isFooterType(type);
  return !slides.some(({ nodes }) => nodes.some((node) => isPlace(placeholderOf(node))));
}

export function placeholderOf(node: RenderNode | undefined): string | undefined {
  return node && "placeholder" in node ? node.placeholder : undefined;
}

export function isSource(text: string): boolean {
  return SOURCE.test(text.trim());
}

export function isFigure(text: string): boolean {
  return FIGURE.test(text.trim());
}

/**
 * The page's elements that belong to the deck: its footer and number, and all elements that other pages have as well,
 * such as a logo that isn't in the template.
 */
export function sharedElements(slides: readonly RenderSlide[], slideIndex: number): NodeInfo[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const own = collectNodeInfos(slide).filter(({ locked, inGroup }) => !locked && !inGroup);
  const content = withoutFrame(slide, own, deckFrame(slides), []);
  return own.filter((info) => !content.includes(info));
}

/**
 * The ids of labels at the top that number the subjects of the pages, such as "M4" or "Milestone 4 of the programme".
 * The number is different on each page, and a new page doesn't have one yet.
 */
export function countingLabels(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const { counts, spelt } = deckFrame(slides);
  const slide = slides[slideIndex];
  return sharedElements(slides, slideIndex).flatMap((info) => {
    const words = info.text.trim();
    const isCounting = slide && info.y < slide.heightPx / 2 && /\p{L}/u.test(words) && /\d/.test(words);
    if (!isCounting || PAGE_NUMBER.test(words)) return [];
    const key = placeKey(info, nodeIndex(slide).get(info.id));
    const pageCount = counts.get(key) ?? 0;
    return pageCount > 1 && spelt.get(key)?.size === pageCount ? info.id : [];
  });
}

/**
 * The ids of all elements that other pages have as well, including headings that a page with other content wouldn't
 * need.
 */
export function repeatedElements(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const slide = slides[slideIndex];
  if (!slide) return [];
  const nodes = nodeIndex(slide);
  const frame = deckFrame(slides);
  return collectNodeInfos(slide).flatMap((info) => (isFixture(info, nodes.get(info.id), slide, frame) ? info.id : []));
}

/**
 * The ids of placeholders that have the same position on another page, such as the title's. Their text is the page's
 * own.
 */
export function usualPlaces(slides: readonly RenderSlide[], slideIndex: number): string[] {
  const placesOn = (slide: RenderSlide) => {
    const nodes = nodeIndex(slide);
    return collectNodeInfos(slide).flatMap((info) => {
      const type = placeholderOf(nodes.get(info.id));
      return type && !info.locked ? [{ type, info }] : [];
    });
  };
  const slide = slides[slideIndex];
  const others = slides.filter((page) => page !== slide).flatMap(placesOn);
  return (slide ? placesOn(slide) : [])
    .filter(({ type, info }) => others.some((other) => other.type === type && isSamePlace(other.info, info)))
    .map(({ info }) => info.id);
}

export function isSamePlace(one: PxRect, other: PxRect): boolean {
  return SIDES.every((side) => isNear(one[side], other[side]));
}

function isNear(a: number, b: number): boolean {
  return Math.abs(a - b) < PLACE_BUCKET_PX;
}

/**
 * The page's own content, without the elements in `kept`. Cards and list marks that other pages have as well only stay
 * if the text on or beside them does. Otherwise, they count as content, and so does everything on those cards.
 */
export function withoutFrame(
  slide: RenderSlide,
  own: readonly NodeInfo[],
  frame: DeckFrame,
  kept: readonly NodeInfo[],
): NodeInfo[] {
  const nodes = nodeIndex(slide);
  const others = own.filter((info) => !kept.includes(info));
  const fixtures = others.filter((info) => isFixture(info, nodes.get(info.id), slide, frame));
  const content = others.filter((info) => !fixtures.includes(info));
  const holds = (ground: NodeInfo, infos: readonly NodeInfo[]) =>
    infos.some((info) => info !== ground && centreInside(info, ground));
  const cards = fixtures.filter(
    (info) =>
      !hasText(info) && !isFrame(info, slide) && isCard(info, slide) && holds(info, content) && !holds(info, kept),
  );
  const onCards = (info: NodeInfo) =>
    cards.some((card) => card === info || (centreInside(info, card) && areaOf(info) < areaOf(card)));
  const marks = fixtures.filter((info) => {
    const isBefore = (text: NodeInfo) => text !== info && hasText(text) && isMarkBefore(info, text, slide);
    return !isWritten(nodes.get(info.id)) && !isFrame(info, slide) && content.some(isBefore) && !kept.some(isBefore);
  });
  const structure = fixtures.filter((info) => structures(info, content, slide) && !structures(info, kept, slide));
  return others.filter(
    (info) => content.includes(info) || marks.includes(info) || structure.includes(info) || onCards(info),
  );
}

/**
 * Tells whether an element structures these texts, either as a heading directly above one of them, or as a line between
 * two columns. Many status reports have the same headings and lines on each page, but a page with other content needs
 * neither.
 */
function structures(info: NodeInfo, texts: readonly NodeInfo[], slide: RenderSlide): boolean {
  const others = texts.filter((text) => text !== info && hasText(text));
  if (!hasText(info)) {
    const beside = others.filter((text) => text.y < bottomOf(info) && info.y < bottomOf(text));
    const isLine = info.w <= RULE_PX && info.h > MAX_MARK * slide.heightPx;
    return isLine && beside.some((text) => rightOf(text) <= info.x) && beside.some(({ x }) => x >= rightOf(info));
  }
  const isBelow = ({ x, y, fontSizePt = 0 }: NodeInfo) =>
    isNear(x, info.x) &&
    Math.abs(y - bottomOf(info)) <= MAX_HEADING_GAP * slide.heightPx &&
    fontSizePt <= (info.fontSizePt ?? 0);
  return !isAtMargin(info, slide) && others.some(isBelow);
}

/**
 * Tells whether a mark belongs to a line of text. It is a dot or an icon that isn't at the edge of the page, but on the
 * left of the text or behind its beginning.
 */
function isMarkBefore(mark: NodeInfo, text: NodeInfo, slide: RenderSlide): boolean {
  const gap = text.x - rightOf(mark);
  const middle = mark.y + mark.h / 2;
  const isSmall = Math.max(mark.w, mark.h) <= MAX_MARK * slide.heightPx;
  return (
    isSmall &&
    !isAtMargin(mark, slide) &&
    gap >= -mark.w - PLACE_BUCKET_PX &&
    gap <= Math.max(mark.w, MAX_MARK_GAP * slide.widthPx) &&
    middle >= text.y &&
    middle <= bottomOf(text)
  );
}

/** Tells whether an element contains a letter or a digit. Other characters alone are drawings. */
function isWritten(node: RenderNode | undefined): boolean {
  return node !== undefined && /[\p{L}\p{N}]/u.test(wordsOf(node));
}

function isCard(info: NodeInfo, { widthPx, heightPx }: RenderSlide): boolean {
  return areaOf(info) <= MAX_CARD * widthPx * heightPx;
}

function isFixture(info: NodeInfo, node: RenderNode | undefined, slide: RenderSlide, frame: DeckFrame): boolean {
  const { pageCount, isDrawnFreely: isDrawn, counts } = frame;
  if (isFooterType(placeholderOf(node)) || (node && frame.tags.has(node))) return true;
  if (!node || !FIXTURE_TYPES.includes(node.type) || isVacant(node) || isSource(wordsOf(node))) return false;
  if (isDrawn && (isFrame(info, slide) || (isAtMargin(info, slide) && PAGE_NUMBER.test(info.text.trim())))) return true;
  const atMargin = isAtMargin(info, slide) || isHeadingNumber(info, slide);
  // Figures in the same position on several pages are content, since each page has its own.
  const words = wordsOf(node);
  if (!atMargin && /\p{N}/u.test(words) && !/\p{L}/u.test(words)) return false;
  const shownOn = counts.get(placeKey(info, node)) ?? 0;
  const least = isDrawn && atMargin ? FIXTURE_PAGES.minAtMargin : FIXTURE_PAGES.min;
  const share = atMargin ? FIXTURE_PAGES.shareAtMargin : FIXTURE_PAGES.share;
  if (shownOn >= least && shownOn >= share * pageCount) return true;
  // A button, such as one that leads to the first page, may be in different positions.
  return pictureKey(info, node).some((key) => (counts.get(key) ?? 0) >= Math.max(least, ANYWHERE_SHARE * pageCount));
}

export function isAtMargin({ y, h }: NodeInfo, { heightPx }: RenderSlide): boolean {
  const middle = (y + h / 2) / heightPx;
  return middle <= MARGIN || middle >= 1 - MARGIN;
}

export function isHeadingNumber(info: NodeInfo, { heightPx }: RenderSlide): boolean {
  return bottomOf(info) <= HEAD * heightPx && HEADING_NUMBER.test(info.text.trim());
}

/**
 * Tells whether a shape belongs to the frame of all pages: a full background, a bar along an edge, or a rule at the top
 * or bottom.
 */
function isFrame(info: NodeInfo, { widthPx, heightPx }: RenderSlide): boolean {
  const { type, x, y, w, h } = info;
  if (hasText(info) || !["shape", "text", "picture"].includes(type)) return false;
  const [width, height] = [w / widthPx, h / heightPx];
  if (width >= GROUND && height >= GROUND) return true;
  if (type === "picture") return false;
  const isAtEdge = x <= 1 || y <= 1 || rightOf(info) >= widthPx - 1 || bottomOf(info) >= heightPx - 1;
  const isRule = Math.min(w, h) <= RULE_PX && (bottomOf(info) <= 2 * MARGIN * heightPx || y >= (1 - MARGIN) * heightPx);
  return isRule || (isAtEdge && Math.min(width, height) <= MAX_BAR);
}

/** The text of an element, or of all members of a group. */
function wordsOf(node: RenderNode): string {
  return depthFirst([node])
    .flatMap((one) => ("text" in one ? (one.text?.lines ?? []) : []))
    .map(lineText)
    .join("")
    .trim();
}

function placeKey({ type, x, y, w, h, fill }: NodeInfo, node: RenderNode | undefined): string {
  const place = [x, y, w, h].map((side) => Math.round(side / PLACE_BUCKET_PX));
  const words = node && node.type !== "group" ? wordsOf(node) : "";
  // Elements with words are compared without their looks, because a menu highlights the chapter of its page.
  if (/\p{L}/u.test(words)) return JSON.stringify([...place, words.replace(/\d+/g, "#")]);
  // If the background is a photograph, each page may have a different one.
  const isGround = node?.background === true;
  const images =
    node && !isGround && depthFirst([node]).flatMap((one) => (one.type === "picture" ? sampleOf(one) : []));
  return JSON.stringify([type, ...place, node && wordsOf(node).replace(/\d+/g, "#"), fill, images]);
}

/** A key for a picture that doesn't depend on its position. Empty for other elements. */
function pictureKey({ w, h }: NodeInfo, node: RenderNode | undefined): string[] {
  if (node?.type !== "picture" || !node.dataUrl) return [];
  return [
    JSON.stringify(["anywhere", Math.round(w / PLACE_BUCKET_PX), Math.round(h / PLACE_BUCKET_PX), sampleOf(node)]),
  ];
}

function sampleOf({ dataUrl = "" }: PictureRenderNode): string {
  const middle = Math.floor(dataUrl.length / 2);
  return `${dataUrl.length} ${dataUrl.slice(middle, middle + PICTURE_SAMPLE)}`;
}
