/** A page's pixels are larger than its window's by the font scale. */
import type { Cutout, Rectangle } from "@quorvel/desktop";
import type { SurfaceBounds, SurfaceCutout } from "../../shared/surfaces/index.ts";

export function boundsInWindow(slot: SurfaceBounds, zoom: number): Rectangle {
  const { x, y, width, height } = scaled(slot, zoom);
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}

export function cutoutInWindow({ radius, shadow, veil, ...place }: SurfaceCutout, zoom: number): Cutout {
  return {
    ...scaled(place, zoom),
    radius: radius * zoom,
    veil,
    shadow: shadow.replace(/[\d.]+(?=px)/g, (length) => String(Number(length) * zoom)),
  };
}

function scaled({ x, y, width, height }: SurfaceBounds, zoom: number): SurfaceBounds {
  return { x: x * zoom, y: y * zoom, width: width * zoom, height: height * zoom };
}
