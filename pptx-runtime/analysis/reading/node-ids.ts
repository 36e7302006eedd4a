/** The ids by which agents' tools name the nodes of a rendered slide. */
import { getOrCreate } from "../../../shared/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";

/** A group's children follow it. */
export function depthFirst(nodes: readonly RenderNode[]): RenderNode[] {
  return nodes.flatMap((node) => (node.type === "group" ? [node, ...depthFirst(node.children)] : node));
}

/** The ids that belong to more than one node. */
export function collidingToolIds(nodes: readonly RenderNode[]): Set<string> {
  const seen = new Set<string>();
  const collided = new Set<string>();
  for (const node of depthFirst(nodes)) {
    for (const id of new Set([node.sourceId, ...lastingIds(node)])) (seen.has(id) ? collided : seen).add(id);
  }
  return collided;
}

/** The ids that are still valid after the presentation has been saved and opened again. */
export function lastingIds({ durableAliases = [], durableId }: RenderNode): string[] {
  return durableId ? [...durableAliases, durableId] : durableAliases;
}

/**
 * The shortest of these ids that belongs only to this node. If there is none, this is the id for the current session.
 */
export function projectedNodeId(node: RenderNode, collided: ReadonlySet<string>): string {
  const shapeIdForm = node.durableAliases?.find((alias) => /^e_\d+$/.test(alias));
  return [shapeIdForm, node.durableId].find((id) => id && !collided.has(id)) ?? node.sourceId;
}

export type NodeIndex = ReadonlyMap<string, RenderNode>;

/** The result is cached, since a rendered slide never changes. */
const indexes = new WeakMap<readonly RenderNode[], NodeIndex>();

/** Maps the ids by which agents know elements to the slide's nodes. */
export function nodeIndex({ nodes }: RenderSlide): NodeIndex {
  return getOrCreate(indexes, nodes, () => {
    const collided = collidingToolIds(nodes);
    return new Map(depthFirst(nodes).map((node) => [projectedNodeId(node, collided), node]));
  });
}
