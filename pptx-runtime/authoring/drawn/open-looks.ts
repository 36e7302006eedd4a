/**
 * Completes the looks that agents left open. Shapes get the looks of the deck's cards, and text gets a colour that is
 * readable on its background.
 */
import { contrastRatio, luminance, mixColors } from "../../../ooxml/drawing/portable.ts";
import { compact } from "../../../shared/index.ts";
import { areaOf, centreInside, type HouseStyle, intersectionArea } from "../../analysis/index.ts";
import { LINE_KINDS } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { hexAlpha } from "../../render/portable.ts";
import type { DeckCards } from "./card-models.ts";
import type { CardLook } from "./deck-cards.ts";
import { type DeckNote, likeDeckNote } from "./deck-notes.ts";
import type { DeckPoints } from "./deck-points.ts";
import { boxesOf, boxOf, runsOf, textOf, withRunLooks } from "./sent-texts.ts";

export interface PageLook extends HouseStyle {
  /** The size of the deck's running text. */
  readonly bodyPx: number;
  /** The size of the text on the deck's cards. */
  readonly cardPx?: number | undefined;
  readonly cardLook?: CardLook | undefined;
  readonly cards?: DeckCards;
  readonly points?: DeckPoints | undefined;
  readonly note?: DeckNote | undefined;
  /**
   * Whether the page gets a background without a single known colour, such as a gradient. No contrast can be calculated
   * on it.
   */
  readonly isGroundUnknown?: boolean;
}

const READABLE = 4.5;
/** The contrast below which even a colour that the agent chose is replaced. */
const VISIBLE = 2;
/** The contrast that large type and lines need. */
const SEEN = 3;
/** How far a card's fill is mixed from the page's background toward the accent; on a dark page, toward white. */
const TINT = 0.12;
const DARK = 0.2;
/** The maximum size of a mark, relative to the page's shorter side. It is a shape with a single sign on it, or none. */
const MARK = 0.15;
const SIGN = /^(?:\p{L}|\P{L}{0,3})$/u;
/** The minimum share of an element that is on its card, since some extend slightly beyond the edge. */
const WHOLLY = 0.9;
/** The minimum size of a shape that is the background for everything on it, relative to the page. */
const SHEET = 0.5;
const NO_SHAPE = /^(?:textbox|freeform|line.*)$/;
const BOX = /rect$/i;
const STEP = /^(?:chevron|homePlate|.*Arrow)$/;
const [BLACK, WHITE] = ["#000000", "#FFFFFF"];

/** Completes the looks of one op. `below` are the ops drawn before it, and `above` those drawn after it. */
export function inOpenLooks(
  op: OpRecord,
  below: readonly OpRecord[],
  above: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
): OpRecord {
  if (op.op !== "addElement") return op;
  const noted = likeDeckNote(op, house.note, house.bodyPx);
  return inReadableColors(withGround(noted, below, above, house, page), below, house);
}

/**
 * Fills a shape that has neither fill nor outline. It would be invisible otherwise, and text boxes on it would have no
 * visible background.
 */
function withGround(
  op: OpRecord,
  below: readonly OpRecord[],
  above: readonly OpRecord[],
  house: PageLook,
  page: RenderSlide,
): OpRecord {
  const box = boxOf(op);
  if (NO_SHAPE.test(String(op.kind)) || !box) return op;
  const on = boxesOf(above).filter(([, its]) => centreInside(its, box) && areaOf(its) <= areaOf(box));
  const words = [op, ...on.map(([other]) => other)].map(({ paragraphs }) => textOf(paragraphs).trim()).join("");
  const isSmall = Math.max(box.w, box.h) <= MARK * Math.min(page.widthPx, page.heightPx);
  const isOpen = !op.fill && !op.stroke;
  if (isOpen && isSmall && SIGN.test(words)) {
    const paragraphs = Array.isArray(op.paragraphs) && op.paragraphs.map((one) => ({ align: "center", ...one }));
    return { ...op, fill: house.accent, ...(paragraphs && { paragraphs }) };
  }
  const { ink, ...look } = isOpen ? openLook(op, words, isLaidOnCard(op, below, page), house) : {};
  return withRunLooks({ ...op, ...look }, { color: ink });
}

/** Gives an icon for which the agent sent no colour the deck's strong one, since it would be invisible. */
export function inStrongColor(op: OpRecord, house: PageLook): OpRecord {
  return inReadableColors({ ...op, fill: house.accent }, [], house);
}

/** Tells whether an op draws a shape without a fill, an outline or an element that it copies. */
export function isInvisible({ op, kind, fill, stroke, copyOf }: OpRecord): boolean {
  return op === "addElement" && !NO_SHAPE.test(String(kind)) && !fill && !stroke && !copyOf;
}

/** Tells whether an op draws a step of a process, which has the shape of an arrow. */
export function isStep({ op, kind }: OpRecord): boolean {
  return op === "addElement" && STEP.test(String(kind));
}

/**
 * The looks of a shape for which the agent sent none. Text on a card needs no background of its own. Steps have the
 * deck's strong colour. Arrows and bars without text get a fill, because nothing else makes them visible.
 */
function openLook(op: OpRecord, words: string, isLaidOn: boolean, house: PageLook): CardLook {
  if (words && isLaidOn) return {};
  const isCard = words ? !isStep(op) : !isLaidOn && BOX.test(String(op.kind));
  return isCard ? lookOfCards(house) : { fill: house.accent };
}

/**
 * Tells whether a text is completely on a card. If it extends beyond the edge of a shape, such as a side column, it
 * needs a background of its own. A shape that covers most of the page isn't a card, but the background for cards.
 */
function isLaidOnCard(op: OpRecord, below: readonly OpRecord[], page: RenderSlide): boolean {
  const card = cardBelow(op, below);
  const [box, ground] = [boxOf(op), card && boxOf(card)];
  if (!box || !ground || isSheet(ground, page)) return false;
  return intersectionArea(box, ground) >= WHOLLY * areaOf(box);
}

export function isSheet(box: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return areaOf(box) > SHEET * widthPx * heightPx;
}

function lookOfCards({ cardLook, card, accent, paper, background }: PageLook): CardLook {
  const isSeen = (fill: string | undefined) => fill !== undefined && fill !== background;
  if (cardLook && (cardLook.stroke || isSeen(cardLook.fill))) return cardLook;
  if (isSeen(card?.fill)) return compact({ fill: card?.fill });
  return { fill: mixColors((luminance(paper) ?? 1) < DARK ? WHITE : accent, TINT, paper) };
}

/**
 * Gives text and lines without a colour one that stands out. Colours that the agent chose stay, unless they are hardly
 * visible.
 */
export function inReadableColors(op: OpRecord, below: readonly OpRecord[], house: PageLook): OpRecord {
  const ground = groundOf(op, below, house);
  const level = typeof ground === "string" ? luminance(ground) : undefined;
  if (level === undefined) return op;
  const standsOut = (color: string | undefined, least: number) =>
    color !== undefined && contrastRatio(color, level) >= least;
  // Black text has enough contrast on a medium blue, too, but white is usual there.
  const takesWhite = standsOut(WHITE, SEEN);
  const isRight = (color: string | undefined) =>
    standsOut(color, READABLE) && (!takesWhite || (luminance(color ?? "") ?? 0) > level);
  // Lines need more contrast than tinted shapes. White is stored as a theme colour, and so changes together with the
  // background under another theme.
  if (LINE_KINDS.has(String(op.kind))) return op.stroke || isRight(BLACK) ? op : { ...op, stroke: WHITE };
  const { color: own } = house.detail;
  const isOwnGround = ground === house.background && standsOut(own, SEEN);
  const ink = isOwnGround || isRight(own) ? own : takesWhite ? WHITE : isRight(house.ink) ? house.ink : BLACK;
  const runs = Array.isArray(op.paragraphs) ? op.paragraphs.flatMap(runsOf) : [];
  const isSeen = ({ color }: Record<string, unknown>) =>
    typeof color === "string" ? standsOut(color, VISIBLE) : ink === house.ink;
  if (!Array.isArray(op.paragraphs) || runs.every(isSeen)) return op;
  const paragraphs = op.paragraphs.map((paragraph) => ({
    ...paragraph,
    runs: runsOf(paragraph).map((run) => (isSeen(run) ? run : { ...run, color: ink })),
  }));
  return { ...op, paragraphs };
}

/** The colour behind an op's text. Undefined for a picture or a gradient. */
function groundOf(op: OpRecord, below: readonly OpRecord[], house: PageLook): unknown {
  const { background, paper, isBusy, isGroundUnknown } = house;
  const card = cardBelow(op, below);
  const behind = card ? card.fill : isGroundUnknown ? undefined : isBusy ? paper : background;
  if (typeof op.fill !== "string" || hexAlpha(op.fill) === 1) return op.fill ?? behind;
  return typeof behind === "string" ? mixColors(op.fill, hexAlpha(op.fill), behind) : undefined;
}

/** The shape that the agent drew as the background of an element. */
export function cardBelow(op: OpRecord, below: readonly OpRecord[]): OpRecord | undefined {
  const box = boxOf(op);
  return below.findLast((other) => {
    // A shape without a fill doesn't hide what is behind it.
    const isBare = !other.fill && (other.kind === "textbox" || other.stroke);
    const ground = isBare || other.op === "addChart" || other.op === "addTable" ? undefined : boxOf(other);
    return box !== undefined && ground !== undefined && centreInside(box, ground) && areaOf(box) <= areaOf(ground);
  });
}
