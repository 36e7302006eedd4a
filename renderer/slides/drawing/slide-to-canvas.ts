import { type PaintOptions, paintSlide } from "../../../pptx-runtime/paint/index.ts";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { dataUrlBytes } from "./data-url.ts";
import { drawable, pageSurface } from "./page-surface.ts";
import { prepareSlides } from "./readiness.ts";

const DEFAULT_PIXEL_RATIO = 2;
const SLIDES_PER_STEP = 4;

/** Sizes the canvas to `pixelRatio` pixels for each of the slide's, and paints what has arrived of the slide. */
export function paintOnto(canvas: HTMLCanvasElement, slide: RenderSlide, pixelRatio: number, options?: PaintOptions) {
  canvas.width = Math.max(Math.round(slide.widthPx * pixelRatio), 1);
  canvas.height = Math.max(Math.round(slide.heightPx * pixelRatio), 1);
  const ctx = drawable(canvas.getContext("2d"));
  ctx.scale(canvas.width / slide.widthPx, canvas.height / slide.heightPx);
  paintSlide(pageSurface(ctx), slide, options);
}

/** The finished slide, with all its pictures and fonts. It waits for no frame, so a hidden view can do it too. */
export async function slideToCanvas(
  slide: RenderSlide,
  pixelRatio = DEFAULT_PIXEL_RATIO,
  options?: PaintOptions,
): Promise<HTMLCanvasElement> {
  const { ready, release } = prepareSlides([slide]);
  try {
    await ready;
    const canvas = document.createElement("canvas");
    // It is made to be encoded, and reading it back from the graphics card costs more than drawing there saves.
    canvas.getContext("2d", { willReadFrequently: true });
    paintOnto(canvas, slide, pixelRatio, options);
    return canvas;
  } finally {
    release();
  }
}

/** `toBlob` encodes only when the page is idle between frames, which takes a second or more in a hidden view. */
export async function canvasToPng(canvas: HTMLCanvasElement): Promise<Blob> {
  const url = canvas.toDataURL("image/png");
  if (!url.startsWith("data:image/png")) throw new Error("PNG export encoding failed");
  return new Blob([dataUrlBytes(url)], { type: "image/png" });
}

/** For printing and exporting. A few at a time, which wait for their pictures and fonts together. `onStep` stops the work by throwing. */
export async function renderSlidesToPng(
  slides: readonly RenderSlide[],
  onStep: (done: number) => void,
): Promise<Blob[]> {
  const blobs: Blob[] = [];
  while (blobs.length < slides.length) {
    const step = slides.slice(blobs.length, blobs.length + SLIDES_PER_STEP);
    blobs.push(
      ...(await Promise.all(
        step.map((slide) => slideToCanvas(slide, DEFAULT_PIXEL_RATIO, { onPaper: true }).then(canvasToPng)),
      )),
    );
    onStep(blobs.length);
  }
  return blobs;
}
