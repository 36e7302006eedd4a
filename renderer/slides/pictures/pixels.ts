import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { requireContext } from "../drawing/index.ts";

/** Draws the image on the canvas, with neither side longer than `maxSide`. */
export function drawScaled(canvas: HTMLCanvasElement, image: Bitmap, maxSide = Infinity): CanvasRenderingContext2D {
  const scale = Math.min(1, maxSide / Math.max(image.width, image.height));
  canvas.width = Math.max(1, Math.round(image.width * scale));
  canvas.height = Math.max(1, Math.round(image.height * scale));
  const ctx = requireContext(canvas.getContext("2d", { willReadFrequently: true }));
  ctx.imageSmoothingQuality = "high";
  ctx.drawImage(image, 0, 0, canvas.width, canvas.height);
  return ctx;
}
