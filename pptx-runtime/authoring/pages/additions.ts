/**
 * Plans what agents draw on existing pages. A page without content of its own is filled as a new page is. On other
 * pages, the drawn elements stay where the agent put them, and take the deck's looks where the agent left these open.
 */
import { compact, groupBy, isOneOf } from "../../../shared/index.ts";
import { withPixelSizes } from "../../agent-ops/index.ts";
import {
  bottomOf,
  collectNodeInfos,
  contentArea,
  hasText,
  intersectionArea,
  isMostlyBold,
  isVacant,
  layoutOf,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
  unionRect,
} from "../../analysis/index.ts";
import { MAX_OPS } from "../../contract/index.ts";
import { isFooterType } from "../../file/portable.ts";
import { GuidedError, type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { peersInSizeOf } from "../drawn/alike-sizes.ts";
import { inDeckCorners } from "../drawn/card-shape.ts";
import { withCardTexts } from "../drawn/card-texts.ts";
import { inDeckChart } from "../drawn/deck-charts.ts";
import { inDeckTable } from "../drawn/deck-tables.ts";
import { inCardSize, inDeckStyle, inFont, pageLook, stripsOf } from "../drawn/drawing.ts";
import { withMoved, withoutDeleted } from "../drawn/edited-page.ts";
import { closingLine, NO_ROOM, roomFor, roomOn } from "../drawn/free-place.ts";
import { besideBars, roomBeside } from "../drawn/in-room.ts";
import { headingNotice, likeDeckCards } from "../drawn/like-cards.ts";
import { inNeighboursSize } from "../drawn/neighbour-sizes.ts";
import {
  inOpenLooks,
  inReadableColors,
  inStrongColor,
  isInvisible,
  isSheet,
  type PageLook,
} from "../drawn/open-looks.ts";
import { openPlace } from "../drawn/open-place.ts";
import { inPageSize } from "../drawn/other-canvas.ts";
import { likePeers } from "../drawn/peer-looks.ts";
import { undistorted } from "../drawn/picture-frames.ts";
import { withRoundMarks } from "../drawn/resized-groups.ts";
import { besideBullets, boxOf, runsOf, textOf, withBullets } from "../drawn/sent-texts.ts";
import { belongsToTitle, groupWithTitle, membersOf, modelPage } from "../habits/model-page.ts";
import { placeholderOf, sharedElements } from "../habits/page-frame.ts";
import { paintedContentArea } from "../habits/painted-room.ts";
import { areaBelow, columnOf } from "../habits/side-column.ts";
import { isTitle } from "../habits/text-places.ts";
import { nodeOp } from "../node-ops.ts";
import { type RowChanges, rowChanges } from "../rows/changes.ts";
import { lackingLine, sentLine } from "./line-below-title.ts";
import { likelyTitle } from "./page-texts.ts";
import { inPlacesLooks } from "./placed-texts.ts";
import { type NewPageDeck, TITLE_ZONE } from "./starting-page.ts";

const DRAWING = ["addElement", "addChart", "addTable"] as const;
/** Ops that change pages or their order. After them, the looks that were read from the deck are out of date. */
const RESHAPING = [
  "addBlankSlide",
  "addSlideWithLayout",
  "applyTheme",
  "deleteSlide",
  "duplicateSlide",
  "insertSlidePptx",
  "moveSlide",
  "pasteSlide",
  "setSlideLayout",
  "setSlideSize",
] as const;
/** The minimum share of an empty placeholder that an element must cover to replace it. */
const REPLACED = 0.3;
/** The smallest distance between a title and a line at the foot of a page without content, relative to the page. */
const MIN_FILLED = 0.4;
/** The distance between content and such a line, relative to the page. */
const ABOVE_LINE = 0.025;

interface PagesOfDeck {
  readonly slides: readonly RenderSlide[];
  templateOf(slideIndex: number): Omit<NewPageDeck, "slides">;
}

interface Additions {
  /** Ops that run before all others. */
  readonly making: OpRecord[];
  /**
   * The agent's ops with the deck's looks, one for each that was sent. They are followed by ops that keep the
   * proportions of marks such as icons.
   */
  readonly ops: OpRecord[];
  /** Ops that run after `ops`. */
  readonly shaping: OpRecord[];
  /** Tells the agent about changes to what it has sent. */
  readonly notices: string[];
}

/**
 * Gives the element that an agent adds without a place one, together with ops for those that make room. Of several, none
 * gets a place, since they would all get the same. `selected` are the ids of elements whose row it continues.
 */
export function withOpenPlace(
  given: readonly OpRecord[],
  { slides, templateOf }: PagesOfDeck,
  selected: readonly string[] = [],
): OpRecord[] {
  const [open, another] = given.filter(({ op, offset }) => op === "addElement" && offset === undefined);
  const slideIndex = open ? indexIn(slides, targetOf(open).slide) : undefined;
  const page = slides[slideIndex ?? -1];
  if (!open || another || !page || slideIndex === undefined) return [...given];
  const template = templateOf(slideIndex);
  const house = pageLook({ slides, ...template }, slideIndex, []);
  const [sized = open] = withPixelSizes([open], page.scale);
  const isMeasured = isAreaMeasured(template, slides, slideIndex);
  const place = openPlace(sized, { page, house, area: template.area, isMeasured, selected });
  if (!place) throw new GuidedError(NO_ROOM);
  const offsetOf = ({ x, y, w, h }: PxRect) => ({ x, y, cx: w, cy: h });
  const moved = place.moved.map(({ id, box }) => nodeOp("setTransform", slideIndex, { id }, { box: offsetOf(box) }));
  return [...given.map((op) => (op === open ? { ...op, offset: offsetOf(place.box) } : op)), ...moved];
}

/** Plans the additions. The ops in `given` are in pixels, and refer to their slides by index or by id. */
export function planAdditions(given: readonly OpRecord[], { slides, templateOf }: PagesOfDeck): Additions {
  const sent = withPixelSizes(given, slides[0]?.scale ?? 1);
  const asSent = { making: [], ops: [...sent], shaping: [], notices: [] };
  if (sent.some((op) => isOneOf(op.op, RESHAPING) || "part" in targetOf(op))) return asSent;
  const pages = groupBy(sent, (op) => indexIn(slides, targetOf(op).slide));
  const marks: OpRecord[] = [];
  const rows: RowChanges[] = [];
  const planned = [...pages].flatMap(([slideIndex, ops]) => {
    const slide = slides[slideIndex ?? -1];
    if (!slide || slideIndex === undefined) return [];
    marks.push(...withRoundMarks(ops, slide, slideIndex), ...undistorted(ops, slide, slideIndex));
    if (!ops.some((op) => isDrawing(op) || op.op === "deleteElement" || op.op === "addPicture")) return [];
    const template = templateOf(slideIndex);
    const row = rowChanges(ops, slide, roomOn(slide, template.area));
    const inBatch = (among: readonly OpRecord[]) => (notice: string) =>
      notice.replace(/^ops\[(\d+)\]/, (own, at) => {
        const op = among[Number(at)];
        return op ? `ops[${sent.indexOf(op)}]` : own;
      });
    const icons = [...row.ops].filter(([, op]) => isInvisible(op));
    const house = icons.length > 0 ? pageLook({ slides, ...template }, slideIndex, ops) : undefined;
    const seen = icons.map(([op, icon]) => [op, house ? inStrongColor(icon, house) : icon] as const);
    rows.push({ ...row, ops: new Map([...row.ops, ...seen]), notices: row.notices.map(inBatch(ops)) });
    const others = ops.filter((op) => !row.ops.has(op));
    if (!others.some(isDrawing)) return [];
    const page = planPage({ slides, ...template }, slideIndex, others);
    return { ...page, slideIndex, notices: page.notices.map(inBatch(others)) };
  });
  const looks = new Map([...planned.flatMap((page) => page.looks), ...rows.flatMap(({ ops }) => [...ops])]);
  const [first] = planned;
  const ops = sent.map((op) => looks.get(op) ?? op);
  const { shaped, shaping: corners } = first
    ? inDeckCorners(ops, first.slides, first.slideIndex)
    : { shaped: ops, shaping: [] };
  const all = [...rows, ...planned];
  const making = all.flatMap((page) => page.making);
  const shaping = [...corners, ...all.flatMap((page) => page.shaping)];
  if (making.length + sent.length + marks.length + shaping.length > MAX_OPS) return asSent;
  return { making, ops: [...shaped, ...marks], shaping, notices: all.flatMap(({ notices }) => notices) };
}

function indexIn(slides: readonly RenderSlide[], slide: unknown): number | undefined {
  const index = typeof slide === "number" ? slide : slides.findIndex(({ slideId }) => slideId === slide);
  return slides[index] ? index : undefined;
}

function isDrawing({ op }: OpRecord): boolean {
  return isOneOf(op, DRAWING);
}

function planPage({ slides, ...look }: NewPageDeck, slideIndex: number, sent: readonly OpRecord[]) {
  const before = slides[slideIndex];
  if (!before) throw new Error(`there is no page ${slideIndex + 1}`);
  // What is measured on a deck is kept for its list of slides.
  const deckWith = (page: RenderSlide) => ({
    ...look,
    slides: page === before ? slides : slides.with(slideIndex, page),
  });
  const moved = withMoved(before, sent);
  const found = deckWith(moved);
  const page = withoutDeleted(moved, sent);
  const deck = deckWith(page);
  // A single text is a label, and the agent may have a reason for its position.
  const isFilling = sent.filter(isDrawing).length > 1 || sent.some(({ op }) => op === "addChart" || op === "addTable");
  const place = isFilling ? placeToFill(deck, page, slideIndex) : undefined;
  const { ops, notices: canvasNotices } = place ? inPageSize(sent, page) : { ops: sent, notices: [] };
  const house = pageLook(found, slideIndex, ops);
  const heading =
    place && !place.title ? asTitle(ops, deck, page, { slideIndex, house, place: place.titlePlace }) : undefined;
  const line = sentLine(ops, lackingLine(deck.slides, slideIndex), deck.fonts?.flat() ?? []);
  const drawn = ops.filter((op) => isDrawing(op) && op !== heading?.sent && op !== line?.sent);
  const title = place?.title ?? heading?.title;
  const isPainted = isAreaMeasured(deck, found.slides, slideIndex);
  const whole = place?.title
    ? roomFor(page, deck.area, isPainted)
    : title
      ? areaBelow(title, page, deck.area)
      : contentArea(page, deck.area);
  const end = Math.min(bottomOf(whole), (place?.closing?.y ?? page.heightPx) - ABOVE_LINE * page.heightPx);
  const area = { ...whole, h: end - whole.y };
  const { asBlock, notices } = place
    ? inDeckStyle({ ops, drawn, free: drawn }, house, {
        page,
        slideIndex,
        ...roomBeside(page, area, isPainted),
        isShared: false,
        title,
        texts: textsOn(page),
        titlePx: title?.fontSizePx,
      })
    : inSentPlace(ops, house, page, slideIndex, deck);
  const making: OpRecord[] = [];
  const shaping: OpRecord[] = [];
  const looks = ops.map((op, index): [OpRecord, OpRecord] => {
    const from = sent[index] ?? op;
    if (op === heading?.sent) return [from, heading.op];
    if (op === line?.sent) return [from, { ...inFont(line.op, house.font), themed: true }];
    if (!isDrawing(op)) return [from, op];
    const { block, cards, captions } = asBlock(op);
    making.push(...cards);
    shaping.push(...captions.map((caption) => ({ ...caption, themed: true })));
    return [from, { ...inFont(block, house.font), themed: true }];
  });
  const boxes = looks.flatMap(([, op]) => boxOf(op) ?? []);
  const replaced = (place?.vacant ?? []).filter((info) =>
    boxes.some((box) => intersectionArea(box, info) >= REPLACED * info.w * info.h),
  );
  making.push(...replaced.map((info) => nodeOp("deleteElement", slideIndex, info, {})));
  const [first] = sent;
  const onPage = (op: OpRecord) => ({ ...op, target: { ...targetOf(op), slide: first && targetOf(first).slide } });
  return {
    slides: deck.slides,
    making: making.map(onPage),
    shaping: shaping.map(onPage),
    looks,
    notices: [...canvasNotices, ...notices],
  };
}

/** Whether the deck's area for content was measured on its painted pages. */
function isAreaMeasured({ paint }: Pick<NewPageDeck, "paint">, slides: readonly RenderSlide[], slideIndex: number) {
  return paint !== undefined && paintedContentArea(slides, slideIndex, paint) !== undefined;
}

/**
 * The title and the empty placeholders of a page that has no content yet, except for a line at its foot. Undefined for
 * any other page.
 */
function placeToFill({ slides }: NewPageDeck, page: RenderSlide, slideIndex: number) {
  const nodes = nodeIndex(page);
  const shared = sharedElements(slides, slideIndex).map(({ id }) => id);
  const own = collectNodeInfos(page).filter(({ id, locked, inGroup }) => !locked && !inGroup && !shared.includes(id));
  const vacant = own.filter(({ id }) => {
    const node = nodes.get(id);
    return node && isVacant(node);
  });
  const written = own.filter((info) => !vacant.includes(info));
  const isTitlePlace = ({ id }: NodeInfo) => isTitle(placeholderOf(nodes.get(id)) ?? "");
  const isAtTop = (info: NodeInfo) =>
    hasText(info) && (info.y + info.h <= TITLE_ZONE * page.heightPx || columnOf(info, page) !== undefined);
  // The title may be in a group with its number.
  const group = own.find(({ id }) => id === groupWithTitle(page, own));
  const texts = [...written, ...(group ? membersOf(page, group) : [])];
  const title = written.find(isTitlePlace) ?? likeliestTitle(texts.filter(isAtTop), page);
  const head = written.filter((info) => info === title || info === group || (title && belongsToTitle(info, title)));
  const last = closingLine(page);
  const closing = last && title && last.y - bottomOf(title) >= MIN_FILLED * page.heightPx ? last : undefined;
  if (written.some((info) => !head.includes(info) && info.id !== closing?.id)) return undefined;
  return {
    closing,
    title: title && { ...title, ...unionRect(head) },
    titlePlace: vacant.find(isTitlePlace),
    vacant: vacant.filter((info) => !isTitlePlace(info) && !isFooterType(placeholderOf(nodes.get(info.id)))),
  };
}

interface Untitled {
  readonly slideIndex: number;
  readonly house: PageLook;
  /** The page's empty title placeholder. */
  readonly place: NodeInfo | undefined;
}

/** Finds the op that holds a page's title, and gives it the position and the looks of the deck's titles. */
function asTitle(
  ops: readonly OpRecord[],
  deck: NewPageDeck,
  page: RenderSlide,
  { slideIndex, house, place }: Untitled,
) {
  const sent = likelyTitle(ops.filter(isDrawing), page);
  if (!sent) return undefined;
  const paragraphs = inPlacesLooks(Array.isArray(sent.paragraphs) ? sent.paragraphs : []);
  if (place && sent.clientRef === undefined) {
    const target = { ...targetOf(sent), el: place.id };
    return { sent, op: { op: "setText", target, paragraphs }, title: place };
  }
  const needs = { needsBody: false, isRightToLeft: false, onAnyTemplate: true, layouts: deck.layouts };
  const like = modelPage(deck.slides, slideIndex, needs);
  const slide = like && deck.slides[like.slideIndex];
  if (!slide) return undefined;
  const { title } = like;
  const words = layoutOf(nodeIndex(slide).get(title.id));
  const look = { fontSize: title.fontSizePx, color: title.textColor, bold: words !== undefined && isMostlyBold(words) };
  const dressed = {
    ...sent,
    offset: { x: title.x, y: title.y, cx: title.w, cy: title.h },
    bodyPr: { anchor: "ctr" },
    paragraphs: paragraphs.map(({ runs }) => ({
      align: title.align ?? "left",
      runs: runs.map((run) => ({ ...run, ...compact(look) })),
    })),
  };
  return { sent, op: inFont(inReadableColors(dressed, groundsOn(page), house), house.font), title };
}

/** Like `inDeckStyle`, for elements that stay where the agent put them. */
function inSentPlace(
  ops: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
  slideIndex: number,
  { fonts = [], area }: NewPageDeck,
) {
  const standing = groundsOn(page);
  const looks: OpRecord[] = [];
  const room = contentArea(page, area);
  const placed = ops.map((op) => besideBars(op, room, page));
  const likeCards = likeDeckCards(placed, house, page);
  const alike = placed.map((op) => likeCards.get(op)?.op ?? likePeers(op, page, fonts.flat()));
  const cards = withCardTexts(alike, house, page, house.bodyPx);
  for (const [at, sent] of ops.entries()) {
    const like = alike[at] ?? sent;
    const op = cards.get(like) ?? like;
    const dressed = inOpenLooks(op, [...standing, ...looks], ops.slice(at + 1), house, page);
    const runs = (Array.isArray(sent.paragraphs) ? sent.paragraphs : []).flatMap(runsOf);
    // If the agent has set the colours of all words, it has seen the page, so these colours stay.
    const isColored = runs.length > 0 && runs.every(({ color }) => color);
    const written = besideBullets(withBullets(isColored ? { ...dressed, paragraphs: op.paragraphs } : dressed));
    looks.push(inNeighboursSize(inCardSize(written, house, page), page));
  }
  const texts = [...textsOn(page), ...ops.map(({ paragraphs }) => textOf(paragraphs))];
  const asBlock = (op: OpRecord) => {
    const at = ops.indexOf(op);
    const table = inDeckTable(looks[at] ?? op, house, page);
    const below = [...standing, ...looks.slice(0, at)];
    const { chart, ...beside } = inDeckChart(table, below, house, page, slideIndex, texts);
    const card = likeCards.get(placed[at] ?? op);
    const peers = card ? peersInSizeOf(card, page) : [];
    return { block: chart, ...beside, captions: [...beside.captions, ...stripsOf(card, house, page), ...peers] };
  };
  const notices = placed.flatMap((op, at) => {
    const { x = 0, w = 0 } = boxOf(op) ?? {};
    return op === ops[at]
      ? []
      : [`ops[${at}] lay partly on the bar along the page's side, and now ends beside it: x ${x}–${x + w}.`];
  });
  return { asBlock, notices: [...headingNotice(likeCards), ...notices] };
}

function textsOn(page: RenderSlide): string[] {
  return collectNodeInfos(page).map(({ text }) => text);
}

/**
 * The page's existing shapes, as the ops that would draw them. A shape that covers most of the page is left out if its
 * colour is unknown. Then the colour of the page's background counts, which is derived from the texts.
 */
function groundsOn(page: RenderSlide): OpRecord[] {
  const nodes = nodeIndex(page);
  return collectNodeInfos(page).flatMap(({ id, type, fill, x, y, w, h }) => {
    const node = nodes.get(id);
    const isUnknown = !fill && isSheet({ x, y, w, h }, page);
    const isBare = type === "group" || isUnknown || (node && "fill" in node && node.fill?.kind === "none");
    return isBare ? [] : { op: "addElement", kind: "rect", fill, offset: { x, y, cx: w, cy: h } };
  });
}
