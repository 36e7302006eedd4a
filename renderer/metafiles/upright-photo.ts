import { photoOrientation } from "../../shared/index.ts";

const JPEG = { type: "image/jpeg", quality: 0.95 };

/**
 * Rotates the pixels of a photo as its orientation says. Office ignores the orientation, with which cameras mark photos
 * that were taken upright. Other pictures stay as they are.
 */
export async function uprightPhoto(photo: Blob): Promise<Blob> {
  if (photoOrientation(new Uint8Array(await photo.arrayBuffer())) === 1) return photo;
  try {
    const bitmap = await createImageBitmap(photo);
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    canvas.getContext("2d")?.drawImage(bitmap, 0, 0);
    bitmap.close();
    return await canvas.convertToBlob(JPEG);
  } catch {
    return photo;
  }
}
