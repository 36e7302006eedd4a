/** The XML around the content of new slides, layouts and masters, and the content types of such parts. */

import { DEFAULT_CLR_MAP_XML } from "../../../ooxml/drawing/portable.ts";
import { attributesXml, SLIDE_NAMESPACES, XML_DECLARATION, type XmlAttributes, xmlTag } from "../../../ooxml/index.ts";
import { PLAIN_TEXT_STYLES_XML, THEME_BACKGROUND_XML } from "./theme-defaults.ts";

/** The content type of a kind of PresentationML part: "slide", "notesMaster", "comments". */
export function presentationContentType(kind: string): string {
  return `application/vnd.openxmlformats-officedocument.presentationml.${kind}+xml`;
}

export const SLIDE_CONTENT_TYPE = presentationContentType("slide");
export const LAYOUT_CONTENT_TYPE = presentationContentType("slideLayout");
export const MASTER_CONTENT_TYPE = presentationContentType("slideMaster");
export const THEME_CONTENT_TYPE = "application/vnd.openxmlformats-officedocument.theme+xml";

export const INHERITED_CLR_MAP_XML = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";

/** The shape tree of a part. The tree itself has the id 1, so those of `shapes` begin with 2. */
function shapeTreeXml(shapes = ""): string {
  return (
    '<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>' +
    '<p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/>' +
    `</a:xfrm></p:grpSpPr>${shapes}</p:spTree>`
  );
}

/** The XML of a part whose root declares the prefixes `a`, `r` and `p`. */
export function presentationPartXml(root: string, content: string, attributes: XmlAttributes = {}): string {
  return `${XML_DECLARATION}<${root} ${SLIDE_NAMESPACES}${attributesXml(attributes)}>${content}</${root}>`;
}

export function commonSlideDataXml(shapes: string, name?: string, background = ""): string {
  return xmlTag("p:cSld", { name }, background + shapeTreeXml(shapes));
}

export function slidePartXml(shapes: string): string {
  return presentationPartXml("p:sld", commonSlideDataXml(shapes) + INHERITED_CLR_MAP_XML);
}

export const BLANK_SLIDE_XML = slidePartXml("");

export function layoutPartXml(name: string, shapes: string, attributes: XmlAttributes): string {
  return presentationPartXml("p:sldLayout", commonSlideDataXml(shapes, name) + INHERITED_CLR_MAP_XML, attributes);
}

/** A master whose background and texts use its theme. */
export function masterPartXml(
  layouts: readonly { id: number; rId: string }[],
  {
    shapes = "",
    name,
    textStyles = PLAIN_TEXT_STYLES_XML,
  }: { shapes?: string; name?: string; textStyles?: string } = {},
): string {
  const entries = layouts.map(({ id, rId }) => xmlTag("p:sldLayoutId", { id, "r:id": rId })).join("");
  return presentationPartXml(
    "p:sldMaster",
    commonSlideDataXml(shapes, name, THEME_BACKGROUND_XML) +
      DEFAULT_CLR_MAP_XML +
      xmlTag("p:sldLayoutIdLst", {}, entries) +
      textStyles,
  );
}
