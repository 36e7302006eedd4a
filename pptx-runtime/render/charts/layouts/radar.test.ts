import { expect, it } from "vitest";
import { draw, tryDraw } from "../testing/draw-chart.ts";

it("needs three spokes for a radar and three points for its polygon", () => {
  expect(tryDraw([[1, 2]], { kind: "radar" })).toBeUndefined();
  const node = draw(
    [
      [1, 2, 3],
      [1, undefined, 3],
    ],
    { kind: "radar", radarStyle: "filled" },
  );
  expect(node.polylines.flatMap(({ fill }) => fill ?? [])).toEqual(["rgba(68, 114, 196, 0.4)"]);
  expect(node.gridLines[0]!.x2).toBeCloseTo(node.gridLines[0]!.x1);
});
