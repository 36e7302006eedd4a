/**
 * Sets the texts of cards that agents draw if the deck has no cards like them. A card has a heading, and a text below
 * it. If the agent leaves the sizes open, the texts are in the middle of the card.
 */
import { presetTextMargins } from "../../../ooxml/drawing/portable.ts";
import { getOrCreate, groupBy, isRecord, maxOf } from "../../../shared/index.ts";
import { bottomOf, collectNodeInfos, hasText } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { largestFit } from "../designed/type-fit.ts";
import { frameHeight } from "./fitted-texts.ts";
import type { PageLook } from "./open-looks.ts";
import { besideBullets, boxOf, directionOf, paragraphsOf, runsOf, textOf, withBullets } from "./sent-texts.ts";

const PADDING_PT = 12;
const BELOW_HEADING_PT = 6;
const BOX = /rect$/i;
/** How far the edges of a heading's box may be from those of the box below it, in px. */
const TOUCHING_PX = 4;
const NO_MARGINS = { l: 0, t: 0, r: 0, b: 0 };
/** A heading's size in shares of the text below it. */
const HEADING = 1.25;
const SMALLER = [0.9, 0.8, 0.7, 0.6];
/**
 * The maximum share of a card's height that its text may use if it is larger than on the deck's other cards. It can be
 * as large as running text.
 */
const ROOMY = 0.7;
/**
 * The number of lines below the heading for which a card has room. If cards are added one by one, their headings are
 * then at the same height, unless a text is longer.
 */
const USUAL_LINES = 2;

/**
 * Returns the cards among `ops` with new text sizes, which are the same for all cards of the same size. `runningPx` is
 * the size of running text.
 */
export function withCardTexts(
  ops: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
  runningPx: number,
): Map<OpRecord, OpRecord> {
  const cards = sentCards(ops, page).headed;
  const sizes = groupBy(cards, (op) => {
    const { w = 0, h = 0 } = boxOf(op) ?? {};
    return `${Math.round(w)} ${Math.round(h)} ${isOpen(op)}`;
  });
  return new Map([...sizes.values()].flatMap((group) => setAlike(group, house, page, runningPx)));
}

function isHeadedCard(op: OpRecord): boolean {
  return isWrittenBox(op) && Array.isArray(op.paragraphs) && op.paragraphs.length > 1;
}

/** Tells whether an op draws a box with a text, whose position in the box is left open. */
function isWrittenBox({ op, kind, paragraphs, bodyPr }: OpRecord): boolean {
  return op === "addElement" && BOX.test(String(kind)) && !isRecord(bodyPr) && textOf(paragraphs).trim() !== "";
}

/** The cards among `ops` that begin with a heading, and the boxes whose heading is a box of its own above them. */
export function sentCards(ops: readonly OpRecord[], page: RenderSlide) {
  const below = ops.filter((op) => isWrittenBox(op) && isBelowHeading(op, ops, page));
  return { below, headed: ops.filter((op) => isHeadedCard(op) && !below.includes(op)) };
}

/** Tells whether a lower box with a text, which is sent as well or is on the page, ends where this one begins. */
function isBelowHeading(op: OpRecord, ops: readonly OpRecord[], page: RenderSlide): boolean {
  const box = boxOf(op);
  const written = ops.flatMap((other) => (textOf(other.paragraphs).trim() ? (boxOf(other) ?? []) : []));
  const isNear = (one: number, other: number) => Math.abs(one - other) <= TOUCHING_PX;
  const isHeading = (other: PxRect) =>
    box && other.h < box.h && isNear(bottomOf(other), box.y) && isNear(other.x, box.x) && isNear(other.w, box.w);
  return [...written, ...collectNodeInfos(page).filter(hasText)].some(isHeading);
}

export function isOpen({ paragraphs }: OpRecord): boolean {
  return Array.isArray(paragraphs) && !paragraphs.flatMap(runsOf).some(({ fontSize }) => fontSize);
}

function setAlike(
  cards: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
  runningPx: number,
): [OpRecord, OpRecord][] {
  const padding = Math.round(ptToPx(PADDING_PT, page.scale));
  const [first] = cards;
  const box = first && boxOf(first);
  if (!first || !box) return [];
  if (!isOpen(first)) return cards.map((op) => [op, inFrame(op, padding, padding)]);
  const { plain, figures } = house.cards ?? {};
  const ownPx = ownSize(house, runningPx);
  const isCentred = (plain ?? figures)?.[0]?.base.words?.looks[0]?.format.align === "center";
  // If most cards have headings, the others are treated in the same way, even if a heading is longer than its text.
  const hasHeadings = 2 * cards.filter(beginsWithHeading).length >= cards.length;
  const sizes = new Map<number, ReturnType<typeof setAt>>();
  const setAt = (px: number) => {
    const set = cards.map((op) => inSizes(op, px, hasHeadings, isCentred));
    const heights = [...set, usualCard(px)].map((op) => frameHeight(op, box.w, padding));
    return { set, heights, height: ptToPx(BELOW_HEADING_PT, page.scale) + maxOf(heights, 0) };
  };
  const at = (px: number) => getOrCreate(sizes, px, () => setAt(px));
  // Larger text must not need more lines, since a single character on the last line would look worse.
  const needsNoMoreLines = (px: number) =>
    at(px).heights.every((height, card) => height <= (px / ownPx) * (at(ownPx).heights[card] ?? 0));
  const px = largestFit(
    [Math.max(ownPx, Math.round(runningPx)), ownPx, ...SMALLER.map((share) => share * ownPx)],
    (each) => (each > ownPx ? at(each).height <= ROOMY * box.h && needsNoMoreLines(each) : at(each).height <= box.h),
  );
  const top = padding + Math.max(0, Math.round((box.h - at(px).height) / 2));
  return at(px).set.map((op, card) => [cards[card] ?? op, inFrame(op, padding, top)]);
}

/** The size of text on cards. That on cards with figures is mostly small notes. */
function ownSize({ cards, cardPx }: PageLook, runningPx: number): number {
  return Math.round((cards?.figures ? undefined : cardPx) ?? runningPx);
}

/** The height of a card of this width whose text has the usual size. */
export function cardHeight(op: OpRecord, width: number, house: PageLook, page: RenderSlide): number {
  const padding = Math.round(ptToPx(PADDING_PT, page.scale));
  const px = ownSize(house, house.bodyPx);
  const isHeaded = paragraphsOf(op).length > 1;
  const set = isOpen(op) ? inSizes(op, px, isHeaded, false) : op;
  const gap = isHeaded ? ptToPx(BELOW_HEADING_PT, page.scale) : 0;
  const heightIn = (w: number) =>
    gap +
    maxOf(
      [set, ...(isHeaded ? [usualCard(px)] : [])].map((each) => frameHeight(each, w, padding)),
      0,
    );
  // The outline of a rounded box takes room from its text.
  const { l, t, r, b } = presetTextMargins(String(op.kind), { w: width, h: heightIn(width) }) ?? NO_MARGINS;
  return Math.ceil(heightIn(width - l - r) + t + b);
}

function usualCard(fontSize: number): OpRecord {
  const line = (size: number) => ({ runs: [{ text: "A", fontSize: size }] });
  return { op: "addElement", paragraphs: [line(HEADING * fontSize), ...Array(USUAL_LINES).fill(line(fontSize))] };
}

/** The text begins at the same height on all cards, so that their headings are in line. */
function inFrame(op: OpRecord, padding: number, top: number): OpRecord {
  const [heading, ...lines] = Array.isArray(op.paragraphs) ? op.paragraphs : [];
  return {
    ...op,
    bodyPr: { anchor: "t", insets: { l: padding, t: top, r: padding, b: padding } },
    paragraphs: [{ spaceAfterPt: BELOW_HEADING_PT, ...heading }, ...lines],
  };
}

/** Tells whether a card's first paragraph is the only bold one, or shorter than another one. */
function beginsWithHeading(card: OpRecord): boolean {
  const [first, ...others] = paragraphsOf(card);
  const isBold = (paragraph: Record<string, unknown>) => runsOf(paragraph).every(({ bold }) => bold === true);
  const lengthOf = (paragraph: Record<string, unknown>) => textOf([paragraph]).length;
  return (
    first !== undefined && ((isBold(first) && !others.some(isBold)) || lengthOf(first) < maxOf(others.map(lengthOf), 0))
  );
}

function inSizes(sent: OpRecord, detailPx: number, hasHeading: boolean, isCentred: boolean): OpRecord {
  const op = besideBullets(withBullets(sent));
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs : [];
  const format = { ...directionOf(paragraphs), ...(isCentred && { align: "center" }) };
  return {
    ...op,
    paragraphs: paragraphs.map((paragraph, at) => {
      const isHeading = hasHeading && at === 0;
      const fontSize = Math.round(isHeading ? HEADING * detailPx : detailPx);
      const runs = runsOf(paragraph).map((run) => ({ ...(isHeading && { bold: true }), ...run, fontSize }));
      return { ...format, ...paragraph, runs };
    }),
  };
}
