/** The GUID in an element's `p:cNvPr`. It identifies the element after a save, even if its numeric id changes. */
import { randomUUID } from "node:crypto";
import { appendChild, DRAWING_NS, type ElementSpan, findChild, findElement, sliceSpan } from "../../../ooxml/index.ts";

/** Matches a creation id. The first group is the GUID without its braces. */
export const CREATION_ID_RE = /<a16:creationId\b[^>]*?\sid="\{?([0-9A-Fa-f-]{36})\}?"/;

const EXTENSION_URI = "{FF2B5EF4-FFF2-40B4-BE49-F238E27FC236}";
const DRAWING_2014_NS = "http://schemas.microsoft.com/office/drawing/2014/main";

/** A random GUID in the form of the file format: in upper case and in braces. */
export function newGuid(): string {
  return `{${randomUUID().toUpperCase()}}`;
}

/** An `a:ext` with a new creation id. */
function creationIdExtXml(): string {
  return `<a:ext uri="${EXTENSION_URI}"><a16:creationId xmlns:a16="${DRAWING_2014_NS}" id="${newGuid()}"/></a:ext>`;
}

/** An `a:extLst` with a new creation id, which is the content of a new element's `p:cNvPr`. */
export function creationIdXml(): string {
  return `<a:extLst xmlns:a="${DRAWING_NS}">${creationIdExtXml()}</a:extLst>`;
}

/** The creation id in a `p:cNvPr`. */
export function creationIdIn(xml: string, properties: ElementSpan): string | undefined {
  return CREATION_ID_RE.exec(sliceSpan(xml, properties))?.[1];
}

/** Adds a creation id to the first `p:cNvPr` of an element. Children of groups and fallbacks don't get one. */
export function withCreationId(xml: string): string {
  const properties = findElement(xml, "p:cNvPr");
  if (!properties || creationIdIn(xml, properties)) return xml;
  const extensions = findChild(xml, properties, "a:extLst");
  return extensions ? appendChild(xml, extensions, creationIdExtXml()) : appendChild(xml, properties, creationIdXml());
}
