/** Colour arithmetic. RGB channels run from 0 to 255; hue, saturation and lightness from 0 to 1. */
import { clamp } from "../../../shared/index.ts";

export type Rgb = [r: number, g: number, b: number];
export type Hsl = [h: number, s: number, l: number];

/** The channels of a colour string, without its alpha; an unreadable one is 0. */
export function hexToRgb(hex: string): Rgb {
  const start = hex.startsWith("#") ? 1 : 0;
  const channel = (at: number) => Math.max(0, Number.parseInt(hex.slice(start + at, start + at + 2), 16) || 0);
  return [channel(0), channel(2), channel(4)];
}

/** A channel, rounded and clamped, as two upper-case hexadecimal digits. */
export function channelToHex(channel: number): string {
  return clamp(Math.round(channel), 0, 255).toString(16).padStart(2, "0").toUpperCase();
}

export function rgbToHex(r: number, g: number, b: number): string {
  return `#${channelToHex(r)}${channelToHex(g)}${channelToHex(b)}`;
}

/** `share` of a colour and the rest of another, without the alpha of either. */
export function mixColors(color: string, share: number, other: string): string {
  const [own, rest] = [hexToRgb(color), hexToRgb(other)];
  const channel = (i: 0 | 1 | 2) => own[i] * share + rest[i] * (1 - share);
  return rgbToHex(channel(0), channel(1), channel(2));
}

/** Converts a channel, as a share of its full strength, by the sRGB curve. */
export function srgbToLinear(share: number): number {
  return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

export function linearToSrgb(light: number): number {
  return light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055;
}

/** `mixColors` in linear light, which is how a tint mixes with white and a shade with black. */
export function mixLight(color: string, share: number, other: string): string {
  const [own, rest] = [hexToRgb(color), hexToRgb(other)];
  const channel = (i: 0 | 1 | 2) =>
    255 * linearToSrgb(srgbToLinear(own[i] / 255) * share + srgbToLinear(rest[i] / 255) * (1 - share));
  return rgbToHex(channel(0), channel(1), channel(2));
}

/** The eye tells greens apart best, and blues least. */
export function colorDistance(one: string, other: string): number {
  const [a, b] = [hexToRgb(one), hexToRgb(other)];
  return Math.sqrt(2 * (a[0] - b[0]) ** 2 + 4 * (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2);
}

export function rgbToHsl(red: number, green: number, blue: number): Hsl {
  const [r, g, b] = [red / 255, green / 255, blue / 255];
  const max = Math.max(r, g, b);
  const min = Math.min(r, g, b);
  const l = (max + min) / 2;
  if (max === min) return [0, 0, l];
  const d = max - min;
  const s = l > 0.5 ? d / (2 - max - min) : d / (max + min);
  if (max === r) return [((g - b) / d + (g < b ? 6 : 0)) / 6, s, l];
  if (max === g) return [((b - r) / d + 2) / 6, s, l];
  return [((r - g) / d + 4) / 6, s, l];
}

export function hslOf(color: string): Hsl {
  return rgbToHsl(...hexToRgb(color));
}

/** The channels are not rounded. */
export function hslToRgb(h: number, s: number, l: number): Rgb {
  if (s === 0) return [l * 255, l * 255, l * 255];
  const q = l < 0.5 ? l * (1 + s) : l + s - l * s;
  const p = 2 * l - q;
  return [hueChannel(p, q, h + 1 / 3) * 255, hueChannel(p, q, h) * 255, hueChannel(p, q, h - 1 / 3) * 255];
}

function hueChannel(p: number, q: number, hue: number): number {
  const t = hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
  if (t < 1 / 6) return p + (q - p) * 6 * t;
  if (t < 1 / 2) return q;
  if (t < 2 / 3) return p + (q - p) * (2 / 3 - t) * 6;
  return p;
}
