/** Finding elements and attributes in raw XML text, and rewriting just those spans. Values go in literally. */
import { decodeCharRefs, escapeXmlAttr } from "./escape.ts";
import { type NamedSpan, nextTag, type Span, type Tag, topLevelChildren } from "./tag-scan.ts";

/** An element in raw text. Its start tag ends at `innerStart`; a self-closing one has no content and no end tag. */
export interface ElementSpan extends NamedSpan {
  readonly innerStart: number;
  readonly innerEnd: number;
  readonly selfClosing: boolean;
}

export function sliceSpan(xml: string, span: Span): string {
  return xml.slice(span.start, span.end);
}

export function replaceSpan(xml: string, span: Span, replacement: string): string {
  return xml.slice(0, span.start) + replacement + xml.slice(span.end);
}

export function insertAt(xml: string, offset: number, insertion: string): string {
  return xml.slice(0, offset) + insertion + xml.slice(offset);
}

/** The first start tag (self-closing or not) of exactly this name that begins between `from` and `to`. */
export function findStartTag(xml: string, name: string, from = 0, to = xml.length): Tag | undefined {
  const candidate = indexOfTagName(xml, name, from);
  if (candidate < 0 || candidate >= to) return undefined;
  // Jumping to the name is much faster than going from tag to tag, but could land inside a comment or CDATA section.
  const passed = xml.slice(from, candidate);
  const start = passed.includes("!--") || passed.includes("![CDATA[") ? from : candidate;
  for (let tag = nextTag(xml, start); tag && tag.start < to; tag = nextTag(xml, tag.end)) {
    if (tag.name === name && tag.kind !== "close") return tag;
  }
  return undefined;
}

const NAME_CHARACTER = /[\w:.-]/;

/** Where "<" and the whole name first stand: a search for `p:bg` passes `<p:bgPr`. */
function indexOfTagName(xml: string, name: string, from: number): number {
  const opening = `<${name}`;
  let at = xml.indexOf(opening, from);
  while (at >= 0 && NAME_CHARACTER.test(xml.charAt(at + opening.length))) at = xml.indexOf(opening, at + 1);
  return at;
}

/** The first element of a name that begins between `from` and `to`, at any depth; absent when it never closes. */
export function findElement(xml: string, name: string, from = 0, to = xml.length): ElementSpan | undefined {
  const open = findStartTag(xml, name, from, to);
  if (!open) return undefined;
  const { start, end: innerStart } = open;
  if (open.kind === "empty")
    return { name, start, end: innerStart, innerStart, innerEnd: innerStart, selfClosing: true };
  let depth = 1;
  for (let tag = nextTag(xml, innerStart); tag; tag = nextTag(xml, tag.end)) {
    if (tag.name !== name || tag.kind === "empty") continue;
    depth += tag.kind === "open" ? 1 : -1;
    if (depth === 0) return { name, start, end: tag.end, innerStart, innerEnd: tag.start, selfClosing: false };
  }
  return undefined;
}

/** Every outermost element of a name between `from` and `to`. */
export function findElements(xml: string, name: string, from = 0, to = xml.length): ElementSpan[] {
  const found: ElementSpan[] = [];
  for (let span = findElement(xml, name, from, to); span; span = findElement(xml, name, span.end, to)) found.push(span);
  return found;
}

export function childSpans(xml: string, parent: ElementSpan): NamedSpan[] {
  return topLevelChildren(xml, parent.innerStart, parent.innerEnd);
}

/** The first direct child of a name. */
export function findChild(xml: string, parent: ElementSpan, name: string): ElementSpan | undefined {
  const child = childSpans(xml, parent).find((span) => span.name === name);
  return child && findElement(xml, name, child.start);
}

export function innerXml(xml: string, element: ElementSpan): string {
  return xml.slice(element.innerStart, element.innerEnd);
}

/** Replaces an element's content, opening a self-closing element when there is something to put in. */
export function replaceInner(xml: string, element: ElementSpan, content: string): string {
  if (!element.selfClosing) return xml.slice(0, element.innerStart) + content + xml.slice(element.innerEnd);
  if (content === "") return xml;
  return replaceSpan(xml, { start: element.end - 2, end: element.end }, `>${content}</${element.name}>`);
}

export function appendChild(xml: string, parent: ElementSpan, child: string): string {
  return replaceInner(xml, parent, innerXml(xml, parent) + child);
}

/** Rewrites every outermost element of a name; `rewrite` gets the element's text, and "" removes it. */
export function replaceElements(
  xml: string,
  name: string,
  rewrite: (element: string, index: number) => string,
): string {
  let result = "";
  let done = 0;
  findElements(xml, name).forEach((span, index) => {
    result += xml.slice(done, span.start) + rewrite(sliceSpan(xml, span), index);
    done = span.end;
  });
  return result + xml.slice(done);
}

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

/** Sets an attribute of the start tag at `tagStart` as its first one, moving it there when it exists. */
export function prependAttr(xml: string, name: string, value: string | number, tagStart = 0): string {
  return setAttr(removeAttr(xml, name, tagStart), name, value, tagStart);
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
