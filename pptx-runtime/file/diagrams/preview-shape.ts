import { escapeXmlAttr, type XmlElement } from "../../../ooxml/index.ts";
import { detachedAnchor, parseSpShape, type ShapeElement, type SlideParseContext } from "../model/index.ts";

/** A shape in the preview of a diagram. It isn't a part of the slide's XML, and is never written. */
export function previewShape(shape: XmlElement, ctx: SlideParseContext): ShapeElement {
  return parseSpShape(shape, detachedAnchor(), ctx);
}

/** The colour element for a "#RRGGBB", which is escaped since it comes from a file. */
export function rgbXml(color: string): string {
  return `<a:srgbClr val="${escapeXmlAttr(color.replace("#", ""))}"/>`;
}
