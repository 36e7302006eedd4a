export { attributesXml, type XmlAttributes, xmlTag } from "./build.ts";
export {
  insertChildAfter,
  insertChildBefore,
  ownChild,
  ownChildren,
  ownChildrenXml,
  ownChildXml,
  removeChildren,
  renameElement,
  replaceChildren,
  rewriteChildren,
  rewriteElement,
  rootSpan,
  withEndTag,
} from "./children.ts";
export {
  CREATION_ID_RE,
  creationIdIn,
  creationIdXml,
  newGuid,
  withCreationId,
} from "./creation-id.ts";
export { intOr, leadingInt, XmlElement } from "./element.ts";
export { decodeCharRefs, escapeXmlAttr, escapeXmlText, XML_DECLARATION, XmlError } from "./escape.ts";
export { withInheritedNamespaces } from "./namespace-scope.ts";
export {
  CHART_NS,
  DRAWING_NS,
  PACKAGE_RELATIONSHIPS_NS,
  PRESENTATION_2010_NS,
  PRESENTATION_NS,
  RELATIONSHIP_NS,
  SLIDE_NAMESPACES,
  SPREADSHEET_NS,
} from "./namespaces.ts";
export { elementParser, type ParseOptions, parseXml, tryParseXml } from "./parse.ts";
export { type ShapeSpan, type SlideScan, scanSlide } from "./slide-scan.ts";
export {
  appendAttr,
  appendChild,
  attrOfFirst,
  childSpans,
  type ElementSpan,
  findChild,
  findElement,
  findElements,
  findStartTag,
  getAttr,
  innerXml,
  insertAt,
  patchAttrs,
  prependAttr,
  removeAttr,
  replaceElements,
  replaceInner,
  replaceSpan,
  setAttr,
  sliceSpan,
} from "./spans.ts";
export { type NamedSpan, nextTag, type Span, type Tag, topLevelChildren } from "./tag-scan.ts";
