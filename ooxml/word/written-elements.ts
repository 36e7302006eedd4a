/** Writes the elements that a prepared document has in place of those of the file. */
import { attributesXml, escapeXmlText, type XmlAttributes, type XmlElement, xmlTag } from "../xml/index.ts";

/** Moved text is shown as a deletion and an insertion. */
export const CHANGES: Readonly<Record<string, string>> = {
  "w:ins": "w:ins",
  "w:moveTo": "w:ins",
  "w:del": "w:del",
  "w:moveFrom": "w:del",
};

/** Writes a suggested change. Its author is stored as its date, for the reason that `preparedParts` names. */
export function changed(change: XmlElement, content: string): string {
  return content && xmlTag(CHANGES[change.name] ?? "", { "w:date": change.attr("w:author") }, content);
}

/** The properties of a run with a character style. */
export function styled(style: string, look = ""): string {
  return xmlTag("w:rPr", {}, xmlTag("w:rStyle", { "w:val": style }) + look);
}

/** A bookmark whose name carries information about what follows it. */
export function named(bookmark: string): string {
  return xmlTag("w:bookmarkStart", { "w:name": bookmark });
}

export function textXml(text: string): string {
  return xmlTag("w:t", { "xml:space": "preserve" }, escapeXmlText(text));
}

/** Writes an element with the attributes of `element`. */
export function around(name: string, element: XmlElement, content: string): string {
  const attributes: XmlAttributes = Object.fromEntries(element.attrs());
  return content
    ? `<${name}${attributesXml(attributes)}>${content}</${name}>`
    : `<${name}${attributesXml(attributes)}/>`;
}

export function copyOf(element: XmlElement): string {
  return around(element.name, element, escapeXmlText(element.text) + element.children.map(copyOf).join(""));
}
