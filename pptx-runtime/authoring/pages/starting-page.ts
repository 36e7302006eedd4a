/** Chooses how a new page begins: as a copy of one of the deck's pages, or as an empty page of a layout. */

import { isSameJson } from "../../../shared/index.ts";
import {
  type BlockRegion,
  intersectionArea,
  type PaintPage,
  type TemplateLayout,
  type TemplateLook,
} from "../../analysis/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { blankPage, coversOf, type ModelPage, modelPage, templateKey } from "../habits/model-page.ts";
import { columnOf, SAME_PLACE_PX } from "../habits/side-column.ts";
import { hasClearPlaces } from "../habits/template-room.ts";
import { isTitle, placesOf, runningTextPlace } from "../habits/text-places.ts";
import { emuBox } from "../node-ops.ts";
import { opensChapter } from "./chapter-pages.ts";
import { withPageAdded } from "./typed-numbers.ts";

/** The lowest position at which a title may end, relative to the page's height. */
export const TITLE_ZONE = 0.3;

const CHAPTER_LAYOUT = /^(?:章节|章節|节标题|節標題|过渡页?|section(?: header| title)?|chapter|kapitel|abschnitt)$/i;

export interface NewPageDeck extends TemplateLook {
  readonly slides: readonly RenderSlide[];
  readonly layouts: readonly TemplateLayout[];
  /** The anchor's layout. `area` and the looks are the anchor's, too. */
  readonly layoutPath?: string;
  readonly area?: BlockRegion;
  readonly colors: ReadonlyMap<string, string>;
  /** Draws an empty page on a layout. */
  readonly layoutPage?: (layoutPath: string) => RenderSlide | undefined;
  readonly paint?: PaintPage;
  /** Returns the ids of the elements on a page whose links no other page has. */
  readonly uniqueLinks?: (slideIndex: number) => readonly string[];
}

/** How a new page begins. Without a model and a layout, it is blank. */
export interface StartingPage {
  /** The page to copy. */
  readonly model?: ModelPage | undefined;
  readonly layout?: TemplateLayout | undefined;
  /** A page whose title has the same position as the layout's. */
  readonly titledLike?: ModelPage | undefined;
}

export function startingPage(
  deck: NewPageDeck,
  anchor: number,
  page: RenderSlide,
  needs: { readonly needsBody: boolean; readonly isRightToLeft: boolean },
  hasOwnLooks: boolean,
): StartingPage {
  const { slides, layouts, layoutPath } = deck;
  const likeAnchor = modelPage(slides, anchor, { ...needs, onAnyTemplate: false, layouts });
  const like = likeAnchor ?? modelPage(slides, anchor, { ...needs, onAnyTemplate: true, layouts });
  const isLow =
    like !== undefined &&
    like.title.y + like.title.h / 2 > TITLE_ZONE * page.heightPx &&
    !columnOf(like.title, slides[like.slideIndex] ?? page);
  const blank = hasOwnLooks || (likeAnchor && !isLow) ? undefined : blankPage(slides, anchor);
  const isBehindCover = coversOf(slides).has(page);
  if (blank && (!like || isBehindCover || slides[blank.slideIndex]?.layoutPath === layoutPath)) return { model: blank };
  // A text box that was drawn for one page is only reused if the template has no placeholder for text.
  const offered = hasOwnLooks ? [] : layouts;
  const isClear = (layout: TemplateLayout) => {
    const empty = layout.path === layoutPath ? page : deck.layoutPage?.(layout.path);
    return !empty || hasClearPlaces(layout, empty);
  };
  const textLayout =
    needs.needsBody && !likeAnchor?.hasTextPlace && !hasOwnFrame(likeAnchor, deck, anchor)
      ? layoutBehind(likeAnchor, slides, offered, isClear)
      : undefined;
  if (textLayout) return { layout: textLayout, titledLike: likeAnchor };
  // If all pages have space for a picture beside the title, the template may have a layout for text alone, in which the
  // title reaches into that space.
  const picture = likeAnchor?.picture;
  const isForWords = (layout: TemplateLayout) =>
    !picture || placesOf(layout, page).some(({ type, place }) => isTitle(type) && intersectionArea(place, picture) > 0);
  const usualLayout =
    likeAnchor && !picture
      ? undefined
      : layoutWithTitle(offered, page, { ...deck, isClear: (layout) => isForWords(layout) && isClear(layout) });
  const isOnIt = like && usualLayout && slides[like.slideIndex]?.layoutPath === usualLayout.path;
  if (usualLayout) return { layout: usualLayout, ...(isOnIt && { titledLike: like }) };

  if (like) return { model: like };
  const ownLayout = offered.find(({ path }) => path === layoutPath);
  return ownLayout && takesText(ownLayout, page) ? { layout: ownLayout } : {};
}

/**
 * The template's layout for a title that opens a chapter. Layouts that no page of the deck uses don't count, since they
 * may look different from the rest.
 */
export function chapterLayout(
  { layouts, layoutPath, slides }: Pick<NewPageDeck, "layouts" | "layoutPath" | "slides">,
  title: string,
): TemplateLayout | undefined {
  if (!opensChapter(title)) return undefined;
  const own = layouts.find(({ path }) => path === layoutPath);
  const isForChapters = ({ layoutType, name = "", path, masterPath, placeholders }: TemplateLayout) =>
    masterPath === own?.masterPath &&
    slides.some((slide) => slide.layoutPath === path) &&
    (layoutType === "secHead" || CHAPTER_LAYOUT.test(name)) &&
    placeholders.some(({ type }) => isTitle(type));
  return layouts.find(isForChapters);
}

/**
 * Tells whether the deck's pages show only pictures or diagrams, perhaps with captions, while its template has
 * placeholders for text. New pages then follow the template.
 */
export function hasOnlyTemplateLooks({ slides, layouts }: NewPageDeck): boolean {
  const anyPage = { needsBody: false, isRightToLeft: false, onAnyTemplate: true, layouts };
  const [page] = slides;
  return page !== undefined && layouts.some((layout) => takesText(layout, page)) && !modelPage(slides, 0, anyPage);
}

/** Tells whether the model has a background or a typed number of its own, which a new page on its layout would lack. */
function hasOwnFrame(model: ModelPage | undefined, { slides, layoutPage }: NewPageDeck, anchor: number): boolean {
  const slide = model && slides[model.slideIndex];
  if (!slide) return false;
  const empty = slide.layoutPath === undefined ? undefined : layoutPage?.(slide.layoutPath);
  const hasGround = slide.bgOwn === true && !isSameJson(slide.background, empty?.background);
  return hasGround || withPageAdded(slides, model, anchor + 1).onPage.length > 0;
}

function takesText(layout: TemplateLayout, page: RenderSlide): boolean {
  return runningTextPlace(layout, page) !== undefined;
}

/** The layout that has a placeholder for text, and its title in the same position as the model. */
function layoutBehind(
  model: ModelPage | undefined,
  slides: readonly RenderSlide[],
  layouts: readonly TemplateLayout[],
  isClear: (layout: TemplateLayout) => boolean,
): TemplateLayout | undefined {
  const slide = model && slides[model.slideIndex];
  if (!slide) return undefined;
  const title = emuBox(slide, model.title);
  const leeway = emuBox(slide, { x: SAME_PLACE_PX, y: 0, w: 0, h: 0 }).x;
  const isThere = ({ type, x, y, cx }: TemplateLayout["placeholders"][number]) =>
    type === "title" && [x - title.x, y - title.y, cx - title.cx].every((distance) => Math.abs(distance) <= leeway);
  const own = layouts.find(({ path }) => path === slide.layoutPath);
  const hasItsDesign = ({ masterPath }: TemplateLayout) => !own || masterPath === own.masterPath;
  return layouts.find((at) => hasItsDesign(at) && takesText(at, slide) && at.placeholders.some(isThere) && isClear(at));
}

/**
 * For a deck without a suitable model: the anchor's layout, or else another one of its master that has a placeholder
 * for running text. It must have the same drawings, such as the logo, but not necessarily a title placeholder.
 */
function layoutWithTitle(
  layouts: readonly TemplateLayout[],
  page: RenderSlide,
  {
    layoutPath,
    layoutPage,
    isClear,
  }: Pick<NewPageDeck, "layoutPath" | "layoutPage"> & { isClear: (layout: TemplateLayout) => boolean },
): TemplateLayout | undefined {
  const own = layouts.find(({ path }) => path === layoutPath);
  if (own && takesText(own, page) && isClear(own)) return own;
  const isBare = !page.nodes.some(({ decoration }) => decoration);
  const hasSameDrawings = ({ path }: TemplateLayout) => isBare || templateKey(layoutPage?.(path)) === templateKey(page);
  return layouts.find(
    (layout) =>
      layout.masterPath === own?.masterPath && takesText(layout, page) && isClear(layout) && hasSameDrawings(layout),
  );
}
