/** Writing new XML. */
import { escapeXmlAttr } from "./escape.ts";

/** Opens every part that the engine creates. */
export const XML_DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n';

/** Attributes in the order in which they are written; an `undefined` one is left out. */
export type XmlAttributes = Readonly<Record<string, string | number | undefined>>;

/** Attribute text, each attribute escaped and preceded by one space. */
export function attributesXml(attributes: XmlAttributes): string {
  let xml = "";
  for (const [name, value] of Object.entries(attributes)) {
    if (value !== undefined) xml += ` ${name}="${escapeXmlAttr(String(value))}"`;
  }
  return xml;
}

/** A new element around finished XML; self-closing without content. */
export function xmlTag(name: string, attributes: XmlAttributes = {}, content = ""): string {
  const opening = `<${name}${attributesXml(attributes)}`;
  return content === "" ? `${opening}/>` : `${opening}>${content}</${name}>`;
}
