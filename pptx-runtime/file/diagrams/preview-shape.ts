import { escapeXmlAttr, type XmlElement } from "../../../ooxml/index.ts";
import { detachedAnchor, parseSpShape, type ShapeElement, type SlideParseContext } from "../model/index.ts";

/** A shape of a diagram's preview. It has no place in the slide's XML and is never written back. */
export function previewShape(shape: XmlElement, ctx: SlideParseContext): ShapeElement {
  return parseSpShape(shape, detachedAnchor(), ctx);
}

/** The colour element of a "#RRGGBB" that was read from a part, and so may hold anything. */
export function rgbXml(color: string): string {
  return `<a:srgbClr val="${escapeXmlAttr(color.replace("#", ""))}"/>`;
}
