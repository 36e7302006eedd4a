import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { PxRect, RenderGlow, RenderReflection, RenderShadow } from "../../render/portable.ts";
import { alignmentOf } from "../alignment.ts";
import { deviceBounds } from "../bounds.ts";
import { deviceScale, type Surface } from "../surface.ts";
import { blankLike, blurred, cover, drawLayer, type Paint, paintLayer } from "./layer.ts";

type Shadow = Omit<RenderShadow, "distPx" | "dirDeg">;

export interface Effects {
  readonly shadow?: Shadow;
  readonly glow?: RenderGlow;
  readonly reflection?: RenderReflection;
}

/** The subject from which effects are made. */
export interface Subject {
  /** The subject's own edges: a reflection starts at the lower one, and a shadow is scaled about one of them. */
  readonly edges: PxRect;
  /** Everything that `paint` touches. */
  readonly bounds: PxRect;
  readonly paint: Paint;
}

/** A Gaussian blur with this deviation has all but faded at the blur's stated radius. */
const SIGMA_PER_RADIUS = 0.4;
/** Adding a blur to itself pushes its solid part outwards. */
const GLOW_PASSES = 3;

export function hasEffects({ shadow, glow, reflection }: Effects): boolean {
  return Boolean(shadow || glow || reflection);
}

/** Paints the effects behind the subject. */
export function paintBackEffects(surface: Surface, { shadow, glow, reflection }: Effects, subject: Subject): void {
  if (reflection) paintReflection(surface, reflection, subject);
  if (shadow && !shadow.inner) paintOuterShadow(surface, shadow, subject);
  if (glow && glow.blurPx > 0) paintGlow(surface, glow, subject);
}

function paintOuterShadow(surface: Surface, shadow: Shadow, { edges, bounds, paint }: Subject): void {
  const { ctx, platform } = surface;
  const scale = deviceScale(ctx);
  const sigma = SIGMA_PER_RADIUS * shadow.blurPx * scale;
  const layer = paintLayer(surface, bounds, paint, sigma);
  if (!layer) return;
  cover(layer, shadow.color, "source-in");
  const { scaleX = 1, scaleY = 1, skewXDeg = 0, skewYDeg = 0 } = shadow;
  const frame = deviceBounds(edges, ctx.getTransform());
  const anchor = alignmentOf(shadow.algn) ?? { x: 0.5, y: 1 };
  const [x, y] = [frame.x + anchor.x * frame.w, frame.y + anchor.y * frame.h];
  drawLayer(ctx, blurred(platform, layer, sigma), () => {
    ctx.translate(x + shadow.offsetX * scale, y + shadow.offsetY * scale);
    ctx.transform(1, Math.tan(skewYDeg * RADIANS_PER_DEGREE), Math.tan(skewXDeg * RADIANS_PER_DEGREE), 1, 0, 0);
    ctx.scale(scaleX, scaleY);
    ctx.translate(-x, -y);
  });
}

/**
 * Paints an inner shadow on top of the subject, as if its surroundings cast it. It is on the side that the offset
 * points to.
 */
export function paintInnerShadow(surface: Surface, shadow: Shadow, { bounds, paint }: Subject): void {
  const { ctx, platform } = surface;
  const scale = deviceScale(ctx);
  const sigma = SIGMA_PER_RADIUS * shadow.blurPx * scale;
  const [shape, coarse] = [paintLayer(surface, bounds, paint), paintLayer(surface, bounds, paint, sigma)];
  if (!shape || !coarse) return;
  const lit = blurred(platform, coarse, sigma);
  cover(shape, shadow.color, "source-in");
  shape.ctx.globalCompositeOperation = "destination-out";
  drawLayer(shape.ctx, lit, () => {
    shape.ctx.scale(shape.density, shape.density);
    shape.ctx.translate(-shape.area.x - shadow.offsetX * scale, -shape.area.y - shadow.offsetY * scale);
  });
  drawLayer(ctx, shape);
}

function paintGlow(surface: Surface, glow: RenderGlow, { bounds, paint }: Subject): void {
  const { ctx, platform } = surface;
  const sigma = 0.5 * glow.blurPx * deviceScale(ctx);
  const layer = paintLayer(surface, bounds, paint, sigma);
  if (!layer) return;
  const [soft, halo] = [blurred(platform, layer, sigma), blankLike(platform, layer)];
  halo.ctx.globalCompositeOperation = "lighter";
  for (let pass = 0; pass < GLOW_PASSES; pass++) halo.ctx.drawImage(soft.canvas, 0, 0);
  cover(halo, glow.color, "source-in");
  drawLayer(ctx, halo);
}

function paintReflection(surface: Surface, reflection: RenderReflection, { edges, bounds, paint }: Subject): void {
  const { ctx, platform } = surface;
  const scale = deviceScale(ctx);
  const sigma = SIGMA_PER_RADIUS * reflection.blurPx * scale;
  const layer = paintLayer(surface, bounds, paint, sigma);
  if (!layer) return;
  const frame = deviceBounds(edges, ctx.getTransform());
  const floor = frame.y + frame.h;
  const inLayer = (y: number) => (y - layer.area.y) * layer.density;
  const fade = layer.ctx.createLinearGradient(0, inLayer(floor), 0, inLayer(floor - reflection.endPos * frame.h));
  fade.addColorStop(0, `rgba(0,0,0,${reflection.startAlpha})`);
  fade.addColorStop(1, "rgba(0,0,0,0)");
  cover(layer, fade, "destination-in");
  drawLayer(ctx, blurred(platform, layer, sigma), () =>
    ctx.transform(1, 0, 0, -1, 0, 2 * floor + reflection.distPx * scale),
  );
}
