import { expect, it } from "vitest";
import type { TableRenderNode } from "../../../../pptx-runtime/render/portable.ts";
import { nodeGroup } from "./node-shapes.ts";

it("draws a table that has outgrown its frame from the frame's top left corner", () => {
  const box = { x: 10, y: 20, w: 100, h: 90, centerX: 60, centerY: 40, rotationDeg: 0, flipH: false, flipV: false };
  const table: TableRenderNode = {
    type: "table",
    id: "t",
    sourceId: "t",
    box,
    cells: [],
    gridX: [0, 100],
    gridY: [0, 90],
  };
  const group = nodeGroup(table, () => expect.unreachable());
  expect(group.getTransform().point({ x: 0, y: 0 })).toEqual({ x: 10, y: 20 });
});
