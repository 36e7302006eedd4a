/**
 * Changes a text that is spread over several elements. As few of them as possible are changed, so that runs keep their
 * format.
 */
import { escapeXmlText, type Span, setAttr } from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";
import { joinedContent, type XmlSpanNode } from "./span-tree.ts";

export interface SpanPatch extends Span {
  readonly text: string;
}

/** The text, or the part of it `within` a span, with the patches applied. */
export function patchXml(
  xml: string,
  patches: readonly SpanPatch[],
  within: Span = { start: 0, end: xml.length },
): string {
  let result = "";
  let done = within.start;
  for (const { start, end, text } of patches.toSorted((a, b) => a.start - b.start)) {
    if (start < done) throw new ChartError("CHART_TEXT_REFUSED", "Overlapping chart text edits.");
    result += xml.slice(done, start) + text;
    done = end;
  }
  return result + xml.slice(done, within.end);
}

/**
 * Patches that change the joined content of the nodes to `replacement`. New text is added to the node where the change
 * begins.
 */
export function textPatches(nodes: readonly XmlSpanNode[], replacement: string): SpanPatch[] {
  const source = joinedContent(nodes);
  const [prefix, suffix] = commonEnds(source, replacement);
  let inserted = replacement.slice(prefix, replacement.length - suffix);
  let offset = 0;
  return nodes.flatMap((node, index) => {
    const old = node.content;
    const before = old.slice(0, Math.max(0, prefix - offset));
    const after = old.slice(Math.max(0, source.length - suffix - offset));
    offset += old.length;
    const takesInserted = offset > prefix || index === nodes.length - 1;
    const content = before + (takesInserted ? inserted : "") + after;
    if (takesInserted) inserted = "";
    return content === old ? [] : [contentPatch(node, content)];
  });
}

/** The lengths of the common prefix and of the common suffix of the rest. Neither splits a surrogate pair. */
function commonEnds(a: string, b: string): [prefix: number, suffix: number] {
  const shorter = Math.min(a.length, b.length);
  let prefix = 0;
  while (prefix < shorter && a[prefix] === b[prefix]) prefix++;
  if (isLowSurrogate(a[prefix])) prefix = Math.max(0, prefix - 1);
  let suffix = 0;
  while (suffix < shorter - prefix && a.at(-1 - suffix) === b.at(-1 - suffix)) suffix++;
  if (isLowSurrogate(a[a.length - suffix])) suffix--;
  return [prefix, suffix];
}

function isLowSurrogate(unit = ""): boolean {
  return unit >= "\uDC00" && unit <= "\uDFFF";
}

function contentPatch(node: XmlSpanNode, content: string): SpanPatch {
  const opening = node.xml.slice(node.start, node.openEnd).replace(/\/>$/, ">");
  // Spreadsheet applications remove white space at the ends of a string unless this attribute is set.
  const needsItsSpace = node.name === "s:t" && content !== content.trim();
  const startTag = needsItsSpace ? setAttr(opening, "xml:space", "preserve") : opening;
  const endTag = node.xml.slice(node.closeStart, node.end) || `</${node.element.name}>`;
  return { start: node.start, end: node.end, text: startTag + escapeXmlText(content) + endTag };
}
