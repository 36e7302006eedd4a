/** The geometry in a shape's properties. */
import { findStartTag, insertChildAfter, nextTag, ownChild, xmlTag } from "../../../../ooxml/index.ts";

export const GEOMETRY_TAGS = ["a:prstGeom", "a:custGeom"];

export function presetGeometryXml(preset: string): string {
  return xmlTag("a:prstGeom", { prst: preset }, "<a:avLst/>");
}

/**
 * A shape without geometry draws nothing, so a free-standing one becomes a rectangle when it is first painted.
 * A placeholder takes its geometry from its layout.
 */
export function withDefaultGeometry(spPr: string, elementXml: string): string {
  const isFreeShape = nextTag(elementXml, 0)?.name === "p:sp" && !findStartTag(elementXml, "p:ph");
  if (!isFreeShape || ownChild(spPr, GEOMETRY_TAGS)) return spPr;
  return insertChildAfter(spPr, ["a:xfrm"], presetGeometryXml("rect"));
}
