import type { PictureRenderNode, PxRect } from "../../render/portable.ts";
import type { Bitmap, Context2D, Size } from "../surface.ts";

type Cropped = Pick<PictureRenderNode, "srcRect"> & { readonly box: Size };

/** Which part of the image is visible, and where in the box. A negative inset leaves that side of the box empty. */
export function pictureCropPlacement({ srcRect, box }: Cropped, image: Bitmap): { crop: PxRect; into: PxRect } {
  const { l = 0, t = 0, r = 0, b = 0 } = srcRect ?? {};
  const [left, top] = [Math.max(l, 0), Math.max(t, 0)];
  const [keptW, keptH] = [1 - Math.max(r, 0) - left, 1 - Math.max(b, 0) - top];
  const [frameW, frameH] = [1 - l - r, 1 - t - b];
  const crop = {
    x: left * image.width,
    y: top * image.height,
    w: Math.max(image.width * keptW, 1),
    h: Math.max(image.height * keptH, 1),
  };
  if (frameW <= 0 || frameH <= 0) return { crop, into: { x: 0, y: 0, w: box.w, h: box.h } };
  const into = {
    x: (box.w * (left - l)) / frameW,
    y: (box.h * (top - t)) / frameH,
    w: Math.max((box.w * keptW) / frameW, 1),
    h: Math.max((box.h * keptH) / frameH, 1),
  };
  return { crop, into };
}

export function drawCropped(ctx: Context2D, picture: Cropped, image: Bitmap): void {
  const { crop, into } = pictureCropPlacement(picture, image);
  ctx.imageSmoothingQuality = "medium";
  ctx.drawImage(image, crop.x, crop.y, crop.w, crop.h, into.x, into.y, into.w, into.h);
}
