import { expect, it } from "vitest";
import { relsPathFor } from "../../../../ooxml/index.ts";
import { editSlide, relsXml, slideAt, unzipParts, zipParts } from "../../../testing/index.ts";
import { NEW_CHART_KINDS, type NewChartSpec } from "../../charts/index.ts";
import { materializeSlide } from "../../document/index.ts";
import { chartById, type OpenedPptx } from "../../model/index.ts";
import { PackageArchive } from "../../package/index.ts";
import {
  addChart,
  type ChartEditPatch,
  editChartElement,
  editChartInPlace,
  getChartElementData,
  insertBlankSlide,
  markChartEditable,
} from "../index.ts";

const CHART = "ppt/charts/chart1.xml";
const SPEC: NewChartSpec = {
  kind: "bar",
  title: "Old",
  categories: ["5", "7", "9"],
  series: [
    { name: "A", values: [1, 2, 3] },
    { name: "B", values: [4, 5, 6] },
  ],
  offset: { x: 0, y: 0, cx: 9, cy: 9 },
};
const [RED, BLUE] = ["#FF0000", "#0000FF"];

function editChart(spec: Partial<NewChartSpec>, patch: ChartEditPatch) {
  return editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, ...spec });
    const before = slideAt(opened).elements[0];
    expect(editChartElement(opened, 0, id(), patch)).toBe(true);
    return before?.type === "chart" ? before.chart : undefined;
  });
}

it.each(NEW_CHART_KINDS)("a new title changes nothing else of a %s chart", async (kind) => {
  const { slide, result } = await editChart(
    { kind, barDir: "bar", legendPos: "none", gridlines: true, textFont: "Arial" },
    { title: "New" },
  );
  expect(slide.elements[0]).toHaveProperty("chart", { ...result, title: "New" });
});

it.each<[Partial<NewChartSpec>, ChartEditPatch, object]>([
  [{}, { title: "", kind: "line" }, { kind: "line", title: "" }],
  [
    {},
    { switchRowCol: true, pointColors: { 2: { 1: RED } } },
    {
      categories: ["A", "B"],
      series: [{ name: "5", values: [1, 4] }, {}, {}],
      pointColors: [undefined, undefined, [undefined, RED]],
    },
  ],
  [{ kind: "pie", series: SPEC.series.slice(1) }, { colorScheme: [RED, BLUE] }, { pointColors: [[RED, BLUE, RED]] }],
  [
    { pointColors: [[RED, BLUE]] },
    { pointColors: { 0: { 0: null } }, colorScheme: [BLUE, RED] },
    { seriesColors: [BLUE, RED], pointColors: [[undefined, BLUE], undefined] },
  ],
  // The third series gets a colour of the theme, rather than one by its position.
  [{ seriesColors: [RED, BLUE] }, { switchRowCol: true }, { seriesColors: [RED, BLUE, "#4472C4"] }],
  [{ series: [{ values: [1, null, 3] }] }, {}, { series: [{ values: [1, 0, 3] }] }],
])("a chart made of %j, edited with %j", async (spec, patch, data) => {
  const { slide } = await editChart(spec, patch);
  expect(getChartElementData(slide, slide.elements[0]?.id ?? "")).toMatchObject(data);
});

it("keeps a missing value when only the legend is moved", async () => {
  const { slide } = await editChart({ series: [{ values: [1, null, 3] }] }, { legendPos: "t" });
  expect(slide.elements[0]).toMatchObject({ chart: { series: [{ values: [1, undefined, 3] }] } });
});

it.each(["bar", "pie"] as const)("keeps the number format of a %s chart's labels", async (kind) => {
  const series = [{ values: [1.26, 2, 3] }];
  const { slide } = await editChart({ kind, dataLabels: true, dataLabelFmt: "0.0", pointColors: [[BLUE]] }, { series });
  expect(slide.elements[0]).toHaveProperty("chart.series.0.labelLook.fmt", "0.0");
});

it("a new text font also replaces the East Asian font", async () => {
  const { reopened } = await editChart({ textEaFont: "SimSun" }, { textFont: "Arial" });
  expect(reopened.archive.readText(CHART)).not.toContain("SimSun");
});

it("edits another program's chart only after it was marked as editable, and not on other slides with the same chart part", async () => {
  const { result, reopened } = await editSlide("", ({ opened, id }) => {
    const { archive } = opened;
    const { path } = addChart(opened, 0, SPEC)?.slide ?? slideAt(opened);
    const foreign = (archive.readText(path) ?? "").replace("vontra-chart", "Sales");
    insertBlankSlide(opened, 0);
    archive.writeText("ppt/slides/_rels/slide2.xml.rels", archive.readText("ppt/slides/_rels/slide1.xml.rels") ?? "");
    for (const index of [0, 1]) {
      Object.assign(slideAt(opened, index), { bodyPrefix: foreign, elements: [], bodySuffix: "" });
      materializeSlide(opened, index);
    }
    const retitle = () => editChartElement(opened, 0, id(), { title: "New" });
    return [retitle(), markChartEditable(slideAt(opened), id()), retitle(), retitle()];
  });
  expect(result).toEqual([false, true, true, true]);
  expect(reopened.deck.slides.map(({ elements }) => elements[0])).toMatchObject([
    { descr: "vontra-chart", chart: { title: "New" } },
    { descr: "Sales", chart: { title: "Old" } },
  ]);
});

const BACKGROUND = '<c:spPr><a:solidFill><a:srgbClr val="123456"/></a:solidFill></c:spPr>';

it.each([
  [
    "numbers, with a gap filled and one made",
    {
      series: [
        { name: "A", values: [1, 20.5, 3] },
        { name: "B", values: [null, 5, 6] },
      ],
    },
    {
      series: [
        { name: "A", values: [1, 20.5, 3] },
        { name: "B", values: [undefined, 5, 6] },
      ],
    },
    ['r="B3"><v>20.5</v>', 'r="C4"><v>6</v>', 'r="C2"></c>'],
  ],
  [
    "names",
    {
      categories: ["5", "Seven", "9"],
      series: [
        { name: "A & C", values: [1, 2, 3] },
        { name: "B", values: [4, 5, 0] },
      ],
    },
    { categories: ["5", "Seven", "9"], series: [{ name: "A & C" }, { name: "B", values: [4, 5, undefined] }] },
    ["A &amp; C", "Seven"],
  ],
])("changes %s in place, and keeps the chart's formats and its workbook", async (_, patch, expected, cells) => {
  const { slide, opened, result } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, series: [SPEC.series[0]!, { name: "B", values: [4, 5, null] }] });
    const { archive } = opened;
    const styled = archive.readText(CHART)!.replace("</c:chartSpace>", `${BACKGROUND}</c:chartSpace>`);
    archive.writeText(CHART, styled);
    const element = chartById(slideAt(opened), id())!;
    const before = editChartInPlace(opened, slideAt(opened), element, { ...patch, kind: "line" });
    return [before, editChartInPlace(opened, slideAt(opened), element, patch)];
  });
  expect(result).toEqual([false, true]);
  expect(slide.elements[0]).toMatchObject({ chart: expected });
  expect(opened.archive.readText(CHART)).toContain(BACKGROUND);
  const workbook = await PackageArchive.open(opened.archive.readBytes(opened.archive.relatedPath(CHART, "/package")!)!);
  for (const cell of cells) expect(workbook.readText("xl/worksheets/sheet1.xml")).toContain(cell);
});

const ACCENT = '<c:spPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill></c:spPr>';
const TABLE =
  '<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="T" displayName="T" ref="A1:C4">' +
  '<tableColumns count="3"><tableColumn id="1" name=" "/><tableColumn id="2" name="A"/><tableColumn id="3" name="B"/></tableColumns></table>';

it.each<[string, string[], [string, number[]][], RegExp, RegExp, RegExp]>([
  [
    "a category in the middle",
    ["5", "6", "7", "9"],
    [
      ["A", [1, 10, 2, 3]],
      ["B", [4, 11, 5, 6]],
    ],
    /<c:dPt><c:idx val="2"\/>.*'Sheet1'!\$B\$2:\$B\$5/s,
    /r="A3".*>6<.*r="B3"><v>10<.*r="A5".*>9<.*r="C5"><v>6</s,
    /ref="A1:C5"/,
  ],
  [
    "fewer categories",
    ["7", "9"],
    [
      ["A", [2, 3]],
      ["B", [5, 6]],
    ],
    /<c:dPt><c:idx val="0"\/>.*\$B\$2:\$B\$3/s,
    /r="A3".*>9<.*r="B4"><\/c>/s,
    /ref="A1:C3"/,
  ],
  [
    "a series, in a colour of its own",
    ["5", "7", "9"],
    [
      ["A", [1, 2, 3]],
      ["New", [7, 8, 9]],
      ["B", [4, 5, 6]],
    ],
    /accent1.*accent3.*\$D\$2:\$D\$4/s,
    /r="C1".*>New<.*r="D1".*>B<.*r="D4"><v>6</s,
    /ref="A1:D4".*name="New".*name="B"/,
  ],
  [
    "one series",
    ["5", "7", "9"],
    [["B", [4, 5, 6]]],
    /\$B\$2:\$B\$4/,
    /r="B1".*>B<.*r="B4"><v>6<.*r="C4"><\/c>/s,
    /ref="A1:B4".*name="B"/,
  ],
])(
  "keeps the formats of a chart that gets %s, and updates its workbook",
  async (_, categories, data, chart, cells, table) => {
    const series = data.map(([name, values]) => ({ name, values }));
    const { slide, opened, result } = await editSlide("", ({ opened, id }) => {
      addChart(opened, 0, { ...SPEC, series: [SPEC.series[0]!, { name: "B", values: [4, 5, 6] }] });
      const { archive } = opened;
      const styled = archive
        .readText(CHART)!
        .replace(/<c:spPr>.*?<\/c:spPr>/, `${ACCENT}<c:dPt><c:idx val="1"/></c:dPt>`)
        .replaceAll("Sheet1!", "'Sheet1'!")
        .replace("</c:chartSpace>", `${BACKGROUND}</c:chartSpace>`);
      archive.writeText(CHART, styled);
      const book = archive.relatedPath(CHART, "/package")!;
      const parts = Object.fromEntries(unzipParts(archive.readBytes(book)!));
      const rels = relsXml([{ id: "rId1", type: "table", target: "../tables/table1.xml" }]);
      archive.entries.set(
        book,
        zipParts({ ...parts, "xl/tables/table1.xml": TABLE, "xl/worksheets/_rels/sheet1.xml.rels": rels }),
      );
      return editChartInPlace(opened, slideAt(opened), chartById(slideAt(opened), id())!, { categories, series });
    });
    expect(result).toBe(true);
    expect(slide.elements[0]).toMatchObject({ chart: { categories, series } });
    expect(opened.archive.readText(CHART)).toContain(BACKGROUND);
    expect(opened.archive.readText(CHART)).toMatch(chart);
    const workbook = await PackageArchive.open(
      opened.archive.readBytes(opened.archive.relatedPath(CHART, "/package")!)!,
    );
    expect(workbook.readText("xl/worksheets/sheet1.xml")).toMatch(cells);
    expect(workbook.readText("xl/tables/table1.xml")).toMatch(table);
  },
);

it("a new bar gets the colour of the other bars in its series, if these all have the same one", async () => {
  const { slide } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, pointColors: [Array(3).fill(RED), [RED, BLUE, RED]] });
    const series = SPEC.series.map(({ name, values }) => ({ name, values: [...values, 7] }));
    editChartInPlace(opened, slideAt(opened), chartById(slideAt(opened), id())!, { categories: [..."5679"], series });
  });
  const chart = { series: [{ pointColors: Array(4).fill(RED) }, { pointColors: [RED, undefined, BLUE, RED] }] };
  expect(slide.elements[0]).toMatchObject({ chart });
});

it.each<[ChartEditPatch, object]>([
  [{ legendPos: "none" }, expect.not.objectContaining({ legendPos: "b" })],
  [{ legendPos: "t" }, { legendPos: "t" }],
  [{ title: "" }, expect.not.objectContaining({ title: "Old" })],
  [
    { title: "New", valAxisTitle: "Yuan" },
    { title: "New", valAxis: { title: "Yuan" } },
  ],
  [
    { gridlines: true, gapWidthPct: 900 },
    { valAxis: { gridColorAuto: true }, gapWidthPct: 500 },
  ],
  [{ dataLabels: true }, { series: [{ dataLabels: true }, { dataLabels: true }] }],
  [
    { colorScheme: [BLUE], pointColors: { 1: { 2: RED } } },
    { series: [{ color: BLUE }, { color: BLUE, pointColors: [undefined, undefined, RED] }] },
  ],
])("%j is changed in place, and keeps all other formats", async (patch, expected) => {
  const { slide, opened, result } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, SPEC);
    const styled = opened.archive.readText(CHART)!.replace("</c:chartSpace>", `${BACKGROUND}</c:chartSpace>`);
    opened.archive.writeText(CHART, styled);
    return editChartInPlace(opened, slideAt(opened), chartById(slideAt(opened), id())!, patch);
  });
  expect(result).toBe(true);
  expect(slide.elements[0]).toMatchObject({ chart: expected });
  expect(opened.archive.readText(CHART)).toContain(BACKGROUND);
});

const editNumber = (opened: OpenedPptx, id: string) =>
  editChartInPlace(opened, slideAt(opened), chartById(slideAt(opened), id)!, {
    series: [SPEC.series[0]!, { name: "B", values: [4, 50, 6] }],
  });

it("replaces a formula in the chart's workbook by a number, and the workbook stays valid", async () => {
  const shared = (cell: string, ref: string) => `<c r="${cell}"><f t="shared" si="0"${ref}</f><v>`;
  const { opened, result } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, series: [SPEC.series[0]!, { name: "B", values: [4, 5, 6] }] });
    const { archive } = opened;
    const book = archive.relatedPath(CHART, "/package")!;
    const parts = unzipParts(archive.readBytes(book)!);
    const change = (path: string, edit: (xml: string) => string) =>
      parts.set(path, Buffer.from(edit(Buffer.from(parts.get(path)!).toString())));
    change("xl/worksheets/sheet1.xml", (xml) =>
      xml.replace('<c r="C3"><v>', shared("C3", ' ref="C3:C4">B3*2')).replace('<c r="C4"><v>', shared("C4", ">")),
    );
    change("[Content_Types].xml", (xml) =>
      xml.replace("</Types>", '<Override PartName="/xl/calcChain.xml" ContentType="c"/></Types>'),
    );
    parts.set("xl/calcChain.xml", Buffer.from('<calcChain><c r="C3"/><c r="C4"/></calcChain>'));
    archive.entries.set(book, zipParts(Object.fromEntries(parts)));
    return editNumber(opened, id());
  });
  expect(result).toBe(true);
  const workbook = await PackageArchive.open(opened.archive.readBytes(opened.archive.relatedPath(CHART, "/package")!)!);
  expect(workbook.readText("xl/worksheets/sheet1.xml")).toMatch(/r="C3"><v>50<\/v><\/c>.*r="C4"><v>6<\/v>/s);
  expect(workbook.readText("xl/calcChain.xml")).toBeUndefined();
  expect(workbook.readText("[Content_Types].xml")).not.toContain("calcChain");
});

it("edits a chart with a linked workbook, and turns off the automatic update that would restore the old numbers", async () => {
  const { slide, opened, result } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, series: [SPEC.series[0]!, { name: "B", values: [4, 5, 6] }] });
    const { archive } = opened;
    archive.entries.delete(archive.relatedPath(CHART, "/package")!);
    const rel = { id: "rId1", type: "oleObject", target: "file:///C:/a.xlsx", external: true };
    archive.writeText(relsPathFor(CHART), relsXml([rel]));
    const chart = archive
      .readText(CHART)!
      .replace(/<c:externalData.*<\/c:externalData>/, '<c:externalData r:id="rId1"/>');
    archive.writeText(CHART, chart);
    return editNumber(opened, id());
  });
  expect(result).toBe(true);
  expect(slide.elements[0]).toMatchObject({ chart: { series: [{}, { values: [4, 50, 6] }] } });
  expect(opened.archive.readText(CHART)).toContain(
    '<c:externalData r:id="rId1"><c:autoUpdate val="0"/></c:externalData>',
  );
});

it("adds a series to a chart whose formulas contain words instead of references, and can edit it again", async () => {
  const categories = ["5", "7", "9", "11"];
  const series = [
    { name: "A", values: [1, 2, 3, 4] },
    { name: "B", values: [5, 6, 7, 8] },
  ];
  const { slide, opened } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, series: SPEC.series.slice(0, 1) });
    const { archive } = opened;
    archive.entries.delete(archive.relatedPath(CHART, "/package")!);
    archive.entries.delete(relsPathFor(CHART));
    const words = archive
      .readText(CHART)!
      .replace(/<c:externalData.*<\/c:externalData>/, BACKGROUND)
      .replace(/(<c:tx><c:strRef><c:f>)[^<]*/, "$1label 0")
      .replace(/(<c:cat><c:strRef><c:f>)[^<]*/, "$1categories")
      .replace(/(<c:val><c:numRef><c:f>)[^<]*/, "$10");
    archive.writeText(CHART, words);
    const change = (patch: ChartEditPatch) => {
      materializeSlide(opened, 0);
      expect(editChartInPlace(opened, slideAt(opened), chartById(slideAt(opened), id())!, patch)).toBe(true);
    };
    change({ categories, series, title: "New", legendPos: "t" });
    change({ series: [series[0]!, { ...series[1]!, name: "C" }] });
  });
  expect(slide.elements[0]).toMatchObject({
    chart: { title: "New", legendPos: "t", categories, series: [series[0], { ...series[1], name: "C" }] },
  });
  expect(opened.archive.readText(CHART)).toContain(BACKGROUND);
});
