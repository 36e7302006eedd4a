import { clamp } from "../../../shared/index.ts";
import type { PictureRenderNode } from "../../render/portable.ts";
import { inflated } from "../bounds.ts";
import { hasEffects, paintBackEffects, paintInnerShadow, type Subject } from "../effects/effects.ts";
import { buildClipPath, ellipseFigure, type Figure, polygonFigure } from "../figures.ts";
import { paintFill, solid } from "../fills/fill.ts";
import { imageAt, MISSING_IMAGE_COLOR } from "../fills/image-fill.ts";
import { drawCropped } from "../pictures/crop.ts";
import { recolored } from "../pictures/recolor.ts";
import { softEdgeImage } from "../pictures/soft-edge.ts";
import { paintStroke } from "../stroke.ts";
import { isolated, type Surface } from "../surface.ts";
import { canvasFont } from "../text/font.ts";
import type { PaintOptions } from "./options.ts";

export function paintPicture(surface: Surface, picture: PictureRenderNode, { onPaper }: PaintOptions): void {
  const { box, stroke, shadow } = picture;
  const outline = buildClipPath(surface.platform, picture.clip ?? {}, box);
  const paint = (target: Surface) => {
    paintInside(target, picture, outline);
    paintStroke(target, outline, stroke, box);
  };
  const subject: Subject | undefined = hasEffects(picture)
    ? { edges: outline.bounds(), bounds: inflated(outline.bounds(), stroke?.widthPx ?? 0), paint }
    : undefined;
  if (subject) paintBackEffects(surface, picture, subject);
  paint(surface);
  if (subject && shadow?.inner) paintInnerShadow(surface, shadow, subject);
  if (picture.media && !onPaper) paintMediaBadge(surface, picture);
}

function paintInside(surface: Surface, picture: PictureRenderNode, outline: Figure): void {
  const { ctx, platform } = surface;
  const { box, softEdgePx } = picture;
  const source = imageAt(surface, picture.dataUrl);
  paintFill(surface, outline, picture.fill, box);
  if (source === null) paintFill(surface, outline, solid(MISSING_IMAGE_COLOR), box);
  if (!source || box.w <= 0 || box.h <= 0) return;
  const image = recolored(platform, source, picture);
  isolated(ctx, () => {
    ctx.globalAlpha *= picture.opacity ?? 1;
    if (picture.clip) ctx.clip(outline.path);
    if (softEdgePx) ctx.drawImage(softEdgeImage(platform, image, picture), 0, 0, box.w, box.h);
    else drawCropped(ctx, picture, image);
  });
}

function paintMediaBadge(surface: Surface, { box, media }: PictureRenderNode): void {
  const { ctx, platform } = surface;
  const r = clamp(0.18 * Math.min(box.w, box.h), 10, 32);
  isolated(ctx, () => {
    ctx.translate(box.w / 2, box.h / 2);
    paintFill(surface, ellipseFigure(platform, { w: 2 * r, h: 2 * r }, 0, 0), solid("rgba(0,0,0,0.55)"), box);
    ctx.fillStyle = "#ffffff";
    if (media === "video") {
      ctx.fill(polygonFigure(platform, [-0.3 * r, -0.5 * r, -0.3 * r, 0.5 * r, 0.55 * r, 0]).path);
    } else {
      ctx.font = canvasFont({ fontSizePx: 1.2 * r });
      ctx.textAlign = "center";
      ctx.textBaseline = "middle";
      ctx.fillText("♪", 0, 0);
    }
  });
}
