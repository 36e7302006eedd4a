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
/** Matches a colour with what `adapted` adds to it. */
const ADAPTED =
  /(<a:(?:srgb|scheme)Clr val="\w+")>((?:(?!<\/?a:(?:srgb|scheme)Clr).)*?)<a:hueOff val="-?\d+"\s*\/>(?:<a:satOff val="-?\d+"\s*\/><a:lumMod val="\d+"\s*\/><a:lumOff val="\d+"\s*\/>)?(<\/a:(?:srgb|scheme)Clr>)/gs;
/** A change by nothing, for colours that are the same on dark and on light pages. */
const SAME_ON_BOTH = xmlTag("a:hueOff", { val: 0 });
const FULL_TURN = 360 * ANGLE_UNITS_PER_DEGREE;
/** The saturation below which a colour has no reliable hue. */
const LEAST_SATURATION = 0.05;
/** The minimum chroma of a colour that can't be replaced by a grey. */
const COLOURFUL = 30;
const OPAQUE_LENGTH = 7;
const RUN = /<a:r>.*?<\/a:r>/gs;
/** Captures the colour of a run, which isn't that of its outline. */
const RUN_COLOR =
  /<a:rPr(?:\s[^>]*)?(?<!\/)>(?:(?!<a:ln[ >]|<\/a:rPr>).)*?<a:solidFill>(<a:(\w+)[ >].*?)<\/a:solidFill>/s;
/** A change by nothing, for texts that have no colour of their own on the pages as they were made. */
const ONLY_ON_THESE_PAGES = xmlTag("a:satMod", { val: 100 * THOUSANDTHS_PER_PERCENT });
const ADDED_FILL = new RegExp(
  `<a:solidFill><a:srgbClr val="\\w+">${ONLY_ON_THESE_PAGES}</a:srgbClr></a:solidFill>`,
  "g",
);
/** Matches the first colour of a fill. */
const COLOR_IN = /<a:(srgbClr|schemeClr) val="\w+"\s*(?:\/>|>.*?<\/a:\1>)/s;

export function colorOf(element: string, theme: ThemeModel | undefined): string | undefined {
  const [node] = parseXml(element).children;
  return node && resolveColorElement(node, theme)?.slice(0, OPAQUE_LENGTH);
}

/** The first colour in a fill or a text. */
export function firstColorIn(xml: string, theme: ThemeModel | undefined, read = colorOf): string | undefined {
  const [element] = COLOR_IN.exec(xml) ?? [];
  return element && read(element, theme);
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

/**
 * Gives a colour another look while the pages are dark that were made light, or the other way round. Modifiers for this
 * follow the colour's own, so that `withoutAdaptation` gives it back exactly. `shown` is how it would look without them.
 */
export function adapted(element: string, shown: string, wanted: string): string {
  const [from, to] = [hslOf(shown), hslOf(wanted)];
  const { lumMod, lumOff } = modifiersFor(from, { saturation: to[1], lightness: to[2] });
  const adaptation =
    shown === wanted
      ? SAME_ON_BOTH
      : [
          xmlTag("a:hueOff", { val: Math.round((to[0] - from[0]) * FULL_TURN) }),
          modifierXml("a:satOff", to[1] - from[1]),
          modifierXml("a:lumMod", lumMod),
          modifierXml("a:lumOff", lumOff),
        ].join("");
  const [, start = "", name = ""] = /^(<(a:\w+)[^>]*?)\s*\/?>/.exec(element) ?? [];
  return element.endsWith(`</${name}>`)
    ? element.replace(/(?=<\/a:\w+>$)/, adaptation)
    : `${start}>${adaptation}</${name}>`;
}

/**
 * Turns new colours of texts into adaptations of the old ones, which the texts have again when their pages are turned back.
 * Both are the XML of the same element.
 */
export function adaptingWords(before: string, after: string, theme: ThemeModel | undefined): string {
  const old = before.match(RUN) ?? [];
  if (old.length !== after.match(RUN)?.length) return after;
  let count = 0;
  return after.replace(RUN, (run) => {
    const [[, was = ""], [, is = ""]] = [RUN_COLOR.exec(old[count++] ?? "") ?? [], RUN_COLOR.exec(run) ?? []];
    const wanted = is && is !== was && colorOf(is, theme);
    if (!wanted) return run;
    const made = withoutAdaptation(was);
    const shown = made && colorOf(made, theme);
    const color = shown
      ? adapted(made, shown, wanted)
      : xmlTag("a:srgbClr", { val: wanted.slice(1) }, ONLY_ON_THESE_PAGES);
    return run.replace(is, () => color);
  });
}

/** Removes the colours of texts that had none of their own before their pages were turned. */
export function withoutAddedColors(xml: string): string {
  return xml.replace(ADDED_FILL, "");
}

/** The colours in a text as they are on the pages for which they were chosen. */
export function withoutAdaptation(xml: string): string {
  return xml.replace(ADAPTED, (_, start: string, modifiers: string, end: string) =>
    modifiers ? `${start}>${modifiers}${end}` : `${start}/>`,
  );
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
