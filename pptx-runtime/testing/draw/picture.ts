import type { PictureRenderNode, RenderImageFill } from "../../pptx-render/index.ts";
import { paintFill, paintStroke } from "./paint.ts";
import { outlinePath, rectPath } from "./paths.ts";
import type { Surface } from "./surface.ts";

export function paintPicture(surface: Surface, picture: PictureRenderNode): void {
  const { box, bgColor } = picture;
  const outline = outlinePath(picture.clip ?? {}, box) ?? rectPath(box);
  paintFill(surface, outline, picture.fill, box);
  if (bgColor) paintFill(surface, outline, { kind: "solid", color: bgColor }, box);
  paintFill(surface, outline, asImageFill(picture), box);
  paintStroke(surface.ctx, outline, picture.stroke, box);
}

/** A cropped image is one stretched past the edges of its box. */
function asImageFill({ dataUrl, opacity, srcRect, duotone, lum, clrChange }: PictureRenderNode): RenderImageFill {
  const { l = 0, t = 0, r = 0, b = 0 } = srcRect ?? {};
  const [shownW, shownH] = [1 - l - r, 1 - t - b];
  const fillRect = { l: -l / shownW, t: -t / shownH, r: -r / shownW, b: -b / shownH };
  return { kind: "image", mode: "stretch", dataUrl, alpha: opacity, fillRect, duotone, lum, clrChange };
}
