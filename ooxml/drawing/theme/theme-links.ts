/** Colours spelled as RGB that the theme has too. As references to the theme, they change with it in every program. */
import { THOUSANDTHS_PER_PERCENT, themeTints } from "../../../shared/index.ts";
import { resolveSchemeColor } from "./color-map.ts";
import { hslOf, hslToRgb, mixLight, rgbToHex } from "./color-space.ts";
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
export function themeLinks(theme: ThemeModel | undefined): ThemeLinks {
  const links = new Map<string, ThemeLink>();
  const colors = LINKED_SLOTS.flatMap((slot) => {
    const color = resolveSchemeColor(slot, theme);
    return color ? [{ slot, hsl: hslOf(color) }] : [];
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

/** The theme's accents and their tints. */
export function accentLinks(theme: ThemeModel | undefined): ThemeLinks {
  return new Map([...themeLinks(theme)].filter(([, { slot }]) => ACCENTS.some((accent) => accent === slot)));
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
