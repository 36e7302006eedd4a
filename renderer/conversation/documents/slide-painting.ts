/**
 * Paints a small picture of a slide with the editors' own drawing code, but without the fonts that are embedded in the
 * document.
 */
import { renderSlideWireSchemaV1 } from "../../../pptx-runtime/contract/index.ts";
import {
  type Bitmap,
  type CanvasPlatform,
  collectSlideImageUrls,
  paintSlide,
} from "../../../pptx-runtime/paint/index.ts";

const platform: CanvasPlatform = {
  createScratch(width, height) {
    const canvas = new OffscreenCanvas(width, height);
    return { canvas, ctx: contextOf(canvas) };
  },
  createPath: (data) => new Path2D(data),
};

function contextOf(canvas: HTMLCanvasElement | OffscreenCanvas) {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The canvas has no 2D context");
  return context as CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
}

/** Gives nothing for image formats that only the editor can draw. */
async function decode(url: string): Promise<Bitmap | null> {
  const image = new Image();
  image.src = url;
  return image.decode().then(
    () => createImageBitmap(image),
    () => null,
  );
}

export async function paintCover(canvas: HTMLCanvasElement, given: unknown): Promise<void> {
  const slide = renderSlideWireSchemaV1.parse(given);
  const urls = [...collectSlideImageUrls([slide])];
  const images = new Map(await Promise.all(urls.map(async (url) => [url, await decode(url)] as const)));
  canvas.width = Math.round(slide.widthPx);
  canvas.height = Math.round(slide.heightPx);
  paintSlide({ ctx: contextOf(canvas), platform, images }, slide);
}
