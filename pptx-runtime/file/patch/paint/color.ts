/** Writes colours for DrawingML. They are "#RRGGBB" or "#RRGGBBAA", in upper or lower case and with or without "#". */
import { xmlTag } from "../../../../ooxml/index.ts";
import { fromFraction } from "../units.ts";

const COLOR = /^#?([0-9a-f]{6})([0-9a-f]{2})?$/i;

/**
 * The six digits of a colour in upper case. Throws for anything else, and for a colour with alpha unless that is
 * allowed.
 */
export function srgbHex(color: string, allowAlpha = false): string {
  const [, rgb, alpha] = COLOR.exec(color) ?? [];
  if (rgb === undefined || (alpha !== undefined && !allowAlpha)) {
    throw new Error(`Invalid color ${JSON.stringify(color)}: expected #RRGGBB${allowAlpha ? " or #RRGGBBAA" : ""}.`);
  }
  return rgb.toUpperCase();
}

/** The six digits of a colour in upper case, without alpha. */
export function hex6(color: string): string {
  return srgbHex(color, true);
}

export function alphaByte(color: string): number | undefined {
  const digits = COLOR.exec(color)?.[2];
  return digits === undefined ? undefined : Number.parseInt(digits, 16);
}

/** The `a:alpha` of a colour. Empty for an opaque one. */
function alphaXml(color: string): string {
  const alpha = alphaByte(color) ?? 255;
  return alpha === 255 ? "" : xmlTag("a:alpha", { val: fromFraction(alpha / 255) });
}

export function srgbClrXml(color: string): string {
  return xmlTag("a:srgbClr", { val: hex6(color) }, alphaXml(color));
}

/** An element such as `a:solidFill` or `a:highlight` with a colour without its alpha. */
export function opaqueColorXml(name: string, color: string): string {
  return xmlTag(name, {}, xmlTag("a:srgbClr", { val: hex6(color) }));
}
