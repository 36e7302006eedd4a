/** How large a new picture is, and where it goes. */
import type { PictureSource } from "../drawing/index.ts";
import type { Point } from "../editor/index.ts";

interface Size {
  readonly width: number;
  readonly height: number;
}

const UNKNOWN_SIZE: Size = { width: 320, height: 240 };
const MIN_SIDE_PX = 24;

/** The size of a picture in its own pixels. Undefined if it can't be decoded. */
export async function naturalSize({ base64, ext }: PictureSource): Promise<Size | undefined> {
  const image = new Image();
  image.src = `data:image/${ext === "svg" ? "svg+xml" : ext};base64,${base64}`;
  await image.decode().catch(() => {});
  const { naturalWidth: width, naturalHeight: height } = image;
  return width > 0 && height > 0 ? { width, height } : undefined;
}

/** The frame of a new picture. It is never enlarged, and fits into half the slide. */
export function pictureFrame(natural: Size | undefined, slide: { widthPx: number; heightPx: number }, point?: Point) {
  const { width, height } = natural ?? UNKNOWN_SIZE;
  const scale = Math.min(1, slide.widthPx / 2 / width, slide.heightPx / 2 / height);
  const [wPx, hPx] = [Math.max(MIN_SIDE_PX, width * scale), Math.max(MIN_SIDE_PX, height * scale)];
  const { x, y } = point ?? { x: slide.widthPx / 2, y: slide.heightPx / 2 };
  return { xPx: x - wPx / 2, yPx: y - hPx / 2, wPx, hPx };
}
