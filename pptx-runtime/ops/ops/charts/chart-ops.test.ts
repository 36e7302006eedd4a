import { describe, expect, it } from "vitest";
import { DRAWING_NS, RELATIONSHIP_NS, relsPathFor } from "../../../../ooxml/index.ts";
import type { ChartElement, OpenedPptx } from "../../../file/index.ts";
import { groupXml, shapeXml, solidFillXml, THEME_COLORS, unzipParts, zipParts } from "../../../testing/index.ts";
import { expandMarks } from "../../portable.ts";
import { applyOps, batchRefusal } from "../../testing/apply-ops.ts";

const [SLIDE, CHART] = ["ppt/slides/slide1.xml", "ppt/charts/chart1.xml"];
const series = ["One", "Two"].map((name) => ({ name, values: [1, 2, 3] }));
const offset = { x: 0, y: 0, cx: 300, cy: 200 };
const newChart = { op: "addChart", target: { slide: 0 }, kind: "bar", categories: ["a", "b", "c"], series, offset };
/** The shape id that the chart gets on the `COLORED` slide. */
const target = { slide: 0, el: "e_6" };

const painted = ["7F7F7F", "1F77B4", "C00000", "C00000"];
const COLORED = painted.map((rgb, index) => shapeXml({ id: index + 2, properties: solidFillXml(rgb) }));
const background = (rgb: string) => `<p:bg><p:bgPr>${solidFillXml(rgb)}<a:effectLst/></p:bgPr></p:bg>`;
const deck = (rgb = "FFFFFF", shapes = COLORED) => ({ slides: [{ shapes, background: background(rgb) }, ""] });

function chartIn({ deck: { slides } }: OpenedPptx): ChartElement {
  return slides[0]?.elements.flatMap((one) => (one.type === "group" ? one.children : one)).at(-1) as ChartElement;
}

const chartAfter = async (...args: Parameters<typeof applyOps>) => chartIn((await applyOps(...args)).reopened).chart;
const seriesColors = ({ series }: ChartElement["chart"]) => series.map(({ color }) => color);

/** A deck with a chart, in which one part is then rewritten. */
async function chartDeck(path: string, rewrite: (xml: string) => string, fields = {}, rgb?: string) {
  const parts = unzipParts((await applyOps(deck(rgb), { ...newChart, title: "Old", ...fields })).saved);
  return zipParts({ ...Object.fromEntries(parts), [path]: rewrite(Buffer.from(parts.get(path)!).toString()) });
}

const colorless = (xml: string) => xml.replace(/<c:(dPt|spPr|txPr)>.*?<\/c:\1>/gs, "");

it.each([
  [[], 8, "4472C4 ED7D31 A5A5A5 FFC000 5B9BD5 70AD47 6D91D1 3960A5"],
  [["#4472C4"], 12, "4472C4 6D91D1 3960A5 96B0DE 2E4E85 BFCFEB 233B66 DAE3F3 182947 0E1727 4472C4 6D91D1"],
  [["c00000", "#C00000", "nope", "#7F7F7F"], 5.9, "C00000 7F7F7F CE3838 A10000 DC7070"],
  [[], -3, ""],
  [[], Number.NaN, ""],
])("expandMarks stretches %j to %d", (palette, count, expected) => {
  expect(expandMarks(palette, count).join(" ").replaceAll("#", "")).toBe(expected);
});

describe("addChart", () => {
  it("takes the slide's most used colours, greys aside, else the theme's accents", async () => {
    expect(seriesColors(await chartAfter(deck(), newChart))).toEqual(["#C00000", "#1F77B4"]);
    const accents = [THEME_COLORS.accent1, THEME_COLORS.accent2].map((rgb) => `#${rgb}`);
    expect(seriesColors(await chartAfter(deck("FFFFFF", []), newChart))).toEqual(accents);
    const plain = `<a:p><a:r><a:rPr>${solidFillXml(THEME_COLORS.dk2)}</a:rPr><a:t>Plain</a:t></a:r></a:p>`;
    const titled = deck("FFFFFF", [shapeXml({ id: 2, paragraphs: plain })]);
    expect(seriesColors(await chartAfter(titled, newChart))).toEqual(accents);
    expect(seriesColors(await chartAfter(deck("B00000"), newChart))).not.toContain("#C00000");
  });

  it("writes text that can be read on a slide, and an edit keeps its size", async () => {
    const large = { ...newChart, offset: { x: 0, y: 0, cx: 6_000_000, cy: 4_000_000 } };
    expect((await chartAfter(deck(), newChart)).defaultTextPt).toBe(12);
    const edit = { op: "setChart", target, patch: { title: "New" } };
    expect((await chartAfter(deck(), large, edit)).defaultTextPt).toBe(14);
  });

  it("colours a pie by category, unless the op names colours", async () => {
    const pie = await chartAfter(deck(), { ...newChart, kind: "pie" });
    expect(pie.series[0]?.pointColors).toEqual(["#C00000", "#1F77B4", "#CE3838"]);
    const named = await chartAfter(deck(), { ...newChart, seriesColors: ["#00FF00", null] });
    expect(seriesColors(named)).toEqual(["#00FF00", expect.not.stringMatching("1F77B4")]);
  });

  it.each([
    ["9E9E9E", undefined, "#E6E6E6"],
    ["A0A0A0", undefined, undefined],
    ["000000", "1f3864", "#1F3864"],
  ])("on %s with text colour %s writes %s", async (rgb, textColor, expected) => {
    expect((await chartAfter(deck(rgb), { ...newChart, textColor })).defaultTextColor).toBe(expected);
  });

  it("a new chart has value labels by default", async () => {
    expect(await chartAfter(deck(), { ...newChart, barDir: "bar" })).toMatchObject({ dataLabels: true, barDir: "bar" });
    expect((await chartAfter(deck(), { ...newChart, dataLabels: false })).dataLabels).toBeFalsy();
  });

  it("a line's labels are below it if they would otherwise overlap those of the columns, also after a change of kind", async () => {
    const grown = [
      { name: "Sales", values: [1200, 1380, 1510] },
      { name: "Growth", values: [0.12, 0.17, 0.09] },
    ];
    const combination = { ...newChart, kind: "comboBarLine", series: grown };
    const below = [expect.objectContaining({ idx: 0, place: "b" })];
    expect((await chartAfter(deck(), combination)).dataLabelPoints).toEqual(below);
    const change = { op: "setChart", target, patch: { kind: "comboBarLine" } };
    expect((await chartAfter(deck(), { ...combination, kind: "bar" }, change)).dataLabelPoints).toEqual(below);
  });

  it("the labels in the valleys of a steep line are below it, and all others above", async () => {
    const categories = ["a", "b", "c", "d", "e", "f"];
    const line = (values: number[]) => ({ ...newChart, kind: "line", categories, series: [{ name: "Sales", values }] });
    const { dataLabelPoints } = await chartAfter(deck(), line([90, 10, 95, 92, 90, 5]));
    expect(dataLabelPoints?.map(({ idx, place }) => [idx, place])).toEqual([
      [1, "b"],
      [5, "b"],
    ]);
    expect((await chartAfter(deck(), line([50, 55, 60, 62, 66, 70]))).dataLabelPoints).toBeUndefined();
  });

  it("if two lines are close, the labels of the lower one are below it", async () => {
    const close = [
      { name: "Received", values: [1260, 1410, 1000] },
      { name: "Done", values: [1190, 1372, 1040] },
    ];
    const { dataLabelPoints } = await chartAfter(deck(), { ...newChart, kind: "line", series: close });
    expect(dataLabelPoints?.map(({ serIdx, idx }) => [serIdx, idx])).toEqual([
      [0, 2],
      [1, 0],
      [1, 1],
    ]);
  });
});

describe("setChart", () => {
  const setChart = (patch: unknown) => ({ op: "setChart", target, patch });

  it("switches labels on in colours that can be read on stacked columns, and of a series that joins them", async () => {
    const stacked = { ...newChart, kind: "barStacked", seriesColors: ["#14213D", "#FCA311"], textColor: "#404040" };
    const colorsOf = ({ series }: ChartElement["chart"]) => series.map(({ labelLook }) => labelLook?.color);
    const unlabelled = { ...stacked, dataLabels: false };
    expect(colorsOf(await chartAfter(deck(), unlabelled, setChart({ dataLabels: true })))).toEqual([
      "#FFFFFF",
      undefined,
    ]);
    const third = [...series, { name: "Three", values: [1, 2, 3] }];
    const [, , added] = colorsOf(
      await chartAfter(deck(), stacked, setChart({ series: third, colorScheme: ["#14213D", "#FCA311", "#101010"] })),
    );
    expect(added).toBe("#FFFFFF");
  });

  it("switches labels on as new charts have them: a pie's shares as percentages, and those of lines above", async () => {
    const off = { ...newChart, dataLabels: false };
    const shares = [{ name: "Share", values: [58, 30, 12] }];
    const pie = await chartAfter(deck(), { ...off, kind: "pie", series: shares }, setChart({ dataLabels: true }));
    expect(pie.series[0]?.labelLook).toMatchObject({ pct: true, val: false });
    const line = await chartAfter(deck(), { ...off, kind: "line", series: shares }, setChart({ dataLabels: true }));
    expect(line.series[0]?.labelLook?.place).toBe("t");
  });

  it.each([
    ["none", ""],
    ["hidden ones", '<c:dLbls><c:dLblPos val="outEnd"/><c:showVal val="0"/></c:dLbls>'],
  ])("writes new labels and axis titles in the size of the axes, where the chart had %s", async (_, labels) => {
    const letters = '<c:txPr><a:bodyPr rot="-2700000"/><a:p><a:pPr><a:defRPr sz="1600"/></a:pPr></a:p></c:txPr>';
    const invisible = letters.replace("1600", "0");
    const written = (xml: string) =>
      xml.replace("<c:gapWidth", `${labels}$&`).replaceAll("<c:crossAx", `${letters}$&`).replace(letters, invisible);
    const bytes = await chartDeck(CHART, written, { dataLabels: false });
    const { reopened } = await applyOps(bytes, setChart({ dataLabels: true, valAxisTitle: "Pages" }));
    const { chart } = chartIn(reopened);
    expect(chart).toMatchObject({ dataLabels: true, dataLabelPt: 16, valAxis: { title: "Pages", titleSizePt: 16 } });
    const [shown = ""] = /<c:dLbls>.*?<\/c:dLbls>/s.exec(reopened.archive.readText(CHART) ?? "") ?? [];
    expect(shown).toMatch(/^<c:dLbls><c:txPr><a:bodyPr\/>.*<\/c:txPr>(<c:dLblPos val="outEnd"\/>)?<c:showLegendKey/);
  });

  it("moves the labels of columns to their foot once the line of a combined chart crosses them", async () => {
    const combined = (last: number) => [
      { name: "Cost", values: [4100, 4700, 5700] },
      { name: "Share", values: [0.06, 0.07, last] },
    ];
    const combination = { ...newChart, kind: "comboBarLine", seriesColors: ["#14213D", "#FCA311"] };
    const placeAfter = async (...changes: object[]) =>
      (await chartAfter(deck(), { ...combination, series: combined(0.06) }, ...changes)).series[0]?.labelLook;
    expect((await placeAfter())?.place).not.toBe("inBase");
    expect(await placeAfter(setChart({ series: combined(0.17) }))).toMatchObject({ place: "inBase", color: "#FFFFFF" });
  });

  it("labels on marks with new colours stay readable, and labels beside marks don't change", async () => {
    const white = { ...newChart, textColor: "#FFFFFF", seriesColors: ["#14213D", "#6B2FA0"] };
    const recolored = setChart({ colorScheme: ["#14213D", "#FFD166"] });
    const labelsOf = ({ series }: ChartElement["chart"]) => series.map(({ labelLook }) => labelLook?.color);
    const stacked = await chartAfter(deck("101010"), { ...white, kind: "barStacked" }, recolored);
    expect(labelsOf(stacked)).toEqual([undefined, "#000000"]);
    expect(labelsOf(await chartAfter(deck("101010"), white, recolored))).toEqual([undefined, undefined]);
    const pie = { ...white, kind: "pie", series: series.slice(0, 1), pointColors: [["#14213D", "#14213D", "#14213D"]] };
    const { dataLabelPoints } = await chartAfter(
      deck("101010"),
      pie,
      setChart({ colorScheme: ["#FFD166", "#14213D"] }),
    );
    expect(dataLabelPoints?.map(({ idx, color }) => [idx, color])).toEqual([
      [0, "#000000"],
      [2, "#000000"],
    ]);
  });

  it("a line's labels get the line's colour as their background if they are in front of columns, also after it has changed", async () => {
    const combined = { ...newChart, kind: "comboBarLine", seriesColors: ["#14213D", "#FCA311"] };
    const low = [series[0], { name: "Two", values: [3, 1, 2] }];
    const looksOf = async (...changes: object[]) =>
      (await chartAfter(deck(), { ...combined, series: low }, ...changes)).series[1]?.labelLook;
    expect(await looksOf()).toMatchObject({ fill: "#FCA311" });
    expect(await looksOf(setChart({ colorScheme: ["#14213D", "#6B2FA0"] }))).toMatchObject({
      fill: "#6B2FA0",
      color: "#FFFFFF",
    });
    expect(await looksOf(setChart({ kind: "bar" }))).not.toHaveProperty("fill");
  });

  it("keeps references to the theme in another kind of chart", async () => {
    const inTheme = (xml: string) => xml.replace('<a:srgbClr val="111111"/>', '<a:schemeClr val="accent2"/>');
    const bytes = await chartDeck(CHART, inTheme, { seriesColors: ["#111111", `#${THEME_COLORS.accent3}`] });
    const { reopened } = await applyOps(bytes, setChart({ kind: "barStacked" }));
    const fills = reopened.archive.readText(CHART)?.match(/(?<=<c:spPr><a:solidFill>)<a:\w+ val="\w+"/g);
    expect(fills).toEqual(['<a:schemeClr val="accent2"', `<a:srgbClr val="${THEME_COLORS.accent3}"`]);
  });

  it("an edited chart from another program keeps its colours, and its new id is reported", async () => {
    const imported = await chartDeck(SLIDE, (xml) => xml.replace("vontra-chart", "Sales"), {
      seriesColors: ["#00FF00", "#0000FF"],
    });
    const { opened, result } = await applyOps(imported, setChart({ title: "New" }));
    expect(chartIn(opened)).toMatchObject({ descr: "Sales", chart: { title: "New" } });
    expect(seriesColors(chartIn(opened).chart)).toEqual(["#00FF00", "#0000FF"]);
    expect(result[0]?.after).toEqual({ elementId: chartIn(opened).id });
  });

  it("a chart keeps its formats with other numbers and a second series, even if its categories are stored as a level", async () => {
    const level = (xml: string) =>
      xml.replace(
        /<c:cat><c:strRef>(<c:f>.*?<\/c:f>)<c:strCache>(<c:ptCount[^>]*>)(.*?)<\/c:strCache><\/c:strRef>/g,
        "<c:cat><c:multiLvlStrRef>$1<c:multiLvlStrCache>$2<c:lvl>$3</c:lvl></c:multiLvlStrCache></c:multiLvlStrRef>",
      );
    const received = (xml: string) => level(xml).replace('plotVisOnly val="1"', 'plotVisOnly val="0"');
    const bytes = await chartDeck(CHART, received, { series: series.slice(0, 1) });
    const added = [...series.slice(0, 1), { name: "New", values: [7, 8, 9, 10] }];
    const { saved, reopened } = await applyOps(bytes, setChart({ categories: ["a", "b", "c", "d"], series: added }));
    const xml = Buffer.from(unzipParts(saved).get(CHART)!).toString();
    expect(xml).toContain('plotVisOnly val="0"');
    expect(xml.match(/<c:multiLvlStrCache><c:ptCount val="4"\/><c:lvl><c:pt idx="0">/g)).toHaveLength(2);
    const { chart } = chartIn(reopened);
    expect(chart).toMatchObject({ categories: ["a", "b", "c", "d"], legendPos: "b" });
    expect(chart.series.map(({ values }) => values.length)).toEqual([4, 4]);
  });

  it("a plot area with a fixed position gets smaller for the legend of a second series", async () => {
    const sides = Object.entries({ x: 0.07, y: 0.15, w: 0.9, h: 0.8 }).map(
      ([side, val]) => `<c:${side} val="${val}"/>`,
    );
    const layout = `<c:layout><c:manualLayout><c:layoutTarget val="inner"/>${sides.join("")}</c:manualLayout></c:layout>`;
    const single = { series: series.slice(0, 1), legendPos: "none" };
    const bytes = await chartDeck(CHART, (xml) => xml.replace("<c:layout/>", layout), single);
    const added = [...series.slice(0, 1), { name: "New", values: [7, 8, 9] }];
    const { reopened } = await applyOps(bytes, setChart({ series: added }));
    const { legendPos, plotLayout } = chartIn(reopened).chart;
    expect([legendPos, plotLayout]).toMatchObject(["b", { x: 0.07, y: 0.15, w: 0.9, h: expect.closeTo(0.71) }]);
  });

  it("new series get the other colours of a single series' points, and the text colour of the chart", async () => {
    const bars = { series: series.slice(0, 1), pointColors: [["#8B1E3F", "#C9A227", "#C9A227"]] };
    const looks = { seriesColors: ["#8B1E3F"], legendPos: "none" };
    const letters = `<c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr>${solidFillXml("123456")}</a:defRPr></a:pPr></a:p></c:txPr>`;
    const added = [...series.slice(0, 1), { name: "New", values: [7, 8, 9] }];
    const bytes = await chartDeck(CHART, (xml) => xml.replace("<c:crossAx", `${letters}$&`), { ...bars, ...looks });
    const { reopened } = await applyOps(bytes, setChart({ series: added }));
    const { chart } = chartIn(reopened);
    expect(seriesColors(chart)).toEqual(["#8B1E3F", "#C9A227"]);
    expect(chart.series[0]?.pointColors?.some(Boolean) ?? false).toBe(false);
    const xml = reopened.archive.readText(CHART) ?? "";
    expect(/<c:legend>.*<\/c:legend>/s.exec(xml)?.[0]).toContain("123456");
  });

  it("the labels of a line are placed again after its values have changed", async () => {
    const lines = (...values: number[][]) => values.map((one, at) => ({ name: `${at}`, values: one }));
    const apart = { ...newChart, kind: "line", series: lines([90, 90, 90], [10, 10, 10]) };
    const added = {
      categories: ["a", "b", "c", "d", "e"],
      series: lines([90, 90, 90, 90, 90], [10, 10, 10, 10, 87]),
    };
    const apartAgain = { series: lines([90, 90, 90, 90, 90], [10, 10, 10, 10, 10]) };
    const below = async (...edits: object[]) =>
      (await chartAfter(deck(), apart, ...edits.map(setChart))).dataLabelPoints?.flatMap(({ serIdx, idx, place }) =>
        place === "b" ? [[serIdx, idx]] : [],
      );
    expect(await below(added)).toEqual([
      [1, 3],
      [1, 4],
    ]);
    expect(await below(added, apartAgain)).toEqual([]);
  });

  it("a scatter chart keeps its X values if an edit contains the empty categories that it was read with", async () => {
    const added = { ...newChart, kind: "scatter", categories: ["0.7", "1.8", "2.6"], series: series.slice(0, 1) };
    const edited = [{ name: "One", values: [3, 4, 1] }];
    const { chart } = chartIn(
      (await applyOps(deck(), added, setChart({ categories: ["", "", ""], series: edited }))).reopened,
    );
    expect(chart.series).toMatchObject([{ values: [3, 4, 1], xValues: [0.7, 1.8, 2.6] }]);
    const refused = await batchRefusal(deck(), added, setChart({ categories: ["a", "b", "c"], series: edited }));
    expect(refused).toContain("X values");
  });

  const [OWN, RED, GREEN, BLUE] = ["#8B1E3F", "#FF0000", "#00FF00", "#0000FF"];
  const bars = { series: series.slice(0, 1), seriesColors: [OWN], legendPos: "none", gridlines: true };
  const ring = { ...bars, kind: "doughnut", pointColors: [[RED, GREEN, BLUE]] };
  const rings = { ...ring, series, pointColors: [ring.pointColors[0], ring.pointColors[0]] };
  const letters = { labelSizePt: 11, labelColor: "#123456" };
  const grid = { ...letters, gridColor: "#D9D9D9", gridWidthEmu: 6350 };
  const legend = { legendPt: 11, legendColor: "#123456" };
  /** Adds formats to the axes, as office programs do. */
  const dressed = (xml: string) => {
    const line = `<c:spPr><a:ln w="6350">${solidFillXml("D9D9D9")}</a:ln></c:spPr>`;
    const text = `<a:p><a:pPr><a:defRPr sz="1100">${solidFillXml("123456")}</a:defRPr></a:pPr></a:p>`;
    return xml
      .replace("<c:majorGridlines/>", `<c:majorGridlines>${line}</c:majorGridlines><c:numFmt formatCode="#,##0"/>`)
      .replaceAll("<c:crossAx", `<c:txPr><a:bodyPr/>${text}</c:txPr><c:crossAx`);
  };
  const named = (xml: string) =>
    xml.replaceAll('showVal val="1"', 'showVal val="0"').replace(/(showCatName|showPercent) val="0"/g, '$1 val="1"');

  it.each<[string, object, string, object, string[], string[]?]>([
    ["bars", bars, "line", { catAxis: letters, valAxis: { ...grid, numFmt: "#,##0", majorUnit: 1 } }, [OWN]],
    ["bars", bars, "barPercentStacked", { catAxis: letters, valAxis: grid }, [OWN]],
    [
      "highlighted bars",
      { ...bars, pointColors: [[RED]] },
      "area",
      { catAxis: letters, valAxis: { ...grid, numFmt: "#,##0", majorUnit: 1 } },
      [OWN],
    ],
    ["bars", bars, "pie", { legendPos: "b", ...legend }, [OWN], [OWN, "#1F77B4", "#BE8193"]],
    ["a ring without names", ring, "pie", {}, [OWN], [RED, GREEN, BLUE]],
    ["a ring", { ...ring, legendPos: "r" }, "bar", {}, [RED], [RED, GREEN, BLUE]],
    ["a ring", ring, "line", {}, [RED]],
    ["two rings", rings, "bar", {}, [RED, GREEN]],
  ])(
    "keeps the looks of %s that still have a meaning in another kind of chart (%#)",
    async (_, before, kind, looks, colors, slices) => {
      const chart = await chartAfter(await chartDeck(CHART, dressed, before), setChart({ kind }));
      const { catAxis, valAxis, legendPos, legendPt, legendColor } = chart;
      expect({ legendPos, legendPt, legendColor, catAxis, valAxis }).toEqual(looks);
      expect(seriesColors(chart)).toEqual(colors);
      expect(chart.series[0]?.pointColors).toEqual(slices);
    },
  );

  it("if the labels of a ring contained its names, the pie made from it gets a legend, and its labels are still shares", async () => {
    const chart = await chartAfter(await chartDeck(CHART, named, ring), setChart({ kind: "pie" }));
    expect(chart).toMatchObject({ legendPos: "b", series: [{ labelLook: { pct: true, val: false, cat: false } }] });
  });

  it.each([
    ["cells", [0.32, 0.45, 0.23], "0%", "0%"],
    ["labels, which wrote shares as percentages", [0.32, 0.45, 0.23], "General", "0%"],
    ["labels, which wrote shares of 100 as percentages", [32, 45, 23], "General", '0"%"'],
    ["cells, which hold no shares", [320, 45, 23], "General", undefined],
  ])("if a pie becomes a bar chart, its numbers have the format of its %s", async (_, values, cells, numFmt) => {
    const labelled = (xml: string) =>
      named(xml)
        .replaceAll("<c:formatCode>General<", `<c:formatCode>${cells}<`)
        .replaceAll('formatCode="0.0%"', 'formatCode="0%"');
    const bytes = await chartDeck(CHART, labelled, { ...ring, series: [{ name: "Share", values }] });
    const { valAxis, series } = await chartAfter(bytes, setChart({ kind: "bar" }));
    expect([valAxis?.numFmt, series[0]?.numFmt, series[0]?.labelLook?.fmt]).toEqual([numFmt, numFmt, numFmt]);
  });

  it("a ring's labels for single slices are kept, and not the invisible ones of the series", async () => {
    const look = (pt: number, isShare: 0 | 1) =>
      `<c:numFmt formatCode="0%" sourceLinked="0"/><c:txPr><a:bodyPr/><a:p><a:pPr><a:defRPr sz="${pt}00"/></a:pPr></a:p></c:txPr><c:showVal val="${1 - isShare}"/><c:showPercent val="${isShare}"/>`;
    const points = [0, 1, 2].map((idx) => `<c:dLbl><c:idx val="${idx}"/>${look(9, 1)}</c:dLbl>`).join("");
    const labelled = (xml: string) =>
      xml
        .replace(/<c:dLbls>.*?<\/c:dLbls>/gs, "")
        .replace("<c:cat>", `<c:dLbls>${points}${look(18, 0)}</c:dLbls><c:cat>`);
    const bytes = await chartDeck(CHART, labelled, { ...ring, series: [{ name: "Share", values: [58, 30, 12] }] });
    const { series, dataLabelPt } = await chartAfter(bytes, setChart({ kind: "bar" }));
    expect([series[0]?.labelLook?.fmt, dataLabelPt]).toEqual(['0"%"', 9]);
  });

  it("separates thousands in a new chart if the deck's other charts do", async () => {
    const thousands = { ...newChart, series: [{ name: "Sales", values: [3600, 4150.5, 980] }] };
    const separated = (xml: string) => xml.replaceAll("<c:formatCode>General<", "<c:formatCode>#,##0<");
    const formats = async (change: (xml: string) => string) => {
      const { reopened } = await applyOps(await chartDeck(CHART, change, { series: thousands.series }), thousands);
      const charts = reopened.deck.slides[0]?.elements.flatMap((one) => (one.type === "chart" ? one.chart : []));
      return charts?.map(({ valAxis, series }) => [valAxis?.numFmt, series[0]?.numFmt]).at(-1);
    };
    expect(await formats(separated)).toEqual(["#,##0", "#,##0.0"]);
    expect(await formats((xml) => xml)).toEqual([undefined, undefined]);
  });

  it("fits a chart without colours to its slide", async () => {
    const bare = await chartDeck(CHART, colorless);
    expect(seriesColors(await chartAfter(bare, setChart({})))).toEqual(["#C00000", "#1F77B4"]);
    expect(seriesColors(await chartAfter(bare, setChart({ switchRowCol: true })))).toEqual([
      "#C00000",
      "#1F77B4",
      "#CE3838",
    ]);
    const slices = async (patch: object) =>
      (await chartAfter(bare, setChart({ kind: "pie", ...patch }))).series[0]?.pointColors;
    expect(await slices({})).toEqual(["#C00000", "#1F77B4", "#CE3838"]);
    expect((await slices({ pointColors: { 0: { 1: "#00FF00" } } }))?.filter(Boolean)).toEqual(["#00FF00"]);
    expect(await slices({ colorScheme: ["#111111", "#222222"] })).toEqual(["#111111", "#222222", "#111111"]);
  });

  it("a chart that was pasted with its own theme keeps that theme's colours", async () => {
    const accents = ["112233", "445566", "778899", "AA1111", "11AA11", "1111AA"];
    const scheme = accents
      .map((rgb, at) => `<a:accent${at + 1}><a:srgbClr val="${rgb}"/></a:accent${at + 1}>`)
      .join("");
    const rels = relsPathFor(CHART);
    const parts = Object.fromEntries(unzipParts(await chartDeck(CHART, colorless)));
    const link = `<Relationship Id="own" Type="${RELATIONSHIP_NS}/themeOverride" Target="../theme/themeOverride1.xml"/></Relationships>`;
    const pasted = zipParts({
      ...parts,
      [rels]: Buffer.from(parts[rels]!).toString().replace("</Relationships>", link),
      "ppt/theme/themeOverride1.xml": `<a:themeOverride xmlns:a="${DRAWING_NS}"><a:clrScheme name="">${scheme}</a:clrScheme></a:themeOverride>`,
    });
    expect(seriesColors(await chartAfter(pasted, setChart({ kind: "line" })))).toEqual(["#112233", "#445566"]);
  });

  it("a series without its own colour still has the theme's after a change of kind", async () => {
    const bare = await chartDeck(CHART, (xml) => {
      const second = xml.lastIndexOf("<c:ser>");
      return xml.slice(0, second) + colorless(xml.slice(second));
    });
    const [, automatic] = (await chartAfter(bare, setChart({ title: "New" }))).themePalette!;
    expect(seriesColors(await chartAfter(bare, setChart({ kind: "line" })))).toEqual(["#C00000", automatic]);
  });

  it("accepts missing values, indexes with leading zeros, and a gap width above the maximum", async () => {
    const patch = {
      series: [{ name: "S", values: [1, null, 3] }],
      pointColors: { "00": { "02": "#00FF00" } },
      gapWidthPct: 900,
    };
    const chart = await chartAfter(deck(), { ...newChart, pointColors: [undefined, ["#111111"]] }, setChart(patch));
    expect(chart).toMatchObject({
      gapWidthPct: 500,
      series: [{ values: [1, undefined, 3], pointColors: [undefined, undefined, "#00FF00"] }],
    });
  });

  it.each([
    ["leaves a gap that came back as 0", { values: [1, 0, 4] }, [1, undefined, 4]],
    ["fills a gap with a 0 that is meant", { values: [1, 0, 4], gaps: [] }, [1, 0, 4]],
    ["makes a gap where one is named", { values: [0, 0, 3], gaps: [0, 1] }, [undefined, undefined, 3]],
  ])("%s", async (_, edit, values) => {
    const gapped = { ...newChart, series: [{ name: "S", values: [1, 0, 3], gaps: [1] }] };
    const { reopened } = await applyOps(deck(), gapped, setChart({ series: [{ name: "S", ...edit }] }));
    expect(chartIn(reopened).chart.series[0]?.values).toEqual(values);
  });

  it("keeps the scale of a chart that becomes another kind, unless bars would begin above zero", async () => {
    const scale = '<c:orientation val="minMax"/><c:max val="4"/><c:min val="1"/></c:scaling>';
    const line = await chartDeck(
      CHART,
      (xml) => {
        const at = xml.indexOf("<c:valAx>");
        return xml.slice(0, at) + xml.slice(at).replace(/<c:orientation val="minMax"\/>.*?<\/c:scaling>/, scale);
      },
      { kind: "line" },
    );
    const area = await chartAfter(line, setChart({ kind: "area" }));
    expect(area.valAxis).toMatchObject({ min: 1, max: 4 });
    const bars = await chartAfter(line, setChart({ kind: "bar" }));
    expect([bars.valAxis?.min, bars.valAxis?.max]).toEqual([undefined, 4]);
  });

  it("changes fonts and leaves the rest of a chart as it is", async () => {
    const bytes = await chartDeck(CHART, (xml) => xml.replace('plotVisOnly val="1"', 'plotVisOnly val="0"'));
    const { saved, reopened } = await applyOps(bytes, setChart({ textFont: "Arial" }));
    expect(chartIn(reopened).chart.defaultTextFont).toBe("Arial");
    expect(Buffer.from(unzipParts(saved).get(CHART)!).toString()).toContain('plotVisOnly val="0"');
  });

  it("lightens text on a dark slide, unless the patch clears its colour", async () => {
    const dark = await chartDeck(CHART, colorless, {}, "000000");
    expect((await chartAfter(dark, setChart({}))).defaultTextColor).toBe("#E6E6E6");
    expect((await chartAfter(dark, setChart({ textColor: null }))).defaultTextColor).toBeUndefined();
  });
});

describe("setChartText", () => {
  const retitle = (replace: string) => ({ op: "setChartText", target, edits: [{ field: "title", replace }] });
  const FRAME = /<p:graphicFrame>.*<\/p:graphicFrame>/s;

  it("changes every cached copy of a cell", async () => {
    const edits = [{ field: "category", seriesIndex: 0, pointIndex: 1, axisId: null, replace: "B" }];
    const { reopened, result } = await applyOps(deck(), newChart, { op: "setChartText", target, edits });
    expect(chartIn(reopened).chart.categories).toEqual(["a", "B", "c"]);
    expect(result[1]?.after).toMatchObject({ affectedText: [{ seriesIndex: 0 }, { seriesIndex: 1 }] });
  });

  it("edits a chart in a group, and not the other chart with the same part", async () => {
    const twin = (frame: string) => frame.replace('id="6"', 'id="8"').replace(/<a:extLst>.*?<\/a:extLst>/s, "");
    const grouped = await chartDeck(SLIDE, (xml) =>
      xml.replace(FRAME, (frame) => twin(frame) + groupXml([frame], { id: 7 })),
    );
    const { reopened } = await applyOps(grouped, { ...retitle("New"), group: "e_7" });
    expect(chartIn(reopened).chart.title).toBe("New");
    expect(reopened.deck.slides[0]?.elements.at(-2)).toMatchObject({ chart: { title: "Old" } });

    const same = await applyOps(grouped, { ...retitle("Old"), group: "e_7" });
    expect(same.result[0]?.after).toEqual({ elementId: chartIn(same.opened).id, affectedText: [] });
    for (const path of [SLIDE, relsPathFor(SLIDE)])
      expect(unzipParts(same.saved).get(path)).toEqual(unzipParts(grouped).get(path));
    expect(await batchRefusal(grouped, { ...retitle("New"), target: { slide: 0, el: "e_2", group: "e_7" } })).toBe(
      "setChartText requires a directly editable chart in the specified group.",
    );
  });
});

it.each([
  [{ ...newChart, kind: "barH" }, 'kind "barH" is not supported; use one of: bar | barStacked | '],
  [{ ...newChart, categories: [] }, 'op "addChart": the chart could not be inserted.'],
  [{ ...newChart, series: [{ name: "S", values: [] }] }, "the chart could not be inserted."],
  [{ op: "setChart", target, patch: { series: [] } }, "rejected the edit."],
  [{ ...newChart, seriesColors: [["#C00000"]] }, "seriesColors is flat, one colour per series"],
  [{ ...newChart, dataLabels: "yes" }, "dataLabels is a boolean"],
  [{ ...newChart, textEaFont: "Arial" }, 'op "addChart" textEaFont is a CJK font family name such as "SimSun"/"宋体".'],
  [{ op: "setChart", target, patch: { textFont: " " } }, 'e.g. "SimSun", or null to clear it.'],
  [{ op: "setChart", target, patch: { kind: "barH" } }, 'buildChartSpaceXml: unsupported chart kind "barH"'],
  [{ op: "setChartText", target, edits: [{ field: "legend", replace: "" }] }, "setChartText needs edits:"],
  [{ op: "setChartText", target, edits: [{ field: "title", replace: "" }] }, '["title",null,null,null] is missing'],
])("refuses a bad chart op (%#)", async (op, message) => {
  expect(await batchRefusal(deck(), newChart, op)).toContain(message);
});
