/** Keeps the light and dark colours of a deck apart while the theme's colours change. */
import {
  ACCENTS,
  contrastRatio,
  hexToRgb,
  hslToRgb,
  luminance,
  resolveSchemeColor,
  rgbToHex,
  rgbToHsl,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";
import { srgbHex } from "../../patch/index.ts";
import type { ThemeSpec } from "./theme-parts.ts";

/** Matches tints of black and white. Tints of a navy text colour are vivid, while those of a black one were grey. */
const GREY = /<a:schemeClr val="(tx1|bg1|dk1|lt1)"><a:lumMod val="(\d+)"\/>(?:<a:lumOff val="(\d+)"\/>)?/g;
const PLAIN = 0.15;
/** Matches an accent by itself, or a darker shade of it. */
const DARK_ACCENT =
  /<a:schemeClr val="(accent\d)"(?:\/>|>(?:<a:lumMod val="(\d+)"\/>)?(<a:alpha val="\d+"\/>)?<\/a:schemeClr>)/g;
/** The minimum contrasts: for normal text, for large text, and for text that is barely readable. */
const READABLE = [4.5, 3, 1.8];
/** The lightness in percent to which an accent may be darkened. If that isn't enough, another colour is used. */
const DARKENED = [90, 85, 80, 75, 70];

/**
 * Keeps the lightness of greys and removes most of their colour, and darkens accents on which white text has to be
 * readable.
 */
export function withSteadyShades(xml: string, theme: ThemeModel | undefined, { colors }: ThemeSpec): string {
  if (!theme) return xml;
  const given = Object.entries(colors).map(([slot, color]) => [slot, `#${srgbHex(color)}`] as const);
  const next = { ...theme, colors: { ...theme.colors, ...Object.fromEntries(given) } };
  const changes = new Map<string, { old: string; color: string }>(
    ACCENTS.flatMap((slot) => {
      const [old, color] = [resolveSchemeColor(slot, theme), resolveSchemeColor(slot, next)];
      return old && color ? [[slot, { old, color }]] : [];
    }),
  );
  return xml
    .replace(GREY, (original, slot: string, kept: string, added = "0") => {
      const [old, color] = [resolveSchemeColor(slot, theme), resolveSchemeColor(slot, next)];
      if (!old || !color || old === color) return original;
      const [[, oldSaturation, oldLight], [, saturation, light]] = [hslOf(old), hslOf(color)];
      if (oldSaturation >= PLAIN || saturation < PLAIN) return original;
      const share = Number(kept) / (100 * THOUSANDTHS_PER_PERCENT);
      const offset = Number(added) + Math.round((oldLight - light) * share * 100 * THOUSANDTHS_PER_PERCENT);
      const satMod = Math.round((PLAIN / saturation) * 100 * THOUSANDTHS_PER_PERCENT);
      return `<a:schemeClr val="${slot}"><a:satMod val="${satMod}"/><a:lumMod val="${kept}"/><a:lumOff val="${offset}"/>`;
    })
    .replace(DARK_ACCENT, (original, slot: string, kept = "100000", alpha = "") => {
      const change = changes.get(slot);
      const shade = (color: string) => darkened(color, Number(kept) / THOUSANDTHS_PER_PERCENT);
      const percent = change && darkeningFor(shade(change.old), shade(change.color));
      const lumMod = `<a:lumMod val="${Math.round((Number(kept) * (percent ?? 0)) / 100)}"/>`;
      return percent ? `<a:schemeClr val="${slot}">${lumMod}${alpha}</a:schemeClr>` : original;
    });
}

/** Returns the colour, darkened if necessary, so that white text is as readable on it as on the old one. */
export function darkEnough(old: string, color: string): string {
  return darkened(color, darkeningFor(old, color) ?? 100);
}

/** The remaining lightness in percent. */
function darkeningFor(old: string, color: string): number | undefined {
  const onAccent = (accent: string) => contrastRatio("#FFFFFF", luminance(accent) ?? 1);
  const least = READABLE.find((level) => onAccent(old) >= level) ?? 0;
  return onAccent(color) >= least ? undefined : DARKENED.find((percent) => onAccent(darkened(color, percent)) >= least);
}

function darkened(color: string, percent: number): string {
  const [hue, saturation, lightness] = hslOf(color);
  return rgbToHex(...hslToRgb(hue, saturation, (lightness * percent) / 100));
}

function hslOf(color: string) {
  return rgbToHsl(...hexToRgb(color));
}
