/** Paints a slide whose elements are in the middle of their animations. */
import {
  type Context2D as Context,
  drawLayer,
  enterNodeFrame,
  inflated,
  isMirrored,
  paintBackground,
  paintLayer,
  paintNode,
  paintParagraph,
  paragraphsOf,
  textBounds,
} from "../../../../pptx-runtime/paint/index.ts";
import type { PxRect, RenderNode, RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { pageSurface, requireContext } from "../../drawing/index.ts";
import { boundsOfFrames, isShape } from "../../editor/index.ts";
import { type AnimationState, REST } from "./effects.ts";
import { type AnimationStates, targetKey } from "./timeline.ts";

type Paint = (ctx: Context) => void;

/** How far outlines, shadows and overflowing text may reach beyond a box. */
const BLEED_PX = 4;
/** How much room a translucent shape's layer has for a shadow, a glow or an arrowhead. */
const EFFECT_REACH_PX = 40;

/** The size of a canvas with the slide's proportions. */
export function pixelsOf({ widthPx, heightPx }: RenderSlide, pixelWidth: number) {
  return {
    width: Math.max(Math.round(pixelWidth), 1),
    height: Math.max(Math.round((pixelWidth * heightPx) / widthPx), 1),
  };
}

/** Makes a canvas, `pixelWidth` wide, on which `paint` draws in the slide's pixels. */
export function slidePicture(slide: RenderSlide, pixelWidth: number, paint: Paint): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement("canvas"), pixelsOf(slide, pixelWidth));
  const ctx = requireContext(canvas.getContext("2d"));
  ctx.scale(canvas.width / slide.widthPx, canvas.height / slide.heightPx);
  paint(ctx);
  return canvas;
}

/** Paints an animated slide frame by frame. What lies below the lowest animated element is painted only once. */
export function animatedSlidePainter(slide: RenderSlide, animatedIds: ReadonlySet<string>, pixelWidth: number) {
  const lowest = slide.nodes.findIndex((node) => holdsAny(node, animatedIds));
  const still = lowest < 0 ? slide.nodes : slide.nodes.slice(0, lowest);
  const backdrop = slidePicture(slide, pixelWidth, (ctx) => {
    paintBackground(pageSurface(ctx), slide);
    for (const node of still) paintNode(pageSurface(ctx), node);
  });
  const layers: KeptLayers = new Map();
  return {
    paint: (ctx: Context, states: AnimationStates) => {
      ctx.drawImage(backdrop, 0, 0, slide.widthPx, slide.heightPx);
      for (const node of slide.nodes.slice(still.length)) paintAnimatedNode(ctx, slide, node, states, layers);
    },
    /** Paints the layer of an element that will be translucent in these states, before a frame needs it. */
    prepare: (sourceId: string, states: AnimationStates) => {
      const node = slide.nodes.find((candidate) => !candidate.decoration && candidate.sourceId === sourceId);
      const opacity = states.get(sourceId)?.opacity ?? 1;
      if (node && opacity < 1) paintAnimatedNode(unseenContext(slide, pixelWidth), slide, node, states, layers);
    },
  };
}

/**
 * A tiny context with the scale of a frame that is `pixelWidth` wide. Painting there prepares the layers for that
 * frame.
 */
export function unseenContext(slide: RenderSlide, pixelWidth: number): CanvasRenderingContext2D {
  const { width, height } = pixelsOf(slide, pixelWidth);
  const ctx = requireContext(document.createElement("canvas").getContext("2d"));
  ctx.scale(width / slide.widthPx, height / slide.heightPx);
  return ctx;
}

function holdsAny(node: RenderNode, ids: ReadonlySet<string>): boolean {
  if (node.decoration) return false;
  return ids.has(node.sourceId) || (node.type === "group" && node.children.some((child) => holdsAny(child, ids)));
}

/** The slide or group that contains a node: its top edge, and whether it is mirrored. */
interface Around {
  readonly y: number;
  readonly inMirror: boolean;
}

const ON_SLIDE: Around = { y: 0, inMirror: false };

export function paintAnimatedNode(
  ctx: Context,
  slide: RenderSlide,
  node: RenderNode,
  states: AnimationStates,
  layers?: KeptLayers,
  { y, inMirror }: Around = ON_SLIDE,
): void {
  const stateOf = ({ sourceId }: RenderNode, paragraph?: number) =>
    node.decoration ? undefined : states.get(targetKey(sourceId, paragraph));
  const bounds = boundsOfFrames([node.box]) ?? node.box;
  const paragraphs = isShape(node) && node.text ? paragraphsOf(node.text) : [];
  const isWhole = node.type !== "group" && !paragraphs.some((_, index) => stateOf(node, index));
  const keep = isWhole && layers ? keeperOf(layers, node) : undefined;
  const place = { bounds, reach: reachOf(node), fall: slide.heightPx - y - bounds.y, keep };
  inState(ctx, stateOf(node) ?? REST, place, (target) => {
    if (node.type === "group" && !node.decoration) {
      const around = { y: y + node.box.y, inMirror: isMirrored(node.box, inMirror) };
      enterNodeFrame(target, node.box);
      for (const member of node.children) paintAnimatedNode(target, slide, member, states, layers, around);
      return;
    }
    paintNode(pageSurface(target), node, { inMirror, showsParagraph: (shape, index) => !stateOf(shape, index) });
    if (!isShape(node) || !node.text) return;
    enterNodeFrame(target, node.box);
    for (const [index, lines] of paragraphs.entries()) {
      const state = stateOf(node, index);
      const area = state && textBounds(node.text, lines);
      if (!state || !area) continue;
      const fall = slide.heightPx - node.box.y - area.y;
      const own = { bounds: area, reach: inflated(area, EFFECT_REACH_PX), fall };
      inState(target, state, own, (inner) => paintParagraph(pageSurface(inner), node, index, inMirror));
    }
  });
}

interface Place {
  readonly bounds: PxRect;
  readonly reach: PxRect;
  /** The distance to just below the slide. */
  readonly fall: number;
  readonly keep?: Keep | undefined;
}

type Layer = ReturnType<typeof paintLayer>;
type Keep = (matrix: string, make: () => Layer) => Layer;
/**
 * The layers of translucent elements. An element that only fades is painted once, since making a layer takes longer
 * than a frame may.
 */
type KeptLayers = Map<RenderNode, { readonly matrix: string; readonly layer: Layer }>;

function keeperOf(layers: KeptLayers, node: RenderNode): Keep {
  return (matrix, make) => {
    const known = layers.get(node);
    if (known?.matrix === matrix) return known.layer;
    const layer = make();
    layers.set(node, { matrix, layer });
    return layer;
  };
}

function inState(ctx: Context, state: AnimationState, { bounds, reach, fall, keep }: Place, paint: Paint): void {
  if (state.hidden) return;
  const { x, y, w, h } = bounds;
  ctx.save();
  ctx.translate(x + w / 2 + state.dx, y + h / 2 + state.dy + state.sunk * fall);
  ctx.rotate(state.rotationDeg * RADIANS_PER_DEGREE);
  ctx.scale(state.scaleX, state.scaleY);
  ctx.translate(-x - w / 2, -y - h / 2);
  if (state.reveal) {
    const [top, bottom] = state.reveal;
    const span = h + 2 * BLEED_PX;
    ctx.beginPath();
    ctx.rect(x - w - BLEED_PX, y - BLEED_PX, 3 * w + 2 * BLEED_PX, top * span);
    ctx.rect(x - w - BLEED_PX, y + h + BLEED_PX - bottom * span, 3 * w + 2 * BLEED_PX, bottom * span);
    ctx.clip();
  }
  withOpacity(ctx, state.opacity, reach, paint, keep);
  ctx.restore();
}

/** The area that a node may paint on, in its parent's frame. */
export function reachOf(node: RenderNode): PxRect {
  const { w, h } = node.box;
  const text = isShape(node) && node.text ? textBounds(node.text) : undefined;
  const overflow = text ? Math.max(0, -text.x, -text.y, text.x + text.w - w, text.y + text.h - h) : 0;
  const mirrorImage = "reflection" in node && node.reflection ? h : 0;
  return inflated(boundsOfFrames([node.box]) ?? node.box, EFFECT_REACH_PX + overflow + mirrorImage);
}

/**
 * Paints translucently by way of a layer, so that a shape's fill doesn't shine through its text. The layer is no larger
 * than `reach`.
 */
function withOpacity(ctx: Context, opacity: number, reach: PxRect, paint: Paint, keep?: Keep): void {
  if (opacity <= 0) return;
  ctx.save();
  if (opacity >= 1) paint(ctx);
  else {
    const make = () => paintLayer(pageSurface(ctx), reach, (surface) => paint(surface.ctx));
    const { a, b, c, d, e, f } = ctx.getTransform();
    const layer = keep ? keep([a, b, c, d, e, f].join(), make) : make();
    ctx.globalAlpha = opacity;
    if (layer) drawLayer(ctx, layer);
  }
  ctx.restore();
}
