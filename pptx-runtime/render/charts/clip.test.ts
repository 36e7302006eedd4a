import { describe, expect, it } from "vitest";
import type { ChartModel } from "../../file/index.ts";
import { draw, near, plotLayout, texts } from "./testing/draw-chart.ts";

describe("an axis with fixed ends", () => {
  const valAxis = { min: 2, max: 6 };

  it("cuts bars off and drops the parts of a stack beyond it", () => {
    const { bars } = draw([[1], [3], [9], [1]], { grouping: "stacked", valAxis, plotLayout });
    expect(bars.flatMap(({ y, h }) => [y, h])).toEqual(near(200, 160, 40, 160));
  });

  it("breaks a line where it leaves the plot, and leaves out the markers there", () => {
    const node = draw([{ values: [4, 8, 4], marker: true }], { kind: "line", valAxis, plotLayout });
    expect(node.polylines.map(({ points }) => points)).toEqual([near(140, 200, 220, 40), near(380, 40, 460, 200)]);
    expect(node.markers).toHaveLength(2);
  });

  it("levels an area off", () => {
    const { points } = draw([[4, 8]], { kind: "area", valAxis, plotLayout }).polylines[0]!;
    expect(points).toEqual(near(180, 360, 180, 200, 300, 40, 420, 40, 420, 40, 420, 360));
  });

  it("shows the stretch of a scatter line between two points outside the plot", () => {
    const node = draw([{ values: [3, 5], xValues: [0, 10] }], { kind: "scatter", valAxis, catAxis: valAxis });
    const [fromX, , toX] = node.polylines[0]!.points;
    expect([fromX, toX, node.markers.length]).toEqual(near(node.axisLines[0]!.x1, node.axisLines[0]!.x2, 0));
  });

  it.each<Partial<ChartModel>>([
    {},
    { barDir: "bar" },
    { kind: "area", area3D: { rotX: 15, rotY: 20, gapDepthPct: 150, serAxLabels: false, rAngAx: false } },
  ])("states them as fractions in a percent stack of %o", (chart) => {
    const node = draw([[1], [3]], { ...chart, grouping: "percentStacked", valAxis: { min: 0.2, max: 1 } });
    const ticks = texts(node).filter((text) => text.endsWith("%"));
    expect([ticks[0], ticks.at(-1)]).toEqual(["20%", "100%"]);
  });
});
