import type { SlidesResult, TransitionKind } from "../../../pptx-runtime/contract/index.ts";
import { paintBackground, paintLayer } from "../../../pptx-runtime/paint/index.ts";
import type { RenderBox, RenderNode, RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { getOrCreate, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import {
  type AnimationStates,
  paintAnimatedNode,
  REST,
  reachOf,
  slidePicture,
  staysInPlace,
} from "../animations/index.ts";
import { pageSurface } from "../drawing/index.ts";
import { LOOKS, randomLook } from "./looks.ts";

/** A slide at one moment of its animations. Its pictures and fonts have been loaded. */
export interface Side {
  readonly slide: RenderSlide;
  readonly states: AnimationStates;
  readonly shapeKeys: ShapeKeys;
}

export interface Passage {
  readonly kind: Exclude<TransitionKind, "none">;
  /** The slide before. Without one, the transition begins with black. */
  readonly from: Side | undefined;
  readonly to: Side;
  /** Decides which transition a random one is. */
  readonly seed: number;
}

type Paint = (ctx: CanvasRenderingContext2D, progress: number) => void;

interface TransitionPainter {
  readonly paint: Paint;
  /** Prepares what `paint` needs, in short pieces. Each gets a context with the frame's scale. */
  readonly ahead: readonly ((ctx: CanvasRenderingContext2D) => unknown)[];
}

export function transitionPainter({ kind, from, to, seed }: Passage, pixelWidth: number): TransitionPainter {
  if (kind === "morph" && from) return morphPainter(from, to, pixelWidth);
  const look = kind === "random" ? randomLook(seed) : LOOKS[kind === "morph" ? "fade" : kind];
  const { widthPx: w, heightPx: h } = to.slide;
  const black = slidePicture(to.slide, 16, (ctx) => ctx.fillRect(0, 0, w, h));
  const before = () => (from ? pictureOf(from, pixelWidth) : black);
  const after = () => pictureOf(to, pixelWidth);
  const paint: Paint = (ctx, p) => {
    const placing =
      (picture: HTMLCanvasElement) =>
      (x = 0, y = 0) =>
        ctx.drawImage(picture, x, y, w, h);
    look({ ctx, w, h, p, from: placing(before()), to: placing(after()) });
  };
  return { paint, ahead: [before, after, (ctx) => paint(ctx, 0.5)] };
}

const pictures = new WeakMap<Side, { readonly pixelWidth: number; readonly picture: HTMLCanvasElement }>();

/** The picture of a side. It is stored, so that it can be painted ahead of its turn. */
export function pictureOf(side: Side, pixelWidth: number): HTMLCanvasElement {
  const known = pictures.get(side);
  if (known?.pixelWidth === pixelWidth) return known.picture;
  const picture = paintSide(side, pixelWidth, side.slide.nodes);
  pictures.set(side, { pixelWidth, picture });
  return picture;
}

function paintSide({ slide, states }: Side, pixelWidth: number, nodes: readonly RenderNode[]): HTMLCanvasElement {
  return slidePicture(slide, pixelWidth, (ctx) => {
    paintBackground(pageSurface(ctx), slide);
    for (const node of nodes) paintAnimatedNode(ctx, slide, node, states);
  });
}

/**
 * Paints a morph: paired shapes move from one frame to the other while the new look covers the old, and all others
 * fade.
 */
function morphPainter(from: Side, to: Side, pixelWidth: number): TransitionPainter {
  const { fromOf, leaving } = matchMorphShapes(from.slide, to.slide, from.shapeKeys, to.shapeKeys);
  const arriving = to.slide.nodes.filter(({ decoration }) => !decoration);
  const backdrops = new Map<Side, HTMLCanvasElement>();
  const backdropOf = (side: Side) =>
    getOrCreate(backdrops, side, () =>
      paintSide(
        side,
        pixelWidth,
        side.slide.nodes.filter((node) => node.decoration),
      ),
    );
  const isOneBackdrop = backdropLook(from.slide) === backdropLook(to.slide);
  const { widthPx: w, heightPx: h } = to.slide;
  // Each shape is painted once; a frame only places the pictures.
  const layers = new Map<RenderNode, { layer: ReturnType<typeof paintLayer> }>();
  const layerOf = (ctx: CanvasRenderingContext2D, { slide, states }: Side, node: RenderNode) =>
    getOrCreate(layers, node, () => {
      // An animation may have moved the shape anywhere on the slide.
      const reach = staysInPlace(states.get(node.sourceId) ?? REST) ? reachOf(node) : { x: 0, y: 0, w, h };
      return { layer: paintLayer(pageSurface(ctx), reach, (own) => paintAnimatedNode(own.ctx, slide, node, states)) };
    }).layer;
  const paint: Paint = (ctx, p) => {
    const fromDevice = ctx.getTransform().inverse();
    const place = (side: Side, node: RenderNode, opacity: number, frame = node.box) => {
      const layer = layerOf(ctx, side, node);
      if (!layer || opacity <= 0) return;
      ctx.save();
      carry(ctx, node.box, frame);
      ctx.setTransform(alignToPixels(ctx.getTransform().multiply(fromDevice)));
      ctx.globalAlpha = opacity;
      ctx.drawImage(layer.canvas, layer.area.x, layer.area.y, layer.area.w, layer.area.h);
      ctx.restore();
    };
    ctx.drawImage(backdropOf(from), 0, 0, w, h);
    if (!isOneBackdrop) {
      ctx.globalAlpha = p;
      ctx.drawImage(backdropOf(to), 0, 0, w, h);
      ctx.globalAlpha = 1;
    }
    for (const node of leaving) place(from, node, 1 - p);
    for (const node of arriving) {
      const partner = fromOf.get(node.sourceId);
      const frame = partner && between(partner.box, node.box, p);
      if (partner) place(from, partner, Math.min(2 - 2 * p, 1), frame);
      place(to, node, partner ? Math.min(2 * p, 1) : p, frame);
    }
  };
  const ofSide = (side: Side, nodes: readonly RenderNode[]) => [
    () => backdropOf(side),
    ...nodes.map((node) => (ctx: CanvasRenderingContext2D) => layerOf(ctx, side, node)),
  ];
  return { paint, ahead: [...ofSide(from, [...leaving, ...fromOf.values()]), ...ofSide(to, arriving)] };
}

/**
 * A key for what lies behind the slide's own shapes, which is the same for most slides on one layout. Blending two
 * equal backdrops would cost as much as all else in a frame.
 */
function backdropLook({ background, nodes }: RenderSlide): string {
  const decorations = nodes.filter((node) => node.decoration);
  return JSON.stringify([background, decorations], (key, value) => (key === "sourceId" ? undefined : value));
}

function between(a: RenderBox, b: RenderBox, p: number): RenderBox {
  const mix = (key: "x" | "y" | "w" | "h") => a[key] + (b[key] - a[key]) * p;
  const shortestTurn = ((((b.rotationDeg - a.rotationDeg) % 360) + 540) % 360) - 180;
  const rotationDeg = a.rotationDeg + shortestTurn * p;
  return { ...b, x: mix("x"), y: mix("y"), w: mix("w"), h: mix("h"), rotationDeg };
}

/** Transforms the context so that what is painted at `own` appears in `frame`. */
function carry(ctx: CanvasRenderingContext2D, own: RenderBox, frame: RenderBox): void {
  ctx.translate(frame.x + frame.w / 2, frame.y + frame.h / 2);
  ctx.rotate(frame.rotationDeg * RADIANS_PER_DEGREE);
  ctx.scale(own.w ? frame.w / own.w : 1, own.h ? frame.h / own.h : 1);
  ctx.rotate(-own.rotationDeg * RADIANS_PER_DEGREE);
  ctx.translate(-own.x - own.w / 2, -own.y - own.h / 2);
}

/**
 * Moves a picture by whole pixels. Without a graphics card, one that lies between the pixels takes several times as
 * long to draw.
 */
function alignToPixels(way: DOMMatrix): DOMMatrix {
  const { a, b, c, d, e, f } = way;
  const onlyMoves = Math.abs(a - 1) + Math.abs(b) + Math.abs(c) + Math.abs(d - 1) < 1e-6;
  return onlyMoves ? new DOMMatrix([1, 0, 0, 1, Math.round(e), Math.round(f)]) : way;
}

type ShapeKeys = SlidesResult<"getShapeKeys">;

/**
 * Pairs the shapes of two slides by their ids in the file, or else by their names. `fromOf` holds each partner by the
 * source id of the next slide's shape.
 */
function matchMorphShapes(previous: RenderSlide, next: RenderSlide, previousKeys: ShapeKeys, nextKeys: ShapeKeys) {
  const unpaired = keyed(previous, previousKeys);
  const fromOf = new Map<string, RenderNode>();
  for (const { node, key } of keyed(next, nextKeys)) {
    if (!key) continue;
    const partner =
      unpaired.find((other) => key.spid !== null && other.key?.spid === key.spid) ??
      unpaired.find((other) => key.name !== "" && other.key?.name === key.name);
    if (!partner) continue;
    unpaired.splice(unpaired.indexOf(partner), 1);
    fromOf.set(node.sourceId, partner.node);
  }
  return { fromOf, leaving: unpaired.map(({ node }) => node) };
}

function keyed({ nodes }: RenderSlide, keys: ShapeKeys) {
  const byId = new Map(keys.map((key) => [key.sourceId, key]));
  return nodes.filter((node) => !node.decoration).map((node) => ({ node, key: byId.get(node.sourceId) }));
}
