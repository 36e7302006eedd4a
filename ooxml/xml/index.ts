/** XML two ways: parsed into elements for reading, and scanned as raw text for rewriting single spans of it. */

export { appendAttr, attrOfFirst, getAttr, patchAttrs, prependAttr, removeAttr, setAttr } from "./attributes.ts";
export { attributesXml, XML_DECLARATION, type XmlAttributes, xmlTag } from "./build.ts";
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
export { intOr, leadingInt, XmlElement, xmlBoolean } from "./element.ts";
export { XmlError } from "./errors.ts";
export { decodeCharRefs, escapeXmlAttr, escapeXmlText } from "./escape.ts";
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
export { elementParser, parseXml, tryParseXml } from "./parse.ts";
export {
  appendChild,
  childSpans,
  type ElementSpan,
  findChild,
  findElement,
  findElements,
  findStartTag,
  findStartTags,
  innerXml,
  insertAt,
  replaceElements,
  replaceInner,
  replaceSpan,
  rewriteSpans,
  sliceSpan,
} from "./spans.ts";
export { type NamedSpan, nextTag, type Span, type Tag, topLevelChildren } from "./tag-scan.ts";
export { isSurelyWellFormed } from "./well-formed.ts";
