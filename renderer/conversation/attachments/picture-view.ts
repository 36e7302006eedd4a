/** A photo or a large screenshot is more than models take, and more than they would look at. */
import { MIB } from "../../../shared/index.ts";

const SMALL_ENOUGH_BYTES = 1 * MIB;
const LONGEST_SIDE = 2000;
const FORMAT = "image/jpeg";
const QUALITY = 0.85;

/** A smaller one for models to see. Nothing where the picture can be shown as it is, or can't be read. */
export async function viewOfPicture(file: File): Promise<File | undefined> {
  if (file.size <= SMALL_ENOUGH_BYTES || !/\.(png|jpe?g|gif|webp)$/i.test(file.name)) return undefined;
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return undefined;
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height));
  const canvas = new OffscreenCanvas(Math.ceil(picture.width * scale), Math.ceil(picture.height * scale));
  const context = canvas.getContext("2d");
  if (context) {
    // What is transparent would turn black.
    context.fillStyle = "white";
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.imageSmoothingQuality = "medium";
    context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  }
  picture.close();
  const view = context && (await canvas.convertToBlob({ type: FORMAT, quality: QUALITY }).catch(() => undefined));
  return view && view.size < file.size ? new File([view], "view.jpg", { type: FORMAT }) : undefined;
}
