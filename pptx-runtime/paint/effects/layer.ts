/**
 * A layer is a piece of drawing on a canvas of its own, where it can be blurred, tinted and masked. It lies upright in
 * the pixels of the target's canvas, so that light falls one way however a shape is turned.
 */
import type { PxRect } from "../../render/portable.ts";
import { deviceBounds, inflated } from "../bounds.ts";
import { toCanvasColor } from "../colors.ts";
import { type CanvasPlatform, type Context2D, isolated, type Scratch, type Surface } from "../surface.ts";

export interface Layer extends Scratch {
  /** The layer's area on the target's canvas. */
  readonly area: PxRect;
  /** The layer's pixels for each pixel of the target. */
  readonly density: number;
}

export type Paint = (surface: Surface) => void;

const MAX_SIDE_PX = 4096;
/** Layers to be blurred are drawn so coarsely that the blur is this wide: they look the same and cost a fraction. */
const COARSE_SIGMA_PX = 2.5;

/**
 * Paints a layer. `bounds` is in the surface's coordinates, and `sigma` is the deviation of the planned blur in device
 * pixels.
 */
export function paintLayer(surface: Surface, bounds: PxRect, paint: Paint, sigma = 0): Layer | undefined {
  const matrix = surface.ctx.getTransform();
  const wanted = inflated(deviceBounds(bounds, matrix), 3 * sigma + 1);
  if (!Number.isFinite(wanted.w + wanted.h)) return undefined;
  const density = Math.min(1, COARSE_SIGMA_PX / sigma, MAX_SIDE_PX / Math.max(wanted.w, wanted.h));
  const [x, y] = [Math.floor(wanted.x), Math.floor(wanted.y)];
  const [width, height] = [Math.ceil((wanted.w + 1) * density), Math.ceil((wanted.h + 1) * density)];
  const { canvas, ctx } = surface.platform.createScratch(width, height);
  isolated(ctx, () => {
    ctx.setTransform(density, 0, 0, density, -x * density, -y * density);
    ctx.transform(matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f);
    paint({ ...surface, ctx });
  });
  return { canvas, ctx, density, area: { x, y, w: width / density, h: height / density } };
}

export function blankLike(platform: CanvasPlatform, layer: Layer): Layer {
  return { ...layer, ...platform.createScratch(layer.canvas.width, layer.canvas.height) };
}

export function blurred(platform: CanvasPlatform, layer: Layer, sigma: number): Layer {
  if (sigma * layer.density < 0.3) return layer;
  const soft = blankLike(platform, layer);
  isolated(soft.ctx, () => {
    soft.ctx.filter = `blur(${sigma * layer.density}px)`;
    soft.ctx.drawImage(layer.canvas, 0, 0);
  });
  return soft;
}

/** Lays a colour or a gradient over the whole layer. */
export function cover({ ctx, canvas }: Layer, style: string | CanvasGradient, how: GlobalCompositeOperation): void {
  isolated(ctx, () => {
    ctx.globalCompositeOperation = how;
    ctx.fillStyle = typeof style === "string" ? toCanvasColor(style) : style;
    ctx.fillRect(0, 0, canvas.width, canvas.height);
  });
}

/** Draws a layer in its place. `displace` can move it by transforming the context, which is in device pixels. */
export function drawLayer(ctx: Context2D, { canvas, area }: Layer, displace?: () => void): void {
  isolated(ctx, () => {
    ctx.resetTransform();
    displace?.();
    ctx.imageSmoothingEnabled = true;
    ctx.drawImage(canvas, area.x, area.y, area.w, area.h);
  });
}
