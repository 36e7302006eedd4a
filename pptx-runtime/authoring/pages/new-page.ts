/**
 * Plans a new page that looks like the deck's other pages. `planNewPage` does so in these steps:
 *
 * 1. `pageTexts` finds the title and the running text among the agent's ops.
 * 2. `barePage` chooses how the page begins: as a copy of another page (the model), as an empty page of a layout, or
 *    blank. It also collects what the later steps need, such as the content area, the deck's looks, and the places for
 *    title and running text.
 * 3. `filledParts` converts the agent's ops. Title and running text go into their places, and other elements get the
 *    deck's looks.
 * 4. `makingOps` builds the ops that create the page. A copy loses its model's own content.
 *
 * Finally, page numbers, chapter menus and section tags that are typed on the pages are updated.
 */
import { compact, isRecord, mapValues } from "../../../shared/index.ts";
import {
  type BlockRegion,
  contentArea,
  hasText,
  hex6,
  isMostlyBold,
  layoutOf,
  type NodeInfo,
  nodeIndex,
  RIGHT_TO_LEFT,
  type TemplateLayout,
  templateOf,
} from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { widthOf } from "../designed/type-fit.ts";
import { inDeckCorners } from "../drawn/card-shape.ts";
import { inDeckStyle, inFont, lookOfEmpty, pageLook } from "../drawn/drawing.ts";
import { roomBeside } from "../drawn/in-room.ts";
import type { PageLook } from "../drawn/open-looks.ts";
import { inPageSize } from "../drawn/other-canvas.ts";
import { type ParagraphLook, paragraphLooks } from "../drawn/peer-looks.ts";
import { boxesOf, boxOf, directionOf, textOf } from "../drawn/sent-texts.ts";
import { type CopiedPage, framedPage, type ModelPage } from "../habits/model-page.ts";
import { isDrawnFreely, isSamePlace, placeholderOf, sharedElements } from "../habits/page-frame.ts";
import { paintedContentArea } from "../habits/painted-room.ts";
import { pageOfSection } from "../habits/section-tags.ts";
import { areaBelow } from "../habits/side-column.ts";
import { areaLike } from "../habits/template-room.ts";
import { isTitle, placesOf, runningTextPlace } from "../habits/text-places.ts";
import { emuBox, nodeOp, textNodes } from "../node-ops.ts";
import { withChapterHighlighted } from "./chapter-menu.ts";
import { type ChapterStart, chapterStart, opensChapter } from "./chapter-pages.ts";
import { hasBulletsInMasterOnly, isSeenAt, looksOn } from "./layout-looks.ts";
import { sentLine, usualLine } from "./line-below-title.ts";
import { type PageTexts, pageTexts, ROLES, type Role } from "./page-texts.ts";
import { inPlacesLooks, overruledLooks } from "./placed-texts.ts";
import { inOwnBox, roomOn } from "./placeless-texts.ts";
import { markLike, type PointMark } from "./point-marks.ts";
import { withSectionNamed } from "./section-tags.ts";
import { roomLeft } from "./shared-room.ts";
import {
  chapterLayout,
  hasOnlyTemplateLooks,
  type NewPageDeck,
  type StartingPage,
  startingPage,
} from "./starting-page.ts";
import { withPageAdded } from "./typed-numbers.ts";

/**
 * In ems: the space that a title's frame keeps free at each side, and the height from which on it holds two lines.
 * `least` is the smallest share of its size to which a title is reduced.
 */
const ONE_LINE = { inset: 0.25, height: 2.4, least: 0.65 };

const EMPTY_CHAPTER =
  "The page has nothing but its title, since the deck has no pages that open chapters, nor a cover to go by. Say below it what the chapter is about.";

const FOOTER_TYPES = ["ftr", "sldNum", "dt"];

/** An element of the new page that receives one of the agent's texts. */
type Place = PxRect & { readonly id: string };
type Places = Partial<Record<Role, Place>>;

interface NewPagePlan {
  /** Ops that create the page. They run first. */
  readonly making: OpRecord[];
  /** The elements of which the new page gets copies after it was created, and the page that has them. */
  readonly shared: string[];
  readonly sharedFrom: number;
  readonly ops: OpRecord[];
  /** Ops that run after `ops`, on the new page as well. */
  readonly shaping: OpRecord[];
  /**
   * Ops that correct the page numbers typed on later pages. They run once the new page is in its final position. Their
   * number isn't limited.
   */
  readonly renumbering: OpRecord[];
  /** Tells the agent about changes to what it has sent. */
  readonly notices: string[];
}

/** The new page before anything is written or drawn on it. */
interface BarePage extends StartingPage {
  readonly deck: NewPageDeck;
  readonly texts: PageTexts;
  /** The anchor, which is the page before the new one. */
  readonly page: RenderSlide;
  readonly slideIndex: number;
  /** The model, or a page of which only the elements are copied that it has in common with others. */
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
  /** The model's running text, if its frame was only made for its own words. The copy loses it. */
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

interface FilledPage extends BarePage {
  /** The part of a place for running text that the drawn elements leave free. */
  readonly roomIn: (place: PxRect) => PxRect;
}

/** An op of the agent's after its conversion, with the ops that have to run before and after it. */
interface Part {
  readonly op: OpRecord;
  readonly making?: readonly OpRecord[];
  readonly shaping?: readonly OpRecord[];
  readonly notice?: string | undefined;
}

/**
 * Plans a new page from the ops that an agent sent, in pixels. The page is created behind its anchor; `place` is the
 * position to which the caller moves it afterwards.
 */
export function planNewPage(
  deck: NewPageDeck,
  anchor: number,
  sent: readonly OpRecord[],
  place = anchor + 1,
): NewPagePlan {
  const { slides } = deck;
  const page = slides[anchor];
  if (!page) throw new Error(`there is no page ${anchor + 1} to follow`);
  const { ops, notices: canvasNotice } = inPageSize(sent, page);
  const line = sentLine(ops, usualLine(slides), deck.fonts?.flat() ?? []);
  const texts = pageTexts(ops, page, line?.sent);
  const bare = barePage(deck, anchor, page, texts);
  const { copied, model, titledLike } = bare;
  const { chapter } = bare;
  const title = chapter?.words ?? textOf(texts.title?.paragraphs);
  const likeIndex = copied?.slideIndex ?? titledLike?.slideIndex ?? anchor;
  const numbers = withPageAdded(slides, copied, place);
  const menu = withChapterHighlighted(slides, { copied: likeIndex, place, title: title.trim() });
  const section = withSectionNamed(slides, likeIndex, place);

  const { parts, notices } = filledParts(bare, line);
  const filled = parts.map(({ op }) => op);
  const { shaped, shaping } = bare.isOwnDesign
    ? { shaped: filled, shaping: [] }
    : inDeckCorners(filled, slides, anchor);
  const ids = idsOf(texts, bare.places);
  const sharedFrom = pageOfSection(slides, place) ?? titledLike?.slideIndex ?? anchor;
  const links = deck.uniqueLinks?.(sharedFrom) ?? [];
  const isEmptyChapter = bare.isOnlyTitle && !bare.isChapter && !chapter && opensChapter(title.trim());
  // A template's layout for chapters may have no footer, and a background on which the footer wouldn't be readable.
  const isBare = bare.isChapter && !bare.empty?.nodes.some((node) => FOOTER_TYPES.includes(placeholderOf(node) ?? ""));
  return {
    making: [
      ...makingOps(bare, [...numbers.onPage, ...menu.ops, ...section.ops, ...(chapter?.ops ?? [])]),
      ...parts.flatMap(({ making = [] }) => making),
    ],
    shared:
      copied || isBare ? [] : sharedElements(slides, sharedFrom).flatMap(({ id }) => (links.includes(id) ? [] : id)),
    sharedFrom,
    ops: shaped.map((op) => withIds(op, ids)),
    shaping: [
      ...shaping,
      ...parts.flatMap((part) => part.shaping ?? []),
      ...(model && texts.title ? smallerTitle(slides, model, title) : []),
    ],
    renumbering: numbers.onOthers,
    notices: [
      ...canvasNotice,
      ...(chapter?.notices ?? []),
      ...(isEmptyChapter ? [EMPTY_CHAPTER] : []),
      ...menu.notices,
      ...section.notices,
      ...notices,
      ...(numbers.onOthers.length > 0 ? ["The page numbers typed on the pages behind it moved on."] : []),
      ...parts.flatMap(({ notice }) => notice ?? []),
      ...(shaping.length > 0 ? ["Rounded boxes got corners like the deck's own; setShapeAdjust gives others."] : []),
    ],
  };
}

function barePage(deck: NewPageDeck, anchor: number, page: RenderSlide, texts: PageTexts): BarePage {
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
  const start = isOwnDesign
    ? {}
    : layoutOfChapters
      ? { layout: layoutOfChapters }
      : chapter
        ? { model: chapter.model }
        : startingPage(deck, anchor, page, needs, hasOwnLooks);
  const { model, layout } = start;
  const copied = model ?? (hasOwnLooks && !isOwnDesign ? framedPage(slides, anchor) : undefined);
  const empty = !copied && layout ? deck.layoutPage?.(layout.path) : undefined;
  const likeSlide = empty ?? slides[copied?.slideIndex ?? anchor] ?? page;
  const painted =
    deck.paint && paintedContentArea(slides, (copied ?? start.titledLike)?.slideIndex ?? anchor, deck.paint);
  const slideIndex = anchor + 1;
  // The frame of a text that is no placeholder may only fit its own words, for example beside a picture.
  const drawnBody = model && !model.hasTextPlace && !hasOwnLooks ? model.body : undefined;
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

/** The ops that create the page. `typed` are those that update the page number and the chapter menu of a copy. */
function makingOps(bare: BarePage, typed: readonly OpRecord[]): OpRecord[] {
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

/** Converts the agent's ops to the deck's looks. */
function filledParts(bare: BarePage, line: ReturnType<typeof sentLine>) {
  const { deck, texts, page, slideIndex, frame, area, isPainted, house, places } = bare;
  const { copied, model, titledLike, isDrawn, hasOwnLooks, isOwnDesign } = bare;
  const { ops } = texts;
  const roleOf = (op: OpRecord) => ROLES.find((role) => texts[role] === op);
  const free = ops.filter((op) => !roleOf(op));
  // In a deck without placeholders, a text that the agent draws as an element keeps the position that it chose.
  const drawn = ops.filter((op) => {
    const role = roleOf(op);
    return !role || (!places[role] && isDrawn && op.op === "addElement");
  });
  const isContent = (op: OpRecord) => op !== line?.sent;
  const ofDeck = isOwnDesign
    ? { drawn: [], free: [] }
    : { drawn: drawn.filter(isContent), free: free.filter(isContent) };
  const title = texts.title && model?.title;
  const below = title
    ? areaBelow(title, frame, area)
    : texts.title && !area
      ? roomOn(page, "body", area)
      : contentArea(frame, area);
  const { asDrawn, asBlock, notices } = inDeckStyle({ ops, ...ofDeck }, house, {
    page,
    slideIndex,
    ...roomBeside(frame, below, isPainted),
    isShared: texts.body !== undefined && !boxOf(texts.body),
    title,
    titlePx: (model ?? titledLike)?.title.fontSizePx,
  });
  const others = new Map(
    free.map((op): [OpRecord, Part] => {
      if (isOwnDesign) return [op, { op: inFont(op, house.font) }];
      if (op === line?.sent) return [op, { op: inFont(line.op, house.font) }];
      const { block, cards, captions } = asBlock(op);
      return [op, { op: inFont(block, house.font), making: cards, shaping: captions }];
    }),
  );
  const standing = sharedElements(deck.slides, (copied ?? titledLike)?.slideIndex ?? slideIndex - 1);
  const company = { page, drawn: [...others.values()].map(({ op }) => op), standing };
  const filled = { ...bare, roomIn: (place: PxRect) => roomLeft(place, company) };
  const parts = ops.map((op): Part => {
    const role = roleOf(op);
    const place = role && places[role];
    const other = others.get(op);
    if (!role || other) return other ?? { op };
    if (place) return inPlace(filled, op, role, place);
    if (drawn.includes(op))
      return { op: inFont(asDrawn(op), house.font, hasOwnLooks ? house.detail.color : undefined) };
    return { op: inFont(inOwnBox(op, role, filled), house.font) };
  });
  return { parts, notices };
}

/** Puts a text into its place on the page, whose looks it gets instead of those that it was sent with. */
function inPlace(bare: FilledPage, op: OpRecord, role: Role, place: Place): Part {
  const { texts, page, slideIndex, hasOwnLooks } = bare;
  const { paragraphs } = op;
  if (!Array.isArray(paragraphs)) return { op };
  const sent = `ops[${texts.ops.indexOf(op)}]`;
  const isAdded = op.op === "addElement";
  const overruled = overruledLooks(paragraphs).join(", ");
  const sentBox = role === "body" && (texts.addsElements || hasOwnLooks) ? boxOf(op) : undefined;
  const room = role === "body" ? bare.roomIn(place) : place;
  const isNarrowed = !sentBox && room !== place;
  const box = sentBox ?? (isNarrowed ? room : undefined);
  return {
    op: {
      ...(isAdded ? { op: "setText", target: { el: place.id } } : op),
      paragraphs: placedParagraphs(bare, role, paragraphs),
    },
    making: box ? [nodeOp("setTransform", slideIndex, place, { box: emuBox(page, box), rotDeg: 0 })] : [],
    shaping: isNarrowed ? [{ op: "setTextBodyProps", target: { el: place.id }, props: { autofit: "shrink" } }] : [],
    notice: isAdded
      ? `${sent} became the page's ${role}, in the looks that this deck gives it.`
      : overruled
        ? `${sent}: the ${role} has the looks that this deck gives it, and not the ${overruled} sent.`
        : undefined,
  };
}

function placedParagraphs(bare: BarePage, role: Role, sent: readonly unknown[]): object[] {
  const { deck, texts, layout, model, titledLike, empty, frame, house, hasOwnLooks, isChapter, chapter } = bare;
  // The model's text colour may be invisible if the agent has sent another background.
  const like = texts.ops.some(({ op }) => op === "setBackground") ? model?.[role] : undefined;
  const isLost = like?.textColor && !isSeenAt(like, like.textColor, frame, house.background);
  const likeTitle = layout && titledLike?.title;
  const ofLayout = layout && looksOn(empty, role, house, likeTitle);
  const below = !layout && role === "body" ? looksBelowHeading(deck.slides, model) : undefined;
  const looks = compact({
    // A chapter's title keeps the size from its layout, which is larger than that of other titles.
    ...(isChapter ? { color: ofLayout?.color } : ofLayout),
    ...(!layout && !hasOwnLooks && role === "body" && { color: colorBelowFirst(deck.slides, model) }),
    ...(below && { ...below.run, bold: false }),
    ...(isLost && { color: house.detail.color }),
  });
  const format = {
    // All paragraphs get the format of the model's first one. Later ones may be points of the second level.
    ...(hasOwnLooks && { srcPara: 0 }),
    ...below?.format,
    ...(role === "title" && likeTitle?.align && { align: likeTitle.align }),
    ...(role === "body" && markFor(bare, sent)),
    ...(role === "body" && directionOf(sent)),
  };
  const words = chapter ? [{ runs: [{ text: chapter.words }] }] : sent;
  return inPlacesLooks(words).map(({ runs, ...one }) => ({
    ...format,
    ...one,
    runs: runs.map((run) => ({ ...looks, ...run })),
  }));
}

/**
 * Makes a long title fit its frame. A plain text box is only as high as its old words, and the content begins right
 * below it. Titles in placeholders shrink by themselves.
 */
function smallerTitle(slides: readonly RenderSlide[], { slideIndex, title }: ModelPage, words: string): OpRecord[] {
  const slide = slides[slideIndex];
  const isPlaced = slide && placeholderOf(nodeIndex(slide).get(title.id)) !== undefined;
  const { fontSizePx = 0, fontSizePt = 0, w, h } = title;
  const share = (w - 2 * ONE_LINE.inset * fontSizePx) / Math.max(1, widthOf(words, fontSizePx));
  if (isPlaced || share >= 1 || h >= ONE_LINE.height * fontSizePx) return [];
  const target = { el: title.id };
  return share >= ONE_LINE.least
    ? [{ op: "setFont", target, font: { fontSizePt: Math.floor(share * fontSizePt) } }]
    : [{ op: "setTextBodyProps", target, props: { autofit: "shrink" } }];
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
  const links = (deck.uniqueLinks?.(copied.slideIndex) ?? []).filter((id) => !known.includes(id));
  const gone = [...copied.content.map(({ id }) => id), ...links, ...sentAgain(deck.slides, copied, texts.ops)];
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
 * Elements that the copied page has in common with others, such as a bar or a background, and that the agent sends
 * again in the same position.
 */
function sentAgain(slides: readonly RenderSlide[], copied: CopiedPage, ops: readonly OpRecord[]): string[] {
  const boxes = boxesOf(ops.filter(({ op }) => op === "addElement")).map(([, box]) => box);
  const frame = sharedElements(slides, copied.slideIndex);
  return frame.filter((info) => boxes.some((box) => isSamePlace(box, info))).map(({ id }) => id);
}

/**
 * The text colour below the first line, if that line is set apart as a heading. A text without words keeps the looks of
 * its first line.
 */
function colorBelowFirst(slides: readonly RenderSlide[], model: ModelPage | undefined): string | undefined {
  const slide = model && slides[model.slideIndex];
  const node = slide && nodeIndex(slide).get(model.body?.id ?? "");
  const lines = node && "text" in node ? (node.text?.lines ?? []) : [];
  const first = lines.flatMap(({ runs }) => runs).find(({ isBullet, text }) => !isBullet && text.trim());
  const usual = model?.body?.textColor;
  return first && hex6(first.color) !== usual ? usual : undefined;
}

/**
 * The looks of the plain paragraphs in a text that begins with a bold one, such as a question before its answer. A text
 * without words keeps the looks of its first line.
 */
function looksBelowHeading(slides: readonly RenderSlide[], model: ModelPage | undefined): ParagraphLook | undefined {
  const slide = model && slides[model.slideIndex];
  const words = slide && layoutOf(nodeIndex(slide).get(model.body?.id ?? ""));
  if (!words || isMostlyBold(words) || words.lines.some(({ level }) => level)) return undefined;
  const [first, ...others] = paragraphLooks(words, slide);
  return first?.run.bold ? others.find(({ run }) => !run.bold) : undefined;
}

/** The marks for new points, if the model's text has none that can be reused. */
function markFor({ deck, model, layout, house }: BarePage, sent: readonly unknown[]): PointMark {
  const slide = model && deck.slides[model.slideIndex];
  const isUnwritten = !model?.body || !hasText(model.body);
  if (isUnwritten && hasBulletsInMasterOnly(deck, layout?.path ?? slide?.layoutPath)) return { bullet: "char" };
  const mark = model ? markLike(model, house.points) : {};
  if (mark.bullet !== "number") return mark;
  // The copy keeps the numbers as they are. A single paragraph needs none.
  return textOf(sent).includes("\n") ? {} : { bullet: "char" };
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

/** The placeholders that get no text, such as that for a subtitle. */
function otherPlaces(layout: TemplateLayout | undefined, { title, body }: Places): { id: string }[] {
  const ids = (layout?.placeholders ?? []).map((_, place) => idAt(place));
  return ids.filter((id) => id !== title?.id && id !== body?.id).map((id) => ({ id }));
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

function idsOf(texts: PageTexts, places: Places): ReadonlyMap<string, string> {
  return new Map(
    ROLES.flatMap((role) => {
      const [op, place] = [texts[role], places[role]];
      const names = [role, ...(typeof op?.clientRef === "string" ? [op.clientRef] : [])];
      return op && place ? names.map((name) => [`@${name}`, place.id] as const) : [];
    }),
  );
}

/**
 * Replaces references such as `@title` by the ids of their elements. `text` fields are left alone, since they contain
 * words.
 */
function withIds<Value>(value: Value, ids: ReadonlyMap<string, string>): Value;
function withIds(value: unknown, ids: ReadonlyMap<string, string>): unknown {
  if (typeof value === "string") return ids.get(value) ?? value;
  if (Array.isArray(value)) return value.map((item) => withIds(item, ids));
  if (!isRecord(value)) return value;
  return mapValues(value, (field, key) => (key === "text" ? field : withIds(field, ids)));
}
