/**
 * Paints a small picture of a slide with the editors' own drawing code, but without the fonts that are embedded in the
 * document.
 */
import { renderSlideWireSchemaV1 } from "../../../pptx-runtime/contract/index.ts";
import {
  type Bitmap,
  collectSlideImageUrls,
  contextOf,
  PAGE_CANVASES,
  paintSlide,
} from "../../../pptx-runtime/paint/index.ts";

/** Decodes an image. Null for formats that only the editor can draw. */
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
  paintSlide({ ctx: contextOf(canvas), platform: PAGE_CANVASES, images }, slide);
}
