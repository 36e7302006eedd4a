/** Embeds pictures and fonts into a document. */
import { dataUrlOf } from "../../../rich-content/index.ts";

/** Picture pixels per CSS pixel, so that pictures are sharp on high-resolution screens. */
const DENSITY = 2;
const KEPT_BYTES = 200_000;

/** Loads a resource. Returns undefined if that is impossible, for instance because another site doesn't allow it. */
async function fetchResource(address: string): Promise<Blob | undefined> {
  try {
    const response = await fetch(address, { referrerPolicy: "no-referrer" });
    return response.ok ? await response.blob() : undefined;
  } catch {
    return undefined;
  }
}

export async function embedAddress(address: string): Promise<string | undefined> {
  const blob = await fetchResource(address);
  return blob && dataUrlOf(blob);
}

/** A picture as a data address. Large photos are reduced to the size in which they are shown. */
export async function embedPicture(picture: HTMLImageElement): Promise<string | undefined> {
  const blob = await fetchResource(picture.currentSrc || picture.src);
  if (!blob?.type.startsWith("image/") || picture.naturalWidth === 0) return undefined;
  if (blob.size <= KEPT_BYTES || blob.type === "image/svg+xml") return dataUrlOf(blob);
  const { naturalWidth, naturalHeight, clientWidth, clientHeight } = picture;
  // The larger scale counts, because a picture that fills its box may be cropped on one side.
  const scale = Math.min(1, DENSITY * Math.max(clientWidth / naturalWidth, clientHeight / naturalHeight));
  const canvas = new OffscreenCanvas(Math.ceil(naturalWidth * scale), Math.ceil(naturalHeight * scale));
  const bitmap = await createImageBitmap(blob);
  canvas.getContext("2d")?.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  bitmap.close();
  return dataUrlOf(await canvas.convertToBlob({ type: "image/webp", quality: 0.9 }));
}
