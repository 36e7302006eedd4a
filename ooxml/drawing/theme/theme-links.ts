/** Colours spelled as RGB that the theme has too. As references to the theme, they change with it in every program. */
import { isOneOf, THOUSANDTHS_PER_PERCENT, themeTints } from "../../../shared/index.ts";
import { resolveSchemeColor } from "./color-map.ts";
import { hexToRgb, hslToRgb, mixLight, type Rgb, rgbToHex, rgbToHsl } from "./color-space.ts";
import { isNeutral } from "./explicit-colors.ts";
import { ACCENTS, type ThemeModel } from "./theme-model.ts";

/** The colours that pickers offer, by the names that a slide's colour map gives them. */
export const OFFERED_SLOTS = ["bg1", "tx1", "bg2", "tx2", ...ACCENTS] as const;

/**
 * The theme's slots by priority. If several have the same colour, a fixed one means the accent, unless it is that of
 * the background or the text.
 */
const LINKED_SLOTS = ["bg1", "tx1", "bg2", ...ACCENTS, "tx2"] as const;

interface ThemeLink {
  readonly slot: string;
  readonly modifiers: string;
}

/** The theme's slots by the six upper-case digits of the colour. */
export type ThemeLinks = ReadonlyMap<string, ThemeLink>;

/** The shares of a colour in a table's cells. */
const STYLE_TINTS = [0.2, 0.4];

const RGB_COLOR = /<a:srgbClr val="([0-9A-Fa-f]{6})"(?:\/>|>((?:<a:alpha val="\d+"\/>)?)<\/a:srgbClr>)/g;

/** The theme's colours, then their offered tints. Of several that look alike, the first counts. */
export function themeLinks(theme: ThemeModel | undefined, { greyAccents = true } = {}): ThemeLinks {
  const links = new Map<string, ThemeLink>();
  const colors = LINKED_SLOTS.flatMap((slot) => {
    const color = resolveSchemeColor(slot, theme);
    const hsl = color && rgbToHsl(...hexToRgb(color));
    return hsl && (greyAccents || !isOneOf(slot, ACCENTS) || !isNeutral(hsl)) ? [{ slot, hsl }] : [];
  });
  for (const row of [0, 1, 2, 3, 4, 5]) {
    for (const { slot, hsl } of colors) {
      const [hue, saturation, lightness] = hsl;
      const percent = themeTints(lightness)[row] ?? 0;
      const kept = 1 - Math.abs(percent) / 100;
      const tint = rgbToHex(...hslToRgb(hue, saturation, lightness * kept + Math.max(0, percent) / 100)).slice(1);
      if (!links.has(tint)) links.set(tint, { slot, modifiers: modifiersXml(percent) });
    }
  }
  return links;
}

/** The colours in table styles. Those of the built-in styles, which applications derive from the theme, come first. */
export function tableThemeLinks(theme: ThemeModel | undefined): ThemeLinks {
  const tints = ["tx1", ...ACCENTS].flatMap((slot) => {
    const color = resolveSchemeColor(slot, theme);
    return STYLE_TINTS.flatMap((share) => {
      const modifiers = `<a:tint val="${share * 100 * THOUSANDTHS_PER_PERCENT}"/>`;
      return color ? [[mixLight(color, share, "#FFFFFF").slice(1).toUpperCase(), { slot, modifiers }] as const] : [];
    });
  });
  return new Map([...tints.reverse(), ...themeLinks(theme)]);
}

/** The tolerance by channel for a colour between an accent and white or black. */
const SHADE_TOLERANCE = 2;
/** The tolerance for a tint that somebody has chosen by eye. */
export const NEAR_SHADE = 8;
/** Nearly white or black, it could be any accent's. */
const FURTHEST_SHADE = 0.9;

/** Vivid colours on the way from an accent to white or black, by which a palette is often stretched. */
export function linkAccentShades(xml: string, theme: ThemeModel | undefined, tolerance = SHADE_TOLERANCE): string {
  const accents = ACCENTS.flatMap((slot) => {
    const color = resolveSchemeColor(slot, theme);
    return color && !isNeutral(rgbToHsl(...hexToRgb(color))) ? [{ slot, rgb: hexToRgb(color) }] : [];
  });
  return xml.replace(RGB_COLOR, (original, digits: string, alpha = "") => {
    const color = hexToRgb(digits);
    if (isNeutral(rgbToHsl(...color))) return original;
    for (const { slot, rgb } of accents) {
      const percent = shadeOf(rgb, color, tolerance);
      if (percent !== undefined) return `<a:schemeClr val="${slot}">${modifiersXml(percent)}${alpha}</a:schemeClr>`;
    }
    return original;
  });
}

/** The shade in percent towards white, or towards black if negative. */
function shadeOf(accent: Rgb, color: Rgb, tolerance: number): number | undefined {
  for (const end of [255, 0]) {
    const ways = accent.map((channel) => end - channel);
    const longest = ways.reduce((best, way, at) => (Math.abs(way) > Math.abs(ways[best] ?? 0) ? at : best), 0);
    const share = ((color[longest] ?? 0) - (accent[longest] ?? 0)) / (ways[longest] || 1);
    const isOnTheWay = accent.every(
      (channel, at) => Math.abs(channel + share * (ways[at] ?? 0) - (color[at] ?? 0)) <= tolerance,
    );
    if (isOnTheWay && share > 0 && share <= FURTHEST_SHADE) return Math.round(100 * share) * (end === 0 ? -1 : 1);
  }
  return undefined;
}

function modifiersXml(percent: number): string {
  if (percent === 0) return "";
  const kept = `<a:lumMod val="${(100 - Math.abs(percent)) * THOUSANDTHS_PER_PERCENT}"/>`;
  return percent < 0 ? kept : `${kept}<a:lumOff val="${percent * THOUSANDTHS_PER_PERCENT}"/>`;
}

/** Leaves the colours that `known`, an earlier text, has spelled out already. */
export function linkThemeColors(xml: string, links: ThemeLinks, known = ""): string {
  const spelled = new Set(Array.from(known.matchAll(RGB_COLOR), ([, digits = ""]) => digits.toUpperCase()));
  return xml.replace(RGB_COLOR, (original, digits: string, alpha = "") => {
    const link = links.get(digits.toUpperCase());
    if (!link || spelled.has(digits.toUpperCase())) return original;
    const content = link.modifiers + alpha;
    return `<a:schemeClr val="${link.slot}"${content ? `>${content}</a:schemeClr>` : "/>"}`;
  });
}
