import { expect, test } from "vitest";
import { chartPalette, paletteColor } from "../../drawings/index.ts";
import { scaleAround, scaleNearValues, scaleValueAxis, scaleValueAxisFromExtent, shareOf } from "./axis-scale.ts";
import { labelStride } from "./category-label.tsx";
import { errorSpans } from "./error-bars.tsx";
import { unbroken } from "./gaps.ts";
import { placePieLabels } from "./pie-labels.ts";
import { isTimeLikeCategories, recommendCharts } from "./recommend-charts.ts";
import { stackValues } from "./stacking.ts";
import { splitCategory } from "./texts.ts";
import { trendCurve } from "./trend-curve.ts";
import { ticksWithRoom } from "./value-axis.tsx";

test.each([
  { what: "the bottom", values: [87, 4], options: {}, min: 0, max: 100, ticks: [0, 25, 50, 75, 100] },
  { what: "values of both signs", values: [-5, 3], options: {}, min: -5, max: 3, ticks: [-5, -3, -1, 1, 3] },
  { what: "bounds in the wrong order", values: [1], options: { min: 10, max: 5 }, min: 10, max: 11 },
  { what: "a step", values: [9], options: { max: 10, majorUnit: 4 }, min: 0, max: 10, ticks: [0, 4, 8] },
])("an axis for $what", ({ values, options, what: _, ...expected }) => {
  expect(scaleValueAxis(values, options)).toMatchObject(expected);
});

test.each([
  { largest: 23, smallest: 3, ticks: [0, 5, 10, 15, 20, 25] },
  { largest: -2, smallest: -17, ticks: [-20, -15, -10, -5, 0] },
  { largest: 880_000, smallest: -118_264, ticks: [-2, 0, 2, 4, 6, 8, 10].map((tick) => tick * 100_000) },
  { largest: 700, smallest: -0.005, ticks: [-100, 0, 100, 200, 300, 400, 500, 600, 700] },
  { largest: 0, smallest: 0, ticks: [0, 0.5, 1] },
])("even steps from $smallest to $largest", ({ largest, smallest, ticks }) => {
  expect(scaleValueAxisFromExtent(largest, {}, smallest).ticks).toEqual(ticks);
});

test("a horizontal axis has fewer labels if its numbers are wide", () => {
  const ticks = [-10, -5, 0, 5, 10, 15, 20];
  const millions = (value: number) => `${value},000,000`;
  expect(ticksWithRoom(ticks, 300, String)).toEqual(ticks);
  expect(ticksWithRoom(ticks, 300, millions)).toEqual([-10, 0, 10, 20]);
});

const PIE = { cx: 100, cy: 100, r: 50, inner: 0, offsets: [] };

test("small slices are labelled outside, and the smallest not at all", () => {
  const labels = placePieLabels([90.6, 9, 0.4], ["a", "b", "c"], 100, "percent", undefined, PIE, String);
  expect(labels.map(({ key, inside, lines }) => [key, inside, lines])).toEqual([
    [0, true, ["91%"]],
    [1, true, ["9.0%"]],
  ]);
  const [, outside] = placePieLabels([91.1, 8.9], ["a", "b"], 100, "percent", undefined, PIE, String);
  expect(outside).toMatchObject({ inside: false, anchor: "end", lines: ["8.9%"] });
  expect(outside?.leader).toHaveLength(3);
});

test("labels outside a pie don't overlap", () => {
  const labels = placePieLabels([80, 1, 1, 1, 17], [], 100, "value", "outside-end", PIE, String);
  const onLeft = labels.filter(({ anchor }) => anchor === "end").map(({ y }) => y);
  for (const [at, y] of onLeft.entries()) if (at > 0) expect(y - (onLeft[at - 1] ?? 0)).toBeGreaterThanOrEqual(15);
});

test.each([
  { categories: ["2019", "2020", "2021"], expected: true },
  { categories: ["2021", "2020", "2019"], expected: false },
  { categories: ["2019", "Q1", "2021"], expected: false },
  { categories: ["1月", "2月", "12月"], expected: true },
  { categories: ["Jan.", "feb", "March"], expected: true },
  { categories: ["2024-01-05", "2024年2月", "3/5/2024"], expected: true },
  { categories: ["a-b", "c-d", "e-f"], expected: false },
])("$categories are recognised as dates: $expected", ({ categories, expected }) => {
  expect(isTimeLikeCategories(categories)).toBe(expected);
});

const kinds = (rows: Parameters<typeof recommendCharts>[0]) => recommendCharts(rows)?.items.map(({ kind }) => kind);

test("the recommended chart types depend on the data", () => {
  const shares = [["", "n"], ...["ox", "pig", "hen", "cat", "dog"].map((name, at) => [name, at + 1])];
  expect(kinds(shares)).toEqual(["pie", "doughnut", "column", "bar", "line"]);
  const scales = (largest: number) => [
    ["", "a", "b"],
    ["x", 5, 1],
    ["y", 1, largest],
    ["z", 2, 2],
  ];
  expect(kinds(scales(60))?.[0]).toBe("combo");
  expect(kinds(scales(50))).not.toContain("combo");
  const long = [["", "a", "b"], ...["one", "two", "six"].map((name) => [`${name} of the regions`, 2, 3])];
  expect(kinds(long)?.slice(0, 2)).toEqual(["bar", "column"]);
  expect(kinds([["only"], ["words"]])).toBeUndefined();
});

test("positive and negative values are stacked separately, and percentages add up to one", () => {
  const stacked = stackValues(
    [
      [2, -1],
      [3, -4],
      [-1, 5],
    ],
    "stacked",
  );
  expect(stacked[2]).toEqual([
    { from: 0, to: -1 },
    { from: 0, to: 5 },
  ]);
  expect(stacked[1]).toEqual([
    { from: 2, to: 5 },
    { from: -1, to: -5 },
  ]);
  expect(stackValues([[1], [3]], "percentStacked")[1]).toEqual([{ from: 0.25, to: 1 }]);
});

const YEARS = [2019, 2020, 2022, 2023, 2026, 2027];

test.each([
  { kind: "linear", lawOf: (x: number) => 3 * x - 7 },
  { kind: "linear", trend: { intercept: 5, forward: 3 }, lawOf: (x: number) => 2 * x + 5 },
  { kind: "poly", trend: { order: 3 }, lawOf: (x: number) => (x - 2000) ** 3 - 40 * x },
  { kind: "exp", lawOf: (x: number) => 4 * 1.5 ** (x - 2020) },
  { kind: "log", lawOf: (x: number) => 9 - 2 * Math.log(x) },
  { kind: "power", trend: { backward: 1 }, lawOf: (x: number) => 6 * x ** 1.5 },
])("a $kind trendline matches points of its own function, and is extended as requested", ({ kind, trend, lawOf }) => {
  const curve = trendCurve(
    YEARS.map((x) => [x, lawOf(x)]),
    kind,
    trend,
  );
  for (const [x, y] of curve) expect(y / lawOf(x)).toBeCloseTo(1, 5);
  expect([curve[0]?.[0], curve.at(-1)?.[0]]).toEqual([2019 - (trend?.backward ?? 0), 2027 + (trend?.forward ?? 0)]);
});

test("a moving average begins where it has all its points, and one point has no trend", () => {
  const points = [2, 4, 9, 8].map((y, x) => [x, y] as const);
  expect(trendCurve(points, "movingAvg", { period: 3 })).toEqual([
    [2, 5],
    [3, 7],
  ]);
  expect(trendCurve([[1, 5]], "linear")).toEqual([]);
});

test.each([
  { what: "from one", values: [30, 900, 0, -4], options: {}, ticks: [1, 10, 100, 1000] },
  { what: "below one", values: [0.02, 5], options: {}, ticks: [0.01, 0.1, 1, 10] },
  { what: "from its own bound", values: [8, 70], options: { min: 5, max: 100 }, ticks: [5, 50] },
  { what: "in long steps", values: [1e14], options: {}, ticks: Array.from({ length: 8 }, (_, at) => 100 ** at) },
])("a logarithmic axis has equal steps between powers: $what", ({ values, options, ticks }) => {
  const scale = scaleAround(values, { ...options, logBase: 10 });
  expect(scale.ticks).toEqual(ticks);
  const [first = 0, second = 0, third = second] = ticks.map((tick) => shareOf(tick, scale));
  expect(first).toBe(0);
  if (third !== second) expect(third - second).toBeCloseTo(second);
  expect(shareOf(0, scale)).toBe(0);
});

test("a reversed axis begins with its largest value", () => {
  const scale = scaleAround([20, 80], { max: 100, reversed: true });
  expect([0, 25, 100].map((value) => shareOf(value, scale))).toEqual([1, 0.75, 0]);
});

test.each([
  { what: "dates", values: [45_300, 45_551], ticks: [45_300, 45_350, 45_400, 45_450, 45_500, 45_550, 45_600] },
  { what: "wide apart", values: [3, 20], ticks: [0, 5, 10, 15, 20] },
])("the axis of a scatter chart begins near the values, or at zero: $what", ({ values, ticks }) => {
  expect(scaleNearValues(values, {}).ticks).toEqual(ticks);
});

const BARS = { direction: "y", sides: "both", hasCaps: true } as const;

test.each([
  { bars: { ...BARS, kind: "fixedVal", amount: 2 }, spans: [[8, 12], [18, 22], undefined] },
  { bars: { ...BARS, kind: "percentage", amount: 10, sides: "plus" }, spans: [[10, 11], [20, 22], undefined] },
  { bars: { ...BARS, kind: "cust", plus: 0, minus: 1 }, spans: [[9, 13], [19, 24], undefined] },
] as const)("error bars reach as far as $bars.kind says", ({ bars, spans }) => {
  const furtherValues = [[3, 4, 5], [1]];
  const found = errorSpans(bars, { furtherValues }, [10, 20, null]);
  expect(found.map((span) => span && [span.from, span.to])).toEqual(spans);
});

test("a line is interrupted at empty cells, but not at #N/A", () => {
  expect(unbroken([null, 1, "#N/A", 3, null, null, 0], (at) => at)).toEqual([[1, 3], [6]]);
});

test.each([
  { text: "2026年12月31日", lines: ["2026年12月31日"] },
  { text: "1/13/26", lines: ["1/13/26"] },
  { text: "13-Jan-26", lines: ["13-Jan-26"] },
  { text: "华东区域销售部", lines: ["华东区域销", "售部"] },
  { text: "7-Eleven店", lines: ["7-Ele", "ven店"] },
])("the category label $text is wrapped, and has enough space", ({ text, lines }) => {
  const slot = 30;
  expect(splitCategory(text, slot)).toEqual(lines);
  expect(labelStride([text], slot) * slot).toBeGreaterThan(lines.length === 1 ? 6 * text.length : 35);
});

test("no two of many slices have the same colour", () => {
  const colors = Array.from({ length: 50 }, (_, at) => paletteColor(chartPalette(undefined), at));
  expect(new Set(colors).size).toBe(50);
});
