/** The ids by which agents' tools name the nodes of a rendered slide. */
import type { RenderNode } from "../../../pptx-render/index.ts";

/** A group's children follow it. */
export function depthFirst(nodes: readonly RenderNode[]): RenderNode[] {
  return nodes.flatMap((node) => (node.type === "group" ? [node, ...depthFirst(node.children)] : node));
}

/** The ids, of whatever form, that more than one node answers to. */
export function collidingToolIds(nodes: readonly RenderNode[]): Set<string> {
  const seen = new Set<string>();
  const collided = new Set<string>();
  for (const { sourceId, durableId = sourceId, durableAliases = [] } of depthFirst(nodes)) {
    for (const id of new Set([sourceId, durableId, ...durableAliases])) (seen.has(id) ? collided : seen).add(id);
  }
  return collided;
}

/** The shortest lasting id that is the node's alone, else its run-time id. */
export function projectedNodeId(node: RenderNode, collided: ReadonlySet<string>): string {
  const shapeIdForm = node.durableAliases?.find((alias) => /^e_\d+$/.test(alias));
  return [shapeIdForm, node.durableId].find((id) => id && !collided.has(id)) ?? node.sourceId;
}
