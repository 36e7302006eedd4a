import { expect, it } from "vitest";
import { draw, near, texts } from "../testing/draw-chart.ts";

it("orders a sunburst's branches by size but colours them by first appearance", () => {
  const sunburst = {
    levels: [
      ["z", "y", "x"],
      ["B", "A", "A"],
    ],
    sizes: [2, 3, 5],
    pointColors: ["#00000000"],
  };
  const node = draw([[2, 3, 5]], { kind: "sunburst", sunburst });
  expect(node.wedges!.flatMap(({ startDeg, sweepDeg }) => [startDeg, sweepDeg])).toEqual(
    near(-90, 288, -90, 180, 90, 108, 198, 72),
  );
  expect(node.wedges!.map(({ color }) => color)).toEqual(["#ED7D31", "#ED7D31", "#ED7D31", "#4472C4"]);
  expect(texts(node)).toEqual(["A", "x", "y", "B"]);
});
