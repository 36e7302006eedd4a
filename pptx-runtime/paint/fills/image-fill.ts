import { RADIANS_PER_DEGREE } from "../../../shared/index.ts";
import type { PxRect, RenderImageFill, RenderPile, RenderTile } from "../../render/portable.ts";
import { alignmentOf } from "../alignment.ts";
import { inflated } from "../bounds.ts";
import { type Figure, rectFigure } from "../figures.ts";
import { drawCropped } from "../pictures/crop.ts";
import { recolored } from "../pictures/recolor.ts";
import type { Bitmap, Context2D, Size, Surface } from "../surface.ts";

export const MISSING_IMAGE_COLOR = "rgba(200,200,200,0.5)";

/** The image at an address. Undefined while it is loading, and null if there is none or it can't be decoded. */
export function imageAt({ images }: Surface, url: string | undefined): Bitmap | null | undefined {
  return url ? images.get(url) : null;
}

/** Paints an image fill. The context is already clipped to the figure. */
export function paintImageFill(surface: Surface, figure: Figure, fill: RenderImageFill, size: Size): void {
  const { ctx, platform } = surface;
  const source = imageAt(surface, fill.dataUrl);
  if (source === undefined) return;
  ctx.globalAlpha *= fill.alpha ?? 1;
  if (source === null) {
    ctx.fillStyle = MISSING_IMAGE_COLOR;
    ctx.fill(figure.path);
    return;
  }
  const image = recolored(platform, source, fill);
  ctx.imageSmoothingQuality = "medium";
  const { w, h } = fill.rotationDeg ? turnInBox(ctx, size, fill.rotationDeg * RADIANS_PER_DEGREE) : size;
  const copy = fill.pile
    ? firstOfPile(image, fill.pile, { w, h })
    : fill.tile && anchorTile(image, fill.tile, { w, h });
  if (copy) {
    repeatOver(ctx, fill.rotationDeg ? rectFigure(platform, { w, h }) : figure, image, copy);
  } else {
    const { l = 0, t = 0, r = 0, b = 0 } = fill.fillRect ?? {};
    const box = { w: Math.max(1 - l - r, 0.01) * w, h: Math.max(1 - t - b, 0.01) * h };
    ctx.translate(l * w, t * h);
    drawCropped(ctx, { srcRect: fill.srcRect, box }, image);
  }
}

/**
 * Rotates the context about the middle of a box. Returns the size of the box around the result, which starts at the new
 * origin.
 */
function turnInBox(ctx: Context2D, { w, h }: Size, angle: number): Size {
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  const around = { w: w * cos + h * sin, h: w * sin + h * cos };
  ctx.translate(w / 2, h / 2);
  ctx.rotate(angle);
  ctx.translate(-around.w / 2, -around.h / 2);
  return around;
}

/** The tile whose place follows from the alignment. All others are aligned with it. */
function anchorTile(image: Bitmap, { scaleX, scaleY, txPx, tyPx, algn }: RenderTile, box: Size): PxRect {
  const { x, y, w, h } = aligned({ w: image.width * scaleX, h: image.height * scaleY }, algn, box);
  return { x: x + txPx, y: y + tyPx, w, h };
}

function firstOfPile(image: Bitmap, { w, h, algn }: RenderPile, box: Size): PxRect {
  const width = w ?? ((h ?? image.height) * image.width) / image.height;
  return aligned({ w: width, h: h ?? (width * image.height) / image.width }, algn, box);
}

function aligned(size: Size, algn: string, box: Size): PxRect {
  const [w, h] = [Math.max(size.w, 1), Math.max(size.h, 1)];
  const { x, y } = alignmentOf(algn) ?? { x: 0, y: 0 };
  return { x: x * (box.w - w), y: y * (box.h - h), w, h };
}

/** Covers the figure's bounds with copies of the image, one of which is at `tile`. The context stays transformed. */
export function repeatOver(ctx: Context2D, figure: Figure, image: Bitmap, tile: PxRect): void {
  const [scaleX, scaleY] = [tile.w / image.width, tile.h / image.height];
  const { x, y, w, h } = inflated(figure.bounds(), 1);
  ctx.transform(scaleX, 0, 0, scaleY, tile.x, tile.y);
  ctx.fillStyle = ctx.createPattern(image, "repeat") ?? MISSING_IMAGE_COLOR;
  ctx.fillRect((x - tile.x) / scaleX, (y - tile.y) / scaleY, w / scaleX, h / scaleY);
}
