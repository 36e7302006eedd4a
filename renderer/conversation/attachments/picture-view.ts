/** Makes smaller versions of photos and large screenshots, because models refuse or reduce large pictures. */
import { MIB } from "../../../shared/index.ts";

const SMALL_ENOUGH_BYTES = 1 * MIB;
const MAX_LONG_SIDE = 2000;
/** Long screenshots would become unreadable if they were made narrower than this. */
const MIN_SHORT_SIDE = 1000;
/**
 * Models refuse pictures with a longer side, however small the file is. Many also refuse other formats than
 * `ACCEPTED_KINDS`.
 */
const MAX_ACCEPTED_SIDE = 8000;
const ACCEPTED_KINDS = /\.(png|jpe?g)$/i;
const FORMAT = "image/jpeg";
const QUALITY = 0.85;

/**
 * A smaller version of a picture for models to see. Returns undefined if the picture can be sent as it is, or can't be
 * read.
 */
export async function viewOfPicture(file: File): Promise<File | undefined> {
  if (!/\.(png|jpe?g|gif|webp)$/i.test(file.name)) return undefined;
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return undefined;
  const [short = 0, long = 0] = [picture.width, picture.height].sort((one, other) => one - other);
  const isTaken = long <= MAX_ACCEPTED_SIDE && ACCEPTED_KINDS.test(file.name);
  if (isTaken && file.size <= SMALL_ENOUGH_BYTES) {
    picture.close();
    return undefined;
  }
  const scale = Math.min(1, MAX_ACCEPTED_SIDE / long, Math.max(MAX_LONG_SIDE / long, MIN_SHORT_SIDE / short));
  const canvas = new OffscreenCanvas(Math.floor(picture.width * scale) || 1, Math.floor(picture.height * scale) || 1);
  const context = canvas.getContext("2d");
  if (context) {
    // JPEG has no transparency, which would turn black.
    context.fillStyle = "white";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.imageSmoothingQuality = "medium";
    context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  }
  picture.close();
  const view = context && (await canvas.convertToBlob({ type: FORMAT, quality: QUALITY }).catch(() => undefined));
  return view && (!isTaken || view.size < file.size) ? new File([view], "view.jpg", { type: FORMAT }) : undefined;
}
