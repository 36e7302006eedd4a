/** The themes that agents can ask for by name. */
import { contrastRatio, hslOf, hslToRgb, isVivid, luminance, rgbToHex } from "../../../ooxml/drawing/portable.ts";
import { minOf, themeTints } from "../../../shared/index.ts";
import { isFainter } from "../../analysis/index.ts";

const READABLE_CONTRAST = 4.5;
/** Further amounts of black, if negative, or white that are mixed into a colour, in percent. */
const SHADES = [-10, -20, -30, -40, -60, 20, 30, 50, 70];

export const SEMANTIC_THEME_NAMES = ["formal-deep-blue", "executive-blue", "technology-blue"] as const;

type SemanticThemeName = (typeof SEMANTIC_THEME_NAMES)[number];

export interface ThemePreset {
  readonly name: string;
  /** The colours of the twelve slots in a colour scheme. */
  readonly colors: Readonly<Record<string, string>>;
  readonly majorFont: string;
  readonly minorFont: string;
}

// biome-ignore format: a table
const THEMES: Record<SemanticThemeName, Pick<ThemePreset, "name" | "colors">> = {
  "formal-deep-blue": {
    name: "Formal Deep Blue",
    colors: {
      dk1: "#0F172A", lt1: "#F8FAFC", dk2: "#163A5F", lt2: "#E8EEF5", hlink: "#1D4ED8", folHlink: "#6D28D9",
      accent1: "#0F3C78", accent2: "#2A6F97", accent3: "#4C7A9F", accent4: "#7C9AB8", accent5: "#B7C7D9", accent6: "#D7E1EC",
    },
  },
  "executive-blue": {
    name: "Executive Blue",
    colors: {
      dk1: "#102A43", lt1: "#FFFFFF", dk2: "#243B53", lt2: "#F0F4F8", hlink: "#1D4ED8", folHlink: "#7C3AED",
      accent1: "#1D4ED8", accent2: "#2563EB", accent3: "#3B82F6", accent4: "#60A5FA", accent5: "#93C5FD", accent6: "#BFDBFE",
    },
  },
  "technology-blue": {
    name: "Technology Blue",
    colors: {
      dk1: "#0B132B", lt1: "#F8FAFC", dk2: "#1C2541", lt2: "#E2E8F0", hlink: "#2563EB", folHlink: "#7C3AED",
      accent1: "#0EA5E9", accent2: "#2563EB", accent3: "#06B6D4", accent4: "#14B8A6", accent5: "#60A5FA", accent6: "#A5B4FC",
    },
  },
};

export function semanticTheme(preset: SemanticThemeName): ThemePreset {
  return { ...THEMES[preset], majorFont: "Aptos Display", minorFont: "Aptos" };
}

/**
 * A darker or lighter shade of a colour that is readable on a fill, if there is one. Highlighted text keeps its hue
 * this way.
 */
export function readableShade(
  color: string,
  grounds: readonly string[],
  contrast = READABLE_CONTRAST,
): string | undefined {
  if (!isVivid(color)) return undefined;
  const isReadable = (shade: string) =>
    grounds.every((ground) => contrastRatio(shade, luminance(ground) ?? 0) >= contrast);
  const [hue, saturation, lightness] = hslOf(color);
  // The tints that programs offer for a theme's colours come first, since they can change with the theme.
  const offered = themeTints(lightness).toSorted((a, b) => Math.abs(a) - Math.abs(b));
  return [...offered, ...SHADES]
    .map((percent) => percent / 100)
    .map((share) => rgbToHex(...hslToRgb(hue, saturation, lightness * (1 - Math.abs(share)) + Math.max(0, share))))
    .find(isReadable);
}

/** The theme's light colour where it can be read on these fills, or else whichever of its light and dark ones stands out more. */
export function readableOn(grounds: readonly string[], { dk1 = "", lt1 = "" }: ThemePreset["colors"]): string {
  const leastOf = (color: string) =>
    minOf(
      grounds.map((ground) => contrastRatio(color, ground)),
      Infinity,
    );
  const isLight = !isFainter(Infinity, leastOf(lt1), lt1) || leastOf(lt1) >= leastOf(dk1);
  return isLight ? lt1 : dk1;
}
