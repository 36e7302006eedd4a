/** The links of a report that lead to its sources and its inferences. */
import type { Root as HtmlTree, RootContent } from "hast";
import type { Link, Root } from "mdast";
import { visit } from "unist-util-visit";
import { groupBy } from "../../../../shared/index.ts";
import type { CitationAnchor } from "../../../../shared/reports/index.ts";

export const CITATION_PREFIX = "#cite:";
export const INFERENCE_PREFIX = "#inference:";

export const labelOf = ({ children }: Link) => children.map((child) => ("value" in child ? child.value : "")).join("");

/** In place. A link that the citations file doesn't know keeps its address. */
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

/** In place. The mark after an inference's words would else part them from their punctuation. */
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
