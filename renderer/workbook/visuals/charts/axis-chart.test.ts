import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { ChartDrawing } from "./chart-drawing.tsx";

const AXIS = { majorGridlines: false, hidden: false };
const price = { name: "Price", categories: ["Jan", "Feb"], values: [60, 80] };
const pieces = { name: "Pieces", categories: ["Jan", "Feb"], values: [500, 800] };

type Given =
  | "chartTypes"
  | "series"
  | "axisTitles"
  | "secondaryYAxis"
  | "barDirection"
  | "categoriesReversed"
  | "dataTable"
  | "grouping"
  | "dataLabels"
  | "radarStyle"
  | "dataLabelPosition"
  | "ranges";

function drawingOf(chart: Pick<ChartSummary, Given>) {
  const whole = { title: "", yAxis: AXIS, secondaryYAxis: AXIS, ...chart };
  return renderToStaticMarkup(createElement(ChartDrawing, { chart: whole, width: 400, height: 300, palette: [] }));
}

/** The highest numbers on the left and the right axis. */
function endsOf(chart: Pick<ChartSummary, "chartTypes" | "series">) {
  const axes = drawingOf(chart).split('class="chart-value-axis"').slice(1);
  return axes.map((axis) => Number([...(axis.split("</g></g>")[0] ?? "").matchAll(/>(\d+)<\/text>/g)].at(-1)?.[1]));
}

test.each([
  {
    what: "columns on the second",
    chartTypes: ["lineChart", "barChart"],
    series: [
      { ...price, plot: "lineChart" },
      { ...pieces, plot: "barChart", onSecondaryAxis: true },
    ],
  },
  {
    what: "a line on the second",
    chartTypes: ["barChart", "lineChart"],
    series: [price, { ...pieces, plot: "lineChart", onSecondaryAxis: true }],
  },
  { what: "a new combination", chartTypes: ["barChart", "lineChart"], series: [price, pieces] },
  { what: "lines on both", chartTypes: ["lineChart"], series: [price, { ...pieces, onSecondaryAxis: true }] },
])("each value axis has the scale of its own series: $what", ({ chartTypes, series }) => {
  expect(endsOf({ chartTypes, series })).toEqual([80, 800]);
});

test("both value axes have their titles, each on its side", () => {
  const drawn = drawingOf({
    chartTypes: ["barChart", "lineChart"],
    series: [price, pieces],
    axisTitles: { value: "yuan" },
    secondaryYAxis: { ...AXIS, title: "items" },
  });
  const titles = [...drawn.matchAll(/class="axis-title" x="([\d.]+)"[^>]*>([^<]*)/g)];
  expect(Object.fromEntries(titles.map(([, x, text]) => [text, Number(x) < 200 ? "left" : "right"]))).toEqual({
    yuan: "left",
    items: "right",
  });
});

test.each([false, true])(
  "the first category of horizontal bars is at the bottom, or at the top if reversed: %s",
  (isReversed) => {
    const bars = { chartTypes: ["barChart"], barDirection: "bar", series: [price], categoriesReversed: isReversed };
    const heightOf = (name: string) => Number(new RegExp(`y="([\\d.]+)"[^>]*>${name}<`).exec(drawingOf(bars))?.[1]);
    expect(heightOf("Jan") < heightOf("Feb")).toBe(isReversed);
  },
);

test("a chart's data table has each value below its category, in the row of its series", () => {
  const drawn = drawingOf({ chartTypes: ["barChart"], series: [price, pieces], dataTable: { hasKeys: true } });
  const table = drawn.slice(drawn.indexOf("chart-data-table"));
  const placeOf = (text: string) =>
    new RegExp(`x="([\\d.]+)" y="([\\d.]+)"[^>]*>${text}<`).exec(table)?.slice(1).map(Number) ?? [];
  expect(placeOf("800")).toEqual([placeOf("Feb")[0], placeOf("Pieces")[1]]);
  expect(placeOf("60")).toEqual([placeOf("Jan")[0], placeOf("Price")[1]]);
});

test("the areas of bubbles are proportional to their values", () => {
  const sized = { ...price, furtherValues: [[9], [40, 10]], bubbleSizes: 1 };
  const bubbles = drawingOf({ chartTypes: ["bubbleChart"], series: [sized] }).matchAll(/<circle[^>]* r="([\d.]+)"/g);
  const [large = 0, small = 0] = Array.from(bubbles, ([, radius]) => Number(radius));
  expect(large / small).toBeCloseTo(2);
});

/** The position of the label 80 relative to its bar, and whether the labels are drawn after the bars. */
function labelAndBar(chart: Pick<ChartSummary, Given>) {
  const drawn = drawingOf({ dataLabels: "value", ...chart });
  const numbers = (tag: string, names: string[]) =>
    names.map((name) => Number(new RegExp(`\\b${name}="([-\\d.]+)"`).exec(tag)?.[1]));
  const [x = 0, baseline = 0] = numbers(/<text[^>]*class="data-label"[^>]*>80</.exec(drawn)?.[0] ?? "", ["x", "y"]);
  const bar = [...drawn.matchAll(/<rect[^>]*fill="#00ff00"[^>]*>/g)][0]?.[0] ?? "";
  const [left = 0, top = 0, width = 0, height = 0] = numbers(bar, ["x", "y", "width", "height"]);
  const isAfterBars = drawn.lastIndexOf("<rect") < drawn.indexOf('class="data-label"');
  return { across: (x - left) / width, down: (baseline - 4 - top) / height, isAfterBars };
}

test.each([
  { grouping: "stacked", min: 0.4, max: 0.6 },
  { grouping: "percentStacked", min: 0.4, max: 0.6 },
  { grouping: "stacked", dataLabelPosition: "outside-end", min: 0.6, max: 1 },
  { grouping: "clustered", min: 1, max: 1.5 },
  { grouping: "clustered", dataLabelPosition: "inside-end", min: 0.6, max: 1 },
  { grouping: "clustered", dataLabelPosition: "center", min: 0.4, max: 0.6 },
] as const)("data labels are at their bars, and not covered by others: $grouping $dataLabelPosition", (given) => {
  const { min, max, ...looks } = given;
  const series = [
    { ...price, pointColors: [{ index: 1, color: "#00ff00" }] },
    { ...pieces, values: [30, 40] },
  ];
  for (const barDirection of ["bar", "col"]) {
    const { across, down, isAfterBars } = labelAndBar({ chartTypes: ["barChart"], barDirection, series, ...looks });
    const along = barDirection === "bar" ? across : 1 - down;
    expect(along).toBeGreaterThan(min);
    expect(along).toBeLessThan(max);
    expect(isAfterBars).toBe(true);
  }
});

test("data labels are at the points of a line, also if it is stacked", () => {
  const looks = { grouping: "stacked", dataLabels: "value" } as const;
  const heights = (["center", "outside-end"] as const).map((dataLabelPosition) => {
    const drawn = drawingOf({ chartTypes: ["lineChart"], series: [price], ...looks, dataLabelPosition });
    return Number(/y="([\d.]+)"[^>]*>80</.exec(drawn)?.[1]);
  });
  expect((heights[0] ?? 0) - (heights[1] ?? 0)).toBeLessThan(20);
});

test("a radar chart is filled where its file says so", () => {
  const fillsOf = (radarStyle: string) =>
    drawingOf({ chartTypes: ["radarChart"], series: [price], radarStyle }).includes("fill-opacity");
  expect([fillsOf("filled"), fillsOf("marker")]).toEqual([true, false]);
});

test("a series can have other data labels than its chart, or none", () => {
  const series = [
    { ...price, labels: { dataLabels: "none" as const } },
    { ...pieces, labels: { dataLabels: "value" as const, dataLabelFormat: "0.0" } },
  ];
  const drawn = drawingOf({ chartTypes: ["barChart"], dataLabels: "value", series });
  const figures = [...drawn.matchAll(/class="data-label"[^>]*>([^<]*)/g)].map(([, text]) => text);
  expect(figures).toEqual(["500.0", "800.0"]);
});

/** The approximate width of a text in the labels' font at 11 pixels. */
const drawnWidth = (text: string) =>
  [...text].reduce((sum, one) => sum + (/[\u4e00-\u9fff]/.test(one) ? 11 : /[MW]/.test(one) ? 10 : 5.5), 0);

const SHOPS = [
  { what: "Chinese", names: ["上海南京东路旗舰店", "广州天河城购物中心店", "深圳华强北电子世界分店"] },
  { what: "English", names: ["Northern Warehouse Outlet", "WWW MMM WMWM Works", "Old Harbour Store"] },
  { what: "mixed", names: ["Shanghai 上海南京东路旗舰店", "Q1 深圳华强北电子世界", "K11 购物艺术中心武汉旗舰店"] },
];

test.each(
  SHOPS.flatMap((shops) => ["barChart", "lineChart", "areaChart"].map((chartType) => ({ ...shops, chartType }))),
)("long $what names of categories keep apart in a $chartType", ({ names, chartType }) => {
  for (const count of [4, 8, 12, 40, 10_000]) {
    const categories = Array.from({ length: count }, (_, at) => names[at % names.length] ?? "");
    const drawn = drawingOf({
      chartTypes: [chartType],
      series: [{ ...price, categories, values: categories.map((_, at) => at) }],
    });
    const lines = [...drawn.matchAll(/<tspan x="([\d.]+)" y="([\d.]+)">([^<]+)/g)].map(([, x, y, text = ""]) => {
      const half = drawnWidth(text) / 2;
      return { y: Number(y), left: Number(x) - half, right: Number(x) + half };
    });
    expect(lines.length).toBeGreaterThan(2);
    // The lines of one label are below each other. Lines of different labels must not overlap.
    const crossing = lines.flatMap((one) =>
      lines.filter((other) => other.left > one.left && Math.abs(other.y - one.y) < 11 && other.left < one.right + 2),
    );
    expect(crossing).toEqual([]);
  }
});

test("each axis of a scatter chart has the number format of its own cells", () => {
  const years = ["10", "20", "30"];
  const drawn = drawingOf({
    chartTypes: ["scatterChart"],
    series: [{ name: "Rate", categories: years, values: [0.02, 0.03, 0.04], numberFormat: "0.0%" }],
  });
  const texts = [...drawn.matchAll(/>([^<>]+)<\/text>/g)].map(([, text]) => text);
  expect(texts).toEqual(expect.arrayContaining(["2.0%", ...years]));
});

test("a stock chart has a line from low to high, and a box from open to close", () => {
  const days = ["Mon", "Tue"];
  const line = (name: string, values: number[]) => ({ name, values, categories: days, lineColor: "none" });
  const series = [line("Open", [20, 50]), line("High", [80, 70]), line("Low", [10, 30]), line("Close", [60, 40])];
  const drawn = drawingOf({ chartTypes: ["stockChart"], series, ranges: { hasLines: true, hasBoxes: true } });
  const heights = [...drawn.matchAll(/d="M\S+ (\S+)V(\S+)"/g)].map(([, top, bottom]) => Number(bottom) - Number(top));
  expect(heights.map((height) => height / (heights[1] ?? 0))).toEqual([70 / 40, 1].map((part) => expect.closeTo(part)));
  expect(drawn.match(/<rect[^>]*fill="#(ffffff|404040)"/g)).toHaveLength(2);
  expect(drawn).not.toContain('stroke-width="2.25"');
});
