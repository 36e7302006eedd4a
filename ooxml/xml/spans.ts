/** Finding elements in raw XML text, and rewriting just those spans. New text goes in literally. */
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

/** Rewrites spans that follow each other without overlapping; `rewrite` gets the text of each. */
export function rewriteSpans(
  xml: string,
  spans: readonly Span[],
  rewrite: (text: string, index: number) => string,
): string {
  let result = "";
  let done = 0;
  spans.forEach((span, index) => {
    result += xml.slice(done, span.start) + rewrite(sliceSpan(xml, span), index);
    done = span.end;
  });
  return result + xml.slice(done);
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

/** Every start tag of a name, those of nested and of unclosed elements included. */
export function* findStartTags(xml: string, name: string): Generator<Tag> {
  for (let tag = findStartTag(xml, name); tag; tag = findStartTag(xml, name, tag.end)) yield tag;
}

const NAME_CHARACTER = /[\w:.-]/;

/** The position of the first start tag with exactly this name. A search for `p:bg` doesn't find `<p:bgPr`. */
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
  return rewriteSpans(xml, findElements(xml, name), rewrite);
}
