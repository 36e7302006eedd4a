import { describe, expect, it } from "vitest";
import { buildDeck, relsXml, unzipParts } from "../../../testing/index.ts";
import { PackageArchive } from "../../package/index.ts";
import {
  attachChartWorkbook,
  buildChartSpaceXml,
  ChartBuilder,
  type NewChartContent,
  type NewChartKind,
  parseChartXml,
  withFittingScales,
} from "../index.ts";

const CHART = "ppt/charts/chart1.xml";
const BASE: NewChartContent = {
  kind: "bar",
  categories: ["1", "2.5", "x"],
  series: [{ name: "A & B", values: [1, undefined, 3, 99] }, { values: [4, 5, 6] }],
};
const build = (changes: Partial<NewChartContent>) => buildChartSpaceXml({ ...BASE, ...changes });
const own = (number: number) => `ppt/embeddings/quorvel-chart-data${number}.xlsx`;
const open = (parts = {}) => PackageArchive.open(buildDeck({ parts }));

describe("buildChartSpaceXml", () => {
  it.each<[NewChartKind, object]>([
    ["bar", { kind: "bar", grouping: "clustered", barDir: "bar", gapWidthPct: 151 }],
    ["barStacked", { grouping: "stacked", overlapPct: 100 }],
    ["barPercentStacked", { grouping: "percentStacked", overlapPct: 100 }],
    ["line", { kind: "line", series: [{ color: "#4472C4", lineWidthPt: 2.25 }, { color: "#ED7D31" }] }],
    ["area", { kind: "area", valAxis: { title: "Y", gridColorAuto: true } }],
    ["pie", { kind: "pie", holePct: 0 }],
    ["doughnut", { kind: "pie", holePct: 50 }],
    ["scatter", { kind: "scatter", series: [{ xValues: [1, 2.5, 3] }, {}], valAxis: { title: "Y" } }],
    ["radar", { kind: "radar" }],
    ["comboBarLine", { barDir: "col", series: [{ plotKind: "bar" }, { plotKind: "line", secondaryAxis: true }] }],
    ["pie3D", { kind: "pie", rotXDeg: 30 }],
    ["bar3D", { barDir: "bar", bar3D: { rotX: 15, serAxLabels: true } }],
  ])("writes %s so that it reads back", (kind, expected) => {
    const model = parseChartXml(
      build({
        kind,
        title: "<T>",
        barDir: "bar",
        gapWidthPct: 150.5,
        gridlines: true,
        dataLabels: true,
        valAxisTitle: "Y",
      }),
    );
    expect(model).toMatchObject(expected);
    expect(model).toMatchObject({
      title: "<T>",
      legendPos: "b",
      dataLabels: true,
      series: [{ name: "A & B", values: [1, undefined, 3] }, { values: [4, 5, 6] }],
    });
  });

  it.each<[Partial<NewChartContent>, string]>([
    [{}, "<c:f>Sheet1!$C$2:$C$4</c:f>"],
    [{ kind: "comboBarLine" }, '</c:val><c:smooth val="0"/></c:ser><c:marker'],
    [{ seriesColors: ["#ff000080"] }, '<a:srgbClr val="FF0000"><a:alpha val="50196"/></a:srgbClr>'],
    [{ pointColors: [["", "00FF00"]] }, '</c:spPr><c:dPt><c:idx val="1"/><c:bubble3D val="0"/>'],
    [
      { textFont: " A<r>ial", textEaFont: "SimSun" },
      '<a:latin typeface="Arial"/><a:ea typeface="SimSun"/><a:cs typeface="Arial"/>',
    ],
    [{ legendPos: "none" }, "</c:plotArea><c:plotVisOnly"],
    [{ kind: "line", lineScale: 2 }, '<a:ln w="57150">'],
    [{ legendPos: '"/>' }, '<c:legendPos val="&quot;/&gt;"/>'],
  ])("writes %j", (changes, fragment) => expect(build(changes)).toContain(fragment));

  it("refuses an unknown kind and an invalid colour", () => {
    expect(() => build({ kind: "column" as NewChartKind })).toThrow(
      'unsupported chart kind "column" (supported: bar, barStacked,',
    );
    expect(() => build({ seriesColors: ["red"] })).toThrow("#RRGGBB or #RRGGBBAA");
  });
});

describe("attachChartWorkbook", () => {
  it("writes the data into the cells to which the chart's formulas refer", async () => {
    const archive = await open();
    const xml = attachChartWorkbook(archive, CHART, build({ textFont: "Arial" }), { ...BASE, kind: "scatter" });
    expect(xml).toContain(
      '</c:txPr><c:externalData r:id="rId1"><c:autoUpdate val="0"/></c:externalData></c:chartSpace>',
    );
    const workbook = await PackageArchive.open(archive.readBytes(own(1))!);
    const sheet = workbook.readText("xl/worksheets/sheet1.xml");
    expect(sheet).toContain('<c r="B1" t="inlineStr"><is><t xml:space="preserve">A &amp; B</t></is></c>');
    expect(sheet).toContain('<row r="3"><c r="A3"><v>2.5</v></c><c r="C3"><v>5</v></c></row>');
    expect(sheet).not.toContain("99");
    expect(unzipParts(archive.readBytes(own(1))!).size).toBe(6);
  });

  it.each([
    ["its own", own(1), false, false],
    ["its own that another chart uses", own(1), true, true],
    ["another's", "ppt/embeddings/Workbook1.xlsx", false, true],
  ])("replaces a workbook: %s", async (_, path, isShared, stays) => {
    const workbook = { id: "rId2", type: "package", target: `/${path}` };
    const archive = await open({
      [path]: "old",
      "ppt/charts/_rels/chart1.xml.rels": relsXml([
        { id: "rId1", type: "image", target: "x" },
        workbook,
        { id: "rId3", type: "image", target: "y" },
      ]),
      "ppt/charts/chart2.xml": "<c:chartSpace/>",
      "ppt/charts/_rels/chart2.xml.rels": relsXml(isShared ? [workbook] : []),
    });
    const old = '<c:chartSpace><c:chart></c:chart><c:externalData r:id="rId2"/><c:userShapes/></c:chartSpace>';
    expect(attachChartWorkbook(archive, CHART, old, BASE)).toMatch(
      /<\/c:chart><c:externalData r:id="rId2">.*?<\/c:externalData><c:userShapes/,
    );
    expect(archive.relatedPath(CHART, "/package")).toBe(path === own(1) ? own(2) : own(1));
    expect(archive.has(path)).toBe(stays);
  });

  it.each([
    [1, 16384, 1, "Chart data exceeds worksheet dimensions"],
    [1000, 999, 1, "Chart workbook exceeds 1000000 cells"],
    [1, 1, Number.NaN, "Chart workbook values must be finite"],
  ])("refuses %d categories of %d series holding %d", async (rows, columns, value, message) => {
    const archive = await open();
    const before = archive.entries.clone();
    const data = { ...BASE, categories: Array(rows).fill("c"), series: Array(columns).fill({ values: [value] }) };
    expect(() => attachChartWorkbook(archive, CHART, "", data)).toThrow(message);
    expect(archive.entries.changedSince(before)).toEqual([]);
  });
});

it("ChartBuilder writes a name as a string, values as a reference, and a colour without alpha", () => {
  const gradientStops = [{ position: 50, color: "FF0000" }];
  const xml = ChartBuilder.seriesList("line", [
    { name: 'a"b', values: "S!B2:B3", fillType: "gradient", gradientStops },
  ]);
  expect(xml).toContain('<c:f>"a""b"</c:f>');
  expect(xml).toContain('<a:gs pos="50000"><a:srgbClr val="FF0000"/></a:gs>');
  expect(xml).toContain('<c:symbol val="none"/></c:marker><c:val><c:numRef><c:f>S!B2:B3</c:f>');
  expect(ChartBuilder.valueAxis(1, 2, { min: 0, max: 9 })).toContain(
    '<c:max val="9"/><c:min val="0"/></c:scaling>\n  <c:delete',
  );
});

it.each([
  ["pie", undefined, [["0", "FFFFFF", "ctr"]]],
  ["doughnut", "#E6E6E6", [["1", "000000", undefined]]],
  ["bar", undefined, []],
] as const)("a %s with text in %s recolours only the labels that a slice would hide", (kind, textColor, labels) => {
  const data = { categories: ["a", "b"], series: [{ values: [1, 2] }], pointColors: [["#0F3C78", "#BFDBFE"]] };
  const xml = buildChartSpaceXml({ ...data, kind, textColor, dataLabels: true });
  const own = xml.matchAll(/<c:dLbl><c:idx val="(\d)".*?srgbClr val="(\w+)".*?<\/c:txPr>(?:<c:dLblPos val="(\w+)")?/g);
  expect(Array.from(own, (match) => match.slice(1))).toEqual(labels);
});

it.each(["barStacked", "barPercentStacked", "area"] as const)(
  "the labels of a %s can be read on its series",
  (kind) => {
    const series = [{ values: [1, 2] }, { values: [3, 4] }];
    const look = { seriesColors: ["#14213D", "#FCA311"], labelLook: { color: "#404040" }, dataLabels: true };
    const xml = buildChartSpaceXml({ kind, categories: ["a", "b"], series, ...look });
    const inks = Array.from(xml.matchAll(/<c:ser>.*?<\/c:ser>/gs), ([one]) => /<c:txPr>.*?val="(\w+)"/s.exec(one)?.[1]);
    const shared = /<c:txPr>.*?val="(\w+)"/s.exec(xml.slice(xml.lastIndexOf("</c:ser>")))?.[1];
    expect(inks.map((ink) => ink ?? shared)).toEqual(["FFFFFF", expect.stringMatching("404040|000000")]);
  },
);

it.each([
  ["pie", [46, 31, 23], ["0%", "0", "1"]],
  ["doughnut", [46.5, 53.5], ["0.0%", "0", "1"]],
  ["pie", [46, 31, 24], [undefined, "1", "0"]],
  ["bar", [46, 31, 23], [undefined, "1", "0"]],
] as const)("the labels of a %s of %j are percentages where its values are", (kind, values, expected) => {
  const xml = buildChartSpaceXml({ kind, categories: values.map(String), series: [{ values }], dataLabels: true });
  const [, labels = ""] = /<c:dLbls>(.*?)<\/c:dLbls>/s.exec(xml) ?? [];
  const found = [/formatCode="(.*?)"/, /showVal val="(\d)"/, /showPercent val="(\d)"/].map(
    (each) => each.exec(labels)?.[1],
  );
  expect(found).toEqual(expected);
});

it.each([
  ["a target", [3000, 3000], ["4000", "4000"]],
  ["a share", [12, 15], []],
])("columns and the line of %s have one scale if their numbers are of similar size", (_, line, ends) => {
  const series = [{ values: [2600, 3860] }, { values: line }];
  const xml = buildChartSpaceXml({ kind: "comboBarLine", categories: ["Q1", "Q2"], series });
  expect(Array.from(xml.matchAll(/<c:max val="(\d+)"/g), ([, end]) => end)).toEqual(ends);
});

it.each([
  ["bar", [780, 810, 845], true],
  ["bar", [1, 2, 3], false],
  ["bar", [-9, -10], false],
  ["line", [780, 810, 845], false],
] as const)("a %s chart of %j has its axis begin at zero: %s", (kind, values, begins) => {
  const xml = buildChartSpaceXml({ kind, categories: values.map(String), series: [{ values }] });
  expect(xml.includes('<c:min val="0"/>')).toBe(begins);
  const below = xml.replaceAll("<c:v>810<", "<c:v>-810<");
  expect(withFittingScales(xml, xml)).toBe(xml);
  expect(withFittingScales(below, xml).includes('<c:min val="0"/>')).toBe(false);
});

it.each([
  ["beyond it by a little", [40, 58], { max: 60, majorUnit: 10 }],
  ["within it", [12, 44], { max: 50, majorUnit: 10 }],
  ["of another magnitude", [40_000, 58_000], { displayUnit: 10 }],
  ["too small for it", [1, 2], {}],
] as const)("a fixed scale with new data %s", (_, values, expected) => {
  const valAxis = { min: 0, max: 50, majorUnit: 10, displayUnit: 10 };
  const chart = { kind: "bar" as const, categories: ["a", "b"], valAxis };
  const before = buildChartSpaceXml({ ...chart, series: [{ values: [30, 40] }] });
  const fitted = withFittingScales(buildChartSpaceXml({ ...chart, series: [{ values }] }), before);
  const { min, max, majorUnit, displayUnit } = parseChartXml(fitted)?.valAxis ?? {};
  expect({ min, max, majorUnit, displayUnit }).toEqual({
    min: 0,
    displayUnit: "max" in expected ? 10 : undefined,
    ...expected,
  });
});

it.each(["bar", "bar3D", "line", "scatter", "comboBarLine"] as const)(
  "the axes of a new %s have no tick marks",
  (kind) => {
    const series = [{ values: [1, 2] }, { values: [3, 5] }];
    const xml = buildChartSpaceXml({ kind, categories: ["a", "b"], series });
    const axes = xml.match(/<c:(cat|val|ser)Ax>/g) ?? [];
    const bare = /<c:majorTickMark val="none"\/><c:minorTickMark val="none"\/>(<c:tickLblPos [^>]*>)?<c:crossAx /g;
    expect(axes.length).toBeGreaterThan(1);
    expect(xml.match(bare)).toHaveLength(axes.length);
  },
);
