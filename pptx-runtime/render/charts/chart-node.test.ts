import { describe, expect, it } from "vitest";
import { buildChartSpaceXml, type ChartModel, NEW_CHART_KINDS } from "../../file/index.ts";
import { solidFillXml } from "../../testing/index.ts";
import { BOX, draw, drawXml, labelOf, near, plotLayout, type Rows, texts, tryDraw } from "./testing/draw-chart.ts";

/** A new chart with one labelled series. `style` replaces the series' own style. */
function withSeriesStyle(kind: (typeof NEW_CHART_KINDS)[number], style: string): string {
  const series = [{ name: "S", values: [4.25, 2, 3] }];
  return buildChartSpaceXml({ kind, categories: ["1", "2", "3"], series, dataLabels: true, legendPos: "none" }).replace(
    /(<c:ser>.*?<\/c:tx>)(?:<c:spPr>.*?<\/c:spPr>)?/,
    (_, head) => head + style,
  );
}

it.each(NEW_CHART_KINDS)("a new %s chart is drawn inside its box with its title and legend", (kind) => {
  const series = [
    { name: "North", values: [4, 2, 3] },
    { name: "South", values: [1, 5, 2] },
  ];
  const xml = buildChartSpaceXml({
    kind,
    categories: ["Q1", "Q2", "Q3"],
    series,
    title: "Sales",
    legendPos: "r",
    gridlines: true,
  });
  const node = drawXml(xml);
  expect(node.polylines.filter(({ widthPx }) => !(widthPx > 0))).toEqual([]);
  expect(texts(node)).toEqual(expect.arrayContaining(["Sales", /pie|doughnut/.test(kind) ? "Q3" : "South"]));
  expect([...node.bars, ...node.polylines, ...node.markers, ...(node.wedges ?? []), ...(node.paths ?? [])]).not.toEqual(
    [],
  );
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
  const node = draw([[1]], {
    kind: "pie",
    pseudo3D: true,
    title: `${"a".repeat(60)} ${"b".repeat(60)}`,
    defaultTextPt: 10,
  });
  expect(node.labels.flatMap(({ x, y }) => [x, y])).toEqual(near(120, 3.6, 120, 20.4));
  expect(node.labels[0]).toMatchObject({ fontSizePx: 12, bold: true, color: "#000000" });
  expect(node.paths!.map(({ dy }) => dy)).toEqual(near(37.2, 37.2));
  expect(node.box).toEqual(BOX);
});

it("wraps a Chinese title between characters, but not before a comma", () => {
  const node = draw([[1]], { kind: "pie", title: `${"中".repeat(97)}，2024年`, defaultTextPt: 10 });
  expect(texts(node)).toEqual(expect.arrayContaining(["中".repeat(96), "中，2024年"]));
});

it("draws each line of a title", () => {
  const node = draw([[1]], { kind: "pie", title: "Q1Up", titleLines: ["Q1", "Up"] });
  expect(texts(node)).toEqual(expect.arrayContaining(["Q1", "Up"]));
});

const themeFonts = {
  majorFont: "Georgia",
  majorEaFont: "SimHei",
  minorFont: "Times",
  minorScriptFonts: { sc: "SimSun", tc: "PMingLiU", ja: "MS Mincho" },
};

it.each([{ titleOverlay: true }, { plotLayout }] as const)("floats the title with %o", (chart) => {
  expect(draw([[1, 2]], { ...chart, title: "T" }).bars).toEqual(draw([[1, 2]], chart).bars);
});

it.each([
  [{ defaultTextEaFont: "SimHei" }, ["Calibri", "SimHei", "SimHei"]],
  [{ themeFonts }, ["Times", "SimSun", "MS Mincho"]],
  [{ themeFonts, defaultTextFont: "Arial" }, ["Arial", "Arial", "Arial"]],
  [{ themeFonts, defaultTextThemeFonts: { font: "+mj-lt" } }, ["Georgia", "SimHei", "SimHei"]],
  [{ themeFonts, defaultTextScript: "tc" }, ["Times", "PMingLiU", "PMingLiU"]],
] as const)("picks each label's font by its script with %o", (chart, families) => {
  const categories = ["East", "东部", "ひがし"];
  const node = draw([[1, 2, 3]], { categories, ...chart });
  expect(categories.map((text) => labelOf(node, text).fontFamily)).toEqual(families);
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

it("labels each series, and each point, in its own look", () => {
  const labels = (format: string, size: number, more = "") =>
    `<c:dLbls>${more}<c:numFmt formatCode="${format}" sourceLinked="0"/><c:txPr><a:p><a:pPr><a:defRPr sz="${size}"/></a:pPr></a:p></c:txPr><c:showVal val="1"/></c:dLbls>`;
  const run = `<a:r><a:rPr b="1">${solidFillXml("FF0000")}</a:rPr><a:t>Best</a:t></a:r>`;
  const best = `<c:dLbl><c:idx val="2"/><c:tx><c:rich><a:p>${run}</a:p></c:rich></c:tx><c:showVal val="1"/></c:dLbl>`;
  const series = (looks: string, values: readonly number[]) => {
    const points = values.map((value, idx) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`).join("");
    return `<c:ser>${looks}<c:val><c:numRef><c:numCache>${points}</c:numCache></c:numRef></c:val></c:ser>`;
  };
  const bars = `<c:barChart>${series(labels("0%", 900), [0.5, 0.25, 0.3])}</c:barChart>`;
  const line = `<c:lineChart>${series(labels("General", 1400, best), [121, 90, 150])}</c:lineChart>`;
  const xml = `<c:chartSpace><c:chart><c:plotArea>${bars}${line}</c:plotArea></c:chart></c:chartSpace>`;
  const { labels: drawn } = drawXml(xml);
  const looks = ["50%", "121", "Best"].map((wanted) => drawn.find(({ text }) => text === wanted));
  expect(looks).toMatchObject([
    { fontSizePx: 9 },
    { fontSizePx: 14 },
    { fontSizePx: 14, bold: true, color: "#FF0000" },
  ]);
});

it.each([
  ["line", 3],
  ["scatter", 3],
  ["radar", 0],
] as const)("leaves out the line of a %s series that has it switched off", (kind, markers) => {
  const node = drawXml(withSeriesStyle(kind, "<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>"));
  const drawn = node.polylines.filter(({ color }) => color === "#4472C4");
  // All markers are diamonds, which have four points.
  expect(drawn.map(({ points, fill }) => [points.length, fill])).toEqual(Array(markers).fill([8, "#4472C4"]));
});

it("the marks of a series have their own outline", () => {
  const look = `<c:symbol val="circle"/><c:spPr>${solidFillXml("FFFFFF")}<a:ln w="19050">${solidFillXml("FF0000")}</a:ln></c:spPr>`;
  const node = drawXml(withSeriesStyle("line", `<c:marker>${look}</c:marker>`));
  expect(node.markers[0]).toMatchObject({ color: "#FFFFFF", outline: { color: "#FF0000", widthPx: 1.5 } });
});

it("colours a series without a line by its markers", () => {
  const marker = `<c:marker><c:spPr>${solidFillXml("FF0000")}</c:spPr></c:marker>`;
  const node = drawXml(withSeriesStyle("scatter", `<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>${marker}`));
  expect(node.polylines.at(-1)!.fill).toBe("#FF0000");
});

it.each([
  ["<a:noFill/>", "#00000000", undefined],
  [`<a:noFill/><a:ln>${solidFillXml("FF0000")}</a:ln>`, "#00000000", "#FF0000"],
  ["<a:ln><a:noFill/></a:ln>", "#4472C4", undefined],
])("paints stacked bars with %s in %s, and their outline in %s", (style, color, outline) => {
  const node = drawXml(withSeriesStyle("barStacked", `<c:spPr>${style}</c:spPr>`));
  expect([node.bars[0]!.color, node.bars[0]!.outline?.color]).toEqual([color, outline]);
});

it.each(["area", "line", "scatter", "radar"] as const)("dashes the line of %s series, also in the legend", (kind) => {
  const line = `<a:ln w="38100">${solidFillXml("FF0000")}<a:prstDash val="dash"/></a:ln>`;
  const look = `<c:spPr><a:noFill/>${line}</c:spPr>${kind === "area" ? "" : '<c:marker><c:symbol val="none"/></c:marker>'}`;
  const legend = '<c:legend><c:legendPos val="b"/></c:legend>';
  const node = drawXml(withSeriesStyle(kind, look).replace("<c:plotVisOnly", `${legend}$&`));
  const drawn = node.polylines.filter(({ color }) => color === "#FF0000");
  expect(drawn.map(({ widthPx, dash }) => [widthPx, dash])).toEqual(Array(2).fill([3, [12, 9]]));
});

it("a line with a gradient is drawn in the colour of its middle", () => {
  const stops = ["FF0000", "00FF00", "0000FF"].map((hex, at) => {
    return `<a:gs pos="${at * 50000}">${solidFillXml(hex).replace(/<\/?a:solidFill>/g, "")}</a:gs>`;
  });
  const line = `<a:ln><a:gradFill><a:gsLst>${stops.join("")}</a:gsLst></a:gradFill></a:ln>`;
  expect(drawXml(withSeriesStyle("line", `<c:spPr>${line}</c:spPr>`)).polylines[0]!.color).toBe("#00FF00");
});

it("the title and the legend have their own backgrounds", () => {
  const series = [{ name: "North", values: [1, 2] }];
  const xml = buildChartSpaceXml({ kind: "bar", categories: ["1", "2"], series, title: "Sales", legendPos: "r" });
  const ground = `<c:spPr>${solidFillXml("112233")}</c:spPr>`;
  const node = drawXml(xml.replaceAll(/<c:overlay val="0"\/>/g, `$&${ground}`));
  const [legend, key, title] = node.swatches;
  expect([legend!.color, key!.color, title!.color]).toEqual(["#112233", "#4472C4", "#112233"]);
  for (const [box, text] of [
    [legend!, labelOf(node, "North")],
    [title!, labelOf(node, "Sales")],
  ] as const) {
    expect([box.x < text.x, text.x < box.x + box.w, box.y < text.y, text.y < box.y + box.h]).not.toContain(false);
  }
});

it.each(["bar", "area", "pie"] as const)(
  "fills a %s series with its gradient, but not a point of another colour",
  (kind) => {
    const stops = [
      { pos: 0, color: "#FF0000" },
      { pos: 1, color: "#0000FF" },
    ];
    const fill = { type: "gradient", stops } as const;
    const series = { values: [1, 2], fill, color: "#0000FF", pointColors: [undefined, "#00FF00"] };
    const node = draw([series], { kind, legendPos: "r" });
    const fills = [...node.bars, ...(node.wedges ?? [])].map((mark) => mark.fill?.kind);
    expect(fills).toEqual(kind === "area" ? [] : ["gradient", undefined]);
    expect(node.polylines.map(({ areaFill }) => areaFill?.kind)).toEqual(kind === "area" ? ["gradient"] : []);
    expect(node.swatches[0]?.fill).toMatchObject({ kind: "gradient", stops });
  },
);

describe("plots over each other", () => {
  const cells = (name: string, values: readonly number[]) =>
    `<c:${name}><c:numLit>${values.map((value, idx) => `<c:pt idx="${idx}"><c:v>${value}</c:v></c:pt>`).join("")}</c:numLit></c:${name}>`;
  const axis = (id: number, side: string, more = "") =>
    `<c:valAx><c:axId val="${id}"/><c:scaling><c:max val="10"/><c:min val="0"/></c:scaling><c:axPos val="${side}"/>${more}</c:valAx>`;
  const ids = (...all: number[]) => all.map((id) => `<c:axId val="${id}"/>`).join("");
  const chart = (plots: string) =>
    drawXml(`<c:chartSpace><c:chart><c:plotArea>${plots}</c:plotArea></c:chart></c:chartSpace>`);

  it("keeps the ring of a gauge below its needle, each with its own settings", () => {
    const pie = (name: string, values: readonly number[], more: string) =>
      `<c:${name}><c:ser>${cells("val", values)}</c:ser>${more}</c:${name}>`;
    const ring = pie("doughnutChart", [1, 1], '<c:firstSliceAng val="270"/><c:holeSize val="60"/>');
    const { wedges } = chart(ring + pie("pieChart", [3, 1], '<c:firstSliceAng val="90"/>'));
    expect(wedges!.map(({ innerR, outerR, startDeg }) => [innerR / outerR, startDeg])).toEqual([
      near(0.6, 180),
      near(0.6, 360),
      near(0, 0),
      near(0, 270),
    ]);
  });

  it.each([
    ["its own axes", axis(3, "t") + axis(4, "r"), ids(3, 4), 0.5, 0.25],
    [
      "those of the columns where its own are deleted",
      axis(3, "t", '<c:delete val="1"/>') + axis(4, "r"),
      ids(3, 4),
      7 / 8,
      0.25,
    ],
    ["those that it shares", "", ids(1, 2), 7 / 8, 0.25],
  ])("places a scatter point over columns by %s", (_, axes, own, across, down) => {
    const columns = `<c:barChart><c:ser>${cells("val", [4, 2, 9, 1])}</c:ser>${ids(1, 2)}</c:barChart>`;
    const point = `<c:marker><c:symbol val="circle"/></c:marker>${cells("xVal", [across === 0.5 ? 5 : 4])}${cells("yVal", [7.5])}`;
    const scatter = `<c:scatterChart><c:ser><c:idx val="1"/>${point}</c:ser>${own}</c:scatterChart>`;
    const layout = `<c:layout><c:manualLayout><c:layoutTarget val="inner"/><c:x val="0.1"/><c:y val="0.1"/><c:w val="0.8"/><c:h val="0.8"/></c:manualLayout></c:layout>`;
    const { markers, bars } = chart(
      `${layout}${columns}${scatter}<c:catAx><c:axId val="1"/></c:catAx>${axis(2, "l")}${axes}`,
    );
    expect(bars).toHaveLength(4);
    expect([markers[0]!.x, markers[0]!.y]).toEqual(near(60 + 480 * across, 40 + 320 * down));
  });
});

it("gives single points of a line marks, strokes and labels of their own", () => {
  const look = { pct: false, ser: false, cat: false, val: true };
  const series = {
    values: [1, 2, 3, 4],
    color: "#0000FF",
    marker: false,
    pointMarkers: [undefined, { marker: true, markerColor: "#00FF00" }],
    pointStrokes: [undefined, undefined, { dash: "dash" }, { dash: "dash" }],
  };
  const dataLabelPoints = [{ ...look, idx: 1, on: true, fill: "#FF0000" }];
  const { polylines, markers, labels } = draw([series], { kind: "line", dataLabelPoints, valAxis: { hidden: true } });
  expect(markers.map(({ color }) => color)).toEqual(["#00FF00"]);
  const [box, solid, dashed] = polylines;
  expect([box!.fill, solid!.dash, solid!.points.length, dashed!.points.length]).toEqual(["#FF0000", undefined, 4, 6]);
  expect(dashed!.dash).toBeDefined();
  const label = labels.find(({ text }) => text === "2")!;
  expect(box!.points[0]).toBeLessThan(label.x);
});

it("paints bars below zero as their series says", () => {
  const { bars } = draw([
    { values: [1, -1, -2], negativeColor: "#FF0000", pointColors: [undefined, undefined, "#00FF00"] },
  ]);
  expect(bars.map(({ color }) => color)).toEqual(["#4472C4", "#FF0000", "#00FF00"]);
});

describe("each text of a chart has its own format", () => {
  const set = (name: string, val: string | number) => `<c:${name} val="${val}"/>`;
  /** The format of a text, by which it is recognised. */
  const look = (size: number) =>
    `<c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr sz="${size}00" b="${size % 2}" i="${(size + 1) % 2}">${solidFillXml(`0000${size}`)}<a:latin typeface="L${size}"/><a:ea typeface="E${size}"/></a:defRPr></a:pPr></a:p></c:txPr>`;
  const rich = (text: string) => `<c:tx><c:rich><a:p><a:r><a:t>${text}</a:t></a:r></a:p></c:rich></c:tx>`;
  const cached = (name: string, texts: readonly (string | number)[], kind = "str") =>
    `<c:${name}><c:${kind}Ref><c:${kind}Cache>${texts.map((text, at) => `<c:pt idx="${at}"><c:v>${text}</c:v></c:pt>`).join("")}</c:${kind}Cache></c:${kind}Ref></c:${name}>`;
  const series = (idx: number, name: string, values: readonly number[], rest = "") =>
    `<c:ser>${set("idx", idx)}${cached("tx", [name])}${rest}${cached("cat", ["East", "西部"])}${cached("val", values, "num")}</c:ser>`;
  const trend = `<c:trendline><c:name>Trend</c:name>${set("trendlineType", "linear")}${set("dispEq", 1)}<c:trendlineLbl>${rich("Rising")}${look(21)}</c:trendlineLbl></c:trendline>`;
  const labels = `<c:dLbls><c:dLbl>${set("idx", 1)}${look(22)}${set("showVal", 1)}</c:dLbl>${look(23)}${set("showVal", 1)}</c:dLbls>`;
  const units = `<c:dispUnits>${set("builtInUnit", "hundreds")}<c:dispUnitsLbl>${rich("Units")}${look(24)}</c:dispUnitsLbl></c:dispUnits>`;
  const axis = (kind: string, id: number, side: string, title: string, size: number, rest = "") =>
    `<c:${kind}>${set("axId", id)}${set("axPos", side)}<c:title>${rich(title)}${look(size)}</c:title>${look(size + 1)}${rest}</c:${kind}>`;
  const bars = `<c:barChart>${series(0, "Plan", [700, 900], trend + labels)}${set("axId", 1)}${set("axId", 2)}</c:barChart>`;
  const line = `<c:lineChart>${series(1, "实际", [5, 7])}${set("axId", 3)}${set("axId", 4)}</c:lineChart>`;
  const legend = `<c:legend>${set("legendPos", "b")}<c:legendEntry>${set("idx", 1)}${look(25)}</c:legendEntry>${look(26)}</c:legend>`;
  const chart = (plot: string) =>
    `<c:chartSpace><c:chart><c:title>${rich("标题")}${look(27)}</c:title><c:plotArea>${bars}${plot}</c:plotArea>${legend}</c:chart>${look(99).replace('i="0"', 'i="1"')}</c:chartSpace>`;
  const axes = [
    axis("catAx", 1, "b", "Regions", 31),
    axis("valAx", 2, "l", "Sum", 33, `<c:scaling>${set("max", 8000)}</c:scaling>${units}`),
    axis("valAx", 4, "r", "Other", 35, `<c:scaling>${set("max", 61)}</c:scaling>${set("majorUnit", 55)}`),
  ].join("");

  it.each([
    ["标题", 27],
    ["Regions", 31],
    ["East", 32],
    ["西部", 32],
    ["Sum", 33],
    ["80", 34],
    ["Units", 24],
    ["Other", 35],
    ["55", 36],
    ["Plan", 26],
    ["实际", 25],
    ["7", 23],
    ["9", 22],
    ["Rising", 21],
    ["700", 37, `<c:dTable>${look(37)}</c:dTable>`],
  ])("%s", (text, size, table = "") => {
    const fontFamily = `${/[一-龥]/.test(text) ? "E" : "L"}${size}`;
    expect(labelOf(drawXml(chart(line + axes + table)), text)).toMatchObject({
      fontFamily,
      fontSizePx: size,
      bold: size % 2 === 1,
      italic: size % 2 === 0,
      color: `#0000${size}`,
    });
  });
});
