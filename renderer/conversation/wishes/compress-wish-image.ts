/** Reduces photos before they are uploaded. Other files, and those that are small already, stay as they are. */
import { MIB } from "../../../shared/index.ts";

const TARGET_BYTES = 1 * MIB;
const MAX_BYTES = 50 * MIB;
const MAX_SIDE = 8192;
const MIN_SIDE = 480;
const SHRINKING = 0.75;
/** Unlike JPEG, this format keeps transparency. */
const FORMAT = "image/webp";
const QUALITIES = [0.9, 0.75];
const LAST_QUALITY = 0.5;

export async function compressWishImage(file: File, target = TARGET_BYTES): Promise<File> {
  if (file.size <= target) return file;
  if (file.size > MAX_BYTES) {
    console.warn(`[imageCompressor] 文件过大(${(file.size / MIB).toFixed(1)}MB)，跳过压缩`);
    return file;
  }
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return file;
  try {
    return await shrink(file, picture, target);
  } finally {
    picture.close();
  }
}

async function shrink(file: File, picture: ImageBitmap, target: number): Promise<File> {
  let { width, height } = picture;
  if (Math.max(width, height) > MAX_SIDE) {
    console.warn(`[imageCompressor] 图片尺寸过大(${width}×${height})，跳过压缩`);
    return file;
  }
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) return file;
  /** Draws the picture. Setting the canvas' size also clears it. */
  function draw() {
    canvas.width = width;
    canvas.height = height;
    context?.drawImage(picture, 0, 0, width, height);
  }
  const encode = async (quality: number) => {
    const blob = await canvas.convertToBlob({ type: FORMAT, quality }).catch(() => undefined);
    return blob && new File([blob], file.name, { type: blob.type, lastModified: file.lastModified });
  };
  try {
    while (Math.min(width, height) >= MIN_SIDE) {
      draw();
      for (const quality of QUALITIES) {
        const smaller = await encode(quality);
        if (smaller && smaller.size <= target) return smaller;
      }
      width = Math.round(width * SHRINKING);
      height = Math.round(height * SHRINKING);
    }
    draw();
    const last = await encode(LAST_QUALITY);
    return last && last.size < file.size ? last : file;
  } finally {
    // This frees the canvas' memory at once.
    canvas.width = 0;
    canvas.height = 0;
  }
}
