import { expect, test } from "vitest";
import type { RenderNode } from "../../render/index.ts";
import { collidingToolIds, depthFirst, projectedNodeId } from "./node-ids.ts";

const node = (sourceId: string, durableId?: string, ...durableAliases: string[]) =>
  ({ type: "shape", sourceId, durableId, durableAliases }) as RenderNode;
const group = (sourceId: string, ...children: RenderNode[]) => ({ type: "group", sourceId, children }) as RenderNode;

test.each([
  ["a node with a durable id too", [node("a", "e_ab", "e_2")], ["e_2"]],
  ["a node without a shape id", [node("a", "e_ab", "e_cd")], ["e_ab"]],
  ["a node that has it twice", [node("a", "e_2", "e_2")], ["e_2"]],
  ["two nodes, one of which has it as an alias", [node("a", "e_ab", "e_2"), node("b", "e_2")], ["e_ab", "b"]],
  ["two nodes, one of them in a group", [node("a", "e_2"), group("g", node("b", "e_2"))], ["a", "g", "b"]],
])("tools show a node under its shape id, unless another has that too: %s", (_, nodes, toolIds) => {
  expect(depthFirst(nodes).map((each) => projectedNodeId(each, collidingToolIds(nodes)))).toEqual(toolIds);
});
