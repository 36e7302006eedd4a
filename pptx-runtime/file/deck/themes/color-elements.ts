/** Reads and writes the elements with which parts name colours. */
import {
  chromaOf,
  type Hsl,
  hslOf,
  resolveColorElement,
  resolveSchemeColor,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { parseXml, xmlTag } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, THOUSANDTHS_PER_PERCENT } from "../../../../shared/index.ts";

/**
 * Matches a colour. `clrChange` is matched as a whole and stays unchanged, since it names a colour in a picture's
 * pixels.
 */
export const COLOR = /<a:clrChange>.*?<\/a:clrChange>|<a:(srgbClr|schemeClr) val="(\w+)"\s*(?:\/>|>(.*?)<\/a:\1>)/gs;
export const OPACITY = /<a:alpha(?:Mod|Off)? val="[^"]*"\s*\/>/g;
const REFERENCE = /^<a:schemeClr val="(\w+)"\s*(?:\/>|>(.*)<\/a:schemeClr>)$/s;
/** Matches what `mendedReference` adds to a reference. */
const MENDING =
  /<a:hueOff val="-?\d+"\s*\/><a:satMod val="\d+"\s*\/><a:lumMod val="\d+"\s*\/><a:lumOff val="\d+"\s*\/>(?=<\/a:schemeClr>)/;
const FULL_TURN = 360 * ANGLE_UNITS_PER_DEGREE;
/** The saturation below which a colour has no reliable hue. */
const LEAST_SATURATION = 0.05;
/** The minimum chroma of a colour that can't be replaced by a grey. */
const COLOURFUL = 30;
const OPAQUE_LENGTH = 7;
/** Matches the first colour of a fill. */
const COLOR_IN = /<a:(srgbClr|schemeClr) val="\w+"\s*(?:\/>|>.*?<\/a:\1>)/s;

export function colorOf(element: string, theme: ThemeModel | undefined): string | undefined {
  const [node] = parseXml(element).children;
  return node && resolveColorElement(node, theme)?.slice(0, OPAQUE_LENGTH);
}

/** The first colour in a fill or a text. */
export function firstColorIn(xml: string, theme: ThemeModel | undefined): string | undefined {
  const [element] = COLOR_IN.exec(xml) ?? [];
  return element && colorOf(element, theme);
}

interface HslShade {
  readonly saturation: number;
  readonly lightness: number;
}

/** A reference to a shade of a theme colour, so that it also changes with the theme in other programs. */
export function referenceXml(name: string, theme: ThemeModel | undefined, shade: HslShade, opacity: string): string {
  const own = hslOf(resolveSchemeColor(name, theme) ?? "#000000");
  const { satMod, lumMod, lumOff } = modifiersFor(own, shade);
  const modifiers = [
    own[1] > 0 && Math.abs(shade.saturation - own[1]) > 0.01 ? modifierXml("a:satMod", satMod) : "",
    Math.abs(shade.lightness - own[2]) > 0.002 ? modifierXml("a:lumMod", lumMod) : "",
    shade.lightness - own[2] > 0.002 ? modifierXml("a:lumOff", lumOff) : "",
  ];
  return xmlTag("a:schemeClr", { val: name }, modifiers.join("") + opacity);
}

/**
 * Gives a reference another colour while a theme has none that fits. The modifiers for this follow the reference's own,
 * so that the next theme can have it back as it was. Undefined for greys, which can't become colourful.
 */
export function mendedReference(reference: string, theme: ThemeModel | undefined, wanted: string): string | undefined {
  const plain = withoutMending(reference);
  const own = hslOf(colorOf(plain, theme) ?? "#000000");
  const [hue, saturation, lightness] = hslOf(wanted);
  if (own[1] < LEAST_SATURATION && chromaOf(wanted) >= COLOURFUL) return undefined;
  const { satMod, lumMod, lumOff } = modifiersFor(own, { saturation, lightness });
  const mending = [
    // Some programs don't continue beyond a full turn.
    xmlTag("a:hueOff", { val: Math.round((hue - own[0]) * FULL_TURN) }),
    modifierXml("a:satMod", satMod),
    modifierXml("a:lumMod", lumMod),
    modifierXml("a:lumOff", lumOff),
  ].join("");
  const [, name = "", modifiers = ""] = REFERENCE.exec(plain) ?? [];
  return xmlTag("a:schemeClr", { val: name }, modifiers + mending);
}

export function withoutMending(reference: string): string {
  return reference.replace(MENDING, "");
}

function modifiersFor([, ownSaturation, ownLightness]: Hsl, { saturation, lightness }: HslShade) {
  const satMod = ownSaturation > 0 ? saturation / ownSaturation : 1;
  if (lightness <= ownLightness) return { satMod, lumMod: lightness / (ownLightness || 1), lumOff: 0 };
  const lumMod = (1 - lightness) / (1 - ownLightness);
  return { satMod, lumMod, lumOff: 1 - lumMod };
}

function modifierXml(name: string, share: number): string {
  return xmlTag(name, { val: Math.round(share * 100 * THOUSANDTHS_PER_PERCENT) });
}
