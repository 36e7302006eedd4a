import { paintBackground, paintLayer } from "../../../pptx-runtime/pptx-paint/index.ts";
import type { RenderBox, RenderNode, RenderSlide } from "../../../pptx-runtime/pptx-render/portable.ts";
import type { TransitionKind } from "../../../pptx-runtime/src/shared/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { type AnimationStates, paintAnimatedNode, reachOf, slidePicture } from "../animations/index.ts";
import { pageSurface } from "../drawing/index.ts";
import { LOOKS, randomLook } from "./looks.ts";
import { matchMorphShapes, type ShapeKeys } from "./morph-pairs.ts";

/** A slide at one moment of its animations. */
export interface Side {
  readonly slide: RenderSlide;
  readonly states: AnimationStates;
  readonly shapeKeys: ShapeKeys;
}

export interface Passage {
  readonly kind: Exclude<TransitionKind, "none">;
  /** Without one, the slide comes out of black. */
  readonly from: Side | undefined;
  readonly to: Side;
  /** Decides what "random" is. */
  readonly seed: number;
}

type Painter = (ctx: CanvasRenderingContext2D, progress: number) => void;

export function transitionPainter({ kind, from, to, seed }: Passage, pixelWidth: number): Painter {
  if (kind === "morph" && from) return morphPainter(from, to, pixelWidth);
  const look = kind === "random" ? randomLook(seed) : LOOKS[kind === "morph" ? "fade" : kind];
  const { widthPx: w, heightPx: h } = to.slide;
  const before = from ? pictureOf(from, pixelWidth) : slidePicture(to.slide, 16, (ctx) => ctx.fillRect(0, 0, w, h));
  const after = pictureOf(to, pixelWidth);
  return (ctx, p) => {
    const placing =
      (picture: HTMLCanvasElement) =>
      (x = 0, y = 0) =>
        ctx.drawImage(picture, x, y, w, h);
    look({ ctx, w, h, p, from: placing(before), to: placing(after) });
  };
}

function pictureOf({ slide, states }: Side, pixelWidth: number, nodes = slide.nodes): HTMLCanvasElement {
  return slidePicture(slide, pixelWidth, (ctx) => {
    paintBackground(pageSurface(ctx), slide);
    for (const node of nodes) paintAnimatedNode(ctx, slide, node, states);
  });
}

/** Partners travel from one frame to the other while the new look covers the old; all else fades. */
function morphPainter(from: Side, to: Side, pixelWidth: number): Painter {
  const { fromOf, leaving } = matchMorphShapes(from.slide, to.slide, from.shapeKeys, to.shapeKeys);
  const backdrop = (side: Side) =>
    pictureOf(
      side,
      pixelWidth,
      side.slide.nodes.filter((node) => node.decoration),
    );
  const [before, after] = [backdrop(from), backdrop(to)];
  const { widthPx: w, heightPx: h } = to.slide;
  // Each shape is painted once; a frame only places the pictures.
  const layers = new Map<RenderNode, { layer: ReturnType<typeof paintLayer> }>();
  return (ctx, p) => {
    const fromDevice = ctx.getTransform().inverse();
    const paint = (side: Side, node: RenderNode, opacity: number, frame = node.box) => {
      const { layer } = getOrCreate(layers, node, () => {
        // An animation may have left it anywhere.
        const reach = side.states.has(node.sourceId) ? { x: 0, y: 0, w, h } : reachOf(node);
        const layer = paintLayer(pageSurface(ctx), reach, (own) =>
          paintAnimatedNode(own.ctx, side.slide, node, side.states),
        );
        return { layer };
      });
      if (!layer || opacity <= 0) return;
      ctx.save();
      carry(ctx, node.box, frame);
      ctx.setTransform(ctx.getTransform().multiply(fromDevice));
      ctx.globalAlpha = opacity;
      ctx.drawImage(layer.canvas, layer.area.x, layer.area.y, layer.area.w, layer.area.h);
      ctx.restore();
    };
    ctx.drawImage(before, 0, 0, w, h);
    ctx.globalAlpha = p;
    ctx.drawImage(after, 0, 0, w, h);
    ctx.globalAlpha = 1;
    for (const node of leaving) paint(from, node, 1 - p);
    for (const node of to.slide.nodes.filter(({ decoration }) => !decoration)) {
      const partner = fromOf.get(node.sourceId);
      const frame = partner && between(partner.box, node.box, p);
      if (partner) paint(from, partner, Math.min(2 - 2 * p, 1), frame);
      paint(to, node, partner ? Math.min(2 * p, 1) : p, frame);
    }
  };
}

function between(a: RenderBox, b: RenderBox, p: number): RenderBox {
  const mix = (key: "x" | "y" | "w" | "h") => a[key] + (b[key] - a[key]) * p;
  const shortestTurn = ((((b.rotationDeg - a.rotationDeg) % 360) + 540) % 360) - 180;
  const rotationDeg = a.rotationDeg + shortestTurn * p;
  return { ...b, x: mix("x"), y: mix("y"), w: mix("w"), h: mix("h"), rotationDeg };
}

/** After this, what is painted at `own` lands in `frame`. */
function carry(ctx: CanvasRenderingContext2D, own: RenderBox, frame: RenderBox): void {
  ctx.translate(frame.x + frame.w / 2, frame.y + frame.h / 2);
  ctx.rotate((frame.rotationDeg * Math.PI) / 180);
  ctx.scale(own.w ? frame.w / own.w : 1, own.h ? frame.h / own.h : 1);
  ctx.rotate((-own.rotationDeg * Math.PI) / 180);
  ctx.translate(-own.x - own.w / 2, -own.y - own.h / 2);
}
