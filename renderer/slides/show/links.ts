import type { LinkTarget } from "../../../pptx-runtime/contract/index.ts";
import { paragraphsOf } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";

export type Links = ReadonlyMap<string, LinkTarget>;

export const runKey = (sourceId: string, paragraph: number, run: number) => `${sourceId}:${paragraph}:${run}`;

const within = (value: number, start: number, length: number) => value >= start && value <= start + length;

/**
 * The topmost link under a point of the slide. A run's link comes before its shape's, a member's before its group's. What
 * the master and the layout show has no links, but may have the ids of shapes that do.
 */
export function findLinkAt(
  nodes: readonly RenderNode[],
  x: number,
  y: number,
  elementLinks: Links,
  runLinks: Links,
): LinkTarget | undefined {
  for (const node of nodes.toReversed()) {
    const { box, decoration } = node;
    if (decoration || !within(x, box.x, box.w) || !within(y, box.y, box.h)) continue;
    const inner =
      node.type === "group"
        ? findLinkAt(node.children, x - box.x, y - box.y, elementLinks, runLinks)
        : runLinkAt(node, x - box.x, y - box.y, runLinks);
    const link = inner ?? elementLinks.get(node.sourceId);
    if (link) return link;
  }
  return undefined;
}

function runLinkAt(node: RenderNode, x: number, y: number, links: Links): LinkTarget | undefined {
  if (links.size === 0 || (node.type !== "shape" && node.type !== "text") || !node.text) return undefined;
  const { insets } = node.text;
  for (const [paragraph, lines] of paragraphsOf(node.text).entries()) {
    for (const run of lines
      .filter(({ top, height }) => within(y, insets.t + top, height))
      .flatMap(({ runs }) => runs)) {
      if (run.srcRunIdx === undefined || !within(x, insets.l + run.x, run.widthPx)) continue;
      const link = links.get(runKey(node.sourceId, paragraph, run.srcRunIdx));
      if (link) return link;
    }
  }
  return undefined;
}
