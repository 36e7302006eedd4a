/**
 * Builds the cards that agents draw like the deck's own, even if these consist of several shapes. They have the same
 * strips, and each text looks like the corresponding one on the deck's cards.
 */
import { presetTextMargins } from "../../../ooxml/drawing/portable.ts";
import { compact, EMU_PER_PX, groupBy, isRecord, mapValues, sumOf } from "../../../shared/index.ts";
import { bottomOf, pxToEmu } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { emuBox } from "../node-ops.ts";
import { type CardModel, type CardPart, type CardWords, figureIn } from "./card-models.ts";
import { isOpen, sentCards } from "./card-texts.ts";
import { frameHeight, isFigure } from "./fitted-texts.ts";
import type { PageLook } from "./open-looks.ts";
import { isSameColor, type ParagraphLook } from "./peer-looks.ts";
import { besideBullets, boxOf, directionOf, paragraphsOf, runsOf, textOf, withBullets } from "./sent-texts.ts";

/** The text sizes to try until a card holds its text, relative to those of the deck. */
const SIZES = [1, 0.9, 0.8, 0.7];
/**
 * The factor by which an estimated height may exceed that of the card, since the deck's own texts may fill theirs
 * completely.
 */
const LEEWAY = 1.02;
/** The heights to try until a new card holds its text and is not too high, relative to those of the deck's cards. */
const HEIGHTS = [1, 1.2, 1.5, 2, 2.5, 3, 0.85, 0.7, 0.6, 0.5];
const TOUCHING_PX = 2;
/** The smallest length of a card with its heading beside the text, relative to that of the deck's own. */
const WIDE = 0.5;

export interface BuiltCard {
  /** The agent's op, which draws the card's background and the text on it. */
  readonly op: OpRecord;
  /** The card's strips, in pixels of the page. */
  readonly strips: readonly OpRecord[];
}

/**
 * Returns the cards among `ops` that can be built like the deck's. All cards of the same size get the same text size.
 * If all of the deck's cards show figures, cards without one only get the backgrounds and strips, and keep their text
 * as it was sent.
 */
export function likeDeckCards(
  ops: readonly OpRecord[],
  { cards: { headed, wide, figures, plain } = {} }: Pick<PageLook, "cards">,
  page: RenderSlide,
): Map<OpRecord, BuiltCard> {
  const sent = sentCards(ops, page);
  const open = [...sent.headed, ...sent.below].filter((op) => isOpen(op) && !op.stroke);
  const alike = groupBy(open, (op) => {
    const { w = 0, h = 0 } = boxOf(op) ?? {};
    return `${Math.round(w)} ${Math.round(h)} ${sent.below.includes(op)}`;
  });
  const isWide = (op: OpRecord) => wide?.[0] !== undefined && lengthOf(boxOf(op)) >= WIDE * lengthOf(wide[0].box);
  const belowHeadings = [...(headed ?? []), ...(plain ?? [])].flatMap((model) => withoutHeading(model) ?? []);
  return new Map(
    [...alike.values()].flatMap((group) => {
      const isBelow = group.some((op) => sent.below.includes(op));
      const fitting = group.every(hasFigure) && figures ? figures : group.every(isWide) && wide ? wide : headed;
      const own = isBelow ? belowHeadings : fitting;
      const built = (
        models: readonly CardModel[] = [],
        build: (model: CardModel, op: OpRecord) => BuiltCard | undefined,
      ) =>
        group.flatMap((op, at) => {
          // Cards that take turns only look meant if the deck has as many.
          const model = models[group.length > models.length ? 0 : at];
          const card = model && build(model, op);
          return card ? [[op, card] as const] : [];
        });
      const whole = SIZES.map((share) => built(own, (model, op) => builtLike(model, op, share, page)));
      return whole.find(({ length }) => length === group.length) ?? built(own ? [] : figures, onGroundLike);
    }),
  );
}

/**
 * The height of a new card that is built like the deck's: that of these, or another at which it holds its text. Undefined
 * if the deck has no such cards, or if the card would be higher than `most`.
 */
export function heightLikeDeckCards(
  op: OpRecord,
  width: number,
  most: number,
  { cards: { headed, figures } = {} }: Pick<PageLook, "cards">,
  page: RenderSlide,
): number | undefined {
  const [model] = (hasFigure(op) ? figures : undefined) ?? headed ?? [];
  const sized = (h: number): OpRecord => ({ ...op, offset: { x: 0, y: 0, cx: width, cy: h } });
  if (!model || sentCards([sized(1)], page).headed.length === 0) return undefined;
  const heights = HEIGHTS.map((by) => by * model.box.h).filter((h) => h <= most);
  return heights.find((h) => builtLike(model, sized(h), 1, page));
}

/**
 * The model for a card without a heading. Undefined if the model's heading isn't in a shape of its own above the text.
 */
function withoutHeading({ base, strips }: CardModel): CardModel | undefined {
  const isAbove = ({ box }: CardPart) => bottomOf(box) <= base.box.y + TOUCHING_PX;
  return strips.some(isAbove) ? { box: base.box, base, strips: [] } : undefined;
}

/** Tells the agent that the headings of its cards are in shapes of their own. */
export function headingNotice(cards: ReadonlyMap<OpRecord, BuiltCard>): string[] {
  const hasHeading = [...cards.values()].some(({ strips }) => strips.some(({ paragraphs }) => paragraphs));
  return hasHeading
    ? ["Your cards were built like the deck's own: their headings are on strips, which are shapes of their own."]
    : [];
}

/** A box's width relative to its height. */
function lengthOf({ w, h }: Pick<PxRect, "w" | "h"> = { w: 0, h: 1 }): number {
  return w / h;
}

function hasFigure({ paragraphs }: OpRecord): boolean {
  return Array.isArray(paragraphs) && paragraphs.some(showsFigure);
}

function showsFigure(paragraph: unknown): boolean {
  return isFigure(textOf([paragraph]));
}

/** Tells whether the agent has left the card's colour open, or has sent the deck's. */
function isInColor({ base }: CardModel, { fill }: OpRecord): boolean {
  return !fill || isSameColor(base.look.fill, fill);
}

/** The model in the shape that was sent. An agent that sends no colour leaves the shape open as well. */
function inSentShape(model: CardModel, { fill, kind }: OpRecord): CardModel {
  // A strip only fits the shape on which the deck has it.
  return fill && model.strips.length === 0 ? { ...model, base: { ...model.base, kind: String(kind) } } : model;
}

function onGroundLike(usual: CardModel, sent: OpRecord): BuiltCard | undefined {
  const model = inSentShape(usual, sent);
  const whole = boxOf(sent);
  if (!whole || !isInColor(model, sent)) return undefined;
  const draw = (part: CardPart) => shapeLike(part, inPlaceOf(part.box, model.box, whole));
  const strips = model.strips.filter(({ words }) => !words);
  const target = targetOf(sent);
  return {
    op: { ...sent, ...draw(model.base) },
    strips: strips.map((strip) => ({ op: "addElement", target, ...draw(strip) })),
  };
}

/** Undefined if the text doesn't fit. */
function builtLike(usual: CardModel, sent: OpRecord, share: number, page: RenderSlide): BuiltCard | undefined {
  // A figure that a card begins with isn't the heading above the deck's figures.
  const [first, ...others] = paragraphsOf(sent);
  const isFigureFirst = figureIn(usual.base.words) >= 0 && showsFigure(first) && !others.some(showsFigure);
  const model = inSentShape((isFigureFirst && withoutHeading(usual)) || usual, sent);
  const { base, strips } = model;
  const whole = boxOf(sent);
  if (!whole || !isInColor(model, sent)) return undefined;
  const headed = strips.find((strip) => strip.words);
  const said = withBullets(sent);
  const [heading, text] = headed
    ? [paragraphsOf(said).slice(0, 1), paragraphsOf(said).slice(1)]
    : [[], paragraphsOf(said)];
  const draw = (part: CardPart, paragraphs: readonly Record<string, unknown>[]) =>
    drawn(part, inPlaceOf(part.box, model.box, whole), paragraphs, share, page);
  const ground = draw(base, paragraphsOf(besideBullets({ ...said, paragraphs: text })));
  const bars = strips.flatMap((strip) =>
    strip === headed ? draw(strip, heading.map(withoutColor)) : strip.words ? [] : draw(strip, []),
  );
  if (!ground || bars.includes(undefined)) return undefined;
  const target = targetOf(sent);
  return {
    op: { ...sent, ...ground },
    strips: bars.flatMap((bar) => (bar ? { op: "addElement", target, ...bar } : [])),
  };
}

/** The colour of a heading was chosen for the background of the card, and may not suit a strip. */
function withoutColor(paragraph: Record<string, unknown>): Record<string, unknown> {
  return { ...paragraph, runs: runsOf(paragraph).map(({ color: _, ...run }) => run) };
}

function shapeLike({ kind, look: { ink: _, ...look } }: CardPart, { x, y, w, h }: PxRect) {
  return { kind, ...look, offset: mapValues({ x, y, cx: w, cy: h }, Math.round) };
}

/** The fields of an op that draws a part of a card. Undefined if it can't hold its text. */
function drawn(
  part: CardPart,
  box: PxRect,
  paragraphs: readonly Record<string, unknown>[],
  share: number,
  page: RenderSlide,
) {
  const shape = shapeLike(part, box);
  if (paragraphs.length === 0) return shape;
  const looks = part.words && looksFor(paragraphs, part.words);
  if (!part.words || !looks) return undefined;
  const { anchor, insets } = part.words.bodyPr;
  const dressed = looks.map((look, at) => inLook(paragraphs[at] ?? {}, look, share));
  const gaps = sumOf(looks.slice(1).map(({ format }) => ptToPx(format.spaceBeforePt, page.scale)));
  // Centred text can use the space at its sides without looking different.
  const isCentred = looks.every(({ format }) => format.align === "center");
  // The outline of a rounded box adds margins of its own.
  const outline = presetTextMargins(part.kind, box) ?? { l: 0, t: 0, r: 0, b: 0 };
  const fitting = [insets, ...(isCentred ? [{ ...insets, l: 0, r: 0 }] : [])].find(({ l, t, r, b }) => {
    const width = box.w - l - r - outline.l - outline.r;
    const height = frameHeight({ op: "addElement", paragraphs: dressed }, width, 0) + gaps;
    return height + (anchor === "ctr" ? 0 : t + b + outline.t) <= LEEWAY * box.h;
  });
  return fitting && { ...shape, bodyPr: { anchor, insets: fitting }, paragraphs: dressed };
}

/**
 * The looks of the corresponding paragraphs on another card: its figure, the paragraphs above it, and those below. On a
 * card without a figure, a number above the heading gets the looks of the heading.
 */
function looksFor(paragraphs: readonly unknown[], words: CardWords): ParagraphLook[] | undefined {
  const { looks } = words;
  const [at, sentAt] = [figureIn(words), paragraphs.findIndex(showsFigure)];
  const others = looks.filter((_, index) => index !== at);
  const nth = (from: readonly ParagraphLook[], index: number) => from[Math.min(index, from.length - 1)];
  const found = paragraphs.map((_, index) => {
    if (at < 0 || sentAt < 0) return nth(looks, sentAt === 0 && paragraphs.length > 2 ? Math.max(0, index - 1) : index);
    if (index === sentAt) return looks[at];
    return index < sentAt
      ? nth(at > 0 ? looks.slice(0, at) : others, index)
      : nth(at < looks.length - 1 ? looks.slice(at + 1) : others, index - sentAt - 1);
  });
  const looksOfAll = found.flatMap((look) => look ?? []);
  return looksOfAll.length === paragraphs.length ? looksOfAll : undefined;
}

function inLook(paragraph: Record<string, unknown>, look: ParagraphLook, share: number): Record<string, unknown> {
  const { format, point, run, isRightToLeft } = look;
  const { align, ...spacing } = format;
  const runs = runsOf(paragraph);
  // A paragraph that is bold as a whole was only meant to be a heading, whose looks are the deck's.
  const isHeading = runs.every(({ bold }) => bold);
  const given = compact({ ...run, fontSize: undefined });
  return {
    ...spacing,
    ...point,
    ...directionOf([paragraph]),
    ...(align !== "left" && !(isRightToLeft && align === "right") && { align }),
    ...paragraph,
    runs: runs.map((each) => ({
      ...given,
      ...each,
      ...(isHeading && { bold: run.bold === true }),
      fontSize: share < 1 ? Math.round(share * (run.fontSize ?? 0)) : run.fontSize,
    })),
  };
}

/**
 * The position of a card's part on a card of another size. The part keeps its distance from the edges, and strips keep
 * their width.
 */
function inPlaceOf(part: PxRect, from: PxRect, to: PxRect): PxRect {
  const along = (side: "x" | "y", length: "w" | "h") => {
    const before = part[side] - from[side];
    const after = from[length] - before - part[length];
    if (2 * part[length] > from[length]) return [to[side] + before, to[length] - before - after] as const;
    return [after < before ? to[side] + to[length] - after - part[length] : to[side] + before, part[length]] as const;
  };
  const [[x, w], [y, h]] = [along("x", "w"), along("y", "h")];
  return { x, y, w, h };
}

/** Converts a strip's lengths to those of the engine. */
export function inEngineUnits(op: OpRecord, page: RenderSlide): OpRecord {
  const emu = (px: unknown) => pxToEmu(Number(px), EMU_PER_PX / page.scale);
  const { stroke, bodyPr, paragraphs } = op;
  const box = boxOf(op);
  return {
    ...op,
    ...(box && { offset: emuBox(page, box) }),
    ...(isRecord(stroke) && { stroke: { color: stroke.color, widthEmu: emu(stroke.width) } }),
    ...(isRecord(bodyPr) &&
      isRecord(bodyPr.insets) && { bodyPr: { ...bodyPr, insets: mapValues(bodyPr.insets, emu) } }),
    ...(Array.isArray(paragraphs) && {
      paragraphs: paragraphs.map((paragraph) => ({
        ...paragraph,
        runs: runsOf(paragraph).map((run) => ({ ...run, fontSize: Number(run.fontSize) / ptToPx(1, page.scale) })),
      })),
    }),
  };
}
