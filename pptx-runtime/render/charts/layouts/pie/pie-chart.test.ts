import { expect, it } from "vitest";
import { BOX, draw, labelOf, near, texts } from "../../testing/draw-chart.ts";

it("gives slices to positive values only, in their points' colours", () => {
  const node = draw([[3, 0, -2, 5]], { kind: "pie", firstSliceAngDeg: 90, holePct: 95, legendPos: "b" });
  expect(node.wedges).toMatchObject([
    { startDeg: 0, sweepDeg: 135, color: "#4472C4" },
    { startDeg: 135, sweepDeg: 225, color: "#FFC000" },
  ]);
  expect(node.wedges![0]!.innerR / node.wedges![0]!.outerR).toBeCloseTo(0.9);
  expect(node.swatches).toHaveLength(4);
});

it("paints nothing for a slice without a fill", () => {
  const node = draw([{ values: [1, 1, 2], invisiblePoints: [2] }], { kind: "pie", holePct: 60 });
  expect(node.wedges!.map(({ color }) => color)).toEqual(["#4472C4", "#ED7D31", "#00000000"]);
});

it("shrinks to make room for a slice that is pulled out", () => {
  const { outerR } = draw([[1, 1]], { kind: "pie" }).wedges![0]!;
  const [out, kept] = draw([{ values: [1, 1], pointExplosionPct: [25] }], { kind: "pie" }).wedges!;
  expect([out!.outerR, out!.cx - kept!.cx]).toEqual(near(outerR / 1.25, outerR / 5));
});

it("lets a point override its label", () => {
  const off = { on: false, pct: false, ser: false, cat: false, val: false };
  const series = { values: [1, 1, 1], labelLook: { ...off, pct: true } };
  const dataLabelPoints = [
    { ...off, idx: 1 },
    { ...off, idx: 2, serIdx: 0, on: true, cat: true, val: true },
  ];
  expect(texts(draw([series], { kind: "pie", dataLabels: true, dataLabelPoints }))).toEqual(["33%", "C, 1"]);
});

it("leads from the slice to a label that was moved away", () => {
  const look = { pct: false, ser: false, cat: true, val: false, place: "outEnd", leaderLine: {} } as const;
  const series = { values: [1, 1], labelLook: look };
  const usual = draw([series], { kind: "pie", dataLabels: true });
  const dataLabelPoints = [{ ...look, idx: 0, on: true, movedBy: { x: 0.1, y: 0.2 } }];
  const moved = draw([series], { kind: "pie", dataLabels: true, dataLabelPoints });
  const [from, to] = [labelOf(usual, "A"), labelOf(moved, "A")];
  expect([to.x - from.x, to.y - from.y]).toEqual(near(BOX.w / 10, BOX.h / 5));
  expect([usual.polylines.length, moved.polylines.length]).toEqual([0, 1]);
});

it("writes the value in its format, and the share beside it", () => {
  const labelLook = { pct: true, ser: false, cat: false, val: true, fmt: "0.0", separator: "; " };
  expect(texts(draw([{ values: [41, 59], labelLook }], { kind: "pie", dataLabels: true }))).toEqual([
    "41.0; 41%",
    "59.0; 59%",
  ]);
});

it("keeps the labels of narrow slices off each other", () => {
  const labelLook = { pct: false, ser: false, cat: true, val: true };
  const node = draw([{ values: [90, 1, 1, 1], labelLook }], {
    kind: "pie",
    categories: ["Most", "A long name", "Another name", "The last name"],
    dataLabels: true,
  });
  const tops = node.labels.filter(({ text }) => / name/.test(text)).map(({ y }) => y);
  expect(tops).toHaveLength(3);
  const gaps = tops.toSorted((a, b) => a - b).flatMap((y, at, all) => (at > 0 ? y - all[at - 1]! : []));
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(10);
});

it("keeps the labels of the first and the last slice apart at the top", () => {
  const labelLook = { pct: false, ser: false, cat: true, val: false, place: "outEnd" } as const;
  const categories = ["The first name", "B", "C", "The last name"];
  const node = draw([{ values: [1, 50, 50, 1], labelLook }], { kind: "pie", categories, dataLabels: true });
  const [first, last] = [labelOf(node, "The first name"), labelOf(node, "The last name")];
  expect(last.x + 5 * last.text.length).toBeLessThanOrEqual(first.x);
});

it("splits the rim of a tilted pie where a slice begins in front", () => {
  const node = draw([[1]], { kind: "pie", pseudo3D: true, firstSliceAngDeg: 100 });
  expect(node.paths!.map(({ fill }) => fill)).toEqual(["#31528d", "#31528d", "#4472C4"]);
});

it("gives each series of a doughnut a ring, from the inside out", () => {
  const rows = [
    [1, 1],
    [3, 1],
  ];
  const { wedges } = draw(rows, { kind: "pie", holePct: 50 });
  const [, inner, outer] = wedges!;
  expect([inner!.outerR, outer!.innerR / outer!.outerR, outer!.sweepDeg]).toEqual(near(outer!.innerR, 0.75, 270));
  expect(draw(rows, { kind: "pie" }).wedges).toHaveLength(2);
});

it.each(["pie", "bar"] as const)("shows the parts of one slice in a %s beside it", (kind) => {
  const labelLook = { pct: true, ser: false, cat: true, val: false, place: "ctr" } as const;
  const secondPlot = { kind, points: [2, 3], sizePct: 50, gapWidthPct: 100, lines: {} };
  const series = { values: [4, 3, 2, 1], labelLook, dataLabels: true };
  const { wedges, bars, labels, polylines } = draw([series], { kind: "pie", secondPlot, legendPos: "b" });
  const others = wedges![2]!;
  expect([others.startDeg + others.sweepDeg / 2, others.sweepDeg]).toEqual(near(360, 108));
  const parts = kind === "pie" ? wedges!.slice(3).map(({ sweepDeg }) => sweepDeg) : bars.map(({ h }) => h);
  expect([parts.length, parts[0]! / parts[1]!]).toEqual(near(2, 2));
  expect(labels.map(({ text }) => text).join(" ")).toBe("A 40% B 30% 其他 30% C 20% D 10% A B C D");
  expect(polylines).toHaveLength(2);
});
