/** A slide's own background, in the text that precedes its elements. */
import { findElement, findStartTag, insertAt, replaceSpan, rewriteElement } from "../../../../ooxml/index.ts";
import { buildFillXml, imageFillXml } from "../paint/fill.ts";
import type { GradientPatch } from "../paint/gradient.ts";

/** A colour, a gradient, or the slide's relationship to an image, which is stretched unless it is tiled. */
export type BackgroundPatch = string | GradientPatch | { readonly imageRid: string; readonly tile?: boolean };

function backgroundFillXml(fill: BackgroundPatch): string {
  if (typeof fill === "string" || !("imageRid" in fill)) return buildFillXml(fill);
  return imageFillXml(fill.imageRid, fill.tile);
}

export function patchSlideBackgroundXml(prefix: string, fill: BackgroundPatch): string {
  // Background properties require an effect element after the fill.
  const background = `<p:bg><p:bgPr>${backgroundFillXml(fill)}<a:effectLst/></p:bgPr></p:bg>`;
  const existing = findElement(prefix, "p:bg");
  if (existing) return replaceSpan(prefix, existing, background);
  const cSld = findStartTag(prefix, "p:cSld");
  return cSld ? insertAt(prefix, cSld.end, background) : prefix;
}

/** The slide then shows its layout's or master's background. */
export function removeSlideBackgroundXml(prefix: string): string {
  return rewriteElement(prefix, "p:bg", () => "");
}
