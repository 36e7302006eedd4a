/** Gives the cards that agents draw corners as round as those of the deck's own cards. */
import { depthFirst, fromNearest, median, nodeIndex } from "../../analysis/index.ts";
import { type OpRecord, targetOf } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { cardsOn } from "./deck-cards.ts";
import { boxOf } from "./sent-texts.ts";

/** In shares of the page: which shapes are cards. */
const CARD = { minW: 0.12, minH: 0.1, maxArea: 0.5 };
/** In shares of the page's width: the corner radius in a deck without cards. */
const USUAL_CORNER = 0.01;
/** In shares of the shorter side: the corner radius of a preset shape that isn't adjusted. */
const PRESET_CORNER = 1 / 6;
/** In shares of the shorter side. With rounder corners, a card looks like a button. */
const MAX_CORNER = 0.25;
/** The shorter side of a preset shape, in the units of its guides. */
const GUIDE_UNITS = 100_000;

/**
 * Adds ops that adjust the corners of drawn cards to the deck's radius. Preset shapes round their corners in
 * proportion: large boxes look like cushions, and low cards have sharper corners than the deck's own.
 */
export function inDeckCorners(ops: readonly OpRecord[], slides: readonly RenderSlide[], slideIndex: number) {
  const corner = fromNearest(slides, slideIndex, cornerInRow) ?? usualCorner(slides);
  const shaping: OpRecord[] = [];
  const shaped = ops.map((op, index) => {
    const box = op.op === "addElement" && op.kind === "roundRect" ? boxOf(op) : undefined;
    const side = box ? Math.min(box.w, box.h) : 0;
    const lacking = corner - side * PRESET_CORNER;
    const isAsRound = Math.abs(lacking) < 1 || (lacking > 0 && !(box && isCardSized(box, slides[0])));
    if (isAsRound || ops.some((other) => other.op === "setShapeAdjust")) return op;
    const clientRef = typeof op.clientRef === "string" ? op.clientRef : `card-${index}`;
    const adjust = { adj: Math.round(Math.min(MAX_CORNER, corner / side) * GUIDE_UNITS) };
    shaping.push({ op: "setShapeAdjust", target: { ...targetOf(op), el: `@${clientRef}` }, adjust });
    return { ...op, clientRef };
  });
  return { shaped, shaping };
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
