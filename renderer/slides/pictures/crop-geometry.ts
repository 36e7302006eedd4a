/** A crop is the share of the whole image that is cut from each side. Places are in the picture's own frame. */
import type { CropRect } from "../../../pptx-runtime/contract/index.ts";
import type { PxRect } from "../../../pptx-runtime/render/portable.ts";
import { clamp } from "../../../shared/index.ts";
import { centerOf, type Frame, outOfFrame } from "../editor/index.ts";

export type Side = keyof CropRect;

export const NO_CROP: CropRect = { l: 0, t: 0, r: 0, b: 0 };
const MIN_SHARE = 0.01;

export function isSameCrop(one: CropRect, other: CropRect): boolean {
  return one.l === other.l && one.t === other.t && one.r === other.r && one.b === other.b;
}

/** Limits a crop to the image. A file may also pad a picture with negative values, but the crop tool doesn't. */
export function withinImage({ l, t, r, b }: CropRect): CropRect {
  return { l: Math.max(l, 0), t: Math.max(t, 0), r: Math.max(r, 0), b: Math.max(b, 0) };
}

/** The box of the whole image, of which the picture shows a part. */
export function fullBox({ w, h }: Frame, { l, t, r, b }: CropRect = NO_CROP): PxRect {
  const [fullW, fullH] = [w / Math.max(1 - l - r, MIN_SHARE), h / Math.max(1 - t - b, MIN_SHARE)];
  return { x: -l * fullW, y: -t * fullH, w: fullW, h: fullH };
}

export function keptBox(full: PxRect, { l, t, r, b }: CropRect): PxRect {
  const [w, h] = [Math.max(1, full.w * (1 - l - r)), Math.max(1, full.h * (1 - t - b))];
  return { x: full.x + l * full.w, y: full.y + t * full.h, w, h };
}

/**
 * The box of a picture after cropping. A turned or mirrored picture then turns about its new centre, and its image must
 * not move because of that.
 */
export function croppedBox(frame: Frame, before: CropRect | undefined, crop: CropRect): PxRect {
  const kept = keptBox(fullBox(frame, before), crop);
  const center = outOfFrame(frame, centerOf(kept));
  return { x: center.x - kept.w / 2, y: center.y - kept.h / 2, w: kept.w, h: kept.h };
}

/** Moves sides of a crop by shares of the whole image. If no side is named, the visible part moves as a whole. */
export function movedCrop(crop: CropRect, sides: readonly Side[], dx: number, dy: number): CropRect {
  const { l, t, r, b } = crop;
  if (sides.length === 0) {
    const [x, y] = [clamp(dx, -l, r), clamp(dy, -t, b)];
    return { l: l + x, t: t + y, r: r - x, b: b - y };
  }
  const cut = (side: Side, by: number, opposite: number) =>
    sides.includes(side) ? clamp(crop[side] + by, 0, 1 - opposite - MIN_SHARE) : crop[side];
  return { l: cut("l", dx, r), t: cut("t", dy, b), r: cut("r", -dx, l), b: cut("b", -dy, t) };
}
