/** Determines the looks of a deck's cards in rows and of their texts, which new cards follow. */
import { compact, groupBy } from "../../../shared/index.ts";
import {
  areaOf,
  bestBy,
  centreInside,
  collectNodeInfos,
  fromNearest,
  hasText,
  latinLength,
  median,
  type NodeInfo,
  nodeIndex,
  tally,
} from "../../analysis/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";

/**
 * The sizes of cards, relative to the page. Smaller boxes are labels and menus, and a larger one is the background of
 * all content.
 */
const CARD = { minW: 0.12, minH: 0.1, maxArea: 0.4 };
const SAME_PLACE_PX = 3;
/** In Latin letters. */
const MIN_TEXT_LENGTH = 12;

/** A card's looks in the fields of an op that draws one, and the colour of its text. */
export interface CardLook {
  readonly ink?: string;
  readonly fill?: string;
  readonly stroke?: { readonly color: string; readonly width: number };
}

/** The size of the text on most cards. */
export function cardTextPx(slides: readonly RenderSlide[]): number | undefined {
  return median(slides.flatMap(cardsOn).map(({ textPx }) => textPx));
}

/** The look of most cards on the nearest page that has any. */
export function nearestCardLook(slides: readonly RenderSlide[], slideIndex: number): CardLook | undefined {
  return fromNearest(slides, slideIndex, (slide) => alikeAmong(cardsOn(slide), ({ look }) => look)[0]?.look);
}

/** The cards that look like most of them. None if each has its own look. */
export function alikeAmong<Card>(cards: readonly Card[], lookOf: (card: Card) => unknown): readonly Card[] {
  const alike = bestBy(groupBy(cards, (card) => JSON.stringify(lookOf(card))).values(), ({ length }) => length) ?? [];
  return 2 * alike.length > cards.length ? alike : [];
}

/** Tells whether a text is the card's own or lies on it. */
function isOnCard(info: NodeInfo, card: NodeInfo): boolean {
  return hasText(info) && (info.id === card.id || (areaOf(info) < areaOf(card) && centreInside(info, card)));
}

/** The cards in the rows of a page, each with its looks and text size. */
export function cardsOn(slide: RenderSlide) {
  const infos = collectNodeInfos(slide).filter(({ locked, diagram }) => !locked && !diagram);
  const nodes = nodeIndex(slide);
  const boxes = boxesOn(slide).filter(({ w, h }) => w * h <= CARD.maxArea * slide.widthPx * slide.heightPx);
  const inRow = boxes.filter((card) => boxes.some((other) => other !== card && isBeside(other, card)));
  return inRow.flatMap((box) => {
    const textPx = textSizeOn(box, infos, nodes);
    return textPx ? [{ box, look: lookOf(nodes.get(box.id), box), textPx }] : [];
  });
}

/** The boxes of a page that can be seen and are at least as large as a card. */
export function boxesOn(slide: RenderSlide): NodeInfo[] {
  const { widthPx, heightPx } = slide;
  const nodes = nodeIndex(slide);
  return collectNodeInfos(slide).filter(({ id, locked, diagram, fill, strokeColor, w, h }) => {
    const node = nodes.get(id);
    const isBox = node?.type === "shape" && /rect$/i.test(node.presetGeometry ?? "");
    const isSeen = fill !== undefined || strokeColor !== undefined;
    return !locked && !diagram && isBox && isSeen && w >= CARD.minW * widthPx && h >= CARD.minH * heightPx;
  });
}

/** Undefined for a card whose fill has several colours. */
export function lookOf(node: RenderNode | undefined, { strokeColor, textColor }: NodeInfo): CardLook | undefined {
  if (!node || !isShapeNode(node) || (node.fill.kind !== "none" && node.fill.kind !== "solid")) return undefined;
  const stroke = node.stroke && strokeColor ? { color: strokeColor, width: node.stroke.widthPx } : undefined;
  return compact({ fill: solidColor(node), stroke, ink: textColor });
}

/** A shape's colour together with its transparency. */
export function solidColor(node: RenderNode | undefined): string | undefined {
  return node && isShapeNode(node) && node.fill.kind === "solid" ? node.fill.color.toUpperCase() : undefined;
}

function isBeside(one: PxRect, other: PxRect): boolean {
  const isLevel = Math.abs(one.y - other.y) <= SAME_PLACE_PX && Math.abs(one.h - other.h) <= SAME_PLACE_PX;
  return isLevel && (one.x >= other.x + other.w || other.x >= one.x + one.w);
}

/**
 * The text size of most letters on a card. A card with only a few words has a label or a figure on it, and doesn't
 * count.
 */
function textSizeOn(
  card: NodeInfo,
  infos: readonly NodeInfo[],
  nodes: ReturnType<typeof nodeIndex>,
): number | undefined {
  const texts = infos.filter((info) => isOnCard(info, card));
  const runs = texts.flatMap(({ id }) => {
    const node = nodes.get(id);
    return node && isShapeNode(node) ? (node.text?.lines ?? []).flatMap((line) => line.runs) : [];
  });
  const [longest] = tally(runs.map(({ fontSizePx, text }) => [fontSizePx, latinLength(text)]));
  return longest && longest[1] >= MIN_TEXT_LENGTH ? longest[0] : undefined;
}
