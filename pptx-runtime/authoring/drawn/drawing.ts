/**
 * Prepares what agents draw on a page beside its title and running text. Elements stay as they were sent, with two
 * exceptions: looks that were left open become the deck's, and whatever would be lost, cut off or covered is corrected
 * and reported.
 */
import { contrastRatio, luminance } from "../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../shared/index.ts";
import { bottomOf, houseStyle, type TemplateLook } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { deckCards } from "./card-models.ts";
import { withCardTexts } from "./card-texts.ts";
import { cardTextPx, nearestCardLook } from "./deck-cards.ts";
import { inDeckChart } from "./deck-charts.ts";
import { deckNote, isOpenNote } from "./deck-notes.ts";
import { deckPoints, inDeckPoints } from "./deck-points.ts";
import { inDeckTable } from "./deck-tables.ts";
import { fittedTexts } from "./fitted-texts.ts";
import { movedIntoRoom, type Room } from "./in-room.ts";
import { type BuiltCard, headingNotice, inEngineUnits, likeDeckCards } from "./like-cards.ts";
import { inOpenLooks, isStep, type PageLook } from "./open-looks.ts";
import { besideBullets, runsOf, textOf, withBullets, withRunLooks } from "./sent-texts.ts";

const READABLE = 4.5;
/** The maximum default size of text below the title, relative to that of the title. */
const MAX_SHARE_OF_TITLE = 0.8;
/**
 * The size below which text is enlarged: `ofBody` in shares of the running text's size, but at least `ofPage` and at
 * most `easy`, which are shares of the page's shorter side.
 */
const MIN_TEXT = { ofPage: 1 / 45, ofBody: 0.6, easy: 1 / 36 };

interface DeckLook extends TemplateLook {
  readonly slides: readonly RenderSlide[];
}

interface PageToFill extends Room {
  /** The page from which the new page gets its size and scale. */
  readonly page: RenderSlide;
  readonly slideIndex: number;
  /** The texts that the page already has. */
  readonly texts?: readonly string[];
  readonly titlePx?: number | undefined;
}

/** The deck's looks around a page. `ops` may give the page another background, to which the colours then adapt. */
export function pageLook(deck: DeckLook, slideIndex: number, ops: readonly OpRecord[]): PageLook {
  const style = houseStyle(deck.slides, slideIndex, deck);
  const house = {
    ...style,
    bodyPx: ptToPx(style.bodyPt, deck.slides[slideIndex]?.scale ?? 1),
    cardPx: cardTextPx(deck.slides),
    cardLook: nearestCardLook(deck.slides, slideIndex),
    cards: deckCards(deck.slides, slideIndex, ops),
    points: deckPoints(deck.slides, slideIndex),
    note: deckNote(deck.slides, slideIndex, deck.fonts?.flat() ?? []),
  };
  const ground = ops.findLast(({ op, kind }) => op === "setBackground" && kind !== "graphics" && kind !== "reset");
  if (!ground) return house;
  const { color, kind } = ground;
  if (kind !== "solid" || typeof color !== "string" || luminance(color) === undefined)
    return { ...house, isGroundUnknown: true };
  const level = luminance(color) ?? 1;
  const ink =
    [house.detail.color, "#FFFFFF"].find((each) => each && contrastRatio(each, level) >= READABLE) ?? "#000000";
  const { card: _card, cardLook: _look, cards: _cards, ...rest } = house;
  const table = { ...house.table, body: { fill: color, text: ink } };
  return { ...rest, background: color, paper: color, isBusy: false, detail: { ...house.detail, color: ink }, table };
}

/**
 * The deck's looks for a page that begins as an empty one of its layout, whose background may differ from its
 * neighbours'.
 */
export function lookOfEmpty(
  deck: DeckLook,
  slideIndex: number,
  empty: RenderSlide,
  ops: readonly OpRecord[],
): PageLook {
  const page = { ...empty, nodes: empty.nodes.filter(({ decoration }) => decoration) };
  return pageLook({ ...deck, slides: deck.slides.toSpliced(slideIndex, 0, page) }, slideIndex, ops);
}

/**
 * Restyles the ops in `drawn`, a part of `ops`. `free` are those among them that hold neither the page's title nor its
 * running text, and may move.
 */
export function inDeckStyle(
  { ops, drawn, free }: Record<"ops" | "drawn" | "free", readonly OpRecord[]>,
  house: PageLook,
  { page, slideIndex, texts = [], titlePx = Number.POSITIVE_INFINITY, ...room }: PageToFill,
) {
  const moved = movedIntoRoom(free, room, page);
  const sizes = textSizes(house, page, titlePx);
  const inPlace = (op: OpRecord) => moved.get(op) ?? op;
  const likeCards = likeDeckCards(drawn.map(inPlace), house, page);
  const onGround = (op: OpRecord) => likeCards.get(inPlace(op))?.op ?? inPlace(op);
  const cards = withCardTexts(drawn.map(onGround), house, page, runningPx(house, titlePx));
  const placed = (op: OpRecord) => cards.get(onGround(op)) ?? onGround(op);
  const looks = new Map<OpRecord, OpRecord>();
  for (const [at, op] of ops.entries()) {
    if (!drawn.includes(op)) continue;
    const below = ops.slice(0, at).map((other) => looks.get(other) ?? other);
    const dressed = inOpenLooks(placed(op), below, ops.slice(at + 1).map(placed), house, page);
    looks.set(op, besideBullets(withBullets(dressed)));
  }
  const colorOf = ({ color }: Record<string, unknown>) => color;
  const colorsOf = ({ paragraphs }: OpRecord) =>
    (Array.isArray(paragraphs) ? paragraphs : []).flatMap(runsOf).map(colorOf);
  const recolored = drawn.flatMap((op) => {
    const now = colorsOf(looks.get(op) ?? op);
    return colorsOf(op).some((color, run) => color && color !== now[run]) ? ops.indexOf(op) : [];
  });
  const { sized, notices } = fittedTexts(
    // Texts that look like the deck's own cards or notes keep their sizes.
    drawn.flatMap((op) => (likeCards.get(inPlace(op))?.op.bodyPr || isOpenNote(op) ? [] : (looks.get(op) ?? op))),
    { ...sizes, bottom: bottomOf(room.area) },
    page,
  );
  const asDrawn = (op: OpRecord): OpRecord => {
    const look = looks.get(op) ?? placed(op);
    return inDeckPoints(sized.get(look) ?? look, house.points, page);
  };
  if (moved.size > 0)
    notices.unshift("What you drew left the deck's place for content, and was moved there, with what belongs to it.");
  notices.push(
    ...headingNotice(likeCards),
    ...recolored.map((at) => `ops[${at}] had text that couldn't be seen on its ground, and got another colour.`),
  );
  /**
   * Returns an op in its final looks. On a busy page, a chart also gets a card, which is drawn before everything else.
   */
  const asBlock = (op: OpRecord) => {
    const index = ops.indexOf(op);
    const below = ops.slice(0, index).map(asDrawn);
    const said = [...texts, ...ops.map(({ paragraphs }) => textOf(paragraphs))];
    const table = inDeckTable(asDrawn(op), house, page);
    const { chart, ...beside } = inDeckChart(table, below, house, page, slideIndex, said);
    if (beside.cards.length > 0)
      notices.push(`ops[${index}] got a card to stand on, since the page is busy behind it.`);
    if (beside.captions.length > 0)
      notices.push(
        `ops[${index}] got its series's name above it, since a single series has no legend to tell its unit.`,
      );
    return {
      block: chart,
      ...beside,
      captions: [...beside.captions, ...stripsOf(likeCards.get(inPlace(op)), house, page)],
    };
  };
  return { asDrawn, asBlock, notices };
}

/** The ops that draw a card's strips, in the engine's units. */
export function stripsOf(card: BuiltCard | undefined, { font }: PageLook, page: RenderSlide): OpRecord[] {
  return (card?.strips ?? []).map((strip) => inEngineUnits(inFont(strip, font), page));
}

function runningPx({ bodyPx }: PageLook, titlePx: number): number {
  return Math.min(bodyPx, MAX_SHARE_OF_TITLE * titlePx);
}

function textSizes(house: PageLook, { widthPx, heightPx }: RenderSlide, titlePx: number) {
  const side = Math.min(widthPx, heightPx);
  return {
    usualPx: house.cardPx ?? runningPx(house, titlePx),
    minPx: clamp(MIN_TEXT.ofBody * house.bodyPx, MIN_TEXT.ofPage * side, MIN_TEXT.easy * side),
  };
}

/** Gives the text of a shape the size that it would have among others, unless it was sent with one. */
export function inCardSize(op: OpRecord, house: PageLook, page: RenderSlide): OpRecord {
  const runs = Array.isArray(op.paragraphs) ? op.paragraphs.flatMap(runsOf) : [];
  if (op.kind === "textbox" || runs.some(({ fontSize }) => fontSize)) return op;
  const { usualPx, minPx } = textSizes(house, page, Number.POSITIVE_INFINITY);
  // The few words on a step are larger than the text on cards.
  const sizes = {
    usualPx: isStep(op) ? Math.max(usualPx, house.bodyPx) : usualPx,
    minPx,
    bottom: page.heightPx,
  };
  return fittedTexts([op], sizes, page).sized.get(op) ?? op;
}

/** Adds the deck's font and text colour to an op, unless it has its own. */
export function inFont(op: OpRecord, fontFamily: string | undefined, color?: string): OpRecord {
  if (op.op === "addChart" && fontFamily) return { textFont: fontFamily, ...op };
  return op.op === "addElement" ? withRunLooks(op, { fontFamily, color }) : op;
}
