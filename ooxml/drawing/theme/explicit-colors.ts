/** The colours that parts spell as RGB values, which a change of theme doesn't reach unless they are rewritten. */
import type { Hsl } from "./color-space.ts";

const EXPLICIT_COLOR = /<a:srgbClr val="([0-9A-Fa-f]{6})"/g;

/** Counts the occurrences of each colour, by its six upper-case digits, in order of first occurrence. */
export function collectExplicitColors(xmls: Iterable<string>): Map<string, number> {
  const counts = new Map<string, number>();
  for (const xml of xmls) {
    for (const [, digits = ""] of xml.matchAll(EXPLICIT_COLOR)) {
      const color = digits.toUpperCase();
      counts.set(color, (counts.get(color) ?? 0) + 1);
    }
  }
  return counts;
}

/** Replaces colours by their six upper-case digits; their modifiers stay. */
export function recolorXml(xml: string, replacements: ReadonlyMap<string, string>): string {
  return xml.replace(EXPLICIT_COLOR, (original, digits: string) => {
    const replacement = replacements.get(digits.toUpperCase());
    return replacement === undefined ? original : `<a:srgbClr val="${replacement}"`;
  });
}

/** The distance of two hues on the colour circle. All in degrees, where `Hsl` counts in turns. */
export function hueDist(a: number, b: number): number {
  const distance = Math.abs(a - b) % 360;
  return distance > 180 ? 360 - distance : distance;
}

/** Whether a colour is so grey, light or dark that its hue isn't visible. */
export function isNeutral([, saturation, lightness]: Hsl): boolean {
  return saturation < 0.15 || lightness > 0.95 || lightness < 0.07;
}
