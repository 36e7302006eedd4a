import { FontCache } from "@univerjs/engine-render";
import { afterEach, expect, test, vi } from "vitest";
import { parsePivotRequest } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { area, cellsOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, type SmallPart, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { showTableLooks } from "../grid-extensions/tables/shown-looks.ts";
import { fillPivotsOfFile, pivotToEdit, refreshAllPivots, updatePivotLayout } from "./commands.tsx";
import { pivotSourceColumns } from "./dialog/source-columns.ts";
import type { PivotLayout } from "./dialog/specification.ts";
import { slicerMembers } from "./slicers/members.ts";
import { toggleSlicerMember } from "./slicers/slicing.ts";
import { filtersOf, putSlicer } from "./slicers/store.ts";

const sheetRows = (rows: readonly (readonly (string | number | null)[])[]) =>
  rows
    .map((row, down) => {
      const cells = row.map((value, right) => {
        const r = `${"ABCDEFG"[right]}${down + 1}`;
        if (typeof value === "number") return `<c r="${r}"><v>${value}</v></c>`;
        return value && `<c r="${r}" t="inlineStr"><is><t>${value}</t></is></c>`;
      });
      return `<row r="${down + 1}">${cells.join("")}</row>`;
    })
    .join("");

const RECORDS = [
  ["Region", "Item", "Units", "Note", "Size"],
  ["North", "Pen", 3, "a", 1],
  ["East", "Pen", 5, "b", 2],
  ["North", "Cup", 4, "c", 3],
  ["West", "Pen", 7, "d", 4],
  ["East", "Cup", 90, "e", 5],
] as const;

const cache: SmallPart = {
  kind: "pivotCacheDefinition",
  path: "xl/pivotCache/pivotCacheDefinition1.xml",
  content: mainXml(
    "pivotCacheDefinition",
    `<cacheSource type="worksheet"><worksheetSource ref="A1:D4" sheet="Sales"/></cacheSource><cacheFields count="4">
    <cacheField name="Region"><sharedItems count="2"><s v="North"/><s v="East"/></sharedItems></cacheField>
    <cacheField name="Item"><sharedItems count="2"><s v="Pen"/><s v="Cup"/></sharedItems></cacheField>
    <cacheField name="Units"><sharedItems containsSemiMixedTypes="0" containsString="0" containsNumber="1"/></cacheField>
    <cacheField name="Note"><sharedItems/></cacheField></cacheFields>`,
  ),
};

/** A pivot table without totals, with a field that has another name, and with a report filter that hides cups. */
const pivot = (at: number, ref: string): SmallPart => ({
  kind: "pivotTable",
  path: `xl/pivotTables/pivotTable${at}.xml`,
  parts: [cache],
  content: mainXml(
    "pivotTableDefinition",
    `<location ref="${ref}" firstHeaderRow="1" firstDataRow="1" firstDataCol="1" rowPageCount="1" colPageCount="1"/>
    <pivotFields count="4"><pivotField axis="axisRow" showAll="0" sortType="ascending"><items count="3"><item x="1"/>
    <item x="0"/><item t="default"/></items></pivotField><pivotField axis="axisPage" multipleItemSelectionAllowed="1"
    showAll="0"><items count="3"><item h="1" x="1"/><item x="0"/><item t="default"/></items></pivotField>
    <pivotField dataField="1" showAll="0"/><pivotField showAll="0"/></pivotFields>
    <rowFields count="1"><field x="0"/></rowFields><rowItems count="2"><i><x/></i><i><x v="1"/></i></rowItems>
    <colItems count="1"><i/></colItems><pageFields count="1"><pageField fld="1" hier="-1"/></pageFields>
    <dataFields count="1"><dataField name="Sum of Units" fld="2" baseField="0" baseItem="0"/></dataFields>`,
    `name="P${at}" cacheId="1" dataCaption="Values" rowGrandTotals="0" colGrandTotals="0"`,
  ),
});

const REPORT = [
  ["Item", "(Multiple Items)", null, "Item", "(Multiple Items)"],
  [],
  ["Row Labels", "Sum of Units", null, "Row Labels", "Sum of Units"],
  ["East", 5, null, "East", 5],
  ["North", 3, null, "North", 3],
];
const received = (...parts: SmallPart[]) =>
  smallWorkbook(
    [
      { name: "Sales", rows: sheetRows(RECORDS) },
      { name: "Report", rows: sheetRows(REPORT), parts },
    ],
    { after: '<pivotCaches><pivotCache cacheId="1" r:id="rId3"/></pivotCaches>', parts: parts[0]?.parts ?? [cache] },
  );
const [sheetId, report] = ["sheet-1", "sheet-2"];

afterEach(() => void vi.unstubAllGlobals());

async function openReceived(bytes: Uint8Array) {
  const book = await openForAgents(bytes);
  const opened = await openWorkbookBytes(bytes, "a.xlsx");
  vi.stubGlobal("window", {
    workbookHost: {
      readPivotDefinition: async (request: unknown) => opened.readPivotDefinition(parsePivotRequest(request)),
    },
  });
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} } as never;
  /** Changes the pivot table at A3 like a person in the dialog. */
  async function edit(change: (layout: PivotLayout) => PivotLayout, source = "A1:D4") {
    const sheet = book.workbook.getSheetBySheetId(report);
    if (!sheet) throw new Error("The report is gone.");
    const { replaced, layout, received: form } = await pivotToEdit(context, sheet, area("A3"));
    const columns = RECORDS[0].map((label, colIndex) => ({ label, colIndex, isNumeric: label === "Units" }));
    const choice = { source: { sheetId, area: area(source) }, columns, layout: change(layout), target: "" };
    await updatePivotLayout(context, choice, replaced, form);
  }
  return { ...book, context, edit };
}

const pivotXml = (saved: { readonly package: { readonly parts: { text(path: string): string | undefined } } }) =>
  saved.package.parts.text("xl/pivotTables/pivotTable1.xml") ?? "";

test("a pivot table without fields keeps its range, and can be saved", async () => {
  const fields = `<pivotFields count="4">${'<pivotField showAll="0"/>'.repeat(4)}</pivotFields>`;
  const content = mainXml(
    "pivotTableDefinition",
    `<location ref="A1:C18" firstHeaderRow="0" firstDataRow="0" firstDataCol="0"/>${fields}`,
    'name="P1" cacheId="1" dataCaption="Values"',
  );
  const book = await openReceived(received({ ...pivot(1, "A1"), content }));
  await refreshAllPivots(book.context);
  expect(pivotXml(await book.save())).toContain('<location ref="A1:C18"');
});

test.each([
  ["alone", [pivot(1, "A3:B5")]],
  ["beside another on its cache", [pivot(1, "A3:B5"), pivot(2, "D3:E5")]],
])("after a change of its source, only the values of a pivot table change: %s", async (_, parts) => {
  const book = await openReceived(received(...parts));
  await book.edit((layout) => layout, "A1:D6");
  const saved = await book.save();
  const other = { D1: "Item", E1: "(Multiple Items)", D3: "Row Labels", E3: "Sum of Units" };
  expect(cellsOf(saved, report)).toEqual({
    ...{ A1: "Item", B1: "(Multiple Items)", A3: "Row Labels", B3: "Sum of Units" },
    ...{ A4: "East", B4: 5, A5: "North", B5: 3, A6: "West", B6: 7 },
    ...{ ...other, D4: "East", E4: 5, D5: "North", E5: 3 },
  });
  const definitions = saved.file.sheets[1]?.pivotTables.map(({ path, cachePath }) =>
    saved.readPivotDefinition({ path, cachePath: cachePath ?? "" }),
  );
  expect(definitions).toMatchObject([
    { sourceRef: "A1:D6", outputRef: "A3:B6", fieldItems: [{}, [{ hidden: true }, { hidden: false }, {}], {}, {}] },
    ...parts.slice(1).map(() => ({ sourceRef: "A1:D4", outputRef: "D3:E5" })),
  ]);
  expect(pivotXml(saved)).toMatch(/colGrandTotals="0".*sortType="ascending"/s);
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
  expect(cellsOf(await book.save(), report)).toMatchObject({ A5: "North", B5: 3 });
});

test.each([
  ["stays out of", "", ["East", 5]],
  ["joins", 'includeNewItemsInFilter="1"', ["East", 5, "North", 3]],
])("a new member %s the selected ones, as the file says", async (_, says, shown) => {
  const { content, ...part } = pivot(1, "A3:B5");
  const book = await openReceived(
    received({ ...part, content: String(content).replace('axis="axisPage"', `axis="axisPage" ${says}`) }),
  );
  await book.change({ op: "set_cell", sheetId, address: "B2", value: "Mug" }, { op: "refresh_pivot", sheetId: report });
  const saved = await book.save();
  const { A4, B4, A5, B5 } = cellsOf(saved, report);
  expect([A4, B4, A5, B5].filter(Boolean)).toEqual(shown);
  const { path, cachePath } = saved.file.sheets[1]!.pivotTables[0]!;
  expect(saved.readPivotDefinition({ path, cachePath: cachePath ?? "" }).fieldItems[1]).toMatchObject([
    { hidden: true },
    { hidden: false },
    { x: 2, hidden: says === "" },
    { x: null },
  ]);
});

test.each(["46388", "1/1/2027", "2027年1月"])(
  "a field with the name %s in the file is found by this date",
  async (name) => {
    const own = { ...cache, content: String(cache.content).replace('"Units"', `"${name}"`) };
    const book = await openReceived(received({ ...pivot(1, "A3:B5"), parts: [own] }));
    const source = book.workbook.getSheetBySheetId(sheetId);
    source?.getRange("C1").setValue({ v: 46_388, t: 2, s: { n: { pattern: "yyyy-mm" } } });
    await book.change({ op: "set_cell", sheetId, address: "C2", value: 30 }, { op: "refresh_pivot", sheetId: report });
    const saved = await book.save();
    expect(cellsOf(saved, report)).toMatchObject({ B3: "Sum of Units", A5: "North", B5: 30 });
    expect(saved.package.parts.text(cache.path)).toContain(`name="${name}"`);
    const {
      source: place,
      replaced,
      layout,
    } = await pivotToEdit(book.context, book.workbook.getSheets()[1]!, area("A3"));
    const columns = await pivotSourceColumns(book.context, place, replaced.fieldNames);
    expect([columns[2]?.label, layout.values[0]?.field]).toEqual([name, name]);
  },
);

test("pivot tables with the same cache both list new members", async () => {
  const book = await openReceived(received(pivot(1, "A3:B5"), pivot(2, "D3:E5")));
  await book.change(
    { op: "set_range", sheetId, start: "A2", values: [["West"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const saved = await book.save();
  const shown = cellsOf(saved, report);
  for (const [at, { path, cachePath }] of saved.file.sheets[1]!.pivotTables.entries()) {
    const { fields, fieldItems, rowLines } = saved.readPivotDefinition({ path, cachePath: cachePath ?? "" });
    expect(fields[0]?.sharedItems).toEqual(["North", "East", "West"]);
    const labels = rowLines.map(({ members }) => fields[0]?.sharedItems[fieldItems[0]?.[members[0] ?? -1]?.x ?? -1]);
    expect(labels).toEqual([shown[at ? "D4" : "A4"], shown[at ? "D5" : "A5"]]);
  }
});

const PAGES = { A1: "Item", B1: "(Multiple Items)" };

test.each<[string, (layout: PivotLayout) => PivotLayout, Record<string, unknown>]>([
  [
    "another way to sum up",
    (layout) => ({ ...layout, values: [{ field: "Units", agg: "max" }] }),
    { ...PAGES, A3: "Row Labels", B3: "最大值项:Units", A4: "East", B4: 5, A5: "North", B5: 3 },
  ],
  [
    "a second value",
    (layout) => ({ ...layout, values: [...layout.values, { field: "Note", agg: "count" }] }),
    {
      ...{ ...PAGES, A3: "Row Labels", B3: "Sum of Units", C3: "计数项:Note" },
      ...{ A4: "East", B4: 5, C4: 1, A5: "North", B5: 3, C5: 1 },
    },
  ],
  [
    "a second field in the rows",
    (layout) => ({ ...layout, rows: [...layout.rows, { field: "Note" }] }),
    {
      ...{ ...PAGES, A3: "Row Labels", B3: "Sum of Units" },
      ...{ A4: "East", B4: 5, A5: "b", B5: 5, A6: "North", B6: 3, A7: "a", B7: 3 },
    },
  ],
  [
    "a column that its source has got since",
    (layout) => ({ ...layout, columns: [{ field: "Size" }] }),
    {
      ...{ ...PAGES, A3: "Sum of Units", B3: "列标签", A4: "Row Labels", B4: 1, C4: 2 },
      ...{ A5: "East", C5: 5, A6: "North", B6: 3 },
    },
  ],
  [
    "a report filter on another axis",
    ({ pages, ...layout }) => ({ ...layout, columns: pages, pages: [] }),
    { A3: "Sum of Units", B3: "列标签", A4: "Row Labels", B4: "Pen", A5: "East", B5: 5, A6: "North", B6: 3 },
  ],
  [
    "rows and report filter in each other's place",
    ({ pages, rows, ...layout }) => ({ ...layout, rows: pages, pages: rows }),
    { A1: "Region", B1: "(全部)", A3: "Row Labels", B3: "Sum of Units", A4: "Pen", B4: 8 },
  ],
])("a pivot table of a file keeps everything that isn't changed: %s", async (_, change, shown) => {
  const bytes = received(pivot(1, "A3:B5"));
  const book = await openReceived(bytes);
  const before = cellsOf(await book.save(), report);
  const own = (cells: Record<string, unknown>) =>
    Object.fromEntries(Object.entries(cells).filter(([at, value]) => value !== null && /^[ABC]/.test(at)));
  await book.edit(change, "A1:E4");
  const saved = await book.save();
  expect(own(cellsOf(saved, report))).toEqual(shown);
  expect(pivotXml(saved)).toContain('colGrandTotals="0"');

  // The saved definition matches the visible cells.
  const again = await openReceived(saved.bytes);
  await again.change({ op: "refresh_pivot", sheetId: report });
  expect(own(cellsOf(await again.save(), report))).toEqual(shown);
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
  expect(own(cellsOf(await book.save(), report))).toEqual(own(before));
});

test.each([
  ["several members", (xml: string) => xml],
  ["one alone", (xml: string) => xml.replace('hier="-1"', 'hier="-1" item="1"').replace('<item h="1"', "<item")],
])("a report filter shows the selection of its slicer, starting with %s", async (_, change) => {
  const given = pivot(1, "A3:B5");
  const book = await openReceived(received({ ...given, content: change(String(given.content)) }));
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} };
  const [{ path = "", cachePath = "" } = {}] = book.opened.file.sheets[1]?.pivotTables ?? [];
  const members = slicerMembers(book.opened.readPivotDefinition({ path, cachePath: cachePath ?? "" }), 1);
  expect(members.selected).toEqual([1]);
  putSlicer(book.state, { id: "one", sheetId: report, pivotPath: path, field: 1, fieldName: "Item", ...members });
  const choose = async (member: number) => {
    const [slicer] = filtersOf(book.state).slicers;
    if (slicer) await toggleSlicerMember(context, slicer, member);
    return cellsOf(await book.save(), report);
  };
  expect(await choose(0)).toMatchObject({ A1: "Item", B1: "(全部)", B5: 7 });
  expect(await choose(1)).toMatchObject({ A1: "Item", B1: "Cup", A4: "North", B4: 4 });
  const saved = await book.save();
  expect(saved.readPivotDefinition({ path, cachePath: cachePath ?? "" })).toMatchObject({
    pageFields: [{ field: 1, item: null }],
    fieldItems: [{}, [{ hidden: false }, { hidden: true }, {}], {}, {}],
  });
});

test("columns with a width from the person become wider for totals, and for labels only after other fields were selected", async () => {
  const measured = vi.spyOn(FontCache, "getMeasureText");
  measured.mockImplementation((text: string) => ({ width: text.length * 10 }) as never);
  const book = await openReceived(received(pivot(1, "A3:B5")));
  const sheet = book.workbook.getSheetBySheetId(report)!;
  const widths = () => [0, 1].map((column) => sheet.getColumnWidth(column));
  sheet.setColumnWidths(0, 2, 30);
  await book.change({ op: "set_range", sheetId, start: "C3", values: [[5_000_000]] });
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} } as never;
  await refreshAllPivots(context);
  expect(widths()).toEqual([30, 75]);
  await book.edit((layout) => ({ ...layout, values: [{ field: "Units", agg: "max" }] }));
  expect(widths()).toEqual([105, 105]);
  await book.runtime.api.undo();
  expect(widths()).toEqual([30, 75]);
});

test("the indents of groups move with their rows", async () => {
  const book = await openReceived(received(pivot(1, "A3:B5")));
  const sheet = book.workbook.getSheetBySheetId(report)!;
  await book.edit((layout) => ({ ...layout, rows: [...layout.rows, { field: "Note" }] }));
  for (const row of [4, 6]) sheet.getRange(row, 0).setValue({ s: { pd: { l: 9 } } });
  await book.change(
    { op: "set_range", sheetId, start: "A2", values: [["East"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const shown = [3, 4, 5].map((row) => {
    const range = sheet.getRange(row, 0);
    return [range.getValue(), range.getCellStyleData()?.pd?.l ?? 0];
  });
  expect(shown).toEqual([
    ["East", 0],
    ["a", 9],
    ["b", 9],
  ]);
});

test("hidden members stay hidden in the file when their field is moved to the rows and back", async () => {
  const swapped = ({ pages, rows, ...layout }: PivotLayout) => ({ ...layout, rows: pages, pages: rows });
  const book = await openReceived(received(pivot(1, "A3:B5")));
  await book.edit(swapped);
  const again = await openReceived((await book.save()).bytes);
  await again.edit(swapped);
  const saved = await again.save();
  expect(cellsOf(saved, report)).toMatchObject({ A1: "Item", B1: "Pen", A4: "East", B4: 5, A5: "North", B5: 3 });
  expect(pivotXml(saved)).toMatch(
    /<pivotField (?=[^>]*axisPage)[^>]*multipleItemSelectionAllowed="1"[^>]*><items[^>]*><item h="1"/,
  );
});

test("totals keep their label if the definition has fewer rows than the cells", async () => {
  const known = pivot(1, "A3:B6");
  const content = String(known.content)
    .replace('<i><x v="1"/></i>', '<i t="grand"><x/></i>')
    .replace(' colGrandTotals="0"', "");
  const sheets = [...REPORT.slice(0, 5).map((row) => row.slice(0, 2)), ["Total", 8]];
  const bytes = smallWorkbook(
    [
      { name: "Sales", rows: sheetRows(RECORDS) },
      { name: "Report", rows: sheetRows(sheets), parts: [{ ...known, content }] },
    ],
    { after: '<pivotCaches><pivotCache cacheId="1" r:id="rId3"/></pivotCaches>', parts: [cache] },
  );
  const book = await openReceived(bytes);
  await book.edit((layout) => layout);
  expect(cellsOf(await book.save(), report)).toMatchObject({ A4: "East", A5: "North", A6: "Total", B6: 8 });
});

/** A pivot table of a program that writes no lines into the definition, and puts an additional cell above the table. */
function drawnElsewhere(above: string) {
  const content = mainXml(
    "pivotTableDefinition",
    `<location ref="A3:B6" firstHeaderRow="0" firstDataRow="1" firstDataCol="1"/><pivotFields count="4">
    <pivotField axis="axisRow" showAll="0"><items count="2"><item x="0"/><item x="1"/></items></pivotField>
    <pivotField showAll="0"/><pivotField dataField="1" showAll="0"/><pivotField showAll="0"/></pivotFields>
    <rowFields count="1"><field x="0"/></rowFields>
    <dataFields count="1"><dataField name="Sum - Units" fld="2" numFmtId="4"/></dataFields>`,
    'name="P1" cacheId="1" dataCaption="Values"',
  );
  const rows = [[above], [], ["Region", "Sum - Units"], ["North", 3], ["East", 5], ["Total", 8]];
  return smallWorkbook(
    [
      { name: "Sales", rows: sheetRows(RECORDS) },
      { name: "Report", rows: sheetRows(rows), parts: [{ ...pivot(1, "A3:B6"), content }] },
    ],
    { after: '<pivotCaches><pivotCache cacheId="1" r:id="rId3"/></pivotCaches>', parts: [cache] },
  );
}

/** A pivot table without lines in its definition, and with groups that have no subtotals. */
function undrawn(location: string, shown: readonly (readonly (string | number | null)[])[]) {
  const field = (own: string, items: string) =>
    `<pivotField ${own} showAll="0" defaultSubtotal="0">${items}</pivotField>`;
  const items = '<items count="2"><item x="0"/><item x="1"/></items>';
  const content = mainXml(
    "pivotTableDefinition",
    `<location ${location}/><pivotFields count="4">${field('axis="axisRow"', items)}${field('axis="axisRow" name="Ware"', items)}
    ${field('dataField="1"', "")}${field("", "")}</pivotFields><rowFields count="2"><field x="0"/><field x="1"/></rowFields>
    <dataFields count="1"><dataField name="Sum - Units" fld="2" numFmtId="4"/></dataFields>`,
    'name="P1" cacheId="1" dataCaption="Values" rowHeaderCaption="Where"',
  );
  return smallWorkbook(
    [
      { name: "Sales", rows: sheetRows(RECORDS) },
      { name: "Report", rows: sheetRows(shown), parts: [{ ...pivot(1, "A3"), content }] },
    ],
    { after: '<pivotCaches><pivotCache cacheId="1" r:id="rId3"/></pivotCaches>', parts: [cache] },
  );
}

test("a pivot table whose rows aren't in its definition keeps its layout and labels", async () => {
  const book = await openReceived(
    undrawn('ref="A3:C7" firstHeaderRow="1" firstDataRow="1" firstDataCol="2"', [
      ...[[], [], ["Region", "Ware", "Sum - Units"], ["North", "Pen", 3], [null, "Cup", 4], ["East", "Pen", 5]],
      ["Total Result", null, 12],
    ]),
  );
  const sheet = book.workbook.getSheetBySheetId(report)!;
  sheet.getRange("A7:C7").setFontWeight("bold");
  await book.change({ op: "set_cell", sheetId, address: "C2", value: 30 }, { op: "refresh_pivot", sheetId: report });
  const refreshed = await book.save();
  expect(cellsOf(refreshed, report)).toMatchObject({ B3: "Ware", C4: 30, B5: "Cup", A7: "Total Result", C7: 39 });
  const { path, cachePath } = refreshed.file.sheets[1]!.pivotTables[0]!;
  const { rowLines, forms } = refreshed.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  // The lines are added to the definition, since formulas and other programs need them to find the values.
  expect([rowLines.length, forms?.[0]]).toEqual([4, { compact: true, outline: false, subtotals: "none" }]);

  await book.change(
    { op: "set_range", sheetId, start: "A4", values: [["East", "Cup"]] },
    { op: "set_range", sheetId, start: "A3", values: [["West"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const grown = await book.save();
  expect(cellsOf(grown, report)).toMatchObject({
    ...{ A3: "Region", B3: "Ware", C3: "Sum - Units", A4: "North", B4: "Pen", C4: 30, A5: "East", B5: "Cup", C5: 4 },
    ...{ A6: "West", B6: "Pen", C6: 5, A7: "Total Result", C7: 39 },
  });
  const boldRows = [3, 4, 5, 6].filter((row) => sheet.getRange(row, 2).getCellStyleData()?.bl === 1);
  expect(boldRows).toEqual([6]);
  expect(pivotXml(grown)).toMatch(/name="Sum - Units" fld="2" numFmtId="4"/);
  expect(pivotXml(grown)).not.toContain('t="default"');
});

test("a pivot table without cells is filled as its definition says", async () => {
  const book = await openReceived(undrawn('ref="A3" firstHeaderRow="0" firstDataRow="0" firstDataCol="0"', []));
  await fillPivotsOfFile(book.context);
  const saved = await book.save();
  expect(cellsOf(saved, report)).toMatchObject({
    ...{ A3: "Where", B3: "Sum - Units", A4: "North", A5: "Pen", B5: 3, A6: "Cup", B6: 4 },
    ...{ A7: "East", A8: "Pen", B8: 5, A9: "总计", B9: 12 },
  });
  const looks = [3, 4].map((row) => {
    const sheet = book.workbook.getSheetBySheetId(report);
    const [name, value] = [0, 1].map((column) => sheet?.getRange(row, column).getCellStyleData("cell"));
    return [name?.pd?.l ?? 0, value?.n?.pattern];
  });
  expect(looks).toEqual([
    [0, "#,##0.00"],
    [9, "#,##0.00"],
  ]);
  expect(pivotXml(saved)).toMatch(/ref="A3:B9"[^>]*firstDataRow="1" firstDataCol="1"/);
  expect(pivotXml(saved)).not.toContain('t="default"');
});

test("a refresh keeps a number format that is only in the definition of a pivot table", async () => {
  const book = await openReceived(drawnElsewhere("Filter"));
  await refreshAllPivots(book.context);
  const saved = await book.save();
  const { path, cachePath } = saved.file.sheets[1]!.pivotTables[0]!;
  const { dataFields } = saved.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  const shown = book.workbook.getSheetBySheetId(report)?.getRange("B4").getCellStyleData("cell")?.n?.pattern;
  expect([shown, dataFields[0]?.numFmt]).toEqual(["#,##0.00", "#,##0.00"]);
});

test("the first report filter only replaces the button for filters", async () => {
  const filtered = (layout: PivotLayout) => ({ ...layout, pages: [{ field: "Item" }] });
  const book = await openReceived(drawnElsewhere("Filter"));
  await book.edit(filtered);
  expect(cellsOf(await book.save(), report)).toMatchObject({ A1: "Item", B1: "(全部)" });
  const titled = await openReceived(drawnElsewhere("Our sales"));
  await expect(titled.edit(filtered)).rejects.toThrow("A1:B1");
  expect(titled.pending()).toBe(0);
});

test("a record in the former place of headings doesn't have their format", async () => {
  const made = await openForAgents(
    smallWorkbook([
      { name: "Sales", rows: sheetRows(RECORDS) },
      { name: "Report", rows: "" },
    ]),
  );
  await made.change({
    op: "add_pivot",
    sheetId,
    sourceRange: "A1:D4",
    targetCell: "A3",
    targetSheetId: report,
    rowFields: ["Region"],
    columnField: ["Item"],
    values: [{ field: "Units", agg: "sum" }],
  });
  const book = await openReceived((await made.save()).bytes);
  showTableLooks(book.runtime, { current: book.state });
  await book.edit(({ columns, ...layout }) => ({ ...layout, columns: [], pages: columns }));
  const looks = () =>
    [2, 3, 4].map((row) => {
      const { bg, bl } = book.workbook.getSheetBySheetId(report)?.getRange(row, 0).getCellStyleData("cell") ?? {};
      return Boolean(bg?.rgb) && bl === 1;
    });
  expect(looks()).toEqual([true, false, false]);
  await refreshAllPivots(book.context);
  expect(looks()).toEqual([true, false, false]);
});
