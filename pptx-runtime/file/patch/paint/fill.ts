/** Writes fill elements, and the fill in a shape's properties. */
import {
  findElement,
  insertChildAfter,
  ownChild,
  replaceSpan,
  rewriteElement,
  sliceSpan,
  type XmlAttributes,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { GEOMETRY_TAGS, withDefaultGeometry } from "../geometry/preset-geometry.ts";
import { alphaByte, hex6, srgbClrXml, srgbHex } from "./color.ts";
import { type GradientPatch, gradFillXml, patchGradFillXml } from "./gradient.ts";

/** The new fill: a colour, "none", a gradient, or the XML of a fill element. */
export type FillPatch = string | GradientPatch | { readonly rawFillXml: string };

export const FILL_TAGS: readonly string[] = [
  "a:noFill",
  "a:solidFill",
  "a:gradFill",
  "a:blipFill",
  "a:pattFill",
  "a:grpFill",
];

export function solidFillXml(color: string): string {
  return xmlTag("a:solidFill", {}, srgbClrXml(color));
}

/** A fill without transparency. Throws for a colour with alpha. */
export function opaqueFillXml(color: string): string {
  return solidFillXml(srgbHex(color));
}

const TILE_XML = '<a:tile tx="0" ty="0" sx="100000" sy="100000" flip="none" algn="tl"/>';
const STRETCH_XML = "<a:stretch><a:fillRect/></a:stretch>";

/** An image fill. It is stretched unless `tile` is set. */
export function imageFillXml(rid: string, tile = false, attributes: XmlAttributes = {}): string {
  return xmlTag("a:blipFill", attributes, xmlTag("a:blip", { "r:embed": rid }) + (tile ? TILE_XML : STRETCH_XML));
}

export function buildFillXml(patch: FillPatch): string {
  if (typeof patch === "string") return patch === "none" ? "<a:noFill/>" : solidFillXml(patch);
  return "rawFillXml" in patch ? patch.rawFillXml : gradFillXml(patch);
}

/**
 * Changes the colour of a solid fill. With a colour without alpha, the fill keeps its transparency. All other modifiers
 * are removed with the old colour.
 */
function recolorSolidFill(solidFill: string, color: string): string {
  const alpha = alphaByte(color) === undefined && findElement(solidFill, "a:alpha");
  if (!alpha) return solidFillXml(color);
  return xmlTag("a:solidFill", {}, xmlTag("a:srgbClr", { val: hex6(color) }, sliceSpan(solidFill, alpha)));
}

function patchFillNodeXml(fill: string, name: string, patch: FillPatch): string {
  if (typeof patch === "string") {
    if (name === "a:solidFill" && patch !== "none") return recolorSolidFill(fill, patch);
  } else if (name === "a:gradFill" && !("rawFillXml" in patch)) {
    return patchGradFillXml(fill, patch);
  }
  return buildFillXml(patch);
}

export function patchElementFill(xml: string, patch: FillPatch): string {
  return rewriteElement(xml, "p:spPr", (spPr) => {
    const existing = ownChild(spPr, FILL_TAGS);
    if (existing) return replaceSpan(spPr, existing, patchFillNodeXml(sliceSpan(spPr, existing), existing.name, patch));
    const fill = buildFillXml(patch);
    const drawable = fill.startsWith("<a:noFill") ? spPr : withDefaultGeometry(spPr, xml);
    return insertChildAfter(drawable, ["a:xfrm", ...GEOMETRY_TAGS], fill);
  });
}
