/**
 * Adapts the shapes that agents draw to the deck. They get the proportions and shadows of similar shapes on the page,
 * such as those of its arrows, and cards get corners that are as round as those of the deck's cards.
 */
import { compact, EMU_PER_PX } from "../../../shared/index.ts";
import { depthFirst, fromNearest, median, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderShadow, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { cardsOn } from "./deck-cards.ts";
import { boxOf } from "./sent-texts.ts";

/** The sizes of cards, relative to the page. */
const CARD = { minW: 0.12, minH: 0.1, maxArea: 0.5 };
/** The corner radius in a deck without cards, relative to the page's width. */
const USUAL_CORNER = 0.01;
/** The corner radius of a preset shape that isn't adjusted, relative to the shorter side. */
const PRESET_CORNER = 1 / 6;
/** The maximum corner radius, relative to the shorter side. With rounder corners, a card looks like a button. */
const MAX_CORNER = 0.25;
/**
 * The maximum difference between the shorter sides of two shapes whose guides are comparable, relative to the sides.
 */
const MAX_DIFFERENCE = 0.3;
/** The length of a step's point if it isn't adjusted, relative to the shorter side, and the longest, relative to its width. */
const PRESET_POINT = 0.5;
const POINT = 0.14;
/** The shorter side of a preset shape, in the units of its guides. */
const GUIDE_UNITS = 100_000;

/**
 * Adds ops that give drawn shapes the proportions and the shadow of a similar one on the page, and other cards the
 * corners of the deck's. Preset shapes round their corners in proportion: large boxes look like cushions, and low cards
 * have sharper corners than the deck's own.
 */
export function inDeckCorners(ops: readonly OpRecord[], slides: readonly RenderSlide[], slideIndex: number) {
  const corner = cornerNearby(slides, slideIndex) ?? usualCorner(slides);
  const cardCorners = (box: PxRect) => {
    const side = Math.min(box.w, box.h);
    const lacking = corner - side * PRESET_CORNER;
    const isAsRound = Math.abs(lacking) < 1 || (lacking > 0 && !isCardSized(box, slides[0]));
    return isAsRound ? undefined : { adj: Math.round(Math.min(MAX_CORNER, corner / side) * GUIDE_UNITS) };
  };
  const shaping: OpRecord[] = [];
  const shaped = ops.map((op, index) => {
    const box = op.op === "addElement" && !op.copyOf ? boxOf(op) : undefined;
    const peer = box && peerOf(String(op.kind), box, slides[slideIndex]);
    const own = box && (op.kind === "roundRect" ? cardCorners(box) : pointOf(String(op.kind), box));
    const adjust = peer ? peer.adjust : own;
    const isAdjusted = ops.some((other) => other.op === "setShapeAdjust");
    const shadow = ops.some((other) => other.op === "setEffects") ? undefined : peer?.shadow;
    const changes = [
      ...(adjust && !isAdjusted ? [{ op: "setShapeAdjust", adjust }] : []),
      ...(shadow ? [{ op: "setEffects", effects: { shadow: asSent(shadow, slides[slideIndex]) } }] : []),
    ];
    if (changes.length === 0) return op;
    const clientRef = typeof op.clientRef === "string" ? op.clientRef : `card-${index}`;
    shaping.push(...changes.map((change) => ({ ...change, target: { ...targetOf(op), el: `@${clientRef}` } })));
    return { ...op, clientRef };
  });
  return { shaped, shaping };
}

/** The point of a new step that leaves room for its words. Undefined if the usual one does, or for another shape. */
export function pointOf(kind: string, { w, h }: PxRect): { readonly adj: number } | undefined {
  const side = Math.min(w, h);
  const isLong = /^(?:chevron|homePlate)$/.test(kind) && PRESET_POINT * side > POINT * w;
  return isLong ? { adj: Math.round(((POINT * w) / side) * GUIDE_UNITS) } : undefined;
}

/** A shape of the same kind and about the same height on the page, such as another step of a process. */
function peerOf(kind: string, box: PxRect, page: RenderSlide | undefined) {
  const side = Math.min(box.w, box.h);
  return depthFirst(page?.nodes ?? [])
    .filter(isShapeNode)
    .find(
      ({ presetGeometry, decoration, box: { w, h } }) =>
        presetGeometry === kind && !decoration && Math.abs(Math.min(w, h) - side) <= MAX_DIFFERENCE * side,
    );
}

/** The fields of an op for a shadow like this one, with lengths in EMU. */
function asSent({ color, blurPx, distPx, dirDeg, inner }: RenderShadow, { scale = 1 }: Partial<RenderSlide> = {}) {
  const [blurRad, dist] = [blurPx, distPx].map((px) => Math.round((px * EMU_PER_PX) / scale));
  return compact({ color, blurRad, dist, dirDeg, inner });
}

/**
 * The corner radius of the nearest cards in a row. Cards with square corners only count if most pages with such rows
 * have them. Otherwise, they are probably texts with a fill, and no model for rounded cards.
 */
function cornerNearby(slides: readonly RenderSlide[], slideIndex: number): number | undefined {
  const corners = new Map(slides.map((slide) => [slide, cornerInRow(slide)]));
  const known = [...corners.values()].filter((corner) => corner !== undefined);
  const isRoundDeck = 2 * known.filter((corner) => corner > 0).length >= known.length;
  return fromNearest(slides, slideIndex, (slide) => {
    const corner = corners.get(slide);
    return isRoundDeck ? corner || undefined : corner;
  });
}

/** The corner radius of the cards that a page has in a row. Other boxes of the deck may have other corners. */
function cornerInRow(slide: RenderSlide): number | undefined {
  const nodes = nodeIndex(slide);
  return median(
    cardsOn(slide).flatMap(({ box }) => {
      const node = nodes.get(box.id);
      return node && isShapeNode(node) ? (node.cornerRadiusPx ?? 0) : [];
    }),
  );
}

function usualCorner(slides: readonly RenderSlide[]): number {
  const corners = slides.flatMap((slide) =>
    depthFirst(slide.nodes).flatMap((node) => {
      if (!isShapeNode(node) || node.decoration || node.placeholder) return [];
      if (node.fill.kind === "none" && !node.stroke) return [];
      return isCardSized(node.box, slide) && /rect$/i.test(node.presetGeometry ?? "") ? (node.cornerRadiusPx ?? 0) : [];
    }),
  );
  return median(corners) ?? USUAL_CORNER * (slides[0]?.widthPx ?? 0);
}

function isCardSized({ w, h }: PxRect, page: RenderSlide | undefined): boolean {
  const { widthPx = 0, heightPx = 0 } = page ?? {};
  return w >= CARD.minW * widthPx && h >= CARD.minH * heightPx && w * h <= CARD.maxArea * widthPx * heightPx;
}
