import { linearToSrgb, srgbToLinear } from "../../ooxml/drawing/portable.ts";

/** Red, green and blue from 0 to 255, alpha from 0 to 1. */
export type Rgba = readonly [red: number, green: number, blue: number, alpha: number];

const HEX_RE = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})([\da-f]{2})?$/i;
const SHORT_HEX_RE = /^#([\da-f])([\da-f])([\da-f])$/i;
const FUNCTION_RE = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)(?:[\s,/]+([\d.]+))?\s*\)$/i;

export function parseColor(color: string): Rgba | undefined {
  const text = color.trim().replace(SHORT_HEX_RE, "#$1$1$2$2$3$3");
  const hex = HEX_RE.exec(text);
  if (hex) {
    const pair = (index: number) => Number.parseInt(hex[index] ?? "ff", 16);
    return [pair(1), pair(2), pair(3), pair(4) / 255];
  }
  const parts = FUNCTION_RE.exec(text);
  return parts ? [Number(parts[1]), Number(parts[2]), Number(parts[3]), Number(parts[4] ?? 1)] : undefined;
}

export function formatColor([red, green, blue, alpha]: Rgba): string {
  return alpha >= 1 ? `rgb(${red},${green},${blue})` : `rgba(${red},${green},${blue},${alpha.toFixed(3)})`;
}

/** A colour of the render tree in a notation that every canvas takes. */
export function toCanvasColor(color: string): string {
  if (color === "none") return "transparent";
  const rgba = /^#?[\da-f]{8}$/i.test(color) && parseColor(color);
  if (rgba) return `rgba(${rgba[0]},${rgba[1]},${rgba[2]},${rgba[3].toFixed(3)})`;
  return color.startsWith("#") || color.startsWith("rgb") ? color : `#${color}`;
}

/** A colour's luma, from 0 to 1. */
export function luma(red: number, green: number, blue: number): number {
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

export function colorLuminance(color: string): number | null {
  const rgba = parseColor(color);
  return rgba ? luma(rgba[0], rgba[1], rgba[2]) : null;
}

/** Mixes two colours in linear light. `share` is the part of the second one. */
export function blendInLinearLight(from: Rgba, to: Rgba, share: number): Rgba {
  const channel = (index: 0 | 1 | 2) => {
    const start = srgbToLinear(from[index] / 255);
    return Math.round(255 * linearToSrgb(start + (srgbToLinear(to[index] / 255) - start) * share));
  };
  return [channel(0), channel(1), channel(2), from[3] + (to[3] - from[3]) * share];
}
