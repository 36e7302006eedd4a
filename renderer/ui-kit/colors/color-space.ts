export interface Hsv {
  /** From 0 to 360. The other values are from 0 to 1. */
  readonly hue: number;
  readonly saturation: number;
  readonly value: number;
}

/** "#RRGGBB" from three or six digits, with or without the sign. */
export function parseHex(text: string): string | undefined {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(text.trim())?.[1]?.toUpperCase();
  return digits && `#${digits.length === 3 ? digits.replace(/./g, "$&$&") : digits}`;
}

export function hsvOf(hex: string): Hsv {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16) / 255);
  const value = Math.max(r, g, b);
  const chroma = value - Math.min(r, g, b);
  const sector = value === r ? (g - b) / chroma : value === g ? 2 + (b - r) / chroma : 4 + (r - g) / chroma;
  return { hue: chroma && ((sector + 6) % 6) * 60, saturation: value && chroma / value, value };
}

export function hexOf({ hue, saturation, value }: Hsv): string {
  const channels = [5, 3, 1].map((offset) => {
    const k = (offset + hue / 60) % 6;
    return Math.round(255 * value * (1 - saturation * Math.max(0, Math.min(k, 4 - k, 1))));
  });
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}

export function lightnessOf(hex: string): number {
  const { saturation, value } = hsvOf(hex);
  return value * (1 - saturation / 2);
}

/** Moves the lightness that share of the way to white (above 0) or to black (below), as theme colours do. */
export function withBrightness(hex: string, brightness: number): string {
  const { hue, value: top } = hsvOf(hex);
  const before = lightnessOf(hex);
  const saturation = before > 0 && before < 1 ? (top - before) / Math.min(before, 1 - before) : 0;
  const lightness = before + brightness * (brightness > 0 ? 1 - before : before);
  const value = lightness + saturation * Math.min(lightness, 1 - lightness);
  return hexOf({ hue, saturation: value && 2 * (1 - lightness / value), value });
}
