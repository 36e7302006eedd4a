/** Colours spelled as RGB that the theme has too. As references to the theme, they change with it in every program. */
import { THOUSANDTHS_PER_PERCENT, themeTints } from "../../../../shared/index.ts";
import { ACCENTS, type ThemeModel } from "../records/theme.ts";
import { resolveSchemeColor } from "./color-map.ts";
import { hexToRgb, hslToRgb, rgbToHex, rgbToHsl } from "./color-space.ts";

/** The colours that pickers offer, by the names that a slide's colour map gives them. */
export const OFFERED_SLOTS = ["bg1", "tx1", "bg2", "tx2", ...ACCENTS] as const;

interface ThemeLink {
  readonly slot: string;
  readonly modifiers: string;
}

/** By the six upper-case digits of the colour. */
type ThemeLinks = ReadonlyMap<string, ThemeLink>;

const RGB_COLOR = /<a:srgbClr val="([0-9A-Fa-f]{6})"(?:\/>|>((?:<a:alpha val="\d+"\/>)?)<\/a:srgbClr>)/g;

/** The theme's colours, then their offered tints. Of several that look alike, the first counts. */
export function themeLinks(theme: ThemeModel | undefined): ThemeLinks {
  const links = new Map<string, ThemeLink>();
  const colors = OFFERED_SLOTS.flatMap((slot) => {
    const color = resolveSchemeColor(slot, theme);
    return color ? [{ slot, hsl: rgbToHsl(...hexToRgb(color)) }] : [];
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
