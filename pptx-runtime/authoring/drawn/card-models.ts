/** Analyses the parts of the deck's cards, so that new cards can be built like them. */
import { compact, maxOf, minOf, roundTo } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  centreInside,
  collectNodeInfos,
  hasText,
  intersectionArea,
  layoutOf,
  liesWithin,
  type NodeInfo,
  nodeIndex,
  rightOf,
  unionRect,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { placeholderOf } from "../habits/page-frame.ts";
import { alikeAmong, boxesOn, type CardLook, cardsOn, lookOf } from "./deck-cards.ts";
import { ANCHORS, ownInsets, type ParagraphLook, paragraphLooks } from "./peer-looks.ts";
import { boxesOf, paragraphsOf } from "./sent-texts.ts";

/**
 * The size of a strip, relative to the side of its card: the minimum length along this side, and the maximum width
 * across the card.
 */
const STRIP = { along: 0.95, across: 0.4 };
/** In px: the maximum distance between a strip and its card. */
const TOUCHING_PX = 2;
/** The factor by which a prominent figure is larger than the text around it. */
const DISPLAY = 1.3;

export interface CardWords {
  readonly looks: readonly ParagraphLook[];
  readonly bodyPr: { readonly anchor: string; readonly insets: Readonly<Record<"l" | "t" | "r" | "b", number>> };
}

/** A shape of a card. */
export interface CardPart {
  readonly box: PxRect;
  readonly kind: string;
  readonly look: CardLook;
  readonly words?: CardWords | undefined;
}

export interface CardModel {
  /** The whole card with its strips. */
  readonly box: PxRect;
  /** The shape behind all others. Its words include those of text boxes on it. */
  readonly base: CardPart;
  readonly strips: readonly CardPart[];
}

/** The deck's cards of each kind. They are from the nearest page that has any, in their order on this page. */
export interface DeckCards {
  /** Cards with a heading above their text. */
  readonly headed?: readonly CardModel[];
  /** Wide cards, one below the other, whose heading is beside their text. */
  readonly wide?: readonly CardModel[];
  /** Cards that show a large figure. */
  readonly figures?: readonly CardModel[];
  /** Boxes with uniform text, which doesn't show how a heading would look. */
  readonly plain?: readonly CardModel[];
}

/** `drawn` are the ops for the page. A card of the same size as a single one on the page is meant to be like that. */
export function deckCards(
  slides: readonly RenderSlide[],
  slideIndex: number,
  drawn: readonly OpRecord[] = [],
): DeckCards {
  const distance = (at: number) => Math.abs(at - slideIndex);
  const page = slides[slideIndex];
  let found: DeckCards = page && drawn.length > 0 ? likeSingleCards(drawn, page) : {};
  for (const [, slide] of [...slides.entries()].sort(([a], [b]) => distance(a) - distance(b))) {
    const cards = cardsOn(slide);
    const alike = alikeAmong(cards, ({ look }) => look);
    const models = (alike.length > 0 ? alike : cards).flatMap(({ box }) => modelOf(box, slide) ?? []);
    const ofKind = (kind: keyof DeckCards) => {
      const those = models
        .filter((model) => kindOf(model) === kind)
        .sort((a, b) => a.box.y - b.box.y || a.box.x - b.box.x);
      // One card may stand out by the colour of its strip.
      const usual = alikeAmong(those, ({ base, strips }) => [base, ...strips].map(({ look }) => look));
      return usual.length > 0 ? usual : those.length > 0 ? those : undefined;
    };
    const figures = ofKind("figures");
    const numbered = figures?.flatMap((model) => withoutNumber(model) ?? []) ?? [];
    const headed = ofKind("headed") ?? (numbered.length > 0 ? numbered : undefined);
    found = { ...compact({ headed, wide: ofKind("wide"), figures, plain: ofKind("plain") }), ...found };
    if (found.headed && found.figures) break;
  }
  return found;
}

function likeSingleCards(drawn: readonly OpRecord[], page: RenderSlide): DeckCards {
  const sent = boxesOf(drawn).filter(([{ op, paragraphs }]) => op === "addElement" && Array.isArray(paragraphs));
  const models = singleCards(page).filter((model) =>
    sent.some(([op, box]) => isSameSize(box, model.box) && paragraphsOf(op).length > 1 === hasHeading(model)),
  );
  const figures = models.filter((model) => kindOf(model) === "figures");
  const headed = models.flatMap((model) => (figures.includes(model) ? (withoutNumber(model) ?? []) : model));
  return { ...(figures.length > 0 && { figures }), ...(headed.length > 0 && { headed }) };
}

/** The cards of a page that have no likes there. Cards can't be on them. */
export function singleCards(page: RenderSlide): CardModel[] {
  const boxes = boxesOn(page);
  const nodes = nodeIndex(page);
  const isSingle = (box: NodeInfo) =>
    !placeholderOf(nodes.get(box.id)) &&
    box.rotation === 0 &&
    !boxes.some((other) => other !== box && (isSameSize(other, box) || liesWithin(other, box, TOUCHING_PX)));
  return boxes
    .filter(isSingle)
    .flatMap((box) => modelOf(box, page) ?? [])
    .filter(({ base, strips }) => [base, ...strips].some(({ words }) => words));
}

function isSameSize(one: PxRect, other: PxRect): boolean {
  return Math.abs(one.w - other.w) <= TOUCHING_PX && Math.abs(one.h - other.h) <= TOUCHING_PX;
}

/** Whether a card has more than one paragraph. */
export function hasHeading({ base, strips }: CardModel): boolean {
  return [base, ...strips].flatMap(({ words }) => words?.looks ?? []).length > 1;
}

function kindOf({ base, strips }: CardModel): keyof DeckCards {
  if (figureIn(base.words) >= 0) return "figures";
  if (strips.some(({ words, box }) => words && isAsHigh(box, base.box))) return "wide";
  const runs = [...strips, base].flatMap(({ words }) => words?.looks.map(({ run }) => run) ?? []);
  // A quote whose speaker is in bold below it has no heading.
  const isHeaded = runs[0]?.bold || !runs.some(({ bold }) => bold);
  return isHeaded && new Set(runs.map((run) => JSON.stringify(run))).size > 1 ? "headed" : "plain";
}

/** The model for a card without the number that this card has. Undefined if the number is the card's content. */
function withoutNumber({ base, ...card }: CardModel): CardModel | undefined {
  const { words } = base;
  const looks = words?.looks.filter((_, at) => at !== figureIn(words)) ?? [];
  const isHeaded = looks[0]?.run.bold && looks[1] && !looks[1].run.bold;
  if (!words || !isHeaded) return undefined;
  return { ...card, base: { ...base, words: { ...words, looks } } };
}

/**
 * The index of a prominent figure among a card's paragraphs, or -1. The first paragraph may be a heading, such as a
 * year, so it only counts if it is much larger than the others. A later one, such as a price, just has to look
 * different.
 */
export function figureIn(words: CardWords | undefined): number {
  const looks = words?.looks ?? [];
  const sizeOf = ({ run }: ParagraphLook) => run.fontSize ?? 0;
  const standsOut = (look: ParagraphLook, other: ParagraphLook, at: number) =>
    at === 0
      ? sizeOf(look) >= DISPLAY * sizeOf(other)
      : sizeOf(look) >= sizeOf(other) && JSON.stringify(look.run) !== JSON.stringify(other.run);
  return looks.findIndex(
    (look, at) => look.isFigure && looks.every((other) => other === look || standsOut(look, other, at)),
  );
}

/** Builds a model from a card. Its text leaves no room for pictures and numbers. */
function modelOf(card: NodeInfo, slide: RenderSlide): CardModel | undefined {
  const nodes = nodeIndex(slide);
  const partOf = (info: NodeInfo): CardPart | undefined => {
    const node = nodes.get(info.id);
    const look = lookOf(node, info);
    return look && node && isShapeNode(node) && node.presetGeometry
      ? { box: info, kind: node.presetGeometry, look }
      : undefined;
  };
  const base = partOf(card);
  if (!base) return undefined;
  const others = collectNodeInfos(slide).filter((info) => info.id !== card.id && !info.locked);
  const strips = others.filter((info) => isStripOf(info, card) && partOf(info)?.look.fill);
  // The heading may be a text box on a strip.
  const textsOf = (strip: NodeInfo) =>
    others.filter((info) => hasText(info) && (info === strip || (!info.fill && centreInside(info, strip))));
  const onStrips = strips.flatMap((strip) => [strip, ...textsOf(strip)]);
  const on = others.filter(
    (info) => !onStrips.includes(info) && areaOf(info) < areaOf(card) && centreInside(info, card),
  );
  const pictures = on.filter((info) => isPicture(info, card));
  const texts = [card, ...on].filter((info) => hasText(info) && !pictures.includes(info)).sort((a, b) => a.y - b.y);
  const words = wordsOn(card, texts, slide);
  const insets =
    words && pictures.length > 0 ? insetsWithout(pictures, { card, strips, texts }, words, slide) : undefined;
  return {
    box: unionRect([card, ...strips]) ?? card,
    base: { ...base, words: words && insets ? { ...words, bodyPr: { anchor: "t", insets } } : words },
    strips: strips.flatMap((info) => {
      const part = partOf(info);
      return part ? { ...part, words: wordsOn(info, textsOf(info), slide) } : [];
    }),
  };
}

/** Tells whether an element on a card, such as an icon or a number in a circle, won't be on new cards. */
function isPicture(info: NodeInfo, card: NodeInfo): boolean {
  return hasText(info) ? info.fill !== undefined && info.fill !== card.fill : info.type !== "group";
}

/**
 * The insets of a card's text if the card has no pictures. It then begins where these did. A picture at the upper edge is
 * left out together with its room, and the text keeps its distance from what was above it.
 */
function insetsWithout(
  pictures: readonly NodeInfo[],
  { card, strips, texts }: Readonly<{ card: NodeInfo; strips: readonly NodeInfo[]; texts: readonly NodeInfo[] }>,
  { bodyPr }: CardWords,
  slide: RenderSlide,
): CardWords["bodyPr"]["insets"] {
  const beside = strips.filter((strip) => isAsHigh(strip, card));
  const above = strips.filter((strip) => !beside.includes(strip) && strip.y <= card.y + TOUCHING_PX);
  const left = beside.filter(({ x }) => x <= card.x + TOUCHING_PX).map((strip) => rightOf(strip) - card.x);
  const right = beside.filter(({ x }) => x > card.x + TOUCHING_PX).map(({ x }) => rightOf(card) - x);
  const edge = { l: maxOf(left, 0), t: maxOf(above.map(bottomOf), card.y), r: maxOf(right, 0) };

  const words = texts.map((info) => topOfWords(info, slide));
  const start = minOf(words, bottomOf(card));
  const isAtEdge = ({ y }: PxRect) => y <= edge.t + TOUCHING_PX;
  const ends = pictures.filter(isAtEdge).map(bottomOf);
  const tops = pictures.filter((info) => !isAtEdge(info)).map(({ y }) => y);
  const isAboveText = (end: number) => end <= start;
  const gap = minOf(tops, start) - maxOf(ends.filter(isAboveText), edge.t);

  const side = Math.max(0, Math.min(bodyPr.insets.l - edge.l, bodyPr.insets.r - edge.r));
  const { t } = ownInsets({ insets: { l: 0, t: edge.t - card.y + gap, r: 0, b: 0 } }, nodeIndex(slide).get(card.id));
  return { l: edge.l + side, t: Math.max(0, t), r: edge.r + side, b: side };
}

function topOfWords(info: NodeInfo, slide: RenderSlide): number {
  const words = layoutOf(nodeIndex(slide).get(info.id));
  return info.y + (words?.insets.t ?? 0) + (words?.lines[0]?.top ?? 0);
}

/** Whether a strip is at the left or right side of its card, and not above or below its text. */
function isAsHigh(strip: PxRect, card: PxRect): boolean {
  return strip.h >= STRIP.along * card.h;
}

/** Tells whether a shape spans a side of a card, on it or right beside it. */
function isStripOf(info: NodeInfo, card: PxRect): boolean {
  const [w, h] = [card.w + 2 * TOUCHING_PX, card.h + 2 * TOUCHING_PX];
  const near = { x: card.x - TOUCHING_PX, y: card.y - TOUCHING_PX, w, h };
  if (info.type !== "shape" || intersectionArea(info, near) === 0) return false;
  const spans = (along: "w" | "h", across: "w" | "h") =>
    Math.abs(info[along] - card[along]) <= (1 - STRIP.along) * card[along] &&
    info[across] <= STRIP.across * card[across];
  return (
    (spans("w", "h") && Math.abs(info.x - card.x) <= TOUCHING_PX) ||
    (spans("h", "w") && Math.abs(info.y - card.y) <= TOUCHING_PX)
  );
}

/** The looks of the texts on a shape, as if all of them were the shape's own text. */
function wordsOn(shape: NodeInfo, texts: readonly NodeInfo[], slide: RenderSlide): CardWords | undefined {
  const nodes = nodeIndex(slide);
  const frames = texts.flatMap((info) => {
    const node = nodes.get(info.id);
    const words = layoutOf(node);
    const [first, last] = [words?.lines[0], words?.lines.at(-1)];
    if (!words || !first || !last) return [];
    const top = info.y + words.insets.t;
    const looks = paragraphLooks(words, slide);
    return { info, node, words, looks, top: top + first.top, bottom: top + last.top + last.height };
  });
  const [first, ...others] = frames;
  if (!first) return undefined;
  if (others.length === 0 && first.info.id === shape.id) {
    const bodyPr = { anchor: ANCHORS[first.words.anchor], insets: ownInsets(first.words, first.node) };
    return { looks: first.looks, bodyPr };
  }
  const spaced = frames.flatMap(({ looks: [look, ...more], top }, at) => {
    const above = frames[at - 1];
    const gap = above ? Math.max(0, top - above.bottom) : 0;
    const format = look && { ...look.format, spaceBeforePt: roundTo(gap / ptToPx(1, slide.scale), 1) };
    return look && format ? [{ ...look, format }, ...more] : [];
  });
  const lefts = frames.map(({ info, words }) => info.x + words.insets.l - shape.x);
  const rights = frames.map(({ info, words }) => rightOf(shape) - rightOf(info) + words.insets.r);
  const insets = {
    l: minOf(lefts, shape.w),
    t: first.top - shape.y,
    r: minOf(rights, shape.w),
    b: first.words.insets.b,
  };
  const { l, t, r, b } = ownInsets({ insets }, nodes.get(shape.id));
  const own = { l: Math.max(0, l), t: Math.max(0, t), r: Math.max(0, r), b: Math.max(0, b) };
  return { looks: spaced, bodyPr: { anchor: "t", insets: own } };
}
