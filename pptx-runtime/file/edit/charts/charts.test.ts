import { describe, expect, it } from "vitest";
import { CHART_NS, DRAWING_NS, SPREADSHEET_NS } from "../../../../ooxml/index.ts";
import {
  buildDeck,
  comparePackages,
  groupXml,
  NO_DIFFERENCE,
  newPackageProblems,
  type RelDescription,
  relsXml,
  zipParts,
} from "../../../testing/index.ts";
import { CHART_CONTENT_TYPE, type ChartTextEdit, NEW_CHART_KINDS, type NewChartSpec } from "../../charts/index.ts";
import { openPptx, savePptx } from "../../document/index.ts";
import type { ChartElement, OpenedPptx } from "../../model/index.ts";
import { PackageArchive } from "../../package/index.ts";
import { addChart, chartFrame, editChartText, editGroupChildTransform, readChartText } from "../index.ts";

const CHART = "ppt/charts/chart1.xml";
const BOOK = "ppt/embeddings/Book1.xlsx";
const SPEC: NewChartSpec = {
  kind: "bar",
  title: "A & B",
  categories: ["North", "South"],
  series: [
    { name: "One", values: [1, 2] },
    { name: "Two", values: [3, 4] },
  ],
  offset: { x: 1, y: 2, cx: 3, cy: 4 },
};

function chartOn(opened: OpenedPptx, slideIndex = 0) {
  const slide = opened.deck.slides[slideIndex]!;
  const element = slide.elements.flatMap((one) => (one.type === "group" ? one.children : one)).at(-1) as ChartElement;
  const edit = (...edits: ChartTextEdit[]) => editChartText(opened, slide, element, edits);
  return { element, edit, read: () => readChartText(opened.archive, slide, element) };
}

async function workbookPartOf({ archive }: OpenedPptx, chartPath = CHART, part = "xl/worksheets/sheet1.xml") {
  const workbook = await PackageArchive.open(archive.readBytes(archive.relatedPath(chartPath, "/package")!)!);
  return workbook.readText(part);
}

const reopen = async (opened: OpenedPptx) => openPptx(await savePptx(opened));

describe("addChart", () => {
  it("adds every kind as a sound package that opens again", async () => {
    const source = buildDeck();
    const opened = await openPptx(source);
    for (const kind of NEW_CHART_KINDS) {
      const added = addChart(opened, 0, { ...SPEC, kind })!;
      expect(added.slide.elements.at(-1)?.id).toBe(added.elementId);
    }
    expect(await newPackageProblems(source, await savePptx(opened))).toEqual([]);
    const charts = (await reopen(opened)).deck.slides[0]!.elements;
    expect(charts).toHaveLength(12);
    for (const [index, element] of charts.entries()) {
      expect(element).toMatchObject({
        name: `Chart ${index + 2} - A & B`,
        descr: "vontra-chart",
        transform: { offset: SPEC.offset },
        chart: { series: SPEC.series },
      });
    }
  });

  it("writes nothing for a chart that can't be added", async () => {
    const source = buildDeck();
    const opened = await openPptx(source);
    expect([addChart(opened, 1, SPEC), addChart(opened, 0, { ...SPEC, series: [] })]).toEqual([null, null]);
    expect(() => addChart(opened, 0, { ...SPEC, textColor: "red" })).toThrow();
    expect(comparePackages(source, await savePptx(opened))).toEqual(NO_DIFFERENCE);
  });
});

describe("chart texts", () => {
  const frame = (id: number, link = "") =>
    `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="${id}" name="c">${link}</p:cNvPr></p:nvGraphicFramePr>` +
    '<p:xfrm><a:off x="0" y="0"/><a:ext cx="9" cy="9"/></p:xfrm><a:graphic>' +
    `<a:graphicData uri="${CHART_NS}"><c:chart xmlns:c="${CHART_NS}" r:id="rId5"/></a:graphicData></a:graphic></p:graphicFrame>`;
  const series = (formula = "'My ''Q'''!$B$1") =>
    `<c:ser><c:idx val="0"/><c:tx><c:strRef><c:f>${formula}</c:f><c:strCache><c:pt idx="0"><c:v>Old name</c:v></c:pt></c:strCache></c:strRef></c:tx>` +
    '<c:val><c:numLit><c:pt idx="0"><c:v>1</c:v></c:pt></c:numLit></c:val></c:ser>';
  const runs = (...texts: string[]) =>
    `<a:p>${texts.map((text) => `<a:r>${text ? `<a:t>${text}</a:t>` : "<a:t/>"}</a:r>`).join("")}</a:p>`;
  const NAME = { field: "seriesName", seriesIndex: 0, replace: "Old name " } as const;
  const LINKED = { id: "rId1", type: "oleObject", target: "file:///book.xlsx", external: true };

  const TABLE = "xl/tables/table1.xml";
  const tableXml = (attributes: string, ...columns: string[]) =>
    `<table xmlns="${SPREADSHEET_NS}" ${attributes}><tableColumns>${columns.map((column) => `<tableColumn ${column}/>`).join("")}</tableColumns></table>`;
  const HEADER_TABLE = tableXml('ref="A1:B5"', 'name="Region"', 'name="Old name"');
  const SHARED_CELL = '<x:c r="B1" s="3" t="s"><x:v>0</x:v></x:c>';

  function deck({
    title = runs("Sales"),
    plot = series(),
    cell = SHARED_CELL,
    table = HEADER_TABLE,
    rel = { id: "rId1", type: "package", target: `/${BOOK}` } as RelDescription,
    autoUpdate = 0,
    slides = [frame(2)],
  } = {}) {
    const workbook = zipParts({
      "xl/workbook.xml": `<workbook xmlns="${SPREADSHEET_NS}"><sheets><sheet name="My 'Q'" r:id="s"/></sheets></workbook>`,
      "xl/_rels/workbook.xml.rels": relsXml([{ id: "s", type: "worksheet", target: "worksheets/sheet1.xml" }]),
      "xl/sharedStrings.xml": `<sst xmlns="${SPREADSHEET_NS}"><si><r><rPr><b/></rPr><t>Old</t></r><r><t> name</t></r></si></sst>`,
      "xl/worksheets/sheet1.xml": `<x:worksheet xmlns:x="${SPREADSHEET_NS}">${cell}</x:worksheet>`,
      "xl/worksheets/_rels/sheet1.xml.rels": relsXml([{ id: "t", type: "table", target: "../tables/table1.xml" }]),
      [TABLE]: table,
    });
    const chart =
      `<c:chartSpace xmlns:c="${CHART_NS}" xmlns:a="${DRAWING_NS}"><c:chart><c:title><c:tx><c:rich>${title}</c:rich></c:tx></c:title>` +
      `<c:plotArea><c:barChart>${plot}</c:barChart></c:plotArea></c:chart>` +
      `<c:externalData r:id="rId1"><c:autoUpdate val="${autoUpdate}"/></c:externalData></c:chartSpace>`;
    const rels = [{ id: "rId5", type: "chart", target: "../charts/chart1.xml" }];
    return openPptx(
      buildDeck({
        slides: slides.map((shapes) => ({ shapes, rels })),
        parts: { [CHART]: chart, "ppt/charts/_rels/chart1.xml.rels": relsXml([rel]), [BOOK]: workbook },
        contentTypes: { [CHART]: CHART_CONTENT_TYPE },
      }),
    );
  }

  it("a new text changes the workbook's cell and all its copies in the chart, also in the saved file", async () => {
    const opened = await openPptx(buildDeck());
    addChart(opened, 0, { ...SPEC, valAxisTitle: "Y" });
    const { edit, element, read } = chartOn(opened);
    expect(JSON.stringify(read()[1])).toBe('{"field":"axisTitle","axisId":"222222222","text":"Y","editable":true}');
    const south = { field: "category", seriesIndex: 0, pointIndex: 1 } as const;
    expect(() => edit({ ...south, replace: "a" }, { ...south, seriesIndex: 1, replace: "b" })).toThrow(
      "Conflicting translations for chart caches",
    );
    expect(edit({ ...south, replace: "South" })).toEqual({ warnings: [], affectedText: [] });
    expect(edit({ ...south, replace: "南 & $&" }).affectedText).toEqual([south, { ...south, seriesIndex: 1 }]);
    edit({ field: "axisTitle", axisId: "222222222", replace: "Z" });

    const again = await reopen(opened);
    expect(element.chart).toMatchObject({ categories: ["North", "南 & $&"], valAxis: { title: "Z" } });
    expect(chartOn(again).element.chart).toEqual(element.chart);
    expect(await workbookPartOf(again)).toContain(
      '<c r="A3" t="inlineStr"><is><t xml:space="preserve">南 &amp; $&amp;</t></is></c>',
    );
  });

  it.each([
    [runs("Q1 ", "Sales"), "Q1 Revenue", runs("Q1 ", "Revenue")],
    [runs("AB", "CD"), "ABXCD", runs("AB", "XCD")],
    [runs("A") + runs("B"), "A\nC", runs("A") + runs("C")],
    [runs("&quot;A", ""), '"AB', runs("&quot;A", "B")],
    [runs("a", "\u{1F600}"), "\u{1FA00}", `<a:p><a:r><a:t>\u{1FA00}</a:t></a:r><a:r><a:t></a:t></a:r></a:p>`],
  ])("keeps the runs of %s that didn't change", async (title, replace, expected) => {
    const opened = await deck({ title });
    const before = opened.archive.readText(CHART)!;
    chartOn(opened).edit({ field: "title", replace });
    expect(opened.archive.readText(CHART)).toBe(before.replace(title, expected));
  });

  it("replaces a shared string by an inline one, with the same runs and spaces", async () => {
    const opened = await deck();
    chartOn(opened).edit(NAME);
    expect(await workbookPartOf(opened)).toContain(
      `<x:c r="B1" s="3" t="inlineStr"><x:is xmlns="${SPREADSHEET_NS}"><r><rPr><b/></rPr><t>Old</t></r><r><t xml:space="preserve"> name </t></r></x:is></x:c>`,
    );
  });

  it.each([
    ["header", HEADER_TABLE, 'name="Old name"', 'name="R&amp;D &quot;$&amp;&quot;"'],
    [
      "totals label",
      tableXml('ref="B1:B1" headerRowCount="0" totalsRowCount="1"', 'name="N" totalsRowLabel="Old name"'),
      "Old name",
      "R&amp;D &quot;$&amp;&quot;",
    ],
    ["data", tableXml('ref="B1:B5" headerRowCount="0"', 'name="Old name"'), "", ""],
  ])("renames the column of the workbook's table together with its %s cell", async (_, table, before, after) => {
    const opened = await deck({ table });
    chartOn(opened).edit({ ...NAME, replace: 'R&D "$&"' });
    expect(await workbookPartOf(opened, CHART, TABLE)).toBe(table.replace(before, () => after));
  });

  it.each<[Parameters<typeof deck>[0], ChartTextEdit, string]>([
    [{}, { ...NAME, replace: "REGION" }, "B1 names a workbook table column; use 1 to 255 characters"],
    [{}, { ...NAME, replace: "" }, "B1 names a workbook table column; use 1 to 255 characters"],
    [{ cell: `${SHARED_CELL}<x:c r="D1"><x:f>SUM(T[old name])</x:f></x:c>` }, NAME, "column that formulas use"],
    [{ title: "<a:p><a:r><a:t>A</a:t></a:r><a:br/></a:p>" }, { field: "title", replace: "B" }, "explicit soft breaks"],
    [{ title: runs("A") + runs("B") }, { field: "title", replace: "AB" }, "Preserve the original paragraph"],
    [{}, { ...NAME, replace: "a\nb" }, "cannot contain paragraph breaks"],
    [{ plot: series() + series() }, NAME, 'target ["seriesName",0,null,null] is missing, duplicate or ambiguous'],
    [{ plot: series("[1]S!A1") }, NAME, "Unsupported chart text cell reference: [1]S!A1"],
    [{ plot: series("S!A1:B2") }, NAME, "Unsupported chart text cell range: S!A1:B2"],
    [{ plot: series("S!B1") }, NAME, "Missing chart workbook sheet: S"],
    [{ cell: "" }, NAME, "Missing chart workbook cell: B1"],
    [{ cell: '<x:c r="B1" t="str"><x:f>A1</x:f></x:c>' }, NAME, "B1 contains a formula"],
    [{ cell: '<x:c r="B1"><x:v>1</x:v></x:c>' }, NAME, "non-string workbook cell B1"],
    [{ cell: '<x:c r="B1" t="s"><x:v>7</x:v></x:c>' }, NAME, "Missing shared string"],
    [{ cell: '<x:c r="B1" t="str"><x:v>Other</x:v></x:c>' }, NAME, "cache differs from workbook cell B1"],
    [{ rel: { id: "rId1", type: "package", target: "gone.xlsx" } }, NAME, "Missing embedded chart workbook."],
    [{ rel: LINKED, autoUpdate: 1 }, NAME, "automatically refreshed"],
  ])("an edit that isn't possible changes nothing: %j", async (options, edit, message) => {
    const opened = await deck(options);
    const before = opened.archive.entries.clone();
    expect(() => chartOn(opened).edit(edit)).toThrow(message);
    expect(opened.archive.entries.changedSince(before)).toEqual([]);
  });

  it("texts that can't be edited are listed with the reason, and a linked workbook with a warning", async () => {
    const nameOf = async (options: Parameters<typeof deck>[0]) => chartOn(await deck(options)).read()[1];
    expect(await nameOf({ rel: LINKED, autoUpdate: 1 })).toMatchObject({ editable: false });
    expect(await nameOf({ plot: series() + series() })).toMatchObject({ reason: expect.stringContaining("Ambiguous") });
    const linked = chartOn(await deck({ rel: LINKED }));
    expect(linked.read()[1]).toMatchObject({ editable: true, warning: linked.edit(NAME).warnings[0] ?? "a warning" });

    const partless = await deck();
    partless.archive.entries.delete(CHART);
    expect(chartOn(partless).read()).toMatchObject([
      { text: "Sales", editable: false },
      { text: "Old name", editable: false },
    ]);
    expect(() => chartOn(partless).edit(NAME)).toThrow("Only classic chart XML text is currently editable.");
  });

  it.each([
    ["another slide", [frame(2), frame(2)]],
    ["another frame", [frame(2) + frame(3)]],
  ])("copies a chart part before an edit if %s uses it, too", async (_, slides) => {
    const opened = await deck({ slides });
    const shared = [CHART, BOOK].map((path) => opened.archive.readBytes(path));
    chartOn(opened).edit(NAME);
    expect([CHART, BOOK].map((path) => opened.archive.readBytes(path))).toEqual(shared);
    const again = await reopen(opened);
    expect(chartOn(again).element.chart.series[0]?.name).toBe(NAME.replace);
    expect(await workbookPartOf(again, "ppt/charts/chart2.xml")).toContain(" name </t>");
  });

  it("when both slides with the same chart part edit it, only the first one gets a copy", async () => {
    const opened = await deck({ slides: [frame(2), frame(2)] });
    for (const slideIndex of [0, 1]) chartOn(opened, slideIndex).edit(NAME);
    const charts = [...opened.archive.entries.keys()].filter((path) => /^ppt\/charts\/chart\d+\.xml$/.test(path));
    expect(charts).toEqual([CHART, "ppt/charts/chart2.xml"]);
  });

  it("finds the present XML of a chart in a group, even if another frame has the same id", async () => {
    const opened = await deck({ slides: [groupXml([frame(7), frame(7, "<a:extLst/>")])] });
    const slide = opened.deck.slides[0]!;
    const { element, edit } = chartOn(opened);
    edit(NAME);
    editGroupChildTransform(slide, slide.elements[0]!.id, element.id, { x: 77, y: 0, cx: 9, cy: 9 }, 0);
    expect(chartFrame(slide, element)).toMatch(/<a:extLst\/>.*x="77"/);
  });

  it.each([
    ["is alone in its group", groupXml([frame(7)])],
    ["is a link", frame(2, '<a:hlinkClick r:id="rId1"/>')],
  ])("doesn't copy the part of a chart that %s", async (_, shapes) => {
    const opened = await deck({ slides: [shapes] });
    const before = opened.archive.entries.clone();
    chartOn(opened).edit(NAME);
    expect(opened.archive.entries.changedSince(before).sort()).toEqual([CHART, BOOK]);
  });
});
