/** Paints pages in a small size, to find out what is visible there beyond the data in the file. */
import { type Bitmap, collectSlideImageUrls, paintDecodedSlide } from "../../paint/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { decodeAtOnce, hasNodeCanvas, nodePlatform, nodeScratch } from "./node-canvas.ts";

/** A picture's pixels as on a canvas: four bytes for each, row by row. */
export interface SmallPicture {
  readonly width: number;
  readonly height: number;
  readonly rgba: Uint8ClampedArray;
}

/** The maximum length of a picture's address. Decoding a larger picture would noticeably delay an answer. */
const MAX_SOURCE_LENGTH = 6_000_000;
/** The maximum size in which pictures are kept, since they are never painted larger here. */
const MAX_SIDE = 480;
const MAX_KEPT = 24;
/** The parts of an address that identify a picture, so that the whole address needn't be stored. */
const SAMPLES = { count: 8, length: 32 };

const bitmaps = new Map<string, Bitmap | null>();

/**
 * Paints a page at a small size. Undefined if no canvas is available. Pictures that can't be decoded here, such as
 * metafiles, are left out.
 */
export function paintSmall(slide: RenderSlide, width: number): SmallPicture | undefined {
  if (!hasNodeCanvas()) return undefined;
  const scale = width / slide.widthPx;
  const height = Math.max(1, Math.round(slide.heightPx * scale));
  const { ctx } = nodeScratch(width, height);
  ctx.scale(scale, scale);
  const images = new Map(Array.from(collectSlideImageUrls([slide]), (url) => [url, smallBitmap(url)]));
  paintDecodedSlide({ ctx, platform: nodePlatform, images }, slide);
  return { width, height, rgba: ctx.getImageData(0, 0, width, height).data };
}

function keyOf(url: string): string {
  const samples = Array.from({ length: SAMPLES.count }, (_, at) => {
    const start = Math.floor((at * url.length) / SAMPLES.count);
    return url.slice(start, start + SAMPLES.length);
  });
  return [url.length, ...samples].join(" ");
}

function smallBitmap(url: string): Bitmap | null {
  const key = keyOf(url);
  const known = bitmaps.get(key);
  if (known !== undefined) return known;
  const [oldest] = bitmaps.size >= MAX_KEPT ? bitmaps.keys() : [];
  if (oldest !== undefined) bitmaps.delete(oldest);
  const bytes = url.length <= MAX_SOURCE_LENGTH ? Buffer.from(url.slice(url.indexOf(",") + 1), "base64") : undefined;
  const bitmap = bytes && decodeAtOnce(bytes);
  const small = bitmap ? shrunk(bitmap) : null;
  bitmaps.set(key, small);
  return small;
}

function shrunk(bitmap: Bitmap): Bitmap {
  const scale = MAX_SIDE / Math.max(bitmap.width, bitmap.height);
  if (scale >= 1) return bitmap;
  const [width, height] = [bitmap.width, bitmap.height].map((side) => Math.max(1, Math.round(side * scale)));
  const { canvas, ctx } = nodeScratch(width ?? 1, height ?? 1);
  ctx.drawImage(bitmap, 0, 0, width ?? 1, height ?? 1);
  return canvas as unknown as Bitmap;
}
