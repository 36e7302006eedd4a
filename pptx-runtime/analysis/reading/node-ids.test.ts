import { expect, test } from "vitest";
import type { RenderNode } from "../../render/index.ts";
import { collidingToolIds, depthFirst, projectedNodeId } from "./node-ids.ts";

const node = (sourceId: string, durableId?: string, ...durableAliases: string[]) =>
  ({ type: "shape", sourceId, durableId, durableAliases }) as RenderNode;
const group = (sourceId: string, ...children: RenderNode[]) => ({ type: "group", sourceId, children }) as RenderNode;

test.each([
  ["the shape id comes first", [node("a", "e_ab", "e_2")], ["e_2"]],
  ["an alias that is no shape id is passed over", [node("a", "e_ab", "e_cd")], ["e_ab"]],
  ["a node doesn't collide with itself", [node("a", "e_2", "e_2")], ["e_2"]],
  ["an alias that is another's id is neither's", [node("a", "e_ab", "e_2"), node("b", "e_2")], ["e_ab", "b"]],
  ["a group's children count", [node("a", "e_2"), group("g", node("b", "e_2"))], ["a", "g", "b"]],
])("%s", (_, nodes, toolIds) => {
  expect(depthFirst(nodes).map((each) => projectedNodeId(each, collidingToolIds(nodes)))).toEqual(toolIds);
});
