/** The arithmetic of choosing chart colours: what shows against a background, and how a short palette is stretched. */
import {
  colorDistance,
  contrastRatio,
  DEFAULT_ACCENT,
  DEFAULT_ACCENTS,
  hexToRgb,
  hslOf,
  hueDist,
  rgbToHex,
} from "../../../../ooxml/drawing/portable.ts";
import type { FillModel } from "../../../file/index.ts";

/** The chroma below which a colour counts as grey. */
export const NEAR_NEUTRAL_CHROMA = 20;

/** The minimum `colorDistance` between two marks. Lower values are only used if there are too many marks. */
export const MARK_DISTANCES = [150, 90, 60, 0];

/** In degrees: the maximum difference between the hues of two shades of one colour. */
const SAME_HUE = 10;
const SHADE_CONTRAST = 1.35;

const MAX_LIGHTNESS_STEPS = 20;
const LIGHTER_STEP = 0.22;
const DARKER_STEP = -0.16;
/** The maximum amount of white or black that is added to a colour. */
const MAX_SHIFT = 0.8;

/** Whether a value is a colour with six digits, with or without "#". Colours with alpha don't count. */
export function isHexColor(value: unknown): value is string {
  return typeof value === "string" && /^#?[0-9a-f]{6}$/i.test(value);
}

export function normaliseHex(value: unknown): string | undefined {
  return isHexColor(value) ? `#${value.slice(-6).toUpperCase()}` : undefined;
}

/** The colours of a fill. Empty for a picture or a pattern. */
export function fillColors(fill: FillModel | undefined): string[] {
  if (fill?.type === "solid") return [fill.color];
  return fill?.type === "gradient" ? fill.stops.map(({ color }) => color) : [];
}

/** Makes a colour lighter for a positive amount, and darker for a negative one. */
function shiftLightness(color: string, amount: number): string {
  const target = amount >= 0 ? 255 : 0;
  const shift = (channel: number) => channel + (target - channel) * Math.min(MAX_SHIFT, Math.abs(amount));
  const [red, green, blue] = hexToRgb(color);
  return rgbToHex(shift(red), shift(green), shift(blue));
}

/**
 * Returns exactly `count` colours: the palette, then lighter and darker versions of its first colour, then all of these
 * again.
 */
export function expandMarks(palette: readonly string[], count: number): string[] {
  const seeds = (palette.length > 0 ? palette : DEFAULT_ACCENTS).flatMap((color) => normaliseHex(color) ?? []);
  const base = normaliseHex(palette[0]) ?? DEFAULT_ACCENT;
  const variants = Array.from({ length: MAX_LIGHTNESS_STEPS }, (_, step) =>
    shiftLightness(base, (step % 2 === 0 ? LIGHTER_STEP : DARKER_STEP) * (Math.floor(step / 2) + 1)),
  );
  const distinct = [...new Set([...seeds, ...variants])];
  return Array.from({ length: count }, (_, index) => distinct[index % distinct.length] ?? DEFAULT_ACCENT);
}

/**
 * Whether two colours can be told apart. Shades of one hue also need some contrast: two strong reds look the same,
 * although their distance is large.
 */
function isApart(one: string, other: string, least: number): boolean {
  const [hue, otherHue] = [one, other].map((color) => 360 * hslOf(color)[0]);
  const isShade = hueDist(hue ?? 0, otherHue ?? 0) <= SAME_HUE;
  const needsContrast = least > 0 && isShade;
  return colorDistance(one, other) > least && (!needsContrast || contrastRatio(one, other) >= SHADE_CONTRAST);
}

/** The first `count` colours that are distinguishable from each other and from those in use, if there are as many. */
export function distinctMarks(
  colors: readonly string[],
  count: number,
  taken: readonly string[] = [],
): string[] | undefined {
  const choices = MARK_DISTANCES.map((least) => {
    const chosen: string[] = [];
    for (const color of colors) {
      if ([...taken, ...chosen].every((other) => isApart(color, other, least))) chosen.push(color);
    }
    return chosen;
  });
  return choices.find(({ length }) => length >= count)?.slice(0, count);
}
