import { orElse } from "../../../shared/index.ts";
import type { RenderImageEffects } from "../../render/portable.ts";
import { luma, parseColor, type Rgba } from "../colors.ts";
import type { Bitmap, CanvasPlatform } from "../surface.ts";
import { derivedBitmap } from "./derived.ts";

/** The tolerance for the colour to be replaced, since lossy formats don't store it exactly. */
const COLOR_TOLERANCE = 4;
const BLACK: Rgba = [0, 0, 0, 1];

type Effects = Required<RenderImageEffects>;

/** The image with its colour change, duotone and luminance applied, in that order. */
export function recolored(platform: CanvasPlatform, image: Bitmap, effects: RenderImageEffects): Bitmap {
  const { clrChange, duotone, lum } = effects;
  if (!clrChange && !duotone && !lum) return image;
  return derivedBitmap(image, [clrChange, duotone, lum], () => {
    const { canvas, ctx } = platform.createScratch(image.width, image.height, true);
    ctx.drawImage(image, 0, 0, image.width, image.height);
    // The browser doesn't let an SVG with foreign content be read.
    const pixels = orElse(() => ctx.getImageData(0, 0, image.width, image.height), undefined);
    if (!pixels) return canvas;
    if (clrChange) replaceColor(pixels.data, clrChange);
    if (duotone) duotoneImage(pixels.data, duotone);
    if (lum) adjustLuminance(pixels.data, lum);
    ctx.putImageData(pixels, 0, 0);
    return canvas;
  });
}

function replaceColor(data: Uint8ClampedArray, { from, to }: Effects["clrChange"]): void {
  const [old, [red, green, blue, alpha]] = [parseColor(from) ?? BLACK, parseColor(to) ?? BLACK];
  const isNear = (at: number, channel: 0 | 1 | 2) =>
    Math.abs((data[at + channel] ?? 0) - old[channel]) <= COLOR_TOLERANCE;
  for (let at = 0; at < data.length; at += 4) {
    if (!isNear(at, 0) || !isNear(at, 1) || !isNear(at, 2)) continue;
    data[at] = red;
    data[at + 1] = green;
    data[at + 2] = blue;
    data[at + 3] = (data[at + 3] ?? 0) * alpha;
  }
}

function duotoneImage(data: Uint8ClampedArray, colors: Effects["duotone"]): void {
  const [dark, light] = [parseColor(colors[0]) ?? BLACK, parseColor(colors[1]) ?? BLACK];
  for (let at = 0; at < data.length; at += 4) {
    const share = luma(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0);
    data[at] = dark[0] + (light[0] - dark[0]) * share;
    data[at + 1] = dark[1] + (light[1] - dark[1]) * share;
    data[at + 2] = dark[2] + (light[2] - dark[2]) * share;
  }
}

/**
 * Applies brightness and contrast. Half of the brightness is applied before the contrast, so that full brightness gives
 * white, and a washed-out picture stays pale.
 */
function adjustLuminance(data: Uint8ClampedArray, { bright, contrast }: Effects["lum"]): void {
  const slope = contrast >= 0 ? 1 / (1 - Math.min(contrast, 0.99)) : 1 + contrast;
  const half = bright / 2;
  const curve = Uint8ClampedArray.from({ length: 256 }, (_, value) =>
    Math.round(((value / 255 + half - 0.5) * slope + 0.5 + half) * 255),
  );
  for (let at = 0; at < data.length; at++) {
    if (at % 4 !== 3) data[at] = curve[data[at] ?? 0] ?? 0;
  }
}
