import { describe, expect, it } from "vitest";
import {
  buildChartSpaceXml,
  type ChartModel,
  type ChartSeriesModel,
  NEW_CHART_KINDS,
  parseChartXml,
} from "../../pptx-engine/index.ts";
import { solidFillXml } from "../../testing/index.ts";
import type { TextMetrics } from "../text/index.ts";
import type { ChartRenderNode } from "../tree/index.ts";
import { buildChartNode } from "./index.ts";

const BOX = { x: 50, y: 60, w: 600, h: 400, rotationDeg: 0, flipH: false, flipV: false, centerX: 350, centerY: 260 };
/** At this scale a point is a pixel, so labels are 10 px high and their characters 5 px wide. */
const VIEWPORT = { widthPx: 960, heightPx: 540, scale: 0.75 };
const METRICS: TextMetrics = {
  metrics: ({ fontSizePx }) => ({ ascent: fontSizePx, descent: 0, lineHeight: fontSizePx }),
  measure: (text, { fontSizePx }) => (text.length * fontSizePx) / 2,
};

type Rows = (ChartSeriesModel | ChartSeriesModel["values"])[];

function tryDraw(rows: Rows, chart: Partial<ChartModel> = {}): ChartRenderNode | undefined {
  const series = rows.map((row) => (Array.isArray(row) ? { values: row } : row));
  const categories = series[0]!.values.map((_, at) => "ABCDEFGH".charAt(at));
  return buildChartNode("r_1", "1", { kind: "bar", categories, series, ...chart }, BOX, VIEWPORT, METRICS);
}

const draw = (rows: Rows, chart?: Partial<ChartModel>) => tryDraw(rows, chart)!;
const drawXml = (xml: string) => buildChartNode("r_1", "1", parseChartXml(xml)!, BOX, VIEWPORT, METRICS)!;

/** A new chart of one labelled series, with `style` in place of that series' own. */
function withSeriesStyle(kind: (typeof NEW_CHART_KINDS)[number], style: string): string {
  const series = [{ name: "S", values: [4.25, 2, 3] }];
  return buildChartSpaceXml({ kind, categories: ["1", "2", "3"], series, dataLabels: true }).replace(
    /(<c:ser>.*?<\/c:tx>)(?:<c:spPr>.*?<\/c:spPr>)?/,
    (_, head) => head + style,
  );
}

const texts = (node: ChartRenderNode) => node.labels.map(({ text }) => text);
const labelOf = (node: ChartRenderNode, wanted: string) => node.labels.find(({ text }) => text === wanted)!;
const near = (...numbers: number[]) => numbers.map((number) => expect.closeTo(number));
/** A plot from (60, 40) to (540, 360). */
const plotLayout = { x: 0.1, y: 0.1, w: 0.8, h: 0.8 };

describe("any chart", () => {
  it.each(NEW_CHART_KINDS)("a new %s chart is drawn inside its box with its title and legend", (kind) => {
    const series = [
      { name: "North", values: [4, 2, 3] },
      { name: "South", values: [1, 5, 2] },
    ];
    const xml = buildChartSpaceXml({ kind, categories: ["Q1", "Q2", "Q3"], series, title: "Sales", legendPos: "r" });
    const node = drawXml(xml);
    expect(texts(node)).toEqual(expect.arrayContaining(["Sales", /pie|doughnut/.test(kind) ? "Q3" : "South"]));
    expect([
      ...node.bars,
      ...node.polylines,
      ...node.markers,
      ...(node.wedges ?? []),
      ...(node.paths ?? []),
    ]).not.toEqual([]);
    const outside = node.labels.filter(({ text, x, y, fontSizePx }) => {
      return !(x >= 0 && y >= 0 && x + (text.length * fontSizePx) / 2 <= BOX.w && y + fontSizePx <= BOX.h);
    });
    expect(outside).toEqual([]);
    expect(JSON.parse(JSON.stringify(node))).toStrictEqual(node);
  });

  it.each(["bar", "line", "area", "pie", "scatter", "radar", "funnel", "sunburst"] as const)(
    "a %s chart without values gives no node",
    (kind) => {
      expect(tryDraw([[undefined, undefined, undefined]], { kind, title: "T" })).toBeUndefined();
    },
  );

  it("wraps a long title and moves the chart down by its band", () => {
    const node = draw([[1]], { kind: "pie", pseudo3D: true, title: `${"a".repeat(60)} ${"b".repeat(60)}` });
    expect(node.labels.flatMap(({ x, y }) => [x, y])).toEqual(near(120, 3.6, 120, 20.4));
    expect(node.labels[0]).toMatchObject({ fontSizePx: 12, bold: true, color: "#000000" });
    expect(node.paths!.map(({ dy }) => dy)).toEqual(near(37.2, 37.2));
    expect(node.box).toEqual(BOX);
  });

  it("draws each line of a title", () => {
    const node = draw([[1]], { kind: "pie", title: "Q1Up", titleLines: ["Q1", "Up"] });
    expect(texts(node)).toEqual(expect.arrayContaining(["Q1", "Up"]));
  });

  it.each([{ titleOverlay: true }, { plotLayout }] as const)("floats the title with %o", (chart) => {
    expect(draw([[1, 2]], { ...chart, title: "T" }).bars).toEqual(draw([[1, 2]], chart).bars);
  });

  it("picks each label's font by its script", () => {
    const node = draw([[1, 2]], { categories: ["East", "东部"], defaultTextEaFont: "SimHei" });
    expect([labelOf(node, "East").fontFamily, labelOf(node, "东部").fontFamily]).toEqual(["Calibri", "SimHei"]);
  });

  it("thins points and markers to what the page accepts, keeping the ends", () => {
    const values = Array.from({ length: 150_000 }, (_, at) => at % 7);
    const { polylines, markers } = draw([{ values, marker: true }], { kind: "line", plotLayout });
    const { points } = polylines[0]!;
    expect(Math.max(points.length, markers.length)).toBeLessThanOrEqual(100_000);
    expect([points[0], points.at(-2), markers.at(-1)!.x]).toEqual(near(60, 540, 540));
  });

  it("leaves out the ticks of an axis whose end overflows", () => {
    expect(draw([[1.7e308]], { valAxis: { minorGridAuto: true } }).gridLines).toEqual([]);
  });

  it.each<[string, Rows, Partial<ChartModel>]>([
    ["too many bars", [new Array<number>(100_001).fill(1)], {}],
    ["an overflowing sum", [[1e308], [1e308]], { kind: "area", grouping: "stacked" }],
    ["bars of endless width", [[1]], { gapWidthPct: -100 }],
    ["an endless font name", [[1]], { defaultTextFont: "x".repeat(1025) }],
  ])("gives no node, rather than one that the page refuses, for %s", (_, rows, chart) => {
    expect(tryDraw(rows, chart)).toBeUndefined();
  });

  it.each(NEW_CHART_KINDS)("a new %s chart shows the data labels and axis titles that it is given", (kind) => {
    const content = { categories: ["1", "2", "3"], series: [{ name: "S", values: [4.25, 2, 3] }], dataLabels: true };
    const xml = buildChartSpaceXml({ kind, ...content, catAxisTitle: "When", valAxisTitle: "Sum" });
    const titles = /pie|doughnut|radar/.test(kind) ? [] : ["When", "Sum"];
    expect(texts(drawXml(xml))).toEqual(expect.arrayContaining(["4.25", ...titles]));
  });

  it.each([
    ["line", 3],
    ["scatter", 3],
    ["radar", 0],
  ] as const)("leaves out the line of a %s series that has it switched off", (kind, markers) => {
    const node = drawXml(withSeriesStyle(kind, "<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>"));
    expect(node.polylines.filter(({ color }) => color === "#4472C4")).toEqual([]);
    expect(node.markers).toHaveLength(markers);
  });

  it("colours a series without a line by its markers", () => {
    const marker = `<c:marker><c:spPr>${solidFillXml("FF0000")}</c:spPr></c:marker>`;
    const node = drawXml(withSeriesStyle("scatter", `<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>${marker}`));
    expect(node.markers[0]!.color).toBe("#FF0000");
  });

  it.each([
    ["<a:noFill/>", "#00000000", "#404040"],
    [`<a:noFill/><a:ln>${solidFillXml("FF0000")}</a:ln>`, "#FF0000", "#FFFFFF"],
    ["<a:ln><a:noFill/></a:ln>", "#4472C4", "#FFFFFF"],
  ])("paints stacked bars with %s in %s", (style, color, labelColor) => {
    const node = drawXml(withSeriesStyle("barStacked", `<c:spPr>${style}</c:spPr>`));
    expect([node.bars[0]!.color, labelOf(node, "4.25").color]).toEqual([color, labelColor]);
  });
});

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
    { kind: "area", area3D: { rotX: 15, rotY: 20, gapDepthPct: 150, serAxLabels: false } },
  ])("states them as fractions in a percent stack of %o", (chart) => {
    const node = draw([[1], [3]], { ...chart, grouping: "percentStacked", valAxis: { min: 0.2, max: 1 } });
    const ticks = texts(node).filter((text) => text.endsWith("%"));
    expect([ticks[0], ticks.at(-1)]).toEqual(["20%", "100%"]);
  });
});

describe("columns, lines and areas", () => {
  it("centres clustered columns in their slots", () => {
    const node = draw([[10, 40, 100]], { plotLayout });
    expect(texts(node)).toEqual(["0", "20", "40", "60", "80", "100", "120", "A", "B", "C"]);
    const { x, y, w, h } = node.bars[1]!;
    expect([x, y + h, w, h]).toEqual(near(268, 360, 64, 320 / 3));
  });

  it.each([
    [100, 0],
    [0, 1],
    [-100, 2],
  ])("an overlap of %i sets neighbours %i widths apart", (overlapPct, widths) => {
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
    expect(texts(node).join(" ")).toBe("0 0.5 1 1.5 2 2.5 0 200 400 600 800 1,000 1,200 A B");
    expect(node.polylines[0]!.points).toContainEqual(expect.closeTo(360 - 320 / 1.2));
  });

  it("keeps the secondary axis's title clear of a legend on the right", () => {
    const line = { name: "Share", values: [5, 9], plotKind: "line", secondaryAxis: true } satisfies ChartSeriesModel;
    const node = draw([[1, 2], line], { legendPos: "r", valAxis2: { title: "T" } });
    expect(labelOf(node, "T").x).toBeLessThanOrEqual(node.swatches[0]!.x);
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
    ["tolerates", "a".repeat(65), [undefined]],
  ])("%s a wide category label", (_, text, rotations) => {
    const { labels } = draw([[1, 2]], { categories: [text, ""], valAxis: { hidden: true } });
    expect(labels.filter(({ text }) => text).map(({ rotationDeg }) => rotationDeg)).toEqual(rotations);
  });

  it("separates category groups, also on a reversed axis", () => {
    const categoryGroups = [
      { label: "X", start: 0 },
      { label: "Y", start: 3 },
    ];
    const node = draw([[1, 2, 3, 4]], { categoryGroups, catAxis: { reversed: true }, plotLayout });
    expect([node.axisLines[2]!.x1, labelOf(node, "X").x, labelOf(node, "Y").x]).toEqual(near(180, 357.5, 117.5));
  });

  it.each([
    [{ max: 100 }, 20],
    [{ max: 1e9, majorUnit: 2e9 }, 2],
  ])("puts minor gridlines between the major ticks of %o", (axis, count) => {
    expect(draw([[1]], { valAxis: { ...axis, minorGridAuto: true } }).gridLines).toHaveLength(count);
  });

  it.each([
    [{ x: 0.5, xMode: "edge" }, 300],
    [{ x: 0.99, xMode: "edge" }, 572],
    [{ x: -0.1, xMode: "factor" }, 488],
  ] as const)("places a legend with the layout %o", (legendLayout, x) => {
    const node = draw([{ name: "S", values: [1] }], { legendPos: "r", legendLayout, plotLayout });
    expect(node.swatches[0]!.x).toBeCloseTo(x);
  });

  it("draws a stock chart's ranges and boxes but not its lines", () => {
    const rows = [
      [2, 4, 3],
      [5, 5, 5],
      [1, 1, 1],
      [4, 2, 3],
    ].map((values) => ({ values, fromStock: true as const }));
    const node = draw(rows, { kind: "line", stock: { hiLowLines: true, upDownBars: true } });
    expect(node.polylines.map(({ fill }) => fill)).toEqual(["#FFFFFF", "#404040"]);
    expect(node.axisLines).toHaveLength(5);
  });
});

describe("pies", () => {
  it("gives slices to positive values only, in their points' colours", () => {
    const node = draw([[3, 0, -2, 5]], { kind: "pie", firstSliceAngDeg: 90, holePct: 95, legendPos: "b" });
    expect(node.wedges).toMatchObject([
      { startDeg: 0, sweepDeg: 135, color: "#4472C4" },
      { startDeg: 135, sweepDeg: 225, color: "#FFC000" },
    ]);
    expect(node.wedges![0]!.innerR / node.wedges![0]!.outerR).toBeCloseTo(0.9);
    expect(node.swatches).toHaveLength(4);
  });

  it("shrinks to make room for a slice that is pulled out", () => {
    const { outerR } = draw([[1, 1]], { kind: "pie" }).wedges![0]!;
    const [out, kept] = draw([{ values: [1, 1], pointExplosionPct: [25] }], { kind: "pie" }).wedges!;
    expect([out!.outerR, out!.cx - kept!.cx]).toEqual(near(outerR / 1.5, outerR / 3));
  });

  it("lets a point override its label", () => {
    const off = { on: false, pct: false, ser: false, cat: false, val: false };
    const dataLabelPoints = [
      { ...off, idx: 1 },
      { ...off, idx: 2, serIdx: 0, on: true, cat: true, val: true },
    ];
    expect(texts(draw([[1, 1, 1]], { kind: "pie", dataLabels: true, dataLabelsPct: true, dataLabelPoints }))).toEqual([
      "33%",
      "C, 1",
    ]);
  });

  it("splits the rim of a tilted pie where a slice begins in front", () => {
    const node = draw([[1]], { kind: "pie", pseudo3D: true, firstSliceAngDeg: 100 });
    expect(node.paths!.map(({ fill }) => fill)).toEqual(["#31528d", "#31528d", "#4472C4"]);
  });
});

describe("3D columns and areas", () => {
  const view = { rotX: 15, rotY: 20, gapDepthPct: 150, serAxLabels: true };
  const bar3D = { ...view, depthPct: 100, rAngAx: false };

  it("paints blocks from the back row to the front and leaves out flat ones", () => {
    const node = draw(
      [
        [1, 0],
        [2, undefined],
      ],
      { bar3D, pseudo3D: true },
    );
    expect(node.paths!.map(({ fill }) => fill)).toEqual([
      "#c26728",
      "#934e1e",
      "#ED7D31",
      "#385da1",
      "#2a477a",
      "#4472C4",
    ]);
    expect(node.bars).toEqual([]);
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

  it("turns category labels that would run into each other", () => {
    const categories = ["a".repeat(80), "b".repeat(80)];
    expect(labelOf(draw([[1, 2]], { bar3D, categories }), categories[0]!).rotationDeg).toBe(-45);
  });

  it("extrudes stacked columns after the title has moved them", () => {
    const { bars, paths } = draw([[1]], { bar3D, pseudo3D: true, grouping: "stacked", title: "T" });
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
});

describe("horizontal bars", () => {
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
});

describe("scatter and bubble charts", () => {
  it.each([
    ["lineMarker", 1, 2],
    ["marker", 0, 2],
    ["smooth", 1, 0],
  ])("the style %s has %i lines and %i markers", (scatterStyle, lines, markers) => {
    const node = draw([[1, undefined, 3]], { kind: "scatter", scatterStyle });
    expect([node.polylines.length, node.markers.length]).toEqual([lines, markers]);
  });

  it.each([
    [{}, 0.5],
    [{ bubbleSizeIsWidth: true }, 0.25],
  ] as const)("sizes bubbles with %o", (chart, ratio) => {
    const { markers, polylines } = draw([{ values: [1, 2, 3], bubbleSizes: [4, 1, 0] }], { kind: "scatter", ...chart });
    expect(markers.map(({ r }) => r / markers[0]!.r)).toEqual([1, ratio]);
    expect(polylines).toEqual([]);
  });
});

describe("funnels, sunbursts and radars", () => {
  it("centres a funnel's bars and keeps the row of a negative value", () => {
    const node = draw([[100, 60, -20]], { kind: "funnel" });
    const [full, part] = node.bars;
    expect([node.bars.length, part!.w / full!.w, part!.x + part!.w / 2]).toEqual(near(2, 0.6, full!.x + full!.w / 2));
    expect(texts(node)).toEqual(["A", "B", "C"]);
  });

  it("orders a sunburst's branches by size but colours them by first appearance", () => {
    const sunburst = {
      levels: [
        ["z", "y", "x"],
        ["B", "A", "A"],
      ],
      sizes: [2, 3, 5],
      pointColors: ["#00000000"],
    };
    const node = draw([[2, 3, 5]], { kind: "sunburst", sunburst });
    expect(node.wedges!.flatMap(({ startDeg, sweepDeg }) => [startDeg, sweepDeg])).toEqual(
      near(-90, 288, -90, 180, 90, 108, 198, 72),
    );
    expect(node.wedges!.map(({ color }) => color)).toEqual(["#ED7D31", "#ED7D31", "#ED7D31", "#4472C4"]);
    expect(texts(node)).toEqual(["A", "x", "y", "B"]);
  });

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
});
