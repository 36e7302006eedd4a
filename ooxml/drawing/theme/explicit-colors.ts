/** The colours that parts spell as RGB values, which a change of theme doesn't reach unless they are rewritten. */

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

/** The distance of two hues on the colour circle. All in degrees. */
export function hueDist(a: number, b: number): number {
  const distance = Math.abs(a - b) % 360;
  return distance > 180 ? 360 - distance : distance;
}
