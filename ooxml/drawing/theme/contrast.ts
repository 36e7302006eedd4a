/** Measures the contrast of colours: with each other, and with grey. */
import { hexToRgb, srgbToLinear } from "./color-space.ts";

const VIVID_CHROMA = 60;

/** Relative luminance as WCAG 2.0 defines it, from 0 to 1. Alpha is ignored. */
export function luminance(color: string): number | undefined {
  if (!/^#?[0-9a-f]{6}/i.test(color)) return undefined;
  const [red, green, blue] = hexToRgb(color);
  return 0.2126 * srgbToLinear(red / 255) + 0.7152 * srgbToLinear(green / 255) + 0.0722 * srgbToLinear(blue / 255);
}

/** The contrast ratio, from 1 to 21, of a colour on another, which may be given by its luminance. */
export function contrastRatio(color: string, background: string | number): number {
  const level = typeof background === "number" ? background : (luminance(background) ?? 1);
  const own = luminance(color) ?? level;
  return (Math.max(own, level) + 0.05) / (Math.min(own, level) + 0.05);
}

/** Black or white, whichever has more contrast on a background. */
export function blackOrWhiteOn(background: string): "#000000" | "#FFFFFF" {
  return contrastRatio("#000000", background) > contrastRatio("#FFFFFF", background) ? "#000000" : "#FFFFFF";
}

/** The largest channel less the smallest. */
export function chromaOf(color: string): number {
  const channels = hexToRgb(color);
  return Math.max(...channels) - Math.min(...channels);
}

/** Whether a colour stands out among greys and pale tints, as red does. */
export function isVivid(color: string): boolean {
  return chromaOf(color) >= VIVID_CHROMA;
}
