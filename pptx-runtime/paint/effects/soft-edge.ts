import { inflated, unionOf } from "../bounds.ts";
import type { Figure } from "../figures.ts";
import { deviceScale, isolated, type Surface } from "../surface.ts";
import { blurred, drawLayer, type Paint, paintLayer } from "./layer.ts";

/** A Gaussian blur with this deviation has all but faded over the edge's stated width. */
const SIGMA_PER_RADIUS = 0.4;

/** Paints content that fades out towards the outline of the figures, within a radius inside them. */
export function paintSoftEdged(surface: Surface, figures: readonly Figure[], radius: number, paint: Paint): void {
  const { ctx, platform } = surface;
  const bounds = inflated(unionOf(figures.map((figure) => figure.bounds())), 1);
  const layer = paintLayer(surface, bounds, paint);
  const mask = paintLayer(surface, bounds, ({ ctx: masked }) => {
    for (const { path } of figures) masked.fill(path);
    masked.globalCompositeOperation = "destination-out";
    masked.lineWidth = 2 * radius;
    for (const { path } of figures) masked.stroke(path);
  });
  if (!layer || !mask) return;
  const soft = blurred(platform, mask, SIGMA_PER_RADIUS * radius * deviceScale(ctx));
  isolated(layer.ctx, () => {
    layer.ctx.globalCompositeOperation = "destination-in";
    layer.ctx.drawImage(soft.canvas, 0, 0);
  });
  drawLayer(ctx, layer);
}
