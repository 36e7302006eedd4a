/**
 * Finds the page that a new one is modelled on, and separates what the deck's pages have in common from that page's own
 * content.
 *
 * `asModelPage` reads a single page: its title, its running text, and the content that a copy has to lose. `modelPage`
 * does so for all pages, keeps those whose title and text have the deck's most frequent looks, and returns the one
 * nearest to the anchor, with both texts in their usual positions. If it finds none, `blankPage` serves decks without
 * any text, and `framedPage` those without placeholders and titles.
 */

import { sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  collectNodeInfos,
  deepIntersection,
  hasText,
  isVacant,
  latinLength,
  layoutOf,
  liesWithin,
  likeliestTitle,
  median,
  type NodeInfo,
  nodeIndex,
  renderedPt,
  rightOf,
  type TemplateLayout,
  tally,
  unionRect,
  wordsOf,
} from "../../analysis/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { PxRect, RenderNode, RenderSlide, TextLine } from "../../render/index.ts";
import { acrossPicture, pictureBeside } from "./beside-pictures.ts";
import { type DeckFrame, deckFrame, isFigure, isSamePlace, placeholderOf, withoutFrame } from "./page-frame.ts";
import { columnOf, paintedColumn, tallTitles } from "./side-column.ts";
import { isTitle, runningTextPlace, TEXT_TYPES } from "./text-places.ts";
import { usualPlaces } from "./usual-places.ts";

const COVER_TYPES = ["ctrTitle", "subTitle"];
/** The lowest end of a title and its minimum width, relative to the page. */
const TITLE_ZONE = { bottom: 0.3, minW: 0.25 };
/**
 * The minimum text size of a title, relative to the page's shorter side. Smaller text at the top is a label or a
 * caption.
 */
const MIN_TITLE_SIZE = 0.035;
/**
 * The lowest middle of a content page's title, relative to the page's height. A lower one belongs to a cover, the
 * first page of a section or the last page.
 */
const LOWEST_TITLE = 0.35;
const PLACE_LEEWAY_PX = 4;
const THIN_PX = 8;
const BODY = { minW: 0.55, minH: 0.15 };
/**
 * The maximum size of a panel, relative to the page. A larger shape of the template is the background of all content.
 */
const MAX_PANEL = 0.5;
/**
 * The maximum number of elements to delete from a copy. Each needs an op, and the editor's page sends at most 100 ops
 * at once.
 */
const MAX_CONTENT_ELEMENTS = 80;
/** The minimum size of running text, relative to that of most of the deck's text. Smaller text is a note. */
const MIN_BODY_SHARE = 0.75;

/** In Latin letters: the minimum length of a text that shows in which size the deck writes more than labels. */
const MIN_PROSE_LENGTH = 60;

/**
 * Matches the number of a list item, as in "1.", "①" or "a)". A single letter doesn't count, since some fonts draw a
 * bullet for it.
 */
const LIST_NUMBER = /\p{N}|\p{L}[.)、]/u;

/** A page that a new one can be a copy of. */
export interface CopiedPage {
  readonly slideIndex: number;
  /** The elements that only this page has, without footer, page number, logos and menus. */
  readonly content: readonly NodeInfo[];
}

export interface ModelPage extends CopiedPage {
  readonly title: NodeInfo;
  /**
   * The group that holds the title, often with a number or a mark. Its members count as single elements here, so a copy
   * has to ungroup it.
   */
  readonly titleGroup?: string | undefined;
  /** A large picture beside the title, which the new page won't have. `title` and `body` include its space here. */
  readonly picture?: PxRect | undefined;
  /** Whether the template draws a panel for another text here, which would be empty on the new page. */
  readonly hasPanel?: boolean;
  /** The page's running text. */
  readonly body?: NodeInfo;
  /** Whether `title` and `body` have the deck's usual positions here, because the page itself has others. */
  readonly isMisplaced: boolean;
  /** Whether the running text is in a placeholder, or in a panel that several of the deck's pages have. */
  readonly hasTextPlace: boolean;
  /** Whether the running text is a numbered list, which is no model for other text. */
  readonly isNumbered: boolean;
  /** A running text in the deck's usual looks. It may belong to another page. */
  readonly usualText?: NodeInfo & { readonly isPlaced: boolean };
  /** Whether the deck has lists, but none with bullets. */
  readonly hasPlainPoints?: boolean;
}

interface Wanted {
  readonly needsBody: boolean;
  /** Whether the new page's text runs from right to left. */
  readonly isRightToLeft: boolean;
  /** Whether pages with another template than the anchor's count as well. After a cover, they always do. */
  readonly onAnyTemplate: boolean;
  readonly layouts: readonly TemplateLayout[];
}

/**
 * Returns the page nearest to the anchor whose title has the deck's usual looks. If the new page gets running text,
 * that of the model has to look as usual, too.
 *
 * Covers are excluded, and so are pages whose elements have no ids. Pages whose title isn't at the top, such as the
 * first of a section, only count if no page has its title there, and pages with a large picture beside the title, or
 * with the template's panel for another text, only if all have one.
 */
export function modelPage(
  slides: readonly RenderSlide[],
  anchor: number,
  { needsBody, isRightToLeft, onAnyTemplate, layouts }: Wanted,
): ModelPage | undefined {
  const frame = deckFrame(slides);
  const covers = coversOf(slides);
  const panels = writtenPanels(slides);
  const isTallTitle = tallTitles(slides);
  const titledPages = [...slides.keys()]
    .sort((a, b) => Math.abs(a - anchor) - Math.abs(b - anchor) || a - b)
    .flatMap((slideIndex) => {
      const slide = slides[slideIndex];
      const isPage = slide !== undefined && !covers.has(slide);
      return (isPage ? asModelPage(slide, slideIndex, { frame, panels, isTallTitle }, layouts) : undefined) ?? [];
    });
  const template = templateKey(slides[anchor]);
  const isOnTemplate = ({ slideIndex }: ModelPage) => templateKey(slides[slideIndex]) === template;
  const contentPages = titledPages.filter(({ title, slideIndex }) => isAtTop(title, slides[slideIndex]));
  // If no page has its title at the top, pages with other templates don't count, since the template's own placeholders
  // are a better model.
  const others = titledPages.filter((page) => onAnyTemplate || isOnTemplate(page));
  const plainPages = contentPages.filter(({ picture, hasPanel }) => !picture && !hasPanel);
  const models = [plainPages, contentPages].find(({ length }) => length > 0) ?? others;
  const usual = (pages: readonly ModelPage[], part: (model: ModelPage) => NodeInfo | undefined) => {
    const [look] = tally(pages.map((model) => [lookOf(part(model)), 1]))[0] ?? [];
    return pages.filter((model) => lookOf(part(model)) === look);
  };
  const bodyPt = usualBodyPt(models, slides);
  const isLeft = plainPages.length > 0 && contentPages.some((page) => page.slideIndex === anchor && page.hasPanel);
  const takesAny = onAnyTemplate || isLeft || covers.has(slides[anchor] as RenderSlide);
  const titled = usual(
    models
      // The small print that some decks have above their charts isn't a title.
      .filter(({ title: { fontSizePt = bodyPt } }) => fontSizePt >= bodyPt)
      .filter((page) => takesAny || isOnTemplate(page)),
    ({ title }) => title,
  );
  const hasRunningText = ({ body }: ModelPage) =>
    body !== undefined &&
    body.align !== (isRightToLeft ? "left" : "right") &&
    body.align !== "center" &&
    (body.fontSizePt ?? 0) >= MIN_BODY_SHARE * bodyPt;
  const withBodies = needsBody ? usual(titled.filter(hasRunningText), ({ body }) => body) : [];
  // Numbers and bold headings between the points belong to that page's text.
  const plainBodies = withBodies.filter(({ isNumbered }) => !isNumbered);
  const startsBold = ({ body, slideIndex }: ModelPage) => beginsBold(slides[slideIndex], body);
  const withBody = plainBodies.find((page) => !startsBold(page)) ?? plainBodies[0] ?? withBodies[0];
  // If no possible model has running text, the usual looks are those on other pages.
  const written = [models, contentPages].map((pages) => pages.filter(hasRunningText)).find(({ length }) => length > 0);
  const [usualPage] = usual(written ?? [], ({ body }) => body);
  const [prosePage] = usual(titledPages.filter(mainText), mainText);
  const usualText = usualPage?.body ?? (prosePage && mainText(prosePage));
  const model = withBody ?? titled[0];
  if (!model) return undefined;
  const layoutOf = ({ slideIndex }: ModelPage) => slides[slideIndex]?.layoutPath;
  const peers = titled.filter((page) => layoutOf(page) === layoutOf(model));
  const slide = slides[model.slideIndex];
  const places = slide && usualPlaces(model, peers, slide, layouts);
  const placed = {
    ...model,
    ...(places && { title: { ...model.title, ...places.title }, isMisplaced: true }),
    ...(model.body && places?.body && { body: { ...model.body, ...places.body } }),
    ...(usualText && { usualText: { ...usualText, isPlaced: usualPage?.hasTextPlace === true } }),
    hasPlainPoints: hasPlainPoints(titledPages.flatMap(({ slideIndex }) => slides[slideIndex] ?? [])),
  };
  return slide ? inRoomOfPicture(placed, slide) : placed;
}

/**
 * The size of most running text, in points. Large figures are left out, since the only text that remains on a page may
 * be one.
 */
function usualBodyPt(pages: readonly ModelPage[], slides: readonly RenderSlide[]): number {
  const sizes = pages.flatMap(({ body, slideIndex }) => {
    const slide = slides[slideIndex];
    const words = slide && body && layoutOf(nodeIndex(slide).get(body.id));
    const lines = words?.lines.filter(({ runs }) => !isFigure(runs.map(({ text }) => text).join(""))) ?? [];
    const runs = lines.flatMap((line) => line.runs.filter(({ isBullet }) => !isBullet));
    const [px] = tally(runs.map(({ fontSizePx, text }) => [fontSizePx, text.trim().length]))[0] ?? [];
    return slide && px ? Math.round(renderedPt(px, slide.scale)) : [];
  });
  return median(sizes) ?? 0;
}

function beginsBold(slide: RenderSlide | undefined, body: NodeInfo | undefined): boolean {
  const words = slide && body && layoutOf(nodeIndex(slide).get(body.id));
  return words !== undefined && wordsOf(words)[0]?.bold === true;
}

/** The text with most of the words below a page's title, even if it is too narrow for other texts. */
function mainText({ content }: ModelPage): NodeInfo | undefined {
  const texts = content.filter((info) => isWritten(info) && !info.fill);
  const length = sumOf(texts.map(({ text }) => latinLength(text)));
  return texts.find(({ text }) => latinLength(text) >= Math.max(MIN_PROSE_LENGTH, length / 2));
}

function inRoomOfPicture(page: ModelPage, slide: RenderSlide): ModelPage {
  const { picture, title, body } = page;
  if (!picture) return page;
  const widened = (text: NodeInfo) => ({ ...text, ...acrossPicture(text, picture, slide) });
  return { ...page, title: widened(title), ...(body && { body: widened(body) }), isMisplaced: true };
}

/**
 * The deck's covers. Where most pages have a cover's placeholders, only the first is one. Where none has them, the
 * position of the titles shows the covers.
 */
export function coversOf(slides: readonly RenderSlide[]): ReadonlySet<RenderSlide> {
  const covers = slides.filter(({ nodes }) => nodes.some((node) => COVER_TYPES.includes(placeholderOf(node) ?? "")));
  if (covers.length === 0) return new Set(titledLikeFirst(slides));
  return new Set(covers.length > 2 && 2 * covers.length > slides.length ? covers.slice(0, 1) : covers);
}

/**
 * The pages whose title has the same position as the first page's, if most titles have another one. The first page may
 * have no placeholder for its title, while most others do.
 */
function titledLikeFirst(slides: readonly RenderSlide[]): RenderSlide[] {
  const titles = new Map(
    slides.flatMap((slide) => {
      const title = slide.nodes.find((node) => !node.decoration && isTitle(placeholderOf(node) ?? ""));
      return title ? [[slide, title.box] as const] : [];
    }),
  );
  const [first] = slides;
  if (!first || 2 * titles.size <= slides.length) return [];
  const titledLike = (place: PxRect) =>
    [...titles.keys()].filter((slide) => isSamePlace(titles.get(slide) ?? place, place));
  const place = titles.get(first);
  if (!place) return [first];
  const alike = titledLike(place);
  const most = Math.max(...[...titles.values()].map((title) => titledLike(title).length));
  return 2 * most > titles.size && alike.length < most ? alike : [];
}

function isAtTop(title: NodeInfo, slide: RenderSlide | undefined): boolean {
  if (!slide) return false;
  return title.y + title.h / 2 <= LOWEST_TITLE * slide.heightPx || columnOf(title, slide) !== undefined;
}

/** Identifies a page's template by the shapes of its layout and master. */
export function templateKey(slide: RenderSlide | undefined): string {
  const shown = slide?.nodes.filter(({ decoration }) => decoration) ?? [];
  return JSON.stringify(shown.map(({ box: { x, y, w, h } }) => [x, y, w, h].map(Math.round)));
}

/**
 * Describes a text's looks. Its size is the one before shrinking, since texts that shrink to fit their frames are shown
 * in different sizes.
 */
function lookOf(text: NodeInfo | undefined): string | undefined {
  if (!text) return undefined;
  const { fontSizePt = 0, fontScale = 1, textColor, align } = text;
  return [Math.round(fontSizePt / fontScale), textColor, align].join(" ");
}

interface DeckHabits {
  readonly frame: DeckFrame;
  readonly panels: ReadonlySet<string>;
  readonly isTallTitle: (text: NodeInfo) => boolean;
}

function asModelPage(
  slide: RenderSlide,
  slideIndex: number,
  { frame, panels, isTallTitle }: DeckHabits,
  layouts: readonly TemplateLayout[],
): ModelPage | undefined {
  const nodes = nodeIndex(slide);
  const outermost = ownElements(slide);
  const typeOf = ({ id }: NodeInfo) => placeholderOf(nodes.get(id));
  if (slide.hidden || !outermost) return undefined;

  const titleGroup = outermost.some((info) => isTitle(typeOf(info) ?? ""))
    ? undefined
    : groupWithTitle(slide, outermost);
  const own = outermost.flatMap((info) => (info.id === titleGroup ? membersOf(slide, info) : info));
  const texts = own.filter(isWritten);
  // Some programs make every heading a title placeholder. The page's title is the largest of them.
  const [titled, another] = texts
    .filter((info) => isTitle(typeOf(info) ?? ""))
    .sort((a, b) => (b.fontSizePt ?? 0) - (a.fontSizePt ?? 0));
  if (titled && another?.fontSizePt === titled.fontSizePt) return undefined;
  // In a deck without placeholders, the first page is the cover, unless it is the only one.
  const isDrawnPage = slideIndex > 0 || frame.pageCount === 1;
  const title = titled ?? (isDrawnPage ? (drawnTitle(slide, texts) ?? texts.find(isTallTitle)) : undefined);
  if (!title) return undefined;
  const others = withoutFrame(slide, own, frame, [title]);
  const layout = layouts.find(({ path }) => path === slide.layoutPath);
  const place = layout && runningTextPlace(layout, slide)?.place;
  const stays = own.filter((info) => !others.includes(info));
  const inPlace = (info: NodeInfo): PxRect => {
    if (place && typeOf(info)) return hasMadeRoom(info, place, others, stays) ? place : info;
    const isColumn = frame.isDrawnFreely && standsBesidePictures(info, others);
    return isColumn ? { ...info, ...unionRect(others), y: info.y, h: info.h } : info;
  };
  const isPanel = (info: NodeInfo) =>
    panels.has(panelKey(info)) && others.every((other) => other === info || belongsToTitle(other, title));
  const running = others
    .filter((info) => texts.includes(info) && info.y + info.h / 2 >= title.y)
    .filter((info) => isOfOneKind(nodes.get(info.id)) && (!isFramed(nodes.get(info.id)) || isPanel(info)))
    .filter((info) => !isTitle(typeOf(info) ?? ""))
    .filter((info) => typeOf(info) || !isCaption(info, title, others))
    .filter((info) => inPlace(info).w >= BODY.minW * slide.widthPx || isAllOf(others, info, typeOf(info)))
    .filter((info) => inPlace(info).h >= BODY.minH * slide.heightPx)
    .sort((a, b) => Number(Boolean(typeOf(b))) - Number(Boolean(typeOf(a))) || areaOf(b) - areaOf(a));
  const [body] = running;
  const hasTextPlace = body !== undefined && (typeOf(body) !== undefined || isPanel(body));
  const content = body ? withoutFrame(slide, own, frame, [title, body]) : others;
  if (content.length > MAX_CONTENT_ELEMENTS) return undefined;
  const isNumbered = body !== undefined && hasNumbers(nodes.get(body.id));
  const isMisplaced = body !== undefined && inPlace(body) !== body;
  const text = body && { body: { ...body, ...inPlace(body) } };
  const picture = pictureBeside(title, others, slide);
  const places = content.filter((info) => typeOf(info) && texts.includes(info));
  const hasPanel =
    places.length > 0 &&
    templatePanels(slide).some((panel) => places.some((text) => liesWithin(text, panel, PLACE_LEEWAY_PX)));
  return { slideIndex, title, titleGroup, picture, hasPanel, isMisplaced, ...text, hasTextPlace, isNumbered, content };
}

/** The panels that the template draws for texts. */
function templatePanels(slide: RenderSlide): NodeInfo[] {
  return collectNodeInfos(slide).filter(
    (info) => info.locked && info.fill !== undefined && areaOf(info) <= MAX_PANEL * slide.widthPx * slide.heightPx,
  );
}

function isWritten(info: NodeInfo): boolean {
  return hasText(info) && info.type !== "table";
}

/** The id of the group at the top that contains the page's title, if any. */
export function groupWithTitle(slide: RenderSlide, own: readonly NodeInfo[]): string | undefined {
  const groups = own.filter(
    (info) =>
      info.type === "group" &&
      !info.diagram &&
      info.rotation === 0 &&
      bottomOf(info) <= TITLE_ZONE.bottom * slide.heightPx,
  );
  const texts = [...own, ...groups.flatMap((group) => membersOf(slide, group))].filter(isWritten);
  const title = groups.length > 0 ? drawnTitle(slide, texts) : undefined;
  return groups.find((group) => membersOf(slide, group).some(({ id }) => id === title?.id))?.id;
}

/** The members of a group in the form that they have after ungrouping. */
export function membersOf(slide: RenderSlide, group: NodeInfo): NodeInfo[] {
  const members = collectNodeInfos(slide).filter(({ groupId }) => groupId === group.id);
  return members.map(({ groupId: _group, inGroup: _inGroup, ...info }) => info);
}

/** Tells whether a text is right below other content, such as a diagram, which the new page won't have. */
function isCaption(text: NodeInfo, title: NodeInfo, others: readonly NodeInfo[]): boolean {
  return others.some(
    (other) =>
      other !== text &&
      !belongsToTitle(other, title) &&
      other.y + other.h / 2 > bottomOf(title) &&
      bottomOf(other) <= text.y + PLACE_LEEWAY_PX &&
      other.x < text.x + text.w &&
      text.x < other.x + other.w,
  );
}

/**
 * Tells whether an element goes with the title: a rule, a short mark, or a line of smaller type close below it, such as
 * its translation.
 */
export function belongsToTitle({ fill, text, fontSizePt = 0, ...box }: NodeInfo, title: NodeInfo): boolean {
  const isLine = !fill && text.trim() !== "" && !text.includes("\n") && fontSizePt < (title.fontSizePt ?? 0);
  const isClose = box.y - bottomOf(title) < title.h / 2 && box.h <= title.h;
  return Math.min(box.w, box.h) < THIN_PX || (isLine && isClose);
}

/**
 * Tells whether a text became smaller than its placeholder to leave room for a chart or a picture. The new page has
 * neither, and uses the whole placeholder.
 */
function hasMadeRoom(text: NodeInfo, place: PxRect, others: readonly NodeInfo[], stays: readonly NodeInfo[]): boolean {
  const isIn = (info: NodeInfo) => deepIntersection(info, place, PLACE_LEEWAY_PX, 0);
  const isSmaller = text.w < place.w - PLACE_LEEWAY_PX || text.h < place.h - PLACE_LEEWAY_PX;
  return (
    isSmaller &&
    liesWithin(text, place, PLACE_LEEWAY_PX) &&
    others.some((other) => other !== text && isIn(other)) &&
    !stays.some(isIn)
  );
}

/** Tells whether a text has only pictures beside it. The new page won't have them, and can use their room. */
function standsBesidePictures(text: NodeInfo, others: readonly NodeInfo[]): boolean {
  const isBeside = (other: NodeInfo) =>
    other.type === "picture" &&
    other.y < bottomOf(text) &&
    text.y < bottomOf(other) &&
    (other.x >= rightOf(text) || text.x >= rightOf(other));
  return others.length > 1 && others.every((other) => other === text || isBeside(other));
}

function hasNumbers(node: RenderNode | undefined): boolean {
  const runs = node && "text" in node ? (node.text?.lines.flatMap((line) => line.runs) ?? []) : [];
  return runs.some(({ isBullet, text }) => isBullet && LIST_NUMBER.test(text));
}

/**
 * Tells whether a placeholder contains all of the page's text. Only then, a narrow one can be the model's running text,
 * and not one of two columns.
 */
function isAllOf(others: readonly NodeInfo[], info: NodeInfo, placeholder: string | undefined): boolean {
  return placeholder !== undefined && others.every((other) => other === info);
}

/**
 * For a deck without any text yet: the nearest page with nothing but an empty title and at most one more empty
 * placeholder. Some programs keep the looks of a template's texts on such pages, and not in its layouts.
 */
export function blankPage(slides: readonly RenderSlide[], anchor: number): ModelPage | undefined {
  const covers = coversOf(slides);
  const byDistance = [...slides.entries()].sort(
    ([a, one], [b, other]) =>
      Number(covers.has(one)) - Number(covers.has(other)) || Math.abs(a - anchor) - Math.abs(b - anchor),
  );
  for (const [slideIndex, slide] of byDistance) {
    const nodes = nodeIndex(slide);
    const typeOf = ({ id }: NodeInfo) => placeholderOf(nodes.get(id));
    const own = ownElements(slide)?.filter((info) => !isFooterType(typeOf(info))) ?? [];
    const title = own.find((info) => typeOf(info) === "title");
    const [place, ...others] = own.filter((info) => info !== title);
    const isBlank = own.every(({ id }) => {
      const node = nodes.get(id);
      return node && isVacant(node);
    });
    if (!title || !isBlank || others.length > 0 || !isAtTop(title, slide)) continue;
    const rest =
      place && TEXT_TYPES.includes(typeOf(place) ?? "")
        ? { body: place, content: [] }
        : { content: place ? [place] : [] };
    return { slideIndex, title, ...rest, isMisplaced: false, hasTextPlace: "body" in rest, isNumbered: false };
  }
  return undefined;
}

/**
 * For a deck whose pages have neither placeholders nor titles: a copy of the anchor that keeps only what the deck's
 * pages have in common.
 */
export function framedPage(slides: readonly RenderSlide[], slideIndex: number): CopiedPage | undefined {
  const slide = slides[slideIndex];
  const own = slide && ownElements(slide);
  const content = own && withoutFrame(slide, own, deckFrame(slides), []);
  return content && content.length <= MAX_CONTENT_ELEMENTS ? { slideIndex, content } : undefined;
}

/** The page's own elements, without those of its layout. Undefined if any of them has no id that ops can refer to. */
export function ownElements(slide: RenderSlide): NodeInfo[] | undefined {
  const own = collectNodeInfos(slide).filter(({ locked, inGroup }) => !locked && !inGroup);
  return own.every(({ id }) => id.startsWith("e_")) ? own : undefined;
}

/**
 * Finds the title of a page without placeholders: the largest text at the top, or in a column beside the content. Only
 * figures may be larger.
 */
export function drawnTitle(slide: RenderSlide, texts: readonly NodeInfo[]): NodeInfo | undefined {
  const { bottom, minW } = TITLE_ZONE;
  const atTop = texts.filter((info) => bottomOf(info) <= bottom * slide.heightPx && info.w >= minW * slide.widthPx);
  const inColumn = texts.filter((info) => paintedColumn(info, slide));
  const minPx = MIN_TITLE_SIZE * Math.min(slide.widthPx, slide.heightPx);
  return [atTop, inColumn]
    .flatMap((candidates) => likeliestTitle(candidates, slide) ?? [])
    .find(
      ({ fontSizePx = 0, fontSizePt: titlePt = 0 }) =>
        fontSizePx >= minPx &&
        texts.every(
          ({ fontSizePt = 0, text }) => fontSizePt <= titlePt || text.split("\n").some((line) => isFigure(line)),
        ),
    );
}

/** Tells whether either all paragraphs of a text have bullets or none has. */
function isOfOneKind(node: RenderNode | undefined): boolean {
  return new Set(bulletsIn(node)).size === 1;
}

function hasPlainPoints(slides: readonly RenderSlide[]): boolean {
  const nodes = slides.flatMap((slide) => [...nodeIndex(slide).values()]);
  return nodes.filter(isList).length > 1 && !nodes.flatMap(bulletsIn).includes(true);
}

/** Tells whether a text has several paragraphs that look alike. A heading with a description below it is no list. */
function isList(node: RenderNode): boolean {
  const looks = openingsIn(node).map(({ runs }) => {
    const word = runs.find(({ isBullet, text }) => !isBullet && text.trim());
    return [word?.color, word?.bold, word?.fontSizePx].join(" ");
  });
  return looks.length > 1 && new Set(looks).size === 1;
}

/** Returns for each paragraph with text whether it has a bullet. */
function bulletsIn(node: RenderNode | undefined): boolean[] {
  return openingsIn(node).map(({ runs }) => runs.some(({ isBullet }) => isBullet));
}

/** The first line of each paragraph with text. */
function openingsIn(node: RenderNode | undefined): TextLine[] {
  if (node?.type !== "text" && node?.type !== "shape") return [];
  return (node.text?.lines ?? []).filter(({ paraStart, runs }) => paraStart && runs.some(({ text }) => text.trim()));
}

/** Tells whether a text that is no placeholder has a fill or an outline. */
function isFramed(node: RenderNode | undefined): boolean {
  if (node?.type !== "text" && node?.type !== "shape") return false;
  return (
    placeholderOf(node) === undefined &&
    (node.fill.kind !== "none" || node.stroke !== undefined || node.line !== undefined)
  );
}

/** The keys of filled shapes with text that have the same position on several pages. */
function writtenPanels(slides: readonly RenderSlide[]): ReadonlySet<string> {
  const keys = slides.flatMap((slide) => [
    ...new Set(collectNodeInfos(slide).flatMap((info) => (info.fill && hasText(info) ? panelKey(info) : []))),
  ]);
  return new Set(keys.filter((key, at) => keys.indexOf(key) !== at));
}

function panelKey({ x, y, w, h, fill }: NodeInfo): string {
  return [...[x, y, w, h].map((side) => Math.round(side / PLACE_LEEWAY_PX)), fill].join(" ");
}
