import { clamp, LruCache } from "../../../shared/index.ts";
import type { Bitmap, CanvasPlatform, Size } from "../surface.ts";
import { colorAt, parsedStops, recolorTransparentStops, type Stops } from "./gradient-stops.ts";

/** The bitmap is smooth, so a small one stretches well. */
const MAX_SIDE_PX = 256;
const RAMP_STEPS = 256;

const bitmaps = new LruCache<string, Bitmap>(100);

/**
 * A gradient that no canvas has: its rings, rectangles or ellipses, grow from `center` (in fractions of the box) to
 * the box's edges. It is meant to be stretched over the box.
 */
export function pathGradientBitmap(
  platform: CanvasPlatform,
  rings: "rect" | "ellipse",
  stops: Stops,
  size: Size,
  center: { readonly x: number; readonly y: number },
): Bitmap {
  const [width, height] = [clamp(Math.ceil(size.w), 1, MAX_SIDE_PX), clamp(Math.ceil(size.h), 1, MAX_SIDE_PX)];
  return bitmaps.getOrCreate(JSON.stringify([rings, stops, width, height, center]), () => {
    const sorted = parsedStops(recolorTransparentStops(stops.toSorted((one, other) => one.pos - other.pos)));
    const ramp = new Uint8ClampedArray(4 * RAMP_STEPS);
    for (let step = 0; step < RAMP_STEPS; step++) {
      const [red, green, blue, alpha] = colorAt(sorted, step / (RAMP_STEPS - 1));
      ramp.set([red, green, blue, 255 * alpha], 4 * step);
    }
    const { canvas, ctx } = platform.createScratch(width, height);
    const image = ctx.createImageData(width, height);
    const [colors, pixels] = [new Uint32Array(ramp.buffer), new Uint32Array(image.data.buffer, image.data.byteOffset)];
    for (let row = 0; row < height; row++) {
      const down = shareToEdge((row + 0.5) / height, center.y);
      for (let column = 0; column < width; column++) {
        const across = shareToEdge((column + 0.5) / width, center.x);
        const pos = rings === "rect" ? Math.max(across, down) : Math.sqrt(across * across + down * down);
        pixels[row * width + column] = colors[Math.round(Math.min(pos, 1) * (RAMP_STEPS - 1))] ?? 0;
      }
    }
    ctx.putImageData(image, 0, 0);
    return canvas;
  });
}

function shareToEdge(at: number, focus: number): number {
  return at < focus ? (focus - at) / focus : (at - focus) / (1 - focus);
}
