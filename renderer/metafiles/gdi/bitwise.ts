/**
 * Combines colours bit by bit. Masks, cut-outs and transparent fills need this, and no blend mode of a canvas does it.
 */
import { boundsOfPoints, type Context2D } from "../../../pptx-runtime/paint/index.ts";
import { clamp } from "../../../shared/index.ts";
import { rectBetween } from "../outline.ts";
import { clipToShapes } from "../target.ts";
import { clipOf, type Device } from "./device.ts";
import { type Color, WHITE } from "./objects.ts";

/** Combines what `paint` draws with the canvas. `points` enclose the drawing, in canvas pixels. */
export function combineBits(
  device: Device,
  points: readonly number[],
  mix: (painted: Color, old: Color) => Color,
  paint: (ctx: Context2D) => void,
): void {
  const { ctx, canvas, job } = device.target;
  const bounds = boundsOfPoints(points);
  const { x, y, w, h } = rectBetween([
    clamp(Math.floor(bounds.x), 0, canvas.width),
    clamp(Math.floor(bounds.y), 0, canvas.height),
    clamp(Math.ceil(bounds.x + bounds.w), 0, canvas.width),
    clamp(Math.ceil(bounds.y + bounds.h), 0, canvas.height),
  ]);
  if (!(w > 0 && h > 0)) return;
  const scratch = job.host.createScratch(w, h).ctx;
  scratch.translate(-x, -y);
  clipToShapes(scratch, clipOf(device));
  paint(scratch);
  const from = scratch.getImageData(0, 0, w, h).data;
  const image = ctx.getImageData(x, y, w, h);
  const { data } = image;
  for (let at = 0; at < data.length; at += 4) {
    if ((from[at + 3] ?? 0) < 128) continue;
    // Areas without any drawing count as white.
    const old = (data[at + 3] ?? 0) < 128 ? WHITE : colorAt(data, at);
    const color = mix(colorAt(from, at), old);
    if (color === old) continue;
    data[at] = color >> 16;
    data[at + 1] = (color >> 8) & 0xff;
    data[at + 2] = color & 0xff;
    data[at + 3] = 255;
  }
  ctx.putImageData(image, x, y);
}

function colorAt(data: Uint8ClampedArray, at: number): number {
  return ((data[at] ?? 0) << 16) | ((data[at + 1] ?? 0) << 8) | (data[at + 2] ?? 0);
}
