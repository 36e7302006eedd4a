import { expect, it } from "vitest";
import type { ChartSeriesModel } from "../../../file/index.ts";
import { BOX, draw, labelOf, plotLayout, texts } from "../testing/draw-chart.ts";

it("runs categories and series upward, with the legend to match", () => {
  const rows = [
    { name: "S", values: [1, 2] },
    { name: "T", values: [3, 4] },
  ];
  const node = draw(rows, { barDir: "bar", legendPos: "r", legendOverlay: true });
  const [sA, sB, tA] = node.bars;
  expect(sB!.y).toBeLessThan(tA!.y);
  expect(tA!.y + tA!.h).toBeCloseTo(sA!.y);
  expect(texts(node).slice(-2)).toEqual(["T", "S"]);
  expect(labelOf(node, "S").x + 5).toBeLessThanOrEqual(BOX.w);
});

it("labels beyond the tip on a reversed axis", () => {
  const node = draw([[7.5]], { barDir: "bar", valAxis: { reversed: true }, dataLabels: true });
  expect(labelOf(node, "7.5").x + 13.5 + 4).toBeCloseTo(node.bars[0]!.x);
});

it("lets the bars of a secondary axis run the other way", () => {
  const back: ChartSeriesModel = { values: [50], inSecondGroup: true, secondaryAxis: true };
  const axes = { valAxis: { min: -100, max: 100, reversed: true }, valAxis2: { min: -100, max: 100 } } as const;
  const [left, right] = draw([[50], back], { barDir: "bar", plotLayout, ...axes }).bars;
  expect([left!.x, right!.x, right!.y]).toEqual([expect.closeTo(180), expect.closeTo(300), left!.y]);
});

it.each([
  ["its own way", {}, {}, "below"],
  ["where the categories begin at the top", { reversed: true }, {}, "above"],
  ["sent back to their end", { reversed: true }, { crossing: "max" }, "below"],
  ["with its labels alone sent there", { reversed: true }, { tickLblHigh: true }, "below"],
] as const)("shows the values %s", (_, catAxis, valAxis, side) => {
  const node = draw([[1, 2]], { barDir: "bar", plotLayout, catAxis, valAxis });
  const { y } = labelOf(node, "0");
  expect(side === "above" ? y < 40 : y > 360).toBe(true);
});

it("draws a gridline at the axis's very end too, where no other axis stands", () => {
  const valAxis = { min: -10, max: 10, majorUnit: 10, gridColor: "#FF0000" };
  const node = draw([[-5, 5]], { barDir: "bar", plotLayout, valAxis });
  expect(node.gridLines.map(({ x1 }) => x1)).toEqual([60, 300, 540].map((x) => expect.closeTo(x)));
});

it("names the groups of its categories beyond their own names, from the bottom up", () => {
  const categoryGroups = [
    [
      { label: "North", start: 0 },
      { label: "South", start: 2 },
    ],
  ];
  const node = draw([[1, 2, 3, 4]], { barDir: "bar", categoryGroups, plotLayout });
  const [north, south, a] = ["North", "South", "A"].map((text) => labelOf(node, text));
  expect(north!.y).toBeGreaterThan(south!.y);
  expect([north!.rotationDeg, north!.x + 10 <= a!.x]).toEqual([-90, true]);
  expect(node.axisLines).toContainEqual(expect.objectContaining({ y1: expect.closeTo(200), y2: expect.closeTo(200) }));
});

it.each([
  ["that would lie on each other", {}, 11],
  ["that the axis skips", { tickLblSkip: 30 }, 100],
])("leaves out names %s, and keeps their bars", (_, catAxis, pitch) => {
  const categories = Array.from({ length: 90 }, (_, at) => `Region ${at}`);
  const node = draw([categories.map((_, at) => at + 1)], { barDir: "bar", plotLayout, categories, catAxis });
  const names = node.labels.filter(({ text }) => text.startsWith("Region"));
  expect(names[0]!.text).toBe("Region 0");
  expect(names.slice(1).every(({ y }, at) => names[at]!.y - y >= pitch)).toBe(true);
  expect(names.length).toBeGreaterThan(1);
  expect(node.bars).toHaveLength(90);
});

it("leaves out numbers that would lie on each other, and keeps their gridlines", () => {
  const valAxis = { min: -20_000_000, max: 20_000_000, majorUnit: 1_000_000, gridColor: "#FF0000" };
  const node = draw([[1]], { barDir: "bar", plotLayout, valAxis });
  const numbers = node.labels.filter(({ text }) => /\d/.test(text));
  const ends = numbers.map(({ text, x }) => x + text.length * 5);
  expect(numbers.map(({ text }) => text)).toContain("0");
  expect(numbers.slice(1).every(({ x }, at) => x > ends[at]!)).toBe(true);
  expect(node.gridLines).toHaveLength(41);
});
