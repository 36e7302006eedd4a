import { ACCENTS, hslOf, hslToRgb, rgbToHex, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { atLeast, finite, itemsOf } from "../attributes.ts";

const hexList = (colors: string) => colors.split(/\s+/).map((hex) => `#${hex}`);

/** In cells, the light colours of the theme come first, unlike in the theme itself. */
export const THEME_SLOTS = ["lt1", "dk1", "lt2", "dk2", ...ACCENTS, "hlink", "folHlink"] as const;
export const DEFAULT_THEME = hexList(
  "FFFFFF 000000 E7E6E6 44546A 4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47 0563C1 954F72",
);
export const DEFAULT_INDEXED = hexList(`000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF
  000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF 800000 008000 000080 808000 800080 008080 C0C0C0 808080
  9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF 000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF
  00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696
  003366 339966 003300 333300 993300 993366 333399 333333`);

export interface Palette {
  readonly theme: readonly string[];
  readonly indexed: readonly string[];
}

export function themeColorsOf(theme: ThemeModel | undefined): string[] | undefined {
  const colors = THEME_SLOTS.map((slot) => theme?.colors[slot] ?? "");
  return colors.every((color) => /^#[0-9A-F]{6}$/.test(color)) ? colors : undefined;
}

export function paletteOf(theme: ThemeModel | undefined, styleSheet: XmlElement | undefined): Palette {
  const own = itemsOf(styleSheet?.child("colors"), "indexedColors");
  return {
    theme: themeColorsOf(theme) ?? DEFAULT_THEME,
    indexed: DEFAULT_INDEXED.map((color, at) => rgbOf(own[at]) ?? color),
  };
}

/** The alpha value is ignored: some programs write 00 and others FF for opaque colours. */
function rgbOf(color: XmlElement | undefined): string | undefined {
  const digits = /[0-9a-f]{6}$/i.exec(color?.attr("rgb") ?? "")?.[0];
  return digits && `#${digits.toUpperCase()}`;
}

/** Lightens a colour by a positive tint, and darkens it by a negative one. */
export function tinted(color: string, tint: number): string {
  if (tint === 0) return color;
  const [hue, saturation, light] = hslOf(color);
  return rgbToHex(...hslToRgb(hue, saturation, tint < 0 ? light * (1 + tint) : light + (1 - light) * tint));
}

export function themeSourceOf(color: XmlElement | undefined): { slot?: number; tint?: number } {
  const slot = atLeast(0, color?.int("theme"));
  return slot === undefined ? {} : { slot, tint: tintOf(color) || undefined };
}

function tintOf(color: XmlElement | undefined): number {
  return clamp(finite(color?.attr("tint")) ?? 0, -1, 1);
}

/** Resolves a colour. Absent for the automatic and the system's colours. */
export function colorOf(color: XmlElement | undefined, palette: Palette): string | undefined {
  const base = palette.theme[color?.int("theme") ?? -1] ?? rgbOf(color) ?? palette.indexed[color?.int("indexed") ?? -1];
  return base && tinted(base, tintOf(color));
}
