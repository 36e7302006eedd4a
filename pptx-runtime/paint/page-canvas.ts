/** Canvases in pages and their workers. */
import type { CanvasPlatform, Context2D } from "./surface.ts";

/** The context of a canvas. `forReading` tells that its pixels will be read. */
export function contextOf(canvas: HTMLCanvasElement | OffscreenCanvas, forReading = false): Context2D {
  const context = canvas.getContext("2d", { willReadFrequently: forReading });
  if (!context) throw new Error("The canvas has no 2D context");
  return context as Context2D;
}

export const PAGE_CANVASES: CanvasPlatform = {
  createScratch(width, height, forReading) {
    const canvas = new OffscreenCanvas(width, height);
    return { canvas, ctx: contextOf(canvas, forReading) };
  },
  createPath: (data) => new Path2D(data),
};
