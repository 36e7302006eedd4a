/** Adds a geometry to a shape's properties. */
import { findStartTag, insertChildAfter, nextTag, ownChild, xmlTag } from "../../../../ooxml/index.ts";

export const GEOMETRY_TAGS = ["a:prstGeom", "a:custGeom"];

export function presetGeometryXml(preset: string): string {
  return xmlTag("a:prstGeom", { prst: preset }, "<a:avLst/>");
}

/**
 * Adds a rectangle to a shape without geometry, which would be invisible. A placeholder inherits its geometry from its
 * layout.
 */
export function withDefaultGeometry(spPr: string, elementXml: string): string {
  const isFreeShape = nextTag(elementXml, 0)?.name === "p:sp" && !findStartTag(elementXml, "p:ph");
  if (!isFreeShape || ownChild(spPr, GEOMETRY_TAGS)) return spPr;
  return insertChildAfter(spPr, ["a:xfrm"], presetGeometryXml("rect"));
}
