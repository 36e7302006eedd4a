import { expect, it } from "vitest";
import type { ChartAxisModel, ChartSeriesModel } from "../../../../file/index.ts";
import { BOX, draw, labelOf, near, plotLayout, texts } from "../../testing/draw-chart.ts";

it("centres clustered columns in their slots", () => {
  const node = draw([[10, 40, 100]], { plotLayout });
  expect(texts(node)).toEqual(["0", "20", "40", "60", "80", "100", "120", "A", "B", "C"]);
  const { x, y, w, h } = node.bars[1]!;
  expect([x, y + h, w, h]).toEqual(near(268, 360, 64, 320 / 3));
});

it.each(["col", "bar"] as const)("turns the series round with the categories: %s", (barDir) => {
  const { bars } = draw(
    [
      [1, 2],
      [3, 4],
    ],
    { barDir, catAxis: { reversed: true } },
  );
  const along = barDir === "col" ? "x" : "y";
  const inOrder = [0, 2, 1, 3].map((at) => bars[at]![along]);
  expect(inOrder).toEqual(inOrder.toSorted((a, b) => (barDir === "col" ? b - a : a - b)));
});

it.each([
  [100, 0],
  [0, 1],
  [-100, 2],
])("with an overlap of %i, neighbouring columns are %i widths apart", (overlapPct, widths) => {
  const [first, second] = draw([[1], [0]], { overlapPct }).bars;
  expect([second!.x - first!.x, second!.h]).toEqual(near(widths * first!.w, 0.5));
});

it("stacks by sign, skips zero, and hangs the category labels from the zero line", () => {
  const node = draw([[5], [-3], [0], [2]], { grouping: "stacked" });
  const zero = node.axisLines[0]!.y1;
  const [first, negative, last] = node.bars;
  expect([first!.y + first!.h, negative!.y, last!.y + last!.h, labelOf(node, "A").y]).toEqual(
    near(zero, zero, first!.y, zero + 7.5),
  );
});

it("keeps category labels off the bars below zero where the file places them low", () => {
  const node = draw([[5], [-3]], { grouping: "stacked", catAxis: { tickLblLow: true } });
  const lowest = Math.max(...node.bars.map(({ y, h }) => y + h));
  expect(labelOf(node, "A").y).toBeGreaterThan(lowest);
});

it("series lines join each stacked column with the next one of its series, also across missing ones", () => {
  const rows = [
    [2, 4],
    [3, undefined],
  ];
  const { bars, polylines } = draw(rows, { grouping: "stacked", seriesLines: { color: "#FF0000" } });
  const [first, second, next] = bars;
  const [left, right] = [first!.x + first!.w, next!.x];
  expect(polylines.map(({ points }) => points)).toEqual([
    near(left, first!.y, right, next!.y),
    near(left, second!.y, right, next!.y),
  ]);
});

it("pictures are stacked from the foot of a column, each for a number of units", () => {
  const fill = { type: "image", mediaRef: "a", mode: "stretch", piles: { units: 2 } } as const;
  const { bars } = draw([{ values: [4, -6, 0], fill }]);
  expect(bars.map((bar) => bar.fill)).toMatchObject([
    { pile: { w: bars[0]!.w, h: expect.closeTo(bars[0]!.h / 2), algn: "bl" } },
    { pile: { h: expect.closeTo(bars[1]!.h / 3), algn: "tl" } },
    { kind: "image" },
  ]);
});

it("plots shares but labels values in a percent stack", () => {
  const node = draw([[1], [3]], { grouping: "percentStacked", dataLabels: true, plotLayout });
  expect(node.bars.map(({ h }) => h)).toEqual(near(80, 240));
  expect(texts(node)).toEqual(["0%", "20%", "40%", "60%", "80%", "100%", "A", "1", "3"]);
});

it.each(["line", "area"] as const)("keeps a secondary %s off the primary scale of a stacked chart", (plotKind) => {
  const node = draw([[1, 2], { values: [500, 1000], plotKind, secondaryAxis: true }], {
    grouping: "stacked",
    plotLayout,
  });
  expect(texts(node).join(" ")).toBe("0 0.5 1 1.5 2 2.5 0 200 400 600 800 1000 1200 A B");
  expect(node.polylines[0]!.points).toContainEqual(expect.closeTo(360 - 320 / 1.2));
});

it.each([
  [true, "0 20 40 60 80 100 120 0% 20% 40% 60% 80% 100% 120% A"],
  [undefined, "0 20 40 60 80 100 120 A"],
] as const)("arranges columns of the secondary axes by themselves (axis shown: %s)", (secondaryAxis, labels) => {
  const front: ChartSeriesModel = { values: [secondaryAxis ? 0.5 : 50], inSecondGroup: true, secondaryAxis };
  const secondBarGroup = { gapWidthPct: 300 };
  const node = draw([[100], front], {
    plotLayout,
    gapWidthPct: 0,
    secondBarGroup,
    valAxis2: { numFmt: "0%", max: 1.2 },
  });
  expect(texts(node).join(" ")).toBe(labels);
  const [wide, narrow] = node.bars;
  expect([narrow!.x - wide!.x, narrow!.w, narrow!.h]).toEqual(near((3 / 8) * wide!.w, wide!.w / 4, wide!.h / 2));
});

it("counts in the units of the axis, and names them where it ends", () => {
  const valAxis = { displayUnit: 10_000, unitLabel: { text: "万元" } };
  const node = draw([{ values: [20_000], dataLabels: true }], { plotLayout, valAxis });
  expect(texts(node)).toEqual(["0", "0.5", "1", "1.5", "2", "2.5", "万元", "A", "2"]);
  expect(labelOf(node, "万元")).toMatchObject({ rotationDeg: -90, y: 50 });
});

it("titles are where they were moved, and can be vertical", () => {
  const titlePlace = { x: 0.5, xMode: "edge", y: 0.25, yMode: "edge" } as const;
  const moved = draw([[1]], { title: "T", titlePlace });
  expect(labelOf(moved, "T")).toMatchObject({ x: 300, y: 100 });
  const wide = draw([[1]], { title: "T".repeat(50), titlePlace });
  expect(wide.labels.at(-1)!.x).toBeCloseTo(BOX.w - 25 * 18);
  const stacked = draw([[1]], { valAxis: { title: "销量", titleTurn: "stacked" }, catAxis: { labelStacked: true } });
  expect(labelOf(stacked, "量").y - labelOf(stacked, "销").y).toBeCloseTo(12);
});

it("gives each column a colour where they vary, and the legend the categories", () => {
  const node = draw([{ values: [1, 2], variesPoints: true }], { legendPos: "r" });
  expect(node.bars.map(({ color }) => color)).toEqual(["#4472C4", "#ED7D31"]);
  expect(texts(node).slice(-2)).toEqual(["A", "B"]);
});

it("keeps the secondary axis's title clear of a legend on the right, and by the plot where it has no labels", () => {
  const line = { name: "Share", values: [5, 9], plotKind: "line", secondaryAxis: true } satisfies ChartSeriesModel;
  const [labelled, bare] = [undefined, true as const].map((tickLblHidden) => {
    const node = draw([[1, 2], line], { legendPos: "r", valAxis2: { title: "T", tickLblHidden } });
    expect(labelOf(node, "T").x).toBeLessThanOrEqual(node.swatches[0]!.x);
    return node.bars[0]!.w;
  });
  expect(bare).toBeGreaterThan(labelled!);
});

it("uses one axis when every value is on the secondary one", () => {
  expect(draw([{ values: [1, 2], secondaryAxis: true }], { kind: "line" }).axisLines).toHaveLength(2);
});

it.each([
  ["line", [180, 232, 420, 168]],
  ["area", [180, 232, 420, 168, 420, 296, 180, 328]],
] as const)("piles up a stacked %s", (kind, points) => {
  const node = draw(
    [
      [1, 2],
      [3, 4],
    ],
    { kind, grouping: "stacked", plotLayout, valAxis: { max: 10 } },
  );
  expect(node.polylines[1]!.points).toEqual(near(...points));
});

it.each([
  ["wraps", `${"a".repeat(40)} ${"b".repeat(40)}`, [undefined, undefined]],
  ["turns", "a".repeat(80), [-45]],
  ["keeps", "a".repeat(50), [undefined]],
])("%s a wide category label", (_, text, rotations) => {
  const { labels } = draw([[1, 2]], { categories: [text, ""], valAxis: { hidden: true } });
  expect(labels.filter(({ text }) => text).map(({ rotationDeg }) => rotationDeg)).toEqual(rotations);
});

it("separates category groups, also on a reversed axis", () => {
  const categoryGroups = [
    [
      { label: "X", start: 0 },
      { label: "Y", start: 3 },
    ],
    [{ label: "Z", start: 0 }],
  ];
  const node = draw([[1, 2, 3, 4]], { categoryGroups, catAxis: { reversed: true }, plotLayout });
  expect([node.axisLines[2]!.x1, labelOf(node, "X").x, labelOf(node, "Y").x]).toEqual(near(180, 357.5, 117.5));
  expect(labelOf(node, "Z").y).toBeGreaterThanOrEqual(labelOf(node, "Y").y + 10);
});

it("draws a value without a name", () => {
  const node = draw([[1, 2, 3]], { categories: ["A", "B"], plotLayout });
  expect(node.bars.map(({ x, w }) => x + w / 2)).toEqual(near(140, 300, 460));
});

it("numbers only every nth tick where the numbers would lie on each other", () => {
  const valAxis = { min: 0, max: 100, majorUnit: 1 };
  const heights = draw([[50]], { valAxis, plotLayout })
    .labels.filter(({ text }) => /\d/.test(text))
    .map(({ y }) => y);
  expect(heights.length).toBeGreaterThan(10);
  expect(heights.slice(1).every((y, at) => heights[at]! - y >= 8)).toBe(true);
});

it.each([
  [{ max: 100 }, 20],
  [{ max: 1e9, majorUnit: 2e9 }, 2],
])("puts minor gridlines between the major ticks of %o", (axis, count) => {
  expect(draw([[1]], { valAxis: { ...axis, minorGridAuto: true } }).gridLines).toHaveLength(count);
});

it.each([
  [{ x: 0.5, xMode: "edge" }, 300],
  [{ x: 0.99, xMode: "edge" }, 580],
  [{ x: -0.1, xMode: "factor" }, 520],
] as const)("places a legend with the layout %o", (legendLayout, x) => {
  const node = draw([{ name: "S", values: [1] }], { legendPos: "r", legendLayout, plotLayout });
  expect(node.swatches[0]!.x).toBeCloseTo(x);
});

it("calls a series without a name by its number", () => {
  expect(texts(draw([{ name: "S", values: [1] }, [2]], { legendPos: "r" }))).toEqual(
    expect.arrayContaining(["S", "系列2"]),
  );
  expect(texts(draw([[1]], { legendPos: "b" }))).toContain("系列1");
});

it.each(["b", "r"] as const)("keeps the names of a legend at %s beside the plot and inside the chart", (legendPos) => {
  const rows = "ABCDEFGH".split("").map((letter) => ({ name: letter.repeat(30), values: [1, 2] }));
  const node = draw(rows, { legendPos });
  const names = node.labels.filter(({ text }) => text.length > 20);
  expect(names.length).toBeGreaterThanOrEqual(8);
  for (const { text, x, y, fontSizePx } of names) {
    expect(x + (text.length * fontSizePx) / 2).toBeLessThanOrEqual(BOX.w);
    expect(y + fontSizePx).toBeLessThanOrEqual(BOX.h);
    const { x1, x2, y1 } = node.axisLines[0]!;
    expect(legendPos === "b" ? y - y1 : x - Math.max(x1, x2)).toBeGreaterThan(0);
  }
});

it("puts the categories of a date axis in the order of their dates", () => {
  const node = draw([[1, 2, 3]], { kind: "line", categoryDates: [45300, 45100, 45200], plotLayout });
  expect(node.polylines[0]!.points.filter((_, at) => at % 2 === 0)).toEqual(near(140, 300, 460));
  expect(labelOf(node, "A").x).toBeGreaterThan(labelOf(node, "C").x);
});

it("starts an axis near values that hardly differ, but not under a stack", () => {
  const ticks = (grouping: string) => texts(draw([[1000, 1020]], { grouping, kind: "line", plotLayout }))[0];
  expect([ticks("standard"), ticks("stacked")]).toEqual(["990", "0"]);
});

it("draws no axis that is switched off", () => {
  const node = draw([[1, 2]], { catAxis: { hidden: true }, valAxis: { lineHidden: true, majorTickMark: "out" } });
  expect(node.axisLines).toEqual([]);
});

it("draws a stock chart's ranges and boxes but not its lines", () => {
  const rows = [
    [2, 4, 3],
    [5, 5, 5],
    [1, 1, 1],
    [4, 2, 3],
  ].map((values) => ({ values, fromStock: true as const, joined: true as const }));
  const node = draw(rows, { kind: "line", stock: { hiLowLines: true, upDownBars: true } });
  expect(node.polylines.map(({ fill }) => fill)).toEqual(["#FFFFFF", "#404040"]);
  expect(node.axisLines).toHaveLength(5);
});

it("lines are drawn together with up and down boxes and with drop lines to the axis", () => {
  const rows = [
    [2, 4],
    [5, 3],
  ].map((values) => ({ values, joined: true as const }));
  const stock = { hiLowLines: false, upDownBars: true, upBar: { fill: "#00B050" }, dropLines: { dash: "dot" } };
  const { polylines } = draw(rows, { kind: "line", stock, plotLayout, valAxis: { max: 10 } });
  expect(polylines.map(({ fill, dash }) => [fill, dash !== undefined])).toEqual([
    ["#00B050", false],
    ["#404040", false],
    [undefined, false],
    [undefined, false],
    [undefined, true],
    [undefined, true],
  ]);
  expect(polylines.at(-1)!.points).toEqual(near(420, 232, 420, 360));
});

it.each(["bar", "line"] as const)(
  "gives the axis of a %s chart room for error bars, with a cap at each end",
  (kind) => {
    const node = draw([{ values: [10], errorBars: [{ plus: [30], minus: [5] }] }], { kind, plotLayout });
    const [bars] = node.polylines;
    const heights = bars!.points.filter((_, at) => at % 2 === 1);
    const yOf = (value: number) => 360 - (320 * value) / 45;
    expect([Math.max(...heights), Math.min(...heights), heights.length]).toEqual(near(yOf(5), yOf(40), 6));
  },
);

it("draws a trendline over the columns, names it in the legend and writes its equation", () => {
  const trendline = { fit: "linear", order: 2, period: 2, label: { equation: true } } as const;
  const node = draw([{ name: "Sales", values: [1, 2, 3], trendlines: [trendline] }], {
    legendPos: "r",
    valAxis: { max: 4 },
    plotLayout,
  });
  expect(texts(node)).toEqual(expect.arrayContaining(["线性 (Sales)", "y = x"]));
  const points = node.polylines[0]!.points;
  expect([...points.slice(0, 2), ...points.slice(-2)]).toEqual(near(140, 280, 460, 120));
});

it.each([
  [{}, [2, 2]],
  [{ gaps: "span" }, [4]],
  [{ gaps: "zero" }, [5]],
] as const)("with %o a line's stretches beside a gap have %j points", (chart, lengths) => {
  const { polylines } = draw([[1, 2, undefined, 3, 4]], { kind: "line", ...chart });
  expect(polylines.map(({ points }) => points.length / 2)).toEqual(lengths);
});

it("lets areas, but no columns, run from edge to edge", () => {
  const catAxis = { edgeToEdge: true } as const;
  const [area] = draw([[1, 2]], { kind: "area", catAxis, plotLayout }).polylines;
  expect([
    Math.min(...area!.points.filter((_, at) => at % 2 === 0)),
    labelOf(draw([[1, 2]], { catAxis, plotLayout }), "A").x,
  ]).toEqual(near(60, 177.5));
});

it("labels only as many categories as there is room for", () => {
  const values = Array.from({ length: 200 }, (_, at) => at);
  const categories = values.map((at) => `Day ${at}`);
  const labels = draw([values], { kind: "line", categories }).labels.filter(({ text }) => text.startsWith("Day"));
  expect(labels.length).toBeGreaterThan(10);
  for (const [at, { x }] of labels.slice(1).entries()) expect(x - labels[at]!.x).toBeGreaterThan(10);
});

it("writes the numbers below their categories and inside the chart", () => {
  const node = draw([{ name: "S", values: [0.5, 7], numFmt: "0.00" }], { dataTable: { keys: true, outline: true } });
  expect(texts(node).slice(-5)).toEqual(["A", "B", "S", "0.50", "7.00"]);
  expect(node.swatches).toHaveLength(1);
  const [header, cell] = [labelOf(node, "A"), labelOf(node, "0.50")];
  expect(cell.x + 10).toBeCloseTo(header.x + 2.5);
  expect(cell.y).toBeGreaterThan(header.y);
  expect(cell.y + 10).toBeLessThan(BOX.h);
});

const day = (year: number, month: number, date = 1) =>
  (Date.UTC(year, month - 1, date) - Date.UTC(1899, 11, 30)) / 864e5;

it.each([
  [[day(2024, 1, 1), day(2024, 1, 2), day(2024, 1, 11)], {}, [0.5 / 11, 1.5 / 11, 10.5 / 11], "1/1"],
  [[day(2024, 3, 31), day(2024, 1, 31), day(2024, 12, 31)], {}, [0.5 / 12, 2.5 / 12, 11.5 / 12], "1/31"],
  [[day(2024, 1), day(2024, 2), day(2025, 1)], { baseTimeUnit: "years" }, [0.25, 0.25, 0.75], "1/1"],
] satisfies [number[], ChartAxisModel, number[], string][])(
  "spaces the points of a date axis by time: %j with %j",
  (categoryDates, axis, places, firstLabel) => {
    const chart = { kind: "line", categoryDates, categoryDateFormat: "m/d", plotLayout } as const;
    const node = draw([[1, 2, 3]], { ...chart, catAxis: { isDate: true, ...axis } });
    const { x1, x2 } = node.axisLines[0]!;
    expect(node.polylines[0]!.points.filter((_, at) => at % 2 === 0)).toEqual(
      near(...places.map((place) => x1 + place * (x2 - x1))),
    );
    expect(texts(node).find((text) => text.includes("/"))).toBe(firstLabel);
  },
);

it("labels a date axis at round steps that fit, or at its own", () => {
  const dates = {
    categoryDates: [day(2020, 1, 31), day(2022, 6, 30), day(2023, 12, 31)],
    categoryDateFormat: "yyyy-mm-dd",
  };
  const labels = (catAxis: object) =>
    texts(draw([[1, 2, 3]], { kind: "line", ...dates, catAxis, plotLayout })).filter((text) => text.includes("-"));
  expect(labels({ baseTimeUnit: "days" })).toEqual(
    [2020, 2021, 2022, 2023].flatMap((year) => [`${year}-01-31`, `${year}-07-31`]),
  );
  const own = { baseTimeUnit: "days", majorUnit: 13, majorTimeUnit: "months" };
  expect(labels(own)).toEqual(["2020-01-31", "2021-02-28", "2022-03-31", "2023-04-30"]);
});

it("lets columns rise and hang from where the category axis stands", () => {
  const node = draw([[110, 90]], {
    catAxis: { crossing: 100, tickLblLow: true },
    valAxis: { min: 80, max: 120 },
    plotLayout,
  });
  expect(node.bars.map(({ y, h }) => [y, y + h])).toEqual([near(120, 200), near(200, 280)]);
  expect(node.axisLines[0]).toMatchObject({ y1: 200, y2: 200 });
});

it.each([
  ["crosses at the last category", { valAxis: { crossing: "max" } }],
  ["goes along with reversed categories", { catAxis: { reversed: true } }],
] as const)("puts a value axis on the right that %s", (_, axes) => {
  const node = draw([[5, 7]], axes);
  const right = Math.max(...node.bars.map(({ x, w }) => x + w));
  const label = labelOf(node, "0");
  expect(label.x).toBeGreaterThan(right);
  expect(label.x + 5).toBeLessThanOrEqual(BOX.w);
});

it("spaces a logarithmic axis by powers, from one or below the least value", () => {
  const node = draw([[10, 1000]], { valAxis: { logBase: 10 }, plotLayout });
  expect(texts(node).slice(0, 4)).toEqual(["1", "10", "100", "1000"]);
  expect(node.bars.map(({ h }) => h)).toEqual(near(320 / 3, 320));
  expect(texts(draw([[0.02, 5]], { kind: "line", valAxis: { logBase: 10 } }))[0]).toBe("0.01");
});

it("keeps turned labels inside the chart", () => {
  const node = draw([[1, 2, 3, 4]], { categories: ["A".repeat(40), "b", "c", "d"], catAxis: { labelRotDeg: -30 } });
  expect(node.labels.find(({ text }) => text.length === 40)!.x).toBeGreaterThanOrEqual(0);
});

it.each([
  [undefined, true, ["Area", "Bar", "Line"]],
  [true, undefined, ["Bar", "Area", "Line"]],
] as const)(
  "sets an area behind the columns of its axes (on secondary axes: %s)",
  (secondaryAxis, behind, names: readonly string[]) => {
    const node = draw(
      [
        { name: "Bar", values: [1, 2] },
        { name: "Area", values: [3, 4], plotKind: "area", secondaryAxis },
        { name: "Line", values: [2, 3], plotKind: "line" },
      ],
      { legendPos: "b" },
    );
    expect(node.polylines.map((polyline) => polyline.behind)).toEqual([behind, undefined]);
    expect(texts(node).filter((text) => names.includes(text))).toEqual(names);
  },
);

it("lines up the names of a legend of columns and lines", () => {
  const node = draw(
    [
      { name: "Bar", values: [1] },
      { name: "Line", values: [2], plotKind: "line" },
    ],
    { legendPos: "r" },
  );
  expect(labelOf(node, "Bar").x).toBe(labelOf(node, "Line").x);
});

it.each(["bar", "scatter", "radar"] as const)("writes the bold axis labels of %s charts", (kind) => {
  const node = draw([[1, 2, 3]], {
    kind,
    catAxis: { labelBold: true },
    valAxis: { labelBold: true },
  });
  expect(node.labels.every(({ bold }) => bold)).toBe(true);
});
