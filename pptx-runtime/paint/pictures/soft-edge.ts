import { clamp } from "../../../shared/index.ts";
import type { PictureRenderNode } from "../../render/portable.ts";
import { buildClipPath } from "../figures.ts";
import type { Bitmap, CanvasPlatform } from "../surface.ts";
import { drawCropped, pictureCropPlacement } from "./crop.ts";
import { derivedBitmap } from "./derived.ts";

const MAX_SIDE_PX = 2048;

/** The whole box of a cropped picture, which fades out towards its outline. */
export function softEdgeImage(platform: CanvasPlatform, image: Bitmap, picture: PictureRenderNode): Bitmap {
  const { box, clip = {}, srcRect, softEdgePx: radius = 0 } = picture;
  return derivedBitmap(image, ["soft", box.w, box.h, clip, srcRect, radius], () => {
    const { crop, into } = pictureCropPlacement(picture, image);
    const scale = Math.min(clamp(crop.w / into.w, 1, 4), MAX_SIDE_PX / Math.max(box.w, box.h));
    const [width, height] = [Math.max(Math.round(box.w * scale), 1), Math.max(Math.round(box.h * scale), 1)];
    const inBox = () => {
      const scratch = platform.createScratch(width, height);
      scratch.ctx.scale(width / box.w, height / box.h);
      return scratch;
    };

    // The outline is moved inwards before it is blurred, so that the picture has faded completely at its original edge.
    const mask = inBox();
    const { path } = buildClipPath(platform, clip, box);
    mask.ctx.fill(path);
    mask.ctx.globalCompositeOperation = "destination-out";
    mask.ctx.lineWidth = 2 * radius;
    mask.ctx.stroke(path);

    const { canvas, ctx } = inBox();
    drawCropped(ctx, picture, image);
    ctx.resetTransform();
    ctx.globalCompositeOperation = "destination-in";
    ctx.filter = `blur(${0.4 * radius * scale}px)`;
    ctx.drawImage(mask.canvas, 0, 0);
    return canvas;
  });
}
