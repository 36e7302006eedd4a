/** Reading and rewriting the attributes of a start tag in raw XML text. Values go in and come out unescaped. */
import { decodeCharRefs, escapeXmlAttr } from "./escape.ts";
import { findStartTag, insertAt, replaceSpan } from "./spans.ts";
import type { Span } from "./tag-scan.ts";

const TAG_NAME = /<[^\s/>]+/y;
const ATTRIBUTE = /\s+([^\s=/>]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/y;

function endOfTagName(xml: string, tagStart: number): number {
  TAG_NAME.lastIndex = tagStart;
  return TAG_NAME.test(xml) ? TAG_NAME.lastIndex : -1;
}

/** The attribute with the white space before it. */
function findAttribute(xml: string, name: string, tagStart: number): (Span & { value: string }) | undefined {
  const from = endOfTagName(xml, tagStart);
  if (from < 0) return undefined;
  ATTRIBUTE.lastIndex = from;
  for (let match = ATTRIBUTE.exec(xml); match; match = ATTRIBUTE.exec(xml)) {
    if (match[1] === name) return { start: match.index, end: ATTRIBUTE.lastIndex, value: match[2] ?? match[3] ?? "" };
  }
  return undefined;
}

/** The decoded value of an attribute, in either quote style, of the start tag that begins at `tagStart`. */
export function getAttr(xml: string, name: string, tagStart = 0): string | undefined {
  const attribute = findAttribute(xml, name, tagStart);
  return attribute && decodeCharRefs(attribute.value, { lenient: true });
}

/** The decoded value of an attribute of the first element of a name, at any depth. */
export function attrOfFirst(xml: string, elementName: string, name: string): string | undefined {
  const tag = findStartTag(xml, elementName);
  return tag && getAttr(xml, name, tag.start);
}

/** Sets an attribute of the start tag at `tagStart`: in place when it is there, else right after the tag's name. */
export function setAttr(xml: string, name: string, value: string | number, tagStart = 0): string {
  const written = `${name}="${escapeXmlAttr(String(value))}"`;
  const existing = findAttribute(xml, name, tagStart);
  if (existing) return replaceSpan(xml, { start: xml.indexOf(name, existing.start), end: existing.end }, written);
  const at = endOfTagName(xml, tagStart);
  return at < 0 ? xml : insertAt(xml, at, ` ${written}`);
}

export function removeAttr(xml: string, name: string, tagStart = 0): string {
  const existing = findAttribute(xml, name, tagStart);
  return existing ? replaceSpan(xml, existing, "") : xml;
}

/** Sets an attribute of an element as its first one, moving it there when it exists. */
export function prependAttr(xml: string, name: string, value: string | number): string {
  return setAttr(removeAttr(xml, name), name, value);
}

/** Sets an attribute of the start tag at `tagStart` as its last one, moving it there when it exists. */
export function appendAttr(xml: string, name: string, value: string | number, tagStart = 0): string {
  const without = removeAttr(xml, name, tagStart);
  let at = endOfTagName(without, tagStart);
  if (at < 0) return xml;
  ATTRIBUTE.lastIndex = at;
  while (ATTRIBUTE.test(without)) at = ATTRIBUTE.lastIndex;
  return insertAt(without, at, ` ${name}="${escapeXmlAttr(String(value))}"`);
}

/** Changes several attributes of the first start tag, in order: `null` removes one, `undefined` leaves it alone. */
export function patchAttrs(xml: string, changes: Readonly<Record<string, string | number | null | undefined>>): string {
  let result = xml;
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) result = removeAttr(result, name);
    else if (value !== undefined) result = setAttr(result, name, value);
  }
  return result;
}
