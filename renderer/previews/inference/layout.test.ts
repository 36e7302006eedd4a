import { expect, test } from "vitest";
import { layoutInferenceGraph } from "./layout.ts";

test("each step is below those that it follows from, and the labels of parallel edges don't overlap", () => {
  const blank = { type: "intermediate_node", url: "", source: "", title: "" } as const;
  const { nodes, edges } = layoutInferenceGraph({
    inferenceId: "1",
    conclusion: "",
    inference: "",
    nodes: [
      { ...blank, id: "constructor", label: "" },
      { ...blank, id: "b", label: "长".repeat(30) },
    ],
    edges: ["1", "2", "3"].map((id) => ({ id, source: "b", target: "constructor", label: "支持" })),
  });
  expect(nodes.map(({ position, height }) => [position.y, height])).toEqual([
    [196, 44],
    [32, 84],
  ]);
  expect(edges.map(({ labelAt }) => labelAt.y)).toEqual([134, 156, 178]);
});
