/** The links of a report to its sources and inferences. */
import type { Root as HtmlTree, RootContent } from "hast";
import type { Link, Root } from "mdast";
import { visit } from "unist-util-visit";
import { groupBy } from "../../../../shared/index.ts";
import type { CitationAnchor } from "../../../../shared/reports/index.ts";

export const CITATION_PREFIX = "#cite:";
export const INFERENCE_PREFIX = "#inference:";

export const labelOf = ({ children }: Link) => children.map((child) => ("value" in child ? child.value : "")).join("");

/** Replaces links to sources, in place. Links that the citations file doesn't contain keep their addresses. */
export function citationAnchorLinks(tree: Root, anchors: readonly CitationAnchor[]): void {
  const inOrder = anchors.toSorted((one, other) => one.ordinal - other.ordinal);
  const groups = groupBy(inOrder, ({ reference_index, url }) => `[${reference_index}] ${url}`);
  const counts = new Map<string, number>();
  visit(tree, "link", (link) => {
    const key = `${labelOf(link)} ${link.url}`;
    const count = counts.get(key) ?? 0;
    const anchor = groups.get(key)?.[count];
    if (anchor?.occurrence !== count) return;
    link.url = CITATION_PREFIX + anchor.id;
    counts.set(key, count + 1);
  });
}

function firstTextOf(node: RootContent | undefined) {
  const first = node?.type === "element" ? node.children[0] : node;
  return first?.type === "text" ? first : undefined;
}

/**
 * Moves the punctuation after an inference into its element, in place. Otherwise the inference's mark would separate it
 * from the text.
 */
export function attachInferencePunctuation(tree: HtmlTree): void {
  visit(tree, "element", ({ tagName, properties }, index = 0, parent) => {
    if (tagName !== "a" || !String(properties.href).startsWith(INFERENCE_PREFIX)) return;
    const following = firstTextOf(parent?.children[index + 1]);
    const punctuation = following?.value.match(/^[，。、；：！？,.;:!?…]+/)?.[0];
    if (!following || !punctuation) return;
    properties.dataDeepresearchInferenceTrailingPunctuation = punctuation;
    following.value = following.value.slice(punctuation.length);
  });
}
