import { type Context2D, PAGE_CANVASES, type Surface } from "../../../pptx-runtime/paint/index.ts";
import { decodePicture, decodeSmall } from "./decode-picture.ts";
import { PictureStore } from "./picture-store.ts";

/** How many decoded pixels are kept for slides that are not in sight. They take about 400 MB. */
const SPARE_PIXELS = 100_000_000;

export const pictures = new PictureStore(decodePicture, SPARE_PIXELS);
/** The pictures in thumbnails. A strip of photographs in full size would take gigabytes. */
export const smallPictures = new PictureStore(decodeSmall, SPARE_PIXELS / 4);

const images = { get: (url: string) => pictures.get(url) ?? smallPictures.get(url) };

export function requireContext<Context>(ctx: Context | null): Context {
  if (!ctx) throw new Error("The canvas has no 2D context");
  return ctx;
}

/** Wraps a canvas context for the painter. It has the pictures of watched slides: see `watchSlides`. */
export function pageSurface(ctx: Context2D): Surface {
  return { ctx, platform: PAGE_CANVASES, images };
}
