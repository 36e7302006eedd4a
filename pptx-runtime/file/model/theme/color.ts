/** DrawingML colour elements become colour strings. scRGB and HSL colours are not read. */
import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ColorContext } from "../records/context.ts";
import type { ThemeModel } from "../records/theme.ts";
import { resolveSchemeColor } from "./color-map.ts";
import { applyColorMods } from "./color-mods.ts";
import { PRESET_COLORS } from "./preset-colors.ts";

/** The colour of an element that holds a colour element, such as `a:solidFill` or `a:fontRef`. */
export function resolveColorNode(
  node: XmlElement | undefined,
  theme: ThemeModel | undefined,
  phClr?: string,
): string | undefined {
  if (!node) return undefined;
  const color =
    node.child("a:srgbClr") ?? node.child("a:schemeClr") ?? node.child("a:sysClr") ?? node.child("a:prstClr");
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
