import { pictureMediaType } from "../../../pptx-runtime/contract/index.ts";
import type { Bitmap } from "../../../pptx-runtime/paint/index.ts";
import { ended } from "../../../shared/index.ts";
import { runtime } from "../editor/index.ts";
import { dataUrlBytes } from "./data-url.ts";

/** The longer side of a vector drawing in pixels. It is enough for a whole slide on a large screen. */
const DRAWING_SIDE_PX = 2048;
const METAFILE_TYPE_RE = /[/-](?:emf|wmf|emz|wmz)$/;

/**
 * Decodes the picture at a `blob:` or data URL. Nothing here waits for a frame, so it also works in a view that is
 * hidden.
 */
export async function decodePicture(url: string): Promise<Bitmap | null> {
  const type = pictureMediaType(url) ?? "";
  if (type.startsWith("image/svg")) return rasterizeSvg(url);
  const bytes = url.startsWith("data:") ? dataUrlBytes(url) : await runtime.readPicture(url);
  if (!bytes) return null;
  if (!METAFILE_TYPE_RE.test(type)) return decodePixels(new Blob([new Uint8Array(bytes)], { type }));
  const { drawMetafile } = await import("../../metafiles/index.ts");
  return drawMetafile(bytes, type, { longSide: DRAWING_SIDE_PX });
}

/** The longer side of a small picture. Nothing wider is drawn from one. */
export const SMALL_SIDE_PX = 640;
/** How many photos are decoded at once for small pictures. Each takes some 50 MB for a moment. */
const DECODED_AT_ONCE = 4;

const slots = Array.from({ length: DECODED_AT_ONCE }, () => Promise.resolve());

/** Decodes a picture that is shown small, and keeps no more pixels than that takes. */
export async function decodeSmall(url: string): Promise<Bitmap | null> {
  const decoded = (slots.shift() ?? Promise.resolve()).then(async () => {
    const picture = await decodePicture(url);
    return picture && shrunk(picture);
  });
  slots.push(ended(decoded));
  return decoded;
}

async function shrunk(picture: Bitmap): Promise<Bitmap> {
  const scale = SMALL_SIDE_PX / Math.max(picture.width, picture.height);
  if (scale >= 1) return picture;
  const [resizeWidth, resizeHeight] = [picture.width, picture.height].map((side) =>
    Math.max(1, Math.round(side * scale)),
  );
  const small = await createImageBitmap(picture, { resizeWidth, resizeHeight, resizeQuality: "medium" });
  if (picture instanceof ImageBitmap) picture.close();
  return small;
}

/**
 * Decodes a file away from the page's thread. That works for whole files only, so a file that breaks off is left to an
 * image element.
 */
async function decodePixels(file: Blob): Promise<Bitmap> {
  try {
    return await createImageBitmap(file);
  } catch {
    const url = URL.createObjectURL(file);
    const image = await loadImage(url).finally(() => URL.revokeObjectURL(url));
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
    canvas.getContext("2d")?.drawImage(image, 0, 0);
    return canvas;
  }
}

async function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = reject;
    image.src = url;
  });
  return image;
}

async function rasterizeSvg(url: string): Promise<Bitmap> {
  const image = await loadImage(url);
  const [width, height] = [image.naturalWidth || 300, image.naturalHeight || 150];
  // An icon is seldom shown at more than a few times its own size, and a deck may hold hundreds.
  const scale = Math.min(DRAWING_SIDE_PX, Math.max(8 * Math.max(width, height), 768)) / Math.max(width, height);
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas;
}
