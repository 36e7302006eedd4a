/** Calculates colours from that of a series. A text that isn't a hex colour is returned unchanged. */
import { hexToRgb, rgbToHex } from "../../../ooxml/drawing/portable.ts";

/** An opaque colour with every channel multiplied by a factor. */
export function shade(color: string, factor: number): string {
  if (!/^#[0-9a-f]{6}$/i.test(color)) return color;
  const [r, g, b] = hexToRgb(color);
  return rgbToHex(r * factor, g * factor, b * factor).toLowerCase();
}

export function withAlpha(color: string, alpha: number): string {
  return /^#[0-9a-f]{6}/i.test(color) ? `rgba(${hexToRgb(color).join(", ")}, ${alpha})` : color;
}
