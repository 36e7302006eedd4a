/**
 * Prepares a new page before anything is written or drawn on it: chooses how it begins, determines the places and looks
 * for texts and drawings, and builds the ops that create it.
 */
import {
  type BlockRegion,
  type NodeInfo,
  nodeIndex,
  RIGHT_TO_LEFT,
  type TemplateLayout,
  templateOf,
} from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { lookOfEmpty, pageLook } from "../drawn/drawing.ts";
import type { PageLook } from "../drawn/open-looks.ts";
import { boxesOf, textOf } from "../drawn/sent-texts.ts";
import { type CopiedPage, framedPage, type ModelPage } from "../habits/model-page.ts";
import { countingLabels, isDrawnFreely, isSamePlace, sharedElements } from "../habits/page-frame.ts";
import { paintedContentArea } from "../habits/painted-room.ts";
import { areaLike } from "../habits/template-room.ts";
import { isTitle, placesOf, runningTextPlace } from "../habits/text-places.ts";
import { emuBox, nodeOp, textNodes } from "../node-ops.ts";
import { type ChapterStart, chapterStart } from "./chapter-pages.ts";
import { closingModel } from "./closing-page.ts";
import { type PageTexts, ROLES, type Role } from "./page-texts.ts";
import {
  chapterLayout,
  hasOnlyTemplateLooks,
  type NewPageDeck,
  type StartingPage,
  startingPage,
} from "./starting-page.ts";

/** An element of the new page that receives one of the agent's texts. */
export type Place = PxRect & { readonly id: string };
export type Places = Partial<Record<Role, Place>>;

/** The new page before anything is written or drawn on it. */
export interface BarePage extends StartingPage {
  readonly deck: NewPageDeck;
  readonly texts: PageTexts;
  /** The anchor, which is the page before the new one. */
  readonly page: RenderSlide;
  readonly slideIndex: number;
  /**
   * The page that is copied. It is either the model, or a page whose copy only keeps the elements that it has in common
   * with others.
   */
  readonly copied?: CopiedPage | ModelPage | undefined;
  /** The layout's empty page, if the new page begins as one. */
  readonly empty?: RenderSlide | undefined;
  /**
   * What the new page shows before the agent's ops are added: the template's shapes, or what remains of the copied
   * page.
   */
  readonly frame: RenderSlide;
  readonly area: BlockRegion | undefined;
  /** Whether the area was measured on the deck's painted pages. */
  readonly isPainted: boolean;
  readonly house: PageLook;
  readonly places: Places;
  /** The model's running text, if its frame was only made for this text. It is removed from the copy. */
  readonly drawnBody?: NodeInfo | undefined;
  /** Whether the deck's pages have no placeholders. */
  readonly isDrawn: boolean;
  /** Whether the deck's looks are only on its pages, which have no placeholders, and not in its layouts. */
  readonly hasOwnLooks: boolean;
  /**
   * Whether the deck only has a drawn cover so far. The agent then designs the second page itself, including its
   * background.
   */
  readonly isOwnDesign: boolean;
  /** Whether the agent sent nothing but a title. */
  readonly isOnlyTitle: boolean;
  /** Whether the new page uses the template's layout for chapters. */
  readonly isChapter: boolean;
  /** The title and number of a new chapter page, if it is a copy of an existing one. */
  readonly chapter?: ChapterStart | undefined;
}

export function barePage(deck: NewPageDeck, anchor: number, page: RenderSlide, texts: PageTexts): BarePage {
  const { slides, layouts } = deck;
  const { ops, title, body } = texts;
  const isDrawn = isDrawnFreely(slides);
  const hasOwnLooks = isDrawn && slides.some((slide) => textNodes(slide).length > 0) && !hasOnlyTemplateLooks(deck);
  const isOwnDesign = hasOwnLooks && slides.length === 1 && !texts.isNamed;
  const needs = {
    needsBody: body !== undefined,
    isRightToLeft: RIGHT_TO_LEFT.test(textOf((body ?? title)?.paragraphs)),
  };
  const alone = ops.every((op) => op === title) && !isOwnDesign ? textOf(title?.paragraphs).trim() : "";
  const layoutOfChapters = hasOwnLooks ? undefined : chapterLayout(deck, alone);
  const chapter = layoutOfChapters ? undefined : chapterStart(slides, alone);
  const isText = ops.every((op) => op === title || op === body);
  const closing =
    isText && !isOwnDesign && !layoutOfChapters && !chapter
      ? closingModel(slides, { title: textOf(title?.paragraphs).trim(), body: textOf(body?.paragraphs).trim() })
      : undefined;
  const start = isOwnDesign
    ? {}
    : layoutOfChapters
      ? { layout: layoutOfChapters }
      : chapter
        ? { model: chapter.model }
        : closing
          ? { model: closing }
          : startingPage(deck, anchor, page, needs, hasOwnLooks);
  const { model, layout } = start;
  const copied = model ?? (hasOwnLooks && !isOwnDesign ? framedPage(slides, anchor) : undefined);
  const empty = !copied && layout ? deck.layoutPage?.(layout.path) : undefined;
  const likeSlide = empty ?? slides[copied?.slideIndex ?? anchor] ?? page;
  const painted =
    deck.paint && paintedContentArea(slides, (copied ?? start.titledLike)?.slideIndex ?? anchor, deck.paint);
  const slideIndex = anchor + 1;
  // If the text isn't in a placeholder, its frame may only fit its own words, for example beside a picture. And a single
  // paragraph doesn't show how the deck writes several points.
  const isOtherKind = textOf(body?.paragraphs).includes("\n") && !model?.body?.text.trim().includes("\n");
  const drawnBody = model && !model.hasTextPlace && (!hasOwnLooks || isOtherKind) ? model.body : undefined;
  return {
    ...start,
    deck,
    texts,
    page,
    slideIndex,
    copied,
    empty,
    frame: copied ? frameOf(slides, copied, ops) : templateOf(page),
    area: painted ?? (likeSlide.layoutPath === deck.layoutPath ? deck.area : areaLike(likeSlide, slides, layouts)),
    isPainted: painted !== undefined,
    house: empty ? lookOfEmpty(deck, slideIndex, empty, ops) : pageLook(deck, copied?.slideIndex ?? anchor, ops),
    places: model
      ? { title: model.title, ...(model.body && !drawnBody && { body: model.body }) }
      : writablePlaces(layout, page),
    drawnBody,
    isDrawn,
    hasOwnLooks,
    isOwnDesign,
    isOnlyTitle: alone !== "",
    isChapter: layoutOfChapters !== undefined,
    chapter,
  };
}

/**
 * What remains of a page's copy, without its title and running text and without the elements that the agent sends
 * again.
 */
function frameOf(
  slides: readonly RenderSlide[],
  copied: CopiedPage | ModelPage,
  ops: readonly OpRecord[],
): RenderSlide {
  const slide = slides[copied.slideIndex];
  if (!slide) throw new Error(`there is no page ${copied.slideIndex + 1}`);
  const nodes = nodeIndex(slide);
  const texts = "title" in copied ? [copied.title, ...(copied.body ? [copied.body] : [])] : [];
  const ids = [...[...texts, ...copied.content].map(({ id }) => id), ...sentAgain(slides, copied, ops)];
  const gone = ids.map((id) => nodes.get(id));
  return { ...slide, nodes: slide.nodes.filter((node) => !gone.includes(node)) };
}

/**
 * Elements that the copied page has in common with others, such as a bar or a background, and that the agent sends
 * again in the same position.
 */
function sentAgain(slides: readonly RenderSlide[], copied: CopiedPage, ops: readonly OpRecord[]): string[] {
  const boxes = boxesOf(ops.filter(({ op }) => op === "addElement")).map(([, box]) => box);
  const frame = sharedElements(slides, copied.slideIndex);
  return frame.filter((info) => boxes.some((box) => isSamePlace(box, info))).map(({ id }) => id);
}

/** Returns the id of a placeholder on a new slide. These are numbered from 2, in the layout's order. */
function idAt(place: number): string {
  return `e_${place + 2}`;
}

function writablePlaces(layout: TemplateLayout | undefined, page: RenderSlide): Places {
  const places = layout ? placesOf(layout, page) : [];
  const at = places.findIndex(({ type }) => isTitle(type));
  const title = places[at]?.place;
  const body = layout && runningTextPlace(layout, page);
  return {
    ...(title && { title: { id: idAt(at), ...title } }),
    ...(body && { body: { id: idAt(body.at), ...body.place } }),
  };
}

/** The ops that create the page. `typed` are those that update the page number and the chapter menu of a copy. */
export function makingOps(bare: BarePage, typed: readonly OpRecord[]): OpRecord[] {
  const { texts, layout, model, copied, places, drawnBody, slideIndex } = bare;
  const target = { slide: slideIndex - 1 };
  const superfluous = [
    ...ROLES.flatMap((role) => (texts[role] ? [] : (places[role] ?? []))),
    ...(model ? [] : otherPlaces(layout, places)),
    ...(drawnBody ? [drawnBody] : []),
  ];
  return [
    ...(copied
      ? copyOps(bare, copied, typed)
      : [layout ? { op: "addSlideWithLayout", target, layoutPath: layout.path } : { op: "addBlankSlide", target }]),
    ...superfluous.map(({ id }) => nodeOp("deleteElement", slideIndex, { id }, {})),
  ];
}

/**
 * Copies the model. The copy keeps what the deck's pages have in common, and the title and running text without their
 * words.
 */
function copyOps(
  { deck, texts, page, slideIndex, places, drawnBody }: BarePage,
  copied: CopiedPage | ModelPage,
  typed: readonly OpRecord[],
): OpRecord[] {
  const model = "title" in copied ? copied : undefined;
  const written = ROLES.flatMap((role) => (texts[role] && model?.[role]) ?? []);
  const group = model?.titleGroup;
  const emptied = Object.values(places).map(({ id }) => id);
  // `clearText` doesn't support members of groups, so a grouped title keeps its old words until the new ones replace
  // them.
  const clearText = group ? emptied.filter((id) => id !== places.title?.id) : emptied;
  const known = [...copied.content.map(({ id }) => id), ...emptied, ...(drawnBody ? [drawnBody.id] : [])];
  const others = ofThatPageAlone(deck, copied.slideIndex).filter((id) => !known.includes(id));
  const gone = [...copied.content.map(({ id }) => id), ...others, ...sentAgain(deck.slides, copied, texts.ops)];
  return [
    { op: "duplicateSlide", target: { slide: copied.slideIndex }, clearText },
    // The copy is created behind its model.
    ...(copied.slideIndex + 1 === slideIndex
      ? []
      : [{ op: "moveSlide", target: { slide: copied.slideIndex + 1 }, to: slideIndex }]),
    ...(group ? [nodeOp("ungroupElement", slideIndex, { id: group }, {})] : []),
    // Pages are read in drawing order. The running text moves to the front, since it has to follow the title that was
    // just ungrouped.
    ...(group && places.body ? [nodeOp("reorderElement", slideIndex, places.body, { dir: "front" })] : []),
    ...gone.map((id) => nodeOp("deleteElement", slideIndex, { id }, {})),
    ...(model?.isMisplaced
      ? written.map((text) =>
          nodeOp("setTransform", slideIndex, text, { box: emuBox(page, text), rotDeg: text.rotation }),
        )
      : []),
    ...typed.map(({ group: within, ...op }) => ({
      ...op,
      ...(within !== group && { group: within }),
      target: { ...targetOf(op), slide: slideIndex },
    })),
  ];
}

/**
 * The ids of elements that other pages have in the same position as well, but with a link or a number of their own. A
 * copy doesn't need these.
 */
export function ofThatPageAlone({ slides, uniqueLinks }: NewPageDeck, slideIndex: number): string[] {
  return [...(uniqueLinks?.(slideIndex) ?? []), ...countingLabels(slides, slideIndex)];
}

/** The placeholders that get no text, such as that for a subtitle. */
function otherPlaces(layout: TemplateLayout | undefined, { title, body }: Places): { id: string }[] {
  const ids = (layout?.placeholders ?? []).map((_, place) => idAt(place));
  return ids.filter((id) => id !== title?.id && id !== body?.id).map((id) => ({ id }));
}
