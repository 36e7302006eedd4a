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
  editChartValues,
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
  [{ series: [{ values: [1, null, 3] }] }, {}, { series: [{ values: [1, 0, 3] }] }],
])("%j with %j", async (spec, patch, data) => {
  const { slide } = await editChart(spec, patch);
  expect(getChartElementData(slide, slide.elements[0]?.id ?? "")).toMatchObject(data);
});

it("leaves a gap in the values a gap", async () => {
  const { slide } = await editChart({ series: [{ values: [1, null, 3] }] }, { legendPos: "t" });
  expect(slide.elements[0]).toMatchObject({ chart: { series: [{ values: [1, undefined, 3] }] } });
});

it.each(["bar", "pie"] as const)("keeps the number format of a %s chart's labels", async (kind) => {
  const series = [{ values: [1.26, 2, 3] }];
  const { slide } = await editChart({ kind, dataLabels: true, dataLabelFmt: "0.0", pointColors: [[BLUE]] }, { series });
  expect(slide.elements[0]).toHaveProperty("chart.dataLabelFmt", "0.0");
});

it("drops the East Asian font with a new text font", async () => {
  const { reopened } = await editChart({ textEaFont: "SimSun" }, { textFont: "Arial" });
  expect(reopened.archive.readText(CHART)).not.toContain("SimSun");
});

it("edits a foreign chart once it is marked, and leaves a slide that shares its part alone", async () => {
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
])("changes %s and keeps a chart's look and workbook", async (_, patch, expected, cells) => {
  const { slide, opened, result } = await editSlide("", ({ opened, id }) => {
    addChart(opened, 0, { ...SPEC, series: [SPEC.series[0]!, { name: "B", values: [4, 5, null] }] });
    const { archive } = opened;
    const styled = archive.readText(CHART)!.replace("</c:chartSpace>", `${BACKGROUND}</c:chartSpace>`);
    archive.writeText(CHART, styled);
    const element = chartById(slideAt(opened), id())!;
    const before = editChartValues(opened, slideAt(opened), element, { ...patch, legendPos: "t" });
    return [before, editChartValues(opened, slideAt(opened), element, patch)];
  });
  expect(result).toEqual([false, true]);
  expect(slide.elements[0]).toMatchObject({ chart: expected });
  expect(opened.archive.readText(CHART)).toContain(BACKGROUND);
  const workbook = await PackageArchive.open(opened.archive.readBytes(opened.archive.relatedPath(CHART, "/package")!)!);
  for (const cell of cells) expect(workbook.readText("xl/worksheets/sheet1.xml")).toContain(cell);
});

const editNumber = (opened: OpenedPptx, id: string) =>
  editChartValues(opened, slideAt(opened), chartById(slideAt(opened), id)!, {
    series: [SPEC.series[0]!, { name: "B", values: [4, 50, 6] }],
  });

it("puts a number in the place of a formula, and leaves the workbook sound", async () => {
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

it("changes a chart whose workbook is elsewhere, and keeps the old numbers from coming back by themselves", async () => {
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
