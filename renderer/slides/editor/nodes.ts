/** Finds nodes in a slide's tree. */
import type { RenderNode, RenderSlide, ShapeRenderNode, TextLayout } from "../../../pptx-runtime/render/index.ts";
import { successorOf } from "./projected-ids.ts";

export function isShape(node: RenderNode | undefined): node is ShapeRenderNode {
  return node?.type === "shape" || node?.type === "text";
}

export function writtenText(node: RenderNode): string {
  const lines = isShape(node) ? (node.text?.lines ?? []) : [];
  return lines
    .map(({ runs }) => runs.map((run) => (run.isBullet ? "" : run.text)).join(""))
    .join(" ")
    .trim();
}

/** All nodes in painting order, each group before its members. */
export function allNodes(nodes: readonly RenderNode[]): RenderNode[] {
  return nodes.flatMap((node) => (node.type === "group" ? [node, ...allNodes(node.children)] : [node]));
}

/** The slide's nodes without the master's shapes, which may have the same ids as the slide's own. */
function ownNodes(slide: RenderSlide | undefined): RenderNode[] {
  return allNodes(slide?.nodes.filter((node) => !node.decoration) ?? []);
}

export function findNode(slide: RenderSlide | undefined, sourceId: string): RenderNode | undefined {
  return ownNodes(slide).find((node) => node.sourceId === sourceId);
}

/**
 * The present id of an element on `slide`. Most edits of a table or a chart change its id, as does undoing them. A new
 * element gets its final id from the main process.
 */
export function presentId(slide: RenderSlide | undefined, { type, sourceId, durableId }: RenderNode): string {
  if (findNode(slide, sourceId)) return sourceId;
  if (!durableId || (type !== "table" && type !== "chart")) return successorOf(sourceId) ?? sourceId;
  return ownNodes(slide).find((node) => node.type === type && node.durableId === durableId)?.sourceId ?? sourceId;
}

/** The group that directly holds the element. */
export function groupIdOf(slide: RenderSlide | undefined, sourceId: string): string | undefined {
  const holds = (node: RenderNode) => node.type === "group" && node.children.some((at) => at.sourceId === sourceId);
  return ownNodes(slide).find(holds)?.sourceId;
}

/** Changes one node. All others keep their identity, so that they are not drawn again. */
export function updateNode(
  slide: RenderSlide,
  sourceId: string,
  update: (node: RenderNode) => RenderNode,
): RenderSlide {
  const within = (nodes: RenderNode[]): RenderNode[] => {
    const updated = nodes.map((node) => {
      if (node.decoration) return node;
      if (node.sourceId === sourceId) return update(node);
      if (node.type !== "group") return node;
      const children = within(node.children);
      return children === node.children ? node : { ...node, children };
    });
    return updated.every((node, index) => node === nodes[index]) ? nodes : updated;
  };
  const nodes = within(slide.nodes);
  return nodes === slide.nodes ? slide : { ...slide, nodes };
}

/**
 * The direction of a text, as one of those that people can choose. For stacked letters there is only one choice,
 * whether their columns run from the left or from the right.
 */
export function directionOf(text: Pick<TextLayout, "vert"> | undefined) {
  const vert = text?.vert ?? "horz";
  return vert === "wordArtVertRtl" ? "wordArtVert" : vert;
}
