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

it("keeps the stated colours of a rose, and leaves out the names that are switched off", () => {
  const values = Array.from({ length: 360 }, (_, deg) => (deg < 60 ? 5 : 0));
  const node = draw([{ values, color: "#FF0000" }], {
    kind: "radar",
    radarStyle: "filled",
    categories: values.map((_, deg) => `${deg}°`),
    catAxis: { hidden: true },
  });
  expect(node.polylines.map(({ fill }) => fill)).toEqual(["#FF0000"]);
  expect(node.labels.filter(({ text }) => text.endsWith("°"))).toEqual([]);
});
