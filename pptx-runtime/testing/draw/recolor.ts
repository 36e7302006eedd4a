import { type Canvas, createCanvas, type Image } from "@napi-rs/canvas";
import { hexToRgb } from "../../pptx-engine/index.ts";
import type { RenderImageEffects } from "../../pptx-render/index.ts";

/** The image with its colour change, duotone and luminance applied. */
export function recolored(image: Image, { clrChange, duotone, lum }: RenderImageEffects): Image | Canvas {
  if (!clrChange && !duotone && !lum) return image;
  const canvas = createCanvas(image.width, image.height);
  const ctx = canvas.getContext("2d");
  ctx.drawImage(image, 0, 0);
  const pixels = ctx.getImageData(0, 0, image.width, image.height);
  const [from, to] = clrChange ? [hexToRgb(clrChange.from), Buffer.from(clrChange.to.slice(1), "hex")] : [];
  const [dark, light] = duotone?.map(hexToRgb) ?? [];
  for (let at = 0; at < pixels.data.length; at += 4) {
    const rgb = pixels.data.subarray(at, at + 3);
    if (to && from?.every((value, index) => value === rgb[index])) pixels.data.set(to, at);
    if (dark && light) {
      const share = rgb.reduce((sum, value) => sum + value) / (3 * 255);
      rgb.set(dark.map((value, index) => value + ((light[index] ?? 0) - value) * share));
    }
    if (lum) rgb.set(rgb.map((value) => (value - 128) * (1 + lum.contrast) + 128 + 255 * lum.bright));
  }
  ctx.putImageData(pixels, 0, 0);
  return canvas;
}
