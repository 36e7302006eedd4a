import { expect, it } from "vitest";
import type { ChartModel } from "../../../../file/index.ts";
import { BOX, draw } from "../../testing/draw-chart.ts";

const view = { rotX: 15, rotY: 20, gapDepthPct: 150, serAxLabels: true, rAngAx: false };
const bar3D = { ...view, depthPct: 100 };

const FIRST = ["#385da1", "#2a477a", "#4472C4"];
const SECOND = ["#c26728", "#934e1e", "#ED7D31"];

it.each([
  ["standard", [...SECOND, ...FIRST]],
  ["clustered", [...FIRST, ...SECOND]],
  ["stacked", [...FIRST, ...SECOND]],
])("paints %s blocks so that those in front hide the others, and leaves out flat ones", (grouping, fills) => {
  const rows = [
    [1, 0],
    [2, undefined],
  ];
  const node = draw(rows, { bar3D, pseudo3D: true, grouping });
  expect(node.paths!.map(({ fill }) => fill)).toEqual(fills);
  expect(node.bars).toEqual([]);
});

it("shows the front of a chart with right-angled axes as it is", () => {
  const { axisLines } = draw([[1, 2]], { bar3D: { ...bar3D, rAngAx: true }, pseudo3D: true });
  expect(axisLines[0]!.y1).toBe(axisLines[0]!.y2);
});

it.each<[number, Partial<ChartModel>]>([
  [2, { bar3D: { ...bar3D, rotY: 340 } }],
  [2, { bar3D: { ...bar3D, rotX: -20, rotY: 160 } }],
  [2, { bar3D: { ...bar3D, rotX: 60, rotY: 90 } }],
  [12, { kind: "area", area3D: view }],
])("keeps the stage of %i series inside the chart with %o", (length, chart) => {
  const { gridLines } = draw(
    Array.from({ length }, () => [1, 2, 3, 4]),
    chart,
  );
  expect(gridLines.filter(({ x2, y2 }) => x2 < 0 || x2 > BOX.w || y2 < 0 || y2 > BOX.h)).toEqual([]);
});

it.each([
  [30, 30],
  [60, 45],
])("leaves columns their height when they are seen from %i° above", (rotX, rotY) => {
  const heightAt = (tilt: number, turn: number) => {
    const { axisLines, labels } = draw(
      [
        [0, 10],
        [5, 5],
      ],
      { bar3D: { ...bar3D, rotX: tilt, rotY: turn }, grouping: "standard" },
    );
    return axisLines[0]!.y1 - labels.find(({ text }) => text === "10")!.y;
  };
  expect(heightAt(rotX, rotY)).toBeGreaterThan(heightAt(15, 20) / 2);
});

it("turns category labels that would run into each other, and cuts them short where they would leave the chart", () => {
  const categories = ["a".repeat(80), "b".repeat(80)];
  const { labels } = draw([[1, 2]], { bar3D, categories });
  const turned = labels.filter(({ rotationDeg }) => rotationDeg === -45);
  expect(turned.map(({ text }) => text)).toEqual([expect.stringMatching(/^a+…$/), expect.stringMatching(/^b+…$/)]);
  expect(turned.filter(({ x, y }) => x < 0 || y > BOX.h)).toEqual([]);
});

it("extrudes horizontal bars after the title has moved them", () => {
  const { bars, paths } = draw([[1]], { bar3D, pseudo3D: true, barDir: "bar", title: "T" });
  const { x, y, w } = bars[0]!;
  expect(paths![0]).toStrictEqual({
    d: `M ${x} ${y} L ${x + w} ${y} L ${x + w + 14} ${y - 14} L ${x + 14} ${y - 14} Z`,
    fill: "#5087e7",
  });
});

it.each([
  ["standard", 8],
  ["percentStacked", 6],
])("gives %s areas %i faces", (grouping, count) => {
  expect(
    draw(
      [
        [1, 2, 3],
        [3, 2, 1],
      ],
      { kind: "area", area3D: view, grouping },
    ).paths,
  ).toHaveLength(count);
});

it.each([
  ["pyramid", 2, 2],
  ["pyramidToMax", 3, 2],
  ["cylinder", 31, 31],
] as const)("gives a %s %i faces, and %i at the end of the axis", (bodyShape, faces, tallest) => {
  const count = (value: number) =>
    draw([{ values: [value], bodyShape }], { bar3D, pseudo3D: true, valAxis: { max: 4 } }).paths!.length;
  expect([count(2), count(4)]).toEqual([faces, tallest]);
});

it("colours a surface by the steps of its axis, which the legend names", () => {
  const rows = [
    [0, 10],
    [0, 10],
  ];
  const surface = { ...view, depthPct: 100, wireframe: undefined, bandColors: [undefined, "#111111"] };
  const axis = { min: 0, max: 10, majorUnit: 5 };
  const chart: Partial<ChartModel> = { kind: "surface", surface, valAxis: axis, legendPos: "r" };
  const node = draw(rows, chart);
  expect(node.paths).toHaveLength(2);
  expect(node.swatches.map(({ color }) => color)).toEqual(["#111111", "#4472c4"]);
  const map = draw(rows, { ...chart, surface: { ...surface, rotX: 90, rotY: 0 } });
  expect(map.paths!.map(({ fill }) => fill)).toEqual(["#4472c4", "#111111"]);
});

it("leaves out names of series that would lie on each other", () => {
  const series = Array.from({ length: 12 }, (_, at) => ({ name: `S${at}`, values: [1, 2] }));
  const { labels } = draw(series, { bar3D, grouping: "standard" });
  const names = labels.filter(({ text }) => text.startsWith("S")).map(({ y }) => y);
  const pitches = names.slice(1).map((y, at) => names[at]! - y);
  expect(names.length).toBeGreaterThan(1);
  expect(Math.min(...pitches)).toBeGreaterThan(10);
});

it("draws 3D lines as ribbons that are interrupted where a value is missing", () => {
  const rows = [
    [1, 2, 3, 4],
    [1, undefined, 3, 4],
  ];
  const { paths, polylines } = draw(rows, { kind: "line", line3D: view });
  expect(paths!.map(({ stroke }) => stroke)).toEqual([SECOND[1], FIRST[1], FIRST[1], FIRST[1]]);
  expect(polylines).toEqual([]);
});
