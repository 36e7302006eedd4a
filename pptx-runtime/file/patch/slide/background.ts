/** Writes a slide's own background, which is in the XML before its elements. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import {
  findElement,
  findStartTag,
  insertAt,
  insertChildAfter,
  replaceSpan,
  rewriteElement,
} from "../../../../ooxml/index.ts";
import { srcRectXml } from "../geometry/picture-crop.ts";
import { buildFillXml, imageFillXml } from "../paint/fill.ts";
import type { GradientPatch } from "../paint/gradient.ts";

/**
 * A colour, a gradient, or the slide's relationship to an image, which is stretched unless `tile` is set. `srcRect` has the
 * parts to crop before that, in fractions of the image.
 */
export type BackgroundPatch =
  string | GradientPatch | { readonly imageRid: string; readonly tile?: boolean; readonly srcRect?: Sides | undefined };

function backgroundFillXml(fill: BackgroundPatch): string {
  if (typeof fill === "string" || !("imageRid" in fill)) return buildFillXml(fill);
  const image = imageFillXml(fill.imageRid, fill.tile);
  return fill.srcRect ? insertChildAfter(image, ["a:blip"], srcRectXml(fill.srcRect)) : image;
}

export function patchSlideBackgroundXml(prefix: string, fill: BackgroundPatch): string {
  // Background properties require an effect element after the fill.
  const background = `<p:bg><p:bgPr>${backgroundFillXml(fill)}<a:effectLst/></p:bgPr></p:bg>`;
  const existing = findElement(prefix, "p:bg");
  if (existing) return replaceSpan(prefix, existing, background);
  const cSld = findStartTag(prefix, "p:cSld");
  return cSld ? insertAt(prefix, cSld.end, background) : prefix;
}

/** Removes the background, so that the slide shows that of its layout or master. */
export function removeSlideBackgroundXml(prefix: string): string {
  return rewriteElement(prefix, "p:bg", () => "");
}
