/**
 * Rewrites the direct children of an element, which is given as text. Nested elements are never mistaken for children.
 * If the text isn't a complete element, it is returned unchanged.
 */
import {
  childSpans,
  type ElementSpan,
  findElement,
  innerXml,
  insertAt,
  replaceInner,
  replaceSpan,
  rewriteSpans,
  sliceSpan,
} from "./spans.ts";
import { type NamedSpan, nextTag } from "./tag-scan.ts";

/** The element that a text begins with. */
export function rootSpan(element: string): ElementSpan | undefined {
  const tag = nextTag(element, 0);
  return tag && findElement(element, tag.name, tag.start);
}

export function ownChildren(element: string): NamedSpan[] {
  const root = rootSpan(element);
  return root ? childSpans(element, root) : [];
}

function childrenNamed(element: string, names: readonly string[]): NamedSpan[] {
  return ownChildren(element).filter(({ name }) => names.includes(name));
}

/** The first direct child that has one of the names. */
export function ownChild(element: string, names: readonly string[]): NamedSpan | undefined {
  return ownChildren(element).find((child) => names.includes(child.name));
}

/** The text of the first direct child that has one of the names. */
export function ownChildXml(element: string, names: readonly string[]): string | undefined {
  const child = ownChild(element, names);
  return child && sliceSpan(element, child);
}

/** The text of every direct child that has one of the names. */
export function ownChildrenXml(element: string, names: readonly string[]): string[] {
  return childrenNamed(element, names).map((child) => sliceSpan(element, child));
}

/** Rewrites the first element of a name, at any depth; `rewrite` gets the element's text, and "" removes it. */
export function rewriteElement(xml: string, name: string, rewrite: (element: string) => string): string {
  const span = findElement(xml, name);
  return span ? replaceSpan(xml, span, rewrite(sliceSpan(xml, span))) : xml;
}

/** Rewrites the direct children that have one of the names; `index` counts those alone. */
export function rewriteChildren(
  element: string,
  names: readonly string[],
  rewrite: (child: string, index: number) => string,
): string {
  return rewriteSpans(element, childrenNamed(element, names), rewrite);
}

export function removeChildren(element: string, names: readonly string[]): string {
  return rewriteChildren(element, names, () => "");
}

/**
 * Replaces the children with certain names, so that everything between them keeps its position. The last position gets
 * all remaining ones. If there is no such child, the new ones are inserted before the first of the `later` children.
 */
export function replaceChildren(
  element: string,
  names: readonly string[],
  children: readonly string[],
  later: readonly string[] = [],
): string {
  const last = childrenNamed(element, names).length - 1;
  if (last < 0) return insertChildBefore(element, later, children.join(""));
  return rewriteChildren(element, names, (_, index) =>
    index < last ? (children[index] ?? "") : children.slice(last).join(""),
  );
}

/** Inserts right after the last of the children that the schema puts earlier, else as the first child. */
export function insertChildAfter(element: string, earlier: readonly string[], child: string): string {
  const root = rootSpan(element);
  if (!root) return element;
  const previous = childSpans(element, root).findLast(({ name }) => earlier.includes(name));
  return previous
    ? insertAt(element, previous.end, child)
    : replaceInner(element, root, child + innerXml(element, root));
}

/** Inserts right before the first of the children that the schema puts later, else as the last child. */
export function insertChildBefore(element: string, later: readonly string[], child: string): string {
  const root = rootSpan(element);
  if (!root) return element;
  const next = childSpans(element, root).find(({ name }) => later.includes(name));
  return next ? insertAt(element, next.start, child) : replaceInner(element, root, innerXml(element, root) + child);
}

/** Changes the name of an element, and keeps its attributes and content. */
export function renameElement(element: string, name: string): string {
  const root = rootSpan(element);
  if (!root) return element;
  const rest = element.slice(root.start + `<${root.name}`.length, root.innerEnd);
  return `<${name}${rest}${root.selfClosing ? "" : `</${name}>`}`;
}

/** The element written as a start tag and an end tag, even when it is empty. */
export function withEndTag(element: string): string {
  const root = rootSpan(element);
  return root?.selfClosing ? replaceSpan(element, { start: root.end - 2, end: root.end }, `></${root.name}>`) : element;
}
