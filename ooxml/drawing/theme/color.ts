/** DrawingML colour elements become colour strings. */
import { ANGLE_UNITS_PER_DEGREE, clamp } from "../../../shared/index.ts";
import type { XmlElement } from "../../xml/index.ts";
import { fractionAttr, scaledAttr } from "../scaled-attributes.ts";
import { resolveSchemeColor } from "./color-map.ts";
import { applyColorMods } from "./color-mods.ts";
import { hslToRgb, linearToSrgb, rgbToHex } from "./color-space.ts";
import { PRESET_COLORS } from "./preset-colors.ts";
import type { ThemeModel } from "./theme-model.ts";

export const COLOR_ELEMENTS = ["a:srgbClr", "a:schemeClr", "a:sysClr", "a:prstClr", "a:scrgbClr", "a:hslClr"];
const FULL_TURN = 360 * ANGLE_UNITS_PER_DEGREE;

/** All that resolving a colour takes. */
export interface ColorContext {
  readonly theme?: ThemeModel;
  /** The colour for "phClr" while a theme style is read. */
  readonly phClr?: string;
}

/** The colour of an element that holds a colour element, such as `a:solidFill` or `a:fontRef`. */
export function resolveColorNode(
  node: XmlElement | undefined,
  theme: ThemeModel | undefined,
  phClr?: string,
): string | undefined {
  const color = node?.children.find(({ name }) => COLOR_ELEMENTS.includes(name));
  return color && resolveColorElement(color, theme, phClr);
}

/** `resolveColorNode` with the theme and placeholder colour of a context. */
export function resolveColor(node: XmlElement | undefined, ctx: ColorContext): string | undefined {
  return resolveColorNode(node, ctx.theme, ctx.phClr);
}

/** The colour of a colour element itself, such as `a:schemeClr`, with its modifiers. */
export function resolveColorElement(
  color: XmlElement,
  theme: ThemeModel | undefined,
  phClr?: string,
): string | undefined {
  const base = baseColor(color, theme, phClr);
  return base && applyColorMods(base, color);
}

/** The colour of a colour scheme's entry, such as `a:dk1`: RGB or system colours only, and without modifiers. */
export function readColorNode(node: XmlElement | undefined): string | undefined {
  const color = node?.child("a:srgbClr") ?? node?.child("a:sysClr");
  return color && baseColor(color);
}

function baseColor(color: XmlElement, theme?: ThemeModel, phClr?: string): string | undefined {
  if (color.name === "a:sysClr") return `#${color.attr("lastClr")?.toUpperCase() ?? "000000"}`;
  if (color.name === "a:scrgbClr") return lightColor(color);
  if (color.name === "a:hslClr") return hslColor(color);
  const value = color.attr("val");
  if (value === undefined) return undefined;
  switch (color.name) {
    case "a:srgbClr":
      return `#${value.toUpperCase()}`;
    case "a:schemeClr":
      return resolveSchemeColor(value, theme, phClr);
    case "a:prstClr":
      return PRESET_COLORS.get(value);
    default:
      return undefined;
  }
}

/** A colour whose channels are in linear light. */
function lightColor(color: XmlElement): string {
  const channel = (name: string) => 255 * linearToSrgb(clamp(fractionAttr(color, name) ?? 0, 0, 1));
  return rgbToHex(channel("r"), channel("g"), channel("b"));
}

function hslColor(color: XmlElement): string {
  const hue = scaledAttr(color, "hue", FULL_TURN) ?? 0;
  const share = (name: string) => clamp(fractionAttr(color, name) ?? 0, 0, 1);
  return rgbToHex(...hslToRgb(hue - Math.floor(hue), share("sat"), share("lum")));
}
