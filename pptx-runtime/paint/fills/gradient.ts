import { clamp, getOrCreate, RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { RenderGradient, RenderGradientFill } from "../../render/portable.ts";
import type { Context2D, Size } from "../surface.ts";
import { expandGradientStops, type Stops } from "./gradient-stops.ts";

export const MIDDLE = { x: 0.5, y: 0.5 };

const expanded = new WeakMap<Stops, Stops>();

/** A gradient through the middle of the box, just long enough to reach its corners. */
export function linearGradient(
  ctx: Context2D,
  { stops, angleDeg }: RenderGradient,
  { w, h, x = 0, y = 0 }: Size & { x?: number; y?: number },
): CanvasGradient {
  const [cos, sin] = [Math.cos(angleDeg * RADIANS_PER_DEGREE), Math.sin(angleDeg * RADIANS_PER_DEGREE)];
  const reach = (Math.abs(w * cos) + Math.abs(h * sin)) / 2;
  const [midX, midY, dx, dy] = [x + w / 2, y + h / 2, reach * cos, reach * sin];
  return withStops(ctx.createLinearGradient(midX - dx, midY - dy, midX + dx, midY + dy), stops);
}

/** A radial gradient from its focus to the farthest corner. */
export function radialGradient(ctx: Context2D, { stops, center = MIDDLE }: RenderGradientFill, { w, h }: Size) {
  const [x, y] = [center.x * w, center.y * h];
  const radius = Math.hypot(Math.max(x, w - x), Math.max(y, h - y));
  return withStops(ctx.createRadialGradient(x, y, 0, x, y, radius), stops);
}

function withStops(gradient: CanvasGradient, stops: Stops): CanvasGradient {
  for (const { pos, color } of getOrCreate(expanded, stops, () => expandGradientStops(stops))) {
    gradient.addColorStop(clamp(pos, 0, 1), color);
  }
  return gradient;
}
