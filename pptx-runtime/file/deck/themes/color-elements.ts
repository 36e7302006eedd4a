/** Reads the elements with which parts name colours. */
import { resolveColorElement, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { parseXml } from "../../../../ooxml/index.ts";

/**
 * Matches a colour. `clrChange` is matched as a whole and stays unchanged, since it names a colour in a picture's
 * pixels.
 */
export const COLOR = /<a:clrChange>.*?<\/a:clrChange>|<a:(srgbClr|schemeClr) val="(\w+)"\s*(?:\/>|>(.*?)<\/a:\1>)/gs;
export const OPACITY = /<a:alpha(?:Mod|Off)? val="[^"]*"\s*\/>/g;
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
