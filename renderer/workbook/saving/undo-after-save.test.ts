import { CopySheetCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import type { WorkbookBridge, WorkbookOperation, WorkbookOperationOf } from "../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { area, cellsOf, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { shownVisuals } from "../drawings/index.ts";
import { installFileConditionalFormats } from "../features/conditional-formats/install-rules.ts";
import { keepLostFeatures, linkOfCell } from "../features/index.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { cellKey } from "../journal/index.ts";
import { buildPivot } from "../pivots/build-pivot.ts";
import { pivotToEdit, updatePivotLayout } from "../pivots/commands.tsx";
import { changeFile } from "../plans/applying/change-file.ts";
import { createTestHost } from "../testing/host.ts";
import { filePivots } from "../view/file-pivots.ts";
import { savesOf } from "./testing/save-as-people-do.ts";

afterEach(() => void vi.unstubAllGlobals());

const text = (address: string, value: string) => `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`;
const number = (address: string, value: number) => `<c r="${address}"><v>${value}</v></c>`;

const BOOK = smallWorkbook([
  {
    name: "Sales",
    rows:
      `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row>` +
      `<row r="2">${text("A2", "North")}${number("B2", 12)}</row>` +
      `<row r="3">${text("A3", "East")}${number("B3", 7)}</row>`,
  },
  { name: "Extra", rows: `<row r="1">${number("A1", 5)}</row>` },
]);
const sheetId = "sheet-1";

/** The visible content of the file, by which the states before and after are compared. */
function contentOf(opened: OpenedWorkbook) {
  return opened.file.sheets.map(({ id, name, tables, pivotTables, sparklines = [], pageSetup = {} }) => {
    const { merges, rows, hyperlinks } = windowOf(opened, id);
    return {
      name,
      merges,
      cells: Object.fromEntries(Object.entries(cellsOf(opened, id)).filter(([, value]) => value !== null)),
      heights: rows.flatMap(({ height }) => height ?? []),
      links: hyperlinks.map(({ row, column, target }) => [row, column, target]),
      tables: tables.map((table) => [table.name, table.range]),
      pivots: pivotTables.map(({ outputRef }) => outputRef),
      sparklines: sparklines.map(({ type, cells }) => [type, cells]),
      orientation: pageSetup.orientation ?? "portrait",
      visuals: opened.file.visuals
        .filter((visual) => visual.sheetId === id)
        // Restored objects are in front of the others, so the order is ignored.
        .sort((one, other) => (one.kind < other.kind ? -1 : 1))
        .map(({ kind, anchor, chart, text: words }) => [kind, anchor, chart?.title, chart?.legend, words]),
    };
  });
}

async function openBook(bytes: Uint8Array, teach?: typeof installFormulaEngine) {
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openForAgents(bytes, host.opened, teach);
  const save = savesOf(host, book);
  const bridge = host.answers as unknown as WorkbookBridge;
  const readPivotDefinition: WorkbookBridge["readPivotDefinition"] = async (request) =>
    bridge.readPivotDefinition(request);
  vi.stubGlobal("window", { workbookHost: { readPivotDefinition }, addEventListener() {}, removeEventListener() {} });
  const latest = () => openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  return {
    ...book,
    /** The text of a part in the last saved file. */
    part: async (path: string) => (await latest()).package.parts.text(path),
    file: () => host.saved.at(-1) ?? bytes,
    /** Saves, and returns the content of the file. `meanwhile` runs while the host writes. */
    async save(meanwhile?: () => unknown) {
      const { saveWorkbookHandoff: write } = host.answers;
      const saveWorkbookHandoff = async (...request: never[]) => {
        await meanwhile?.();
        return write?.(...request);
      };
      Object.assign(host.answers, { saveWorkbookHandoff });
      await save();
      Object.assign(host.answers, { saveWorkbookHandoff: write });
      return contentOf(await latest());
    },
  };
}

const TABLE_IN_FILE = mainXml(
  "table",
  '<autoFilter ref="A1:B2"/><tableColumns count="2"><tableColumn id="1" name="Region"/><tableColumn id="2" name="Units"/></tableColumns>',
  'id="1" name="Units" displayName="Units" ref="A1:B2"',
);

const SHAPE_IN_FILE = `<xdr:wsDr xmlns:xdr="http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">
  <xdr:twoCellAnchor><xdr:from><xdr:col>3</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>5</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from>
  <xdr:to><xdr:col>5</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>8</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:to>
  <xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="Star"/><xdr:cNvSpPr/></xdr:nvSpPr>
  <xdr:spPr><a:prstGeom prst="star5"><a:avLst/></a:prstGeom></xdr:spPr></xdr:sp><xdr:clientData/></xdr:twoCellAnchor></xdr:wsDr>`;

const CHART: WorkbookOperation = { op: "add_chart", sheetId, chartType: "column", dataRange: "A1:B3", title: "Units" };
const SHAPE: WorkbookOperation = { op: "add_shape", sheetId, shapeType: "textbox", anchorCell: "J2", text: "Look" };

const PIVOT: WorkbookOperationOf<"add_pivot"> = {
  op: "add_pivot",
  sheetId,
  sourceRange: "A1:B3",
  targetSheetId: "sheet-2",
  targetCell: "F2",
  rowFields: ["Region"],
  values: [{ field: "Units", agg: "sum" }],
};

const STEPS: readonly { readonly what: string; readonly operations: readonly WorkbookOperation[] }[] = [
  { what: "a chart beside new cells", operations: [{ op: "set_cell", sheetId, address: "C1", value: "New" }, CHART] },
  { what: "a shape", operations: [SHAPE] },
  { what: "a table", operations: [{ op: "add_table", sheetId, range: "A1:B3", name: "Units" }] },
  {
    what: "sparklines",
    operations: [{ op: "add_sparkline", sheetId, type: "line", dataRange: "B2:B3", targetCell: "D2" }],
  },
  { what: "a link", operations: [{ op: "set_hyperlink", sheetId, address: "A2", target: "https://a.example/" }] },
  { what: "the page set-up", operations: [{ op: "set_page_setup", sheetId, orientation: "landscape" }] },
  { what: "a pivot table", operations: [PIVOT] },
  { what: "a removed sheet", operations: [{ op: "delete_sheet", sheetId: "sheet-2" }] },
];

test.each(STEPS)("$what can be undone and redone after a save", async ({ operations }) => {
  const book = await openBook(BOOK);
  const extra = book.workbook.getSheetByName("Extra");
  extra?.setRowHeight(0, 60).getRange("B2:C3").merge();
  const before = await book.save();
  await book.change(...operations);
  const after = await book.save();
  expect(after).not.toEqual(before);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(before);
  await book.runtime.api.redo();
  expect(await book.save()).toEqual(after);
});

test.each(STEPS)("$what can be undone while it is being saved", async ({ operations }) => {
  const book = await openBook(BOOK);
  const before = await book.save();
  await book.change(...operations);
  await book.save(() => book.runtime.api.undo());
  expect(await book.save()).toEqual(before);
});

const TOTALS = smallWorkbook([
  {
    rows: `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row><row r="2">${number("B2", 12)}</row>
      <row r="3">${number("B3", 7)}</row><row r="4">${text("A4", "All")}<c r="B4"><f>SUM(Units[Units])</f><v>19</v></c></row>`,
    after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
    parts: [
      {
        kind: "table",
        path: "xl/tables/table1.xml",
        content: TABLE_IN_FILE.replaceAll("A1:B2", "A1:B3").replace('ref="A1:B3"', 'ref="A1:B4" totalsRowCount="1"'),
      },
    ],
  },
]);

test("converting a table with totals to cells can be undone, whenever the workbook was saved", async () => {
  const book = await openBook(TOTALS);
  book.sheet.getRange("D1").setValue(1);
  const before = await book.save();
  await book.change({ op: "delete_table", sheetId, tableName: "Units" });
  expect((await book.save())[0]?.tables).toEqual([]);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(before);
  const table = await book.part("xl/tables/table1.xml");
  expect(table).toMatch(/ref="A1:B4" totalsRowCount="1"><autoFilter ref="A1:B3"\/>/);
  expect(table).toContain('totalsRowLabel="All"');
  expect(table).toContain("<totalsRowFormula>SUM(Units[Units])<");
  await book.runtime.api.undo();
  expect(book.sheet.getRange("D1").getValue()).toBeNull();
});

test.each<[what: string, remove: (sheet: FWorksheet) => void, left?: object]>([
  ["its totals", (sheet) => sheet.deleteRows(3, 1), { range: area("A1:B3") }],
  ["its last record and its totals", (sheet) => sheet.deleteRows(2, 2), { range: area("A1:B2") }],
  ["its headings", (sheet) => sheet.deleteRows(0, 1), { range: area("A1:B3"), headerRowCount: 0, totalsRowCount: 1 }],
  ["its last column", (sheet) => sheet.deleteColumns(1, 1), { range: area("A1:A4"), totalsRowCount: 1 }],
])("a table with totals is restored when removing %s is undone after a save", async (_, remove, left = {}) => {
  const book = await openBook(TOTALS, installFormulaEngine);
  keepLostFeatures(book.runtime, { current: book.state });
  const content = async () => {
    const [sheet] = await book.save();
    const { file } = await openWorkbookBytes(book.file(), "a.xlsx");
    return { cells: sheet?.cells, table: file.sheets[0]?.tables[0] };
  };
  const { table, ...before } = await content();
  remove(book.sheet);
  const after = await content();
  expect(after.table).toMatchObject(left);
  await book.runtime.api.undo();
  const { range, columns, headerRowCount, totalsRowCount } = table ?? {};
  expect(await content()).toMatchObject({ ...before, table: { range, columns, headerRowCount, totalsRowCount } });
  await book.runtime.api.redo();
  expect(await content()).toMatchObject({ ...after, table: left });
});

test.each(["is in the file", "is new"])("redoing the copy of a sheet restores its chart that %s", async (where) => {
  const book = await openBook(BOOK);
  await book.change(CHART);
  if (where === "is in the file") await book.save();
  await book.runtime.api.executeCommand(CopySheetCommand.id, { unitId: book.workbook.getId(), subUnitId: sheetId });
  const [ofSource, ofCopy] = [sheetId, book.workbook.getSheets()[1]?.getSheetId() ?? ""].map((id) =>
    shownVisuals(book.state, id).map(({ anchor, chart }) => [anchor, chart?.series[0]?.values]),
  );
  expect(ofCopy).toEqual(ofSource);
  await book.runtime.api.undo();
  await book.save();
  await book.runtime.api.redo();
  const [source, copy] = await book.save();
  expect(copy).toMatchObject({ cells: source?.cells, visuals: source?.visuals });
});

test("undo during a save only affects earlier changes, and not what is typed during the save", async () => {
  const book = await openBook(BOOK);
  const before = await book.save();
  await book.change(CHART);
  await book.change(SHAPE);
  await book.save(async () => {
    for (let step = 0; step < 2; step++) await book.runtime.api.undo();
    book.sheet.getRange("D1").setValue(1);
  });
  const after = await book.save();
  expect(after.map(({ visuals }) => visuals)).toEqual(before.map(({ visuals }) => visuals));
  expect(after[0]?.cells).toEqual({ ...before[0]?.cells, D1: 1 });
});

test.each(STEPS)("$what is saved once if rows are inserted and its sheet is copied during the save", async (step) => {
  async function savedWith(when: "during the save" | "after it") {
    const { runtime, workbook, change, save } = await openBook(BOOK);
    await change(...step.operations, { op: "insert_rows", sheetId, row: 2, count: 1 });
    const { length } = workbook.getSheets();
    async function comeIn() {
      for (const sheet of workbook.getSheets()) sheet.insertRows(0, 1);
      await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheetId });
    }
    if (when === "after it") {
      await save();
      await comeIn();
    } else await save(comeIn);
    await expect.poll(() => workbook.getSheets().length).toBe(length + 1);
    return save();
  }
  expect(await savedWith("during the save")).toEqual(await savedWith("after it"));
});

test("formulas that are adjusted by an undo after a save keep their format in the file", async () => {
  const styles = mainXml(
    "styleSheet",
    `<fonts count="2"><font><sz val="11"/></font><font><sz val="11"/><color theme="4"/></font></fonts><fills count="1"><fill/></fills>
    <borders count="1"><border/></borders><cellXfs count="2"><xf/><xf fontId="1" applyFont="1"/></cellXfs>`,
  );
  const rows = `<row r="1"><c r="A1" s="1"><f>SUM(A2:A3)</f><v>9</v></c></row><row r="2">${number("A2", 4)}</row><row r="3">${number("A3", 5)}</row>`;
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  const book = await openBook(smallWorkbook([{ rows }], { parts }));
  await book.change({ op: "insert_rows", sheetId, row: 3, count: 2 });
  await book.save();
  expect(await book.part("xl/worksheets/sheet1.xml")).toContain("SUM(A2:A5)");
  await book.runtime.api.undo();
  await book.save();
  expect(await book.part("xl/worksheets/sheet1.xml")).toMatch(/<c r="A1" s="1"[^>]*><f>SUM\(A2:A3\)/);
});

test("a conditional format refers to the same cells again when their removal is undone after a save", async () => {
  const rule = '<cfRule type="expression" priority="1"><formula>$B2=12</formula></cfRule>';
  const after = `<conditionalFormatting sqref="A2:A3">${rule}</conditionalFormatting>`;
  const book = await openBook(smallWorkbook([{ rows: `<row r="2">${number("B2", 12)}</row>`, after }]));
  const { conditionalRules } = windowOf(book.opened);
  await installFileConditionalFormats(book.runtime, book.state, sheetId, conditionalRules);
  book.sheet.deleteRows(1, 1);
  await book.save();
  await book.runtime.api.undo();
  const another = book.sheet.newConditionalFormattingRule().whenCellEmpty();
  book.sheet.addConditionalFormattingRule(another.setRanges([book.sheet.getRange("D1").getRange()]).build());
  await book.save();
  expect(await book.part("xl/worksheets/sheet1.xml")).toMatch(/sqref="A2:A3"><cfRule [^>]*><formula>\$B2=12</);
});

test("undo restores a removed sheet with its charts and shapes, whenever the workbook was saved", async () => {
  const book = await openBook(BOOK);
  const place = { sheetId: "sheet-2" };
  await book.change({ op: "set_cell", ...place, address: "A2", value: 8 });
  await book.change({ ...CHART, ...place, dataRange: "A1:A2" }, { ...SHAPE, ...place });
  const before = await book.save();
  expect(before[1]?.visuals).toHaveLength(2);
  await book.change({ op: "delete_sheet", sheetId: "sheet-2" });
  const after = await book.save();
  for (const expected of [before, after, before]) {
    await (expected === before ? book.runtime.api.undo() : book.runtime.api.redo());
    expect(await book.save()).toEqual(expected);
  }
});

test("undo restores a removed chart sheet after a save, still without cells", async () => {
  const book = await openBook(smallWorkbook([{}, { name: "Chart", kind: "chartsheet" }]));
  const place = { sheetId: "sheet-2" };
  await book.change({ op: "delete_sheet", ...place });
  await book.save();
  await book.runtime.api.undo();
  await expect(book.change({ op: "set_cell", ...place, address: "A1", value: 1 })).rejects.toThrow("has no cells");
  expect((await book.save()).map(({ name }) => name)).toEqual(["Sheet1", "Chart"]);
  expect(await book.part("xl/worksheets/sheet2.xml")).toContain("</chartsheet>");
});

test("undo restores a removed sheet with very many cells after a save", async () => {
  const columns = Array.from({ length: 1000 }, (_, at) => `<c><v>${at}</v></c>`).join("");
  const rows = Array.from({ length: 200 }, (_, at) => `<row r="${at + 1}">${columns}</row>`).join("");
  const bytes = smallWorkbook([
    { name: "Short", rows: "" },
    { name: "Long", rows },
  ]);
  const book = await openBook(bytes);
  const names = () => book.workbook.getSheets().map((sheet) => sheet.getSheetName());
  await book.change({ op: "delete_sheet", sheetId: "sheet-2" });
  await book.save();
  await book.runtime.api.undo();
  expect(names()).toEqual(["Short", "Long"]);
  await book.runtime.api.redo();
  expect(names()).toEqual(["Short"]);
});

test("undoing the removal of a sheet restores its tables, shapes and charts, also unsaved ones", async () => {
  const place = { sheetId: "sheet-2" };
  const book = await openBook(
    smallWorkbook([
      { name: "Sales", rows: `<row r="1">${number("A1", 1)}</row>` },
      {
        name: "Extra",
        rows: `<row r="1">${text("A1", "Region")}${text("B1", "Units")}</row><row r="2">${text("A2", "North")}${number("B2", 12)}</row>`,
        after: '<drawing r:id="rId1"/><tableParts count="1"><tablePart r:id="rId2"/></tableParts>',
        parts: [
          { kind: "drawing", path: "xl/drawings/drawing1.xml", content: SHAPE_IN_FILE },
          { kind: "table", path: "xl/tables/table1.xml", content: TABLE_IN_FILE },
        ],
      },
    ]),
  );
  await book.change({ ...PIVOT, sourceRange: "A1:B2", ...place, targetSheetId: "sheet-2" });
  await book.change({ op: "add_sparkline", ...place, type: "line", dataRange: "B2:B2", targetCell: "D2" });
  const before = await book.save();
  expect(before[1]).toMatchObject({ tables: [["Units", {}]], pivots: ["F2:G4"], sparklines: [["line", {}]] });
  expect(before[1]?.visuals.map(([kind]) => kind)).toEqual(["shape"]);

  await book.change({ ...CHART, ...place, dataRange: "A1:B2" });
  await book.change({ op: "delete_sheet", ...place });
  const after = await book.save();
  expect(after).toHaveLength(1);
  // These objects get the paths that the deleted sheet's parts had in the file.
  await book.change({ ...SHAPE, sheetId }, { op: "add_table", sheetId, range: "A1:A2", name: "Other" });
  await book.save();
  await book.runtime.api.undo();
  await book.runtime.api.undo();
  const [, back] = await book.save();
  expect(back).toMatchObject({ ...before[1], visuals: expect.arrayContaining(before[1]?.visuals ?? []) });
  expect(back?.visuals).toHaveLength(2);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(before);
  await book.runtime.api.redo();
  await book.runtime.api.redo();
  expect(await book.save()).toEqual(after);
});

test.each([
  {
    what: "sparklines",
    operation: { op: "add_sparkline", sheetId, type: "line", dataRange: "B2:B3", targetCell: "D2" },
  },
  { what: "a table", operation: { op: "add_table", sheetId, range: "A1:B3", name: "Units" } },
  { what: "a link", operation: { op: "set_hyperlink", sheetId, address: "B3", target: "https://a.example/" } },
  { what: "the print area", operation: { op: "set_page_setup", sheetId, printArea: "A1:B3", printTitles: "A:B" } },
] satisfies { what: string; operation: WorkbookOperation }[])(
  "undo restores $what that was removed with its cells before a save",
  async ({ operation }) => {
    const book = await openBook(BOOK, installFormulaEngine);
    keepLostFeatures(book.runtime, { current: book.state });
    await book.change(operation);
    const content = async () => {
      const sheets = await book.save();
      const { file } = await openWorkbookBytes(book.file(), "a.xlsx");
      return { sheets, names: file.definedNames };
    };
    const before = await content();
    for (const remove of [() => book.sheet.deleteColumns(1, 1), () => book.sheet.deleteRows(2, 1)]) {
      remove();
      const after = await content();
      await book.runtime.api.undo();
      expect(await content()).toEqual(before);
      await book.runtime.api.redo();
      expect(await content()).toEqual(after);
      await book.runtime.api.undo();
      expect(await content()).toEqual(before);
    }
  },
);

test("a link leads to the same cell after its sheet was renamed, and after a saved removal was undone", async () => {
  const link = '<hyperlinks><hyperlink ref="A1" location="Data!B3"/></hyperlinks>';
  const rows = `<row r="1">${text("A1", "There")}</row>`;
  const book = await openBook(
    smallWorkbook([
      { name: "Contents", rows, after: link },
      { name: "Data", rows: `<row r="3">${number("B3", 1)}</row>` },
    ]),
    installFormulaEngine,
  );
  const { hyperlinks } = windowOf(book.opened);
  book.state.hyperlinkTargets.set(sheetId, new Map(hyperlinks.map(({ target }) => [cellKey(0, 0), target])));
  keepLostFeatures(book.runtime, { current: book.state });
  const shown = () => linkOfCell(book.state, sheetId, 0, 0);
  const saved = async () => (await book.save())[0]?.links[0]?.[2];
  await book.change({ op: "set_hyperlink", sheetId, address: "B1", target: "Data!B3" });
  const data = book.workbook.getSheetByName("Data");
  data?.setName("Sales");
  data?.insertRows(0, 1);
  expect([shown(), linkOfCell(book.state, sheetId, 0, 1)]).toEqual(["#Sales!B4", "#Sales!B4"]);
  expect([await saved(), shown()]).toEqual(["#Sales!B4", "#Sales!B4"]);
  data?.deleteRows(3, 1);
  expect(await saved()).toContain("#REF!");
  await book.runtime.api.undo();
  expect([await saved(), shown()]).toEqual(["#Sales!B4", "#Sales!B4"]);
});

test("undo restores the first layout of a file's pivot table", async () => {
  const made = await openBook(BOOK);
  await made.change(PIVOT);
  await made.save();
  const book = await openBook(made.file());
  const [pivot] = filePivots(book.state);
  if (!pivot?.cachePath) throw new Error("The file has no pivot table.");
  const { path, cachePath, location } = pivot;
  const before = await book.save();
  const former = await book.part(path);
  await changeFile({ ...book.surface.view, setMessage() {}, setPendingEdits() {} }, (target) =>
    buildPivot(
      target,
      { ...PIVOT, values: [...PIVOT.values, { field: "Units", agg: "max" }] },
      { replaced: { sheetId: "sheet-2", location, part: { path, cachePath } } },
    ),
  );
  const after = await book.save();
  expect(after[1]?.pivots).not.toEqual(before[1]?.pivots);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(before);
  expect(await book.part(path)).toBe(former);
  await book.runtime.api.redo();
  expect(await book.save()).toEqual(after);
});

test("undo restores a pivot table's fields and source after their change was saved", async () => {
  const book = await openBook(BOOK);
  await book.change(PIVOT);
  const content = async () => {
    const sheets = await book.save();
    const { readPivotDefinition, file } = await openWorkbookBytes(book.file(), "a.xlsx");
    const definitions = file.sheets[1]?.pivotTables.map(({ path, cachePath }) => {
      const { dataFields, rowFields, colFields, sourceRef } = readPivotDefinition({ path, cachePath: cachePath ?? "" });
      return { dataFields: dataFields.map(({ name }) => name), rowFields, colFields, sourceRef };
    });
    return { sheets, definitions };
  };
  const before = await content();
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} } as never;
  const sheet = book.workbook.getSheetBySheetId("sheet-2");
  const place = { startRow: 1, endRow: 1, startColumn: 5, endColumn: 5 };
  const { replaced, layout, source, received } = await pivotToEdit(context, sheet as never, place);
  const values = [...layout.values, { field: "Units", agg: "max" } as const];
  const columns = ["Region", "Units"].map((label, colIndex) => ({ label, colIndex, isNumeric: colIndex === 1 }));
  const shorter = { ...source, area: { ...source.area, endRow: source.area.endRow - 1 } };
  const choice = { source: shorter, columns, layout: { ...layout, values }, target: "" };
  await updatePivotLayout(context, choice, replaced, received);
  const after = await content();
  expect(after.definitions).toMatchObject([{ dataFields: ["求和项:Units", "最大值项:Units"], sourceRef: "A1:B2" }]);
  const { undo, redo } = book.runtime.api;
  await undo.call(book.runtime.api);
  expect(await content()).toEqual(before);
  await redo.call(book.runtime.api);
  expect(await content()).toEqual(after);
  await undo.call(book.runtime.api);
  await undo.call(book.runtime.api);
  expect((await content()).definitions).toEqual([]);
  await redo.call(book.runtime.api);
  await redo.call(book.runtime.api);
  expect(await content()).toEqual(after);
});

test("undo restores a pivot table after its refresh was saved", async () => {
  const book = await openBook(BOOK);
  await book.change(PIVOT);
  const before = await book.save();
  await book.change({ op: "set_cell", sheetId, address: "A3", value: "North" });
  const moved = await book.save();
  await book.change({ op: "refresh_pivot", sheetId: "sheet-2" });
  const after = await book.save();
  expect(after[1]?.pivots).toEqual(["F2:G4"]);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(moved);
  await book.runtime.api.undo();
  expect(await book.save()).toEqual(before);
  await book.runtime.api.redo();
  await book.runtime.api.redo();
  expect(await book.save()).toEqual(after);
});

test("changes of new charts and shapes can be undone, whenever the workbook was saved", async () => {
  const book = await openBook(BOOK);
  const { created } = await book.change(CHART, SHAPE);
  const [chart = "", shape = ""] = created.map(({ id }) => id);
  const states = [await book.save()];
  for (const operation of [
    { op: "edit_chart", chartPath: chart, title: "Sold", legend: "none" },
    { op: "edit_shape", visualId: shape, text: "Look here", anchorCell: "K9" },
    { op: "delete_visual", visualId: chart },
    { op: "delete_visual", visualId: shape },
  ] satisfies WorkbookOperation[]) {
    await book.change(operation);
    states.push(await book.save());
  }
  expect(states.pop()?.[0]?.visuals).toEqual([]);
  for (const state of states.reverse()) {
    await book.runtime.api.undo();
    expect(await book.save()).toEqual(state);
  }
});

test("a pivot table's headings and totals are still bold in the file after its change was undone and redone", async () => {
  const book = await openBook(BOOK);
  await book.change(PIVOT);
  await book.save();
  const boldCells = async () => {
    const saved = await openWorkbookBytes(book.file(), "a.xlsx");
    const isBold = ({ styleIndex = -1 }) => saved.file.styles[styleIndex]?.bold;
    return windowOf(saved, "sheet-2")
      .cells.filter(isBold)
      .map(({ row, column }) => [row, column]);
  };
  const before = await boldCells();
  expect(before).not.toEqual([]);
  await book.change({ op: "set_cell", sheetId, address: "B2", value: 70 }, { op: "refresh_pivot", sheetId: "sheet-2" });
  await book.save();
  await book.runtime.api.undo();
  await book.runtime.api.redo();
  await book.save();
  expect(await boldCells()).toEqual(before);
});
