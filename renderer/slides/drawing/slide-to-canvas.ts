import { type PaintOptions, paintSlide } from "../../../pptx-runtime/paint/index.ts";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { ended, sumOf } from "../../../shared/index.ts";
import { pageSurface, requireContext } from "./page-surface.ts";
import { PngWriters } from "./png-writers.ts";
import { prepareSlides } from "./readiness.ts";

const DEFAULT_PIXEL_RATIO = 2;
const SLIDES_PER_STEP = 4;

/**
 * Paints a slide with as many of its pictures as have arrived. The canvas gets `pixelRatio` pixels for each of the
 * slide's.
 */
export function paintOnto(canvas: HTMLCanvasElement, slide: RenderSlide, pixelRatio: number, options?: PaintOptions) {
  canvas.width = Math.max(Math.round(slide.widthPx * pixelRatio), 1);
  canvas.height = Math.max(Math.round(slide.heightPx * pixelRatio), 1);
  const ctx = requireContext(canvas.getContext("2d"));
  ctx.scale(canvas.width / slide.widthPx, canvas.height / slide.heightPx);
  paintSlide(pageSurface(ctx), slide, options);
}

/**
 * Paints a slide with all its pictures and fonts. It doesn't wait for a frame, so it also works in a view that is
 * hidden.
 */
export async function slideToCanvas(
  slide: RenderSlide,
  pixelRatio = DEFAULT_PIXEL_RATIO,
  options?: PaintOptions,
  canvas = document.createElement("canvas"),
): Promise<HTMLCanvasElement> {
  const { ready, release } = prepareSlides([slide]);
  try {
    await ready;
    // The canvas is read again to encode it, which costs more than the graphics card saves while drawing.
    canvas.getContext("2d", { willReadFrequently: true });
    paintOnto(canvas, slide, pixelRatio, options);
    return canvas;
  } finally {
    release();
  }
}

/**
 * Draws slides for printing and exporting. If the files would take more than `maxBytes` together, as hundreds of
 * photographs do, all of them are drawn smaller. `onStep` can stop the work by throwing.
 */
export async function renderSlidesToPng(
  slides: readonly RenderSlide[],
  maxBytes: number,
  onStep: (done: number) => void,
): Promise<Blob[]> {
  for (let pixelRatio = DEFAULT_PIXEL_RATIO; ; ) {
    const pages = await renderAll(slides, pixelRatio, maxBytes, onStep);
    if (pages.length === slides.length && bytesOf(pages) <= maxBytes) return pages;
    const expected = (bytesOf(pages) / pages.length) * slides.length;
    pixelRatio *= Math.sqrt(maxBytes / expected) * SMALLER_PICTURES_ARE_DENSER;
  }
}

const SMALLER_PICTURES_ARE_DENSER = 0.9;

function bytesOf(pages: readonly Blob[]): number {
  return sumOf(pages.map(({ size }) => size));
}

/**
 * Draws a few slides at a time, which wait for their pictures and fonts together. It ends early if there are too many
 * bytes.
 */
async function renderAll(
  slides: readonly RenderSlide[],
  pixelRatio: number,
  maxBytes: number,
  onStep: (done: number) => void,
): Promise<Blob[]> {
  const writers = new PngWriters();
  // The canvases are reused, since getting the memory for a large one takes longer than painting. Each is free again
  // once its picture has been encoded.
  const canvases = Array.from({ length: 2 * SLIDES_PER_STEP }, () => document.createElement("canvas"));
  const draw = async (slide: RenderSlide, canvas: HTMLCanvasElement | undefined) =>
    writers.write(await slideToCanvas(slide, pixelRatio, { onPaper: true }, canvas));
  try {
    const pages: Promise<Blob>[] = [];
    while (pages.length < slides.length) {
      const before = pages.length;
      const step = slides.slice(before, before + SLIDES_PER_STEP);
      pages.push(...step.map((slide, at) => draw(slide, canvases[(before + at) % canvases.length])));
      for (const page of pages.slice(before)) void ended(page);
      // A step is painted while the one before it is encoded.
      const written = await Promise.all(pages.slice(0, before));
      if (bytesOf(written) > maxBytes) return written;
      onStep(before);
    }
    const blobs = await Promise.all(pages);
    onStep(blobs.length);
    return blobs;
  } finally {
    writers.close();
  }
}
