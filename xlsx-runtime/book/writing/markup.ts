/** Small pieces of markup that many parts of a workbook share. */
import {
  escapeXmlText,
  RELATIONSHIP_NS,
  SPREADSHEET_NS,
  XML_DECLARATION,
  type XmlAttributes,
  xmlTag,
} from "../../../ooxml/portable.ts";

export const EXTENSION_NS = "http://schemas.microsoft.com/office/spreadsheetml/2009/9/main";
export const EXTENSION_FORMULA_NS = "http://schemas.microsoft.com/office/excel/2006/main";

/** Characters that XML can't hold are written as _x0001_, and so is an underscore that would be taken for one. */
export function storedText(text: string): string {
  return text.replace(
    /_(?=x[0-9a-fA-F]{4}_)|[^\t\n\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu,
    (unit) => `_x${unit.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0")}_`,
  );
}

export const textTag = (name: string, text: string | number) => xmlTag(name, {}, escapeXmlText(String(text)));
export const valTag = (name: string, val: string | number | undefined) =>
  val === undefined ? "" : xmlTag(name, { val });
export const listTag = (name: string, items: readonly string[]) =>
  items.length > 0 ? xmlTag(name, { count: items.length }, items.join("")) : "";
/** A flag whose default is off. */
export const on = (flag: unknown) => (flag ? 1 : undefined);
/** A flag whose default is on. */
export const off = (flag: unknown) => (flag === false ? 0 : undefined);
export const words = (text: string): readonly string[] => text.split(/\s+/);

/** A whole part, whose root is in the namespace of workbooks. */
export function mainPart(name: string, content: string, attributes: XmlAttributes = {}): string {
  return XML_DECLARATION + xmlTag(name, { xmlns: SPREADSHEET_NS, "xmlns:r": RELATIONSHIP_NS, ...attributes }, content);
}

/** A colour of the model, as an element of this name. */
export function colorXml(name: string, color: string | undefined): string {
  if (!color) return "";
  const [, theme, tint] = /^theme:(\d+)(?::tint:(.+))?$/.exec(color) ?? [];
  if (theme) return xmlTag(name, { theme, tint });
  return xmlTag(name, { rgb: color.startsWith("#") ? `FF${color.slice(1).toUpperCase()}` : color });
}
