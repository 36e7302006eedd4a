import { afterEach, expect, test, vi } from "vitest";
import {
  type CellArea,
  parsePivotRequest,
  type WorkbookOperation,
  type WorkbookOperationOf,
} from "../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { area, cellsOf, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { chartVisual } from "../drawings/chart-visual.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { whenSheetsStart } from "../grid/index.ts";
import { growTables } from "../grid-extensions/tables/growing-tables.ts";
import { showTableLooks } from "../grid-extensions/tables/shown-looks.ts";
import { changeFile } from "../plans/applying/change-file.ts";
import { followCalculation } from "../saving/testing/shown-results.ts";
import { filePivots } from "../view/file-pivots.ts";
import { buildPivot } from "./build-pivot.ts";
import { fillPivotsOfFile, refreshAllPivots } from "./commands.tsx";
import { pivotSourceColumns } from "./dialog/source-columns.ts";
import { pivotChartAt, pivotSeries } from "./pivot-chart.ts";
import { installPivotData } from "./pivot-data.ts";
import { slicerMembers } from "./slicers/members.ts";
import { createFilter, setTimelineRange, toggleSlicerMember } from "./slicers/slicing.ts";
import { filtersOf, putSlicer } from "./slicers/store.ts";

const text = (address: string, value: string) => `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`;
const number = (address: string, value: number) => `<c r="${address}"><v>${value}</v></c>`;
const ROWS = [
  ["North", "Pen", 3],
  ["East", "Pen", 5],
  ["North", "Cup", 4],
] as const;
const SALES_SHEET = {
  name: "Sales",
  rows: [
    `<row r="1">${text("A1", "Region")}${text("B1", "Item")}${text("C1", "Units")}</row>`,
    ...ROWS.map(
      ([region, item, units], at) =>
        `<row r="${at + 2}">${text(`A${at + 2}`, region)}${text(`B${at + 2}`, item)}${number(`C${at + 2}`, units)}</row>`,
    ),
  ].join(""),
};
const SALES = smallWorkbook([SALES_SHEET, { name: "Report", rows: "" }]);
const [sheetId, report] = ["sheet-1", "sheet-2"];

// Code that finds a `window` in another test would assume that it runs in a page.
afterEach(() => void vi.unstubAllGlobals());

async function openBook(bytes: Uint8Array) {
  const book = await openForAgents(bytes);
  // The host only knows the file, and none of the later changes.
  answerReads(await openWorkbookBytes(bytes, "a.xlsx"));
  return book;
}

function answerReads(opened: OpenedWorkbook): void {
  vi.stubGlobal("window", {
    addEventListener() {},
    removeEventListener() {},
    workbookHost: {
      readPivotDefinition: async (request: unknown) => opened.readPivotDefinition(parsePivotRequest(request)),
    },
  });
}

type AddPivot = WorkbookOperationOf<"add_pivot">;

/** The operation for a pivot table in the report. By default, it has the units of each item. */
const addPivot = (targetCell: string, given: Partial<AddPivot> = {}): AddPivot => ({
  op: "add_pivot",
  sheetId,
  sourceRange: "A1:C4",
  targetCell,
  targetSheetId: report,
  rowFields: ["Item"],
  values: [{ field: "Units", agg: "sum" }],
  ...given,
});

async function withPivot() {
  const book = await openForAgents(SALES);
  const values: AddPivot["values"] = [{ field: "Units", agg: "sum", numFmt: "0.0" }];
  await book.change(addPivot("B2", { rowFields: ["Region", "Item"], values }));
  return openBook((await book.save()).bytes);
}

test("refreshing a file's pivot table includes new records, and extends it", async () => {
  const book = await withPivot();
  await book.change(
    { op: "set_range", sheetId, start: "A4", values: [["West", "Cup", 40]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const saved = await book.save();
  expect(cellsOf(saved, report)).toEqual({
    ...{ B2: "Region", C2: "Item", D2: "求和项:Units" },
    ...{ B3: "East", C3: "Pen", D3: 5, B4: "East", C4: "小计", D4: 5 },
    ...{ B5: "North", C5: "Pen", D5: 3, B6: "North", C6: "小计", D6: 3 },
    ...{ B7: "West", C7: "Cup", D7: 40, B8: "West", C8: "小计", D8: 40 },
    ...{ B9: "总计", D9: 48 },
  });
  await book.runtime.api.undo();
  expect(book.pending()).toBe(0);
});

test.each<[string, ...WorkbookOperation[]]>([
  ["a value", { op: "set_cell", sheetId: report, address: "D3", value: 9 }],
  ["values that begin beside it", { op: "set_range", sheetId: report, start: "A8", values: [["Note", "West"]] }],
  ["a sort", { op: "sort_range", sheetId: report, range: "B2:D8", byColumn: "D", order: "desc", hasHeader: true }],
  ["a copy", { op: "copy_range", sheetId: report, sourceSheetId: sheetId, source: "A1:C2", target: "D7" }],
  ["a fill", { op: "fill_range", sheetId: report, source: "F3", target: "D3:E3" }],
  ["a deletion", { op: "clear_range", sheetId: report, range: "B7:D8" }],
  ["a replacement", { op: "find_replace", sheetId: report, range: "A1:F20", find: "North", replace: "West" }],
  [
    "a row of the table beside it",
    { op: "add_table", sheetId: report, range: "F2:G4", name: "Notes" },
    { op: "add_table_row", sheetId: report, tableName: "Notes", row: 1, count: 1 },
  ],
])("agents can't change a pivot table's cells: %s", async (_, ...operations) => {
  const book = await withPivot();
  const before = cellsOf(await book.save(), report);
  const note = { op: "set_cell", sheetId: report, address: "F9", value: "checked" } as const;
  expect(await book.propose(note, ...operations)).toMatchObject({
    ok: false,
    message: expect.stringMatching(/PivotTable at B2:D8.*refresh_pivot/),
  });
  expect(cellsOf(await book.save(), report)).toMatchObject(before);
});

test("a new column of a file's pivot table has the borders of its neighbour", async () => {
  const { change, save } = await openForAgents(SALES);
  await change(addPivot("A1", { rowFields: ["Region"], columnField: ["Item"] }));
  const book = await openBook((await save()).bytes);
  const sheet = book.workbook.getSheetBySheetId(report)!;
  const lastRow = sheet.getDataRange().getLastRow();
  const borders = () =>
    ["C", "D", "E"].map((column) => {
      const { bd } = sheet.getRange(`${column}${lastRow}`).getCellStyleData("cell") ?? {};
      return Object.entries(bd ?? {}).flatMap(([side, line]) => (line ? side : []));
    });
  await book.change(
    { op: "format_range", sheetId: report, range: `C1:C${lastRow + 1}`, format: { border: { type: "left" } } },
    { op: "format_range", sheetId: report, range: `D1:D${lastRow + 1}`, format: { border: { type: "right" } } },
  );
  expect(borders()).toEqual([["l"], ["r"], []]);
  await book.change(
    { op: "set_range", sheetId, start: "B4", values: [["Zip"]] },
    { op: "set_range", sheetId, start: "B2", values: [["Cup"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  expect(borders()).toEqual([["l"], ["l"], ["r"]]);
});

test("records with an empty label have no text for it in the file, so that other programs show their own", async () => {
  const book = await openForAgents(SALES);
  await book.change(addPivot("A1", { sourceRange: "A1:C9", rowFields: ["Region"] }));
  const saved = await book.save();
  expect(cellsOf(saved, report)).toMatchObject({ A4: "(空白)", A5: "总计", B5: 12 });
  const { path, cachePath } = saved.file.sheets[1]!.pivotTables[0]!;
  const { fields } = saved.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  expect(fields[0]?.sharedItems).toEqual(["East", "North", null]);
});

test("a new pivot table shows its report filters above it", async () => {
  const book = await openForAgents(SALES);
  await book.change(addPivot("A3", { pageFields: ["Region"] }));
  expect(cellsOf(await book.save(), report)).toMatchObject({ A1: "Region", B1: "(全部)", A3: "Item" });
  // The name of the filter's choice is restored if somebody types over it.
  book.workbook.getSheetBySheetId(report)?.getRange("B1").setValue("West");
  expect(cellsOf(await book.save(), report)).toMatchObject({ B1: "(全部)" });
});

test.each(["of a new table", "new", "saved", "saved before there was a table"] as const)(
  "a pivot table includes new records and columns of its source table: %s",
  async (kind) => {
    const addTable = { op: "add_table", sheetId, range: "A1:C4", name: "Orders" } as const;
    const pivot = addPivot("A1");
    const steps = {
      "of a new table": [addTable, pivot],
      new: [addTable, null, pivot],
      saved: [addTable, pivot, null],
      "saved before there was a table": [pivot, null, addTable, null],
    }[kind];
    let book = await openForAgents(SALES);
    for (const step of steps) {
      if (step) await book.change(step);
      else book = await openBook((await book.save()).bytes);
    }
    const dispose = growTables(book.runtime, { current: book.state });
    const sheet = book.workbook.getSheetBySheetId(sheetId);
    const total = async () => {
      await book.change({ op: "refresh_pivot", sheetId: report });
      const shown = cellsOf(await book.save(), report);
      return [shown.A4, shown.B4];
    };
    sheet?.getRange("A5:D5").setValues([["West", "Cup", 40, "with a new column"]]);
    expect(await total()).toEqual(["总计", 52]);

    // The saved definition has the larger source, so that other programs refresh the pivot table with it.
    const saved = await book.save();
    const { path, cachePath } = saved.file.sheets[1]?.pivotTables[0] ?? {};
    expect(saved.readPivotDefinition({ path: path ?? "", cachePath: cachePath ?? "" })).toMatchObject({
      sourceSheet: "Sales",
      sourceRef: "A1:D5",
    });
    await book.workbook.undo();
    await book.workbook.undo();
    expect(await total()).toEqual(["总计", 12]);
    dispose();
  },
);

const TOTALLED = smallWorkbook([
  {
    ...SALES_SHEET,
    rows: `${SALES_SHEET.rows}<row r="5">${text("A5", "Total")}<c r="C5"><f>SUBTOTAL(109,Orders[Units])</f><v>12</v></c></row>`,
    ...onlyTable("Orders", "A1:C5", ["Region", "Item", "Units"], { attributes: 'totalsRowCount="1"' }),
  },
  { name: "Report", rows: "" },
]);

test.each(["new", "saved"])("a %s pivot table includes a record that is inserted above the total", async (kind) => {
  const made = await openForAgents(TOTALLED);
  await made.change(addPivot("A1"));
  const book = kind === "new" ? made : await openBook((await made.save()).bytes);
  await book.change(
    { op: "insert_rows", sheetId, row: 5, count: 1 },
    { op: "set_range", sheetId, start: "A5", values: [["West", "Cup", 40]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const saved = await book.save();
  expect(cellsOf(saved, report)).toMatchObject({ A4: "总计", B4: 52 });
  const { path = "", cachePath } = saved.file.sheets[1]?.pivotTables[0] ?? {};
  expect(saved.readPivotDefinition({ path, cachePath: cachePath ?? "" }).sourceRef).toBe("A1:C5");
});

test.each(["new", "saved"])("a %s pivot table finds its fields after a column came in between them", async (kind) => {
  const made = await openForAgents(SALES);
  await made.change(addPivot("A1"));
  const book = kind === "new" ? made : await openBook((await made.save()).bytes);
  await book.change({ op: "insert_cols", sheetId, column: "B", count: 1 });
  await book.change(
    { op: "set_range", sheetId, start: "B1", values: [["Discount"], [100], [100], [100]] },
    { op: "set_range", sheetId, start: "D4", values: [[40]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const shown = { A1: "Item", B1: "求和项:Units", A2: "Cup", B2: 40, A3: "Pen", B3: 8, A4: "总计", B4: 48 };
  const saved = await book.save();
  expect(cellsOf(saved, report)).toEqual(shown);

  const again = await openBook(saved.bytes);
  await again.change({ op: "refresh_pivot", sheetId: report });
  expect(cellsOf(await again.save(), report)).toEqual(shown);
});

test("numbers are grouped by their column, also after another column was inserted before it", async () => {
  const book = await openForAgents(SALES);
  await book.change(
    addPivot("A1", {
      rowFields: ["Units"],
      values: [{ field: "Units", agg: "count" }],
      groupings: [{ kind: "range", field: "Units", rangeStep: 5 }],
    }),
  );
  await book.change({ op: "insert_cols", sheetId, column: "B", count: 1 });
  const { package: saved } = await book.save();
  const caches = [...saved.parts.entries.keys()].filter((path) => /pivotCacheDefinition\d+\.xml$/.test(path));
  expect(caches.map((path) => saved.parts.text(path))).toEqual([expect.stringContaining('minValue="3" maxValue="5"')]);
});

test.each([
  [{ kind: "range", field: "Units", rangeStep: 5 }, ["5-10", "10-15", "40-45", "总计"]],
  [{ kind: "date", field: "Units", dateUnit: "month" }, ["1月", "2月", "总计"]],
] as const)("groups of a pivot table are sorted, and saved in its file: %o", async (grouping, groups) => {
  const made = await openForAgents(SALES);
  await made.change(
    addPivot("A1", {
      rowFields: ["Units"],
      columnField: ["Region"],
      values: [{ field: "Item", agg: "count" }],
      groupings: [grouping],
    }),
  );
  const book = await openBook((await made.save()).bytes);
  await book.change(
    { op: "set_range", sheetId, start: "A2", values: [["West", "Cup", 40]] },
    { op: "set_range", sheetId, start: "C4", values: [[12]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const saved = await book.save();
  const shown = cellsOf(saved, report);
  const { path = "", cachePath } = saved.file.sheets[1]?.pivotTables[0] ?? {};
  const { fields, fieldItems, rowLines, colLines } = saved.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  const labels = (field: number, lines: typeof rowLines) =>
    lines.map(({ t, members }) =>
      t === "grand" ? "总计" : fields[field]?.sharedItems[fieldItems[field]?.[members[0] ?? -1]?.x ?? -1],
    );
  const rows = Object.keys(shown).flatMap((at) => (/^A[3-9]/.test(at) ? [shown[at]] : []));
  const columns = Object.keys(shown).flatMap((at) => (/^[B-F]2/.test(at) ? [shown[at]] : []));
  expect(rows).toEqual(groups);
  expect([labels(2, rowLines), labels(0, colLines)]).toEqual([rows, columns]);

  const again = await openBook(saved.bytes);
  await again.change({ op: "refresh_pivot", sheetId: report });
  expect(cellsOf(await again.save(), report)).toEqual(shown);
});

/** The rows of the pivot table's header and totals. */
const BOLD_ROWS = [1, 3, 6, 7];

test("a slicer's selection is shown at once, saved, and can be undone", async () => {
  const book = await withPivot();
  const { state, opened } = book;
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} };
  // The page brings the file's formats into the grid.
  const cells = book.workbook.getSheetBySheetId(report)?.getSheet().getCellMatrix();
  for (const row of BOLD_ROWS) cells?.setValue(row, 1, { ...cells.getValue(row, 1), s: { bl: 1 } });
  const [pivot] = filePivots(state);
  const { path = "", cachePath = "" } = pivot ?? {};
  const definition = opened.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  const slicer = { id: "one", sheetId: report, pivotPath: path, field: 1, fieldName: "Item" };
  putSlicer(state, { ...slicer, ...slicerMembers(definition, 1) });
  const shown = () => filtersOf(state).slicers[0];
  const first = shown();
  if (!first) throw new Error("There is no slicer.");
  expect(first.members.map(({ label }) => label)).toEqual(["Cup", "Pen"]);

  await toggleSlicerMember(context, first, 0);
  expect(shown()?.selected).toEqual([1]);
  const sheet = book.runtime.api.getActiveWorkbook()?.getSheetBySheetId(report);
  const isBold = (row: number) => sheet?.getRange(row, 1).getCellStyleData("cell")?.bl === 1;
  // These are the header, the subtotals and the grand total, which was one row further down before.
  expect([1, 2, 3, 4, 5, 6, 7, 8].filter(isBold)).toEqual([1, 3, 5, 6]);
  await expect(toggleSlicerMember(context, first, 1)).rejects.toThrow("至少");
  const saved = await book.save();
  expect(cellsOf(saved, report)).toMatchObject({
    ...{ B2: "Region", C2: "Item", D2: "求和项:Units" },
    ...{ B3: "East", C3: "Pen", D3: 5, B4: "East", C4: "小计", D4: 5 },
    ...{ B5: "North", C5: "Pen", D5: 3, B6: "North", C6: "小计", D6: 3 },
    ...{ B7: "总计", C7: null, D7: 8, B8: null, C8: null, D8: null },
  });
  expect(saved.readPivotDefinition({ path, cachePath: cachePath ?? "" })).toMatchObject({
    outputRef: "B2:D7",
    fieldItems: [{}, [{ hidden: true }, { hidden: false }, {}], {}],
  });
  await book.runtime.api.undo();
  expect(shown()?.selected).toEqual([0, 1]);
  expect(book.pending()).toBe(0);
  // A refresh adds the source's new items to the slicer.
  await book.change({ op: "set_cell", sheetId, address: "B2", value: "Mug" });
  await book.change({ op: "refresh_pivot", sheetId: report });
  expect(shown()?.members.map(({ label }) => label)).toEqual(["Cup", "Pen", "Mug"]);
  await book.runtime.api.undo();
  expect(shown()?.members).toHaveLength(2);
});

test("a slicer of a report filter has its former items after a selection or an earlier refresh is undone", async () => {
  const made = await openForAgents(SALES);
  await made.change(addPivot("A3", { pageFields: ["Region"] }));
  const book = await openBook((await made.save()).bytes);
  const { state } = book;
  const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} };
  await book.change({ op: "set_cell", sheetId, address: "C2", value: 30 });
  await book.change({ op: "refresh_pivot", sheetId: report });
  const [pivot] = filePivots(state);
  if (!pivot) throw new Error("There is no pivot table.");
  await createFilter(context, { workbook: state, pivot }, 0, "slicer");
  const slicer = () => filtersOf(state).slicers[0];
  const first = slicer();
  if (!first) throw new Error("There is no slicer.");
  expect(first).toMatchObject({ members: [{ label: "East" }, { label: "North" }], selected: [0, 1] });

  await toggleSlicerMember(context, first, 0);
  expect(slicer()).toEqual({ ...first, selected: [1] });
  expect(cellsOf(await book.save(), report)).toMatchObject({ A6: "总计", B6: 34 });
  await book.runtime.api.undo();
  expect(slicer()).toEqual(first);
  expect(cellsOf(await book.save(), report)).toMatchObject({ A6: "总计", B6: 39 });
  await book.runtime.api.undo();
  expect(slicer()).toEqual(first);
  expect(cellsOf(await book.save(), report)).toMatchObject({ A6: "总计", B6: 12 });
});

test("a timeline shows the months of its pivot table, even if they were selected elsewhere", async () => {
  const days = ["2026/1/5", "2026/2/3", "2026/4/8", "2026/5/1"];
  const rows = days.map((day, at) => `<row r="${at + 2}">${text(`A${at + 2}`, day)}${number(`B${at + 2}`, 1)}</row>`);
  const headers = `<row r="1">${text("A1", "Day")}${text("B1", "Units")}</row>`;
  const made = await openForAgents(
    smallWorkbook([
      { name: "Sales", rows: headers + rows.join("") },
      { name: "Report", rows: "" },
    ]),
  );
  await made.change(addPivot("A1", { sourceRange: "A1:B5", rowFields: ["Day"] }));
  const month = (one: number) => 2026 * 12 + one - 1;
  async function withTimeline(bytes: Uint8Array) {
    const book = await openBook(bytes);
    const context = { ...book.surface.view, setMessage() {}, setPendingEdits() {} };
    const [pivot] = filePivots(book.state);
    if (!pivot) throw new Error("There is no pivot table.");
    await createFilter(context, { workbook: book.state, pivot }, 0, "timeline");
    const timeline = () => filtersOf(book.state).timelines[0] ?? expect.fail();
    const choose = (from: number, to: number) =>
      setTimelineRange(context, timeline(), { from: month(from), to: month(to) });
    return { ...book, timeline, choose };
  }
  const first = await withTimeline((await made.save()).bytes);
  expect(first.timeline().range).toBeNull();
  await first.choose(2, 3);
  expect(first.timeline().range).toEqual({ from: month(2), to: month(3) });
  await first.choose(2, 4);

  const again = await withTimeline((await first.save()).bytes);
  expect(again.timeline().range).toEqual({ from: month(2), to: month(4) });
  await again.choose(3, 4);
  await again.change({ op: "set_cell", sheetId, address: "A2", value: "2026/6/9" });
  await again.change({ op: "refresh_pivot", sheetId: report });
  expect(again.timeline()).toMatchObject({ maxMonth: month(6), range: { from: month(3), to: month(4) } });
  await again.runtime.api.undo();
  expect(again.timeline()).toMatchObject({ maxMonth: month(5), range: { from: month(3), to: month(4) } });
});

test("a chart shows a pivot table without its totals, before and after a save", async () => {
  const book = await openForAgents(SALES);
  await book.change(
    addPivot("B2", {
      columnField: ["Region"],
      values: [
        { field: "Units", agg: "sum" },
        { field: "Units", agg: "max" },
      ],
    }),
  );
  const chartOf = async ({ state, runtime }: typeof book) => {
    const sheet = runtime.api.getActiveWorkbook()?.getSheetBySheetId(report);
    const cell = { startRow: 4, endRow: 4, startColumn: 1, endColumn: 1 };
    const readValues = async (area: CellArea) =>
      (sheet?.getRange(area).getRawValues() ?? []).map((row) => row.map((value) => value ?? null));
    return pivotChartAt(state, report, cell, readValues);
  };
  const chart = await chartOf(book);
  expect(chart?.chart).toMatchObject({
    title: "数据透视图",
    categories: ["Cup", "Pen"],
    series: [
      { name: "East 求和项:Units", values: [null, 5], column: 2 },
      { name: "East 最大值项:Units", values: [null, 5] },
      { name: "North 求和项:Units", values: [4, 3] },
      { name: "North 最大值项:Units", values: [4, 3] },
    ],
    nameColumns: { startColumn: 1, endColumn: 1 },
    memberRows: [{ startRow: 4, endRow: 5 }],
  });
  expect(await chartOf(await openBook((await book.save()).bytes))).toEqual(chart);
});

/** Gives the file's pivot table another layout, and returns the path of its part. */
async function layOutAnew({ surface, state }: Awaited<ReturnType<typeof withPivot>>): Promise<string> {
  const [pivot] = filePivots(state);
  if (!pivot?.cachePath) throw new Error("The file has no pivot table.");
  const { path, cachePath, sheetId: home, location } = pivot;
  await changeFile({ ...surface.view, setMessage() {}, setPendingEdits() {} }, (target) =>
    buildPivot(target, addPivot("B2", { values: [{ field: "Units", agg: "max" }] }), {
      replaced: { sheetId: home, location, part: { path, cachePath } },
    }),
  );
  return path;
}

test("the layout of a file's pivot table can be changed", async () => {
  const book = await withPivot();
  const path = await layOutAnew(book);
  const saved = await book.save();
  expect(cellsOf(saved, report)).toEqual({
    ...{ B2: "Item", C2: "最大值项:Units", B3: "Cup", C3: 4, B4: "Pen", C4: 5, B5: "总计", C5: 5 },
  });
  expect(saved.file.sheets[1]?.pivotTables).toMatchObject([{ path, outputRef: "B2:C5" }]);
});

test.each<[string, (book: Awaited<ReturnType<typeof withPivot>>) => unknown]>([
  ["has another layout", layOutAnew],
  [
    "has become shorter",
    ({ change }) =>
      change({ op: "set_cell", sheetId, address: "A3", value: "North" }, { op: "refresh_pivot", sheetId: report }),
  ],
  ["stands beside a new one", ({ change }) => change(addPivot("F2"))],
])("copies of a sheet have its pivot table in its present state, also one that %s", async (_, act) => {
  const book = await withPivot();
  await act(book);
  await book.change({ op: "duplicate_sheet", sheetId: report, name: "Copy" });
  await book.change({ op: "duplicate_sheet", sheetId: "Copy", name: "Copy of the copy" });
  const saved = await book.save();
  const [original, ...copies] = saved.file.sheets.slice(1).map(({ pivotTables }) =>
    pivotTables.map(({ path, cachePath }) => {
      const { outputRef, rowFields, rowLines } = saved.readPivotDefinition({ path, cachePath: cachePath ?? "" });
      return { outputRef, rowFields, rowLines };
    }),
  );
  expect(copies).toEqual([original, original]);

  const again = await openBook(saved.bytes);
  for (const { id } of saved.file.sheets.slice(1)) await again.change({ op: "refresh_pivot", sheetId: id });
  const refreshed = await again.save();
  for (const { id } of saved.file.sheets.slice(1)) expect(cellsOf(refreshed, id)).toEqual(cellsOf(saved, report));
});

test("a pivot table without a layout from another program gets one when it is refreshed", async () => {
  const book = await withPivot();
  const { path = "", cachePath } = filePivots(book.state)[0] ?? {};
  const definition = book.opened.readPivotDefinition({ path, cachePath: cachePath ?? "" });
  book.state.pivotDefinitions.set(path, { ...definition, rowLines: [], colLines: [] });
  await book.change({ op: "refresh_pivot", sheetId: report });
  const saved = await book.save();
  expect(cellsOf(saved, report)).toMatchObject({ B2: "Region", C2: "Item", D2: "求和项:Units", B8: "总计", D8: 12 });
  expect(saved.file.sheets[1]?.pivotTables).toMatchObject([{ path, outputRef: "B2:D8" }]);
});

test("a pivot table with cells isn't refreshed when its file is opened", async () => {
  const { surface } = await withPivot();
  const setMessage = vi.fn();
  await fillPivotsOfFile({ ...surface.view, setMessage, setPendingEdits() {} });
  expect(setMessage).not.toHaveBeenCalled();
});

test.each([
  ["refreshing", refreshAllPivots],
  ["opening a file", fillPivotsOfFile],
])(
  "%s shows everything possible, also from a cache in an unusual folder, and reports what is missing",
  async (_, layOut) => {
    const cache = {
      kind: "pivotCacheDefinition",
      path: "pivotCache/pivotCacheDefinition1.xml",
      content: mainXml(
        "pivotCacheDefinition",
        `<cacheSource type="worksheet"><worksheetSource ref="A1:C4" sheet="Sales"/></cacheSource>
      <cacheFields><cacheField name="Region"><sharedItems><s v="North"/><s v="East"/></sharedItems></cacheField>
      <cacheField name="Item"><sharedItems/></cacheField><cacheField name="Units"><sharedItems/></cacheField></cacheFields>`,
      ),
    };
    const pivot = (at: number, ref: string, shown: string, member = "") => ({
      kind: "pivotTable",
      path: `xl/pivotTables/pivotTable${at}.xml`,
      parts: [cache],
      content: mainXml(
        "pivotTableDefinition",
        `<location ref="${ref}" firstHeaderRow="0" firstDataRow="0" firstDataCol="0"/>
      <pivotFields><pivotField axis="axisRow"><items><item x="0" ${member}/><item x="1"/></items></pivotField><pivotField/>
      <pivotField dataField="1"/></pivotFields><rowFields><field x="0"/></rowFields>
      <dataFields><dataField name="Sum" fld="2" ${shown}/></dataFields>`,
        `name="P${at}" cacheId="1"`,
      ),
    });
    const parts = [
      pivot(1, "A1", 'showDataAs="difference" baseField="0" baseItem="0"'),
      pivot(2, "E1", ""),
      pivot(3, "I1", "", 'h="1"'),
    ];
    const bytes = smallWorkbook([SALES_SHEET, { name: "Report", parts }], {
      after: '<pivotCaches><pivotCache cacheId="1" r:id="rId3"/></pivotCaches>',
      parts: [cache],
    });
    const book = await openBook(bytes);
    const said: string[] = [];
    await layOut({ ...book.surface.view, setMessage: (text) => void said.push(text), setPendingEdits() {} });
    expect(said).toEqual([expect.stringMatching(/^刷新了 2 个数据透视表，另有 1 个保持原样：.*无法刷新/)]);
    const saved = await book.save();
    expect(cellsOf(saved, report)).toEqual({
      ...{ E1: "行标签", F1: "Sum", E2: "North", F2: 7, E3: "East", F3: 5, E4: "总计", F4: 12 },
      ...{ I1: "行标签", J1: "Sum", I2: "East", J2: 5, I3: "总计", J3: 5 },
    });
  },
);

test.each(["new", "saved"])("a chart of a %s pivot table follows it", async (kind) => {
  const made = await openForAgents(SALES);
  await made.change(addPivot("B2"), { op: "add_chart", sheetId: report, chartType: "column", dataRange: "B2:C4" });
  const book = kind === "new" ? made : await openBook((await made.save()).bytes);
  await book.change(
    { op: "set_range", sheetId, start: "B2", values: [["Bag"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const { file } = await book.save();
  expect(file.visuals).toMatchObject([
    {
      chart: {
        series: [{ categories: expect.arrayContaining(["Bag", "Cup", "Pen"]), valuesRef: "'Report'!$C$3:$C$5" }],
      },
    },
  ]);
});

/** Adds a chart like the page does if a cell of a pivot table is selected. */
async function addPivotChart(
  { state, runtime }: Awaited<ReturnType<typeof openForAgents>>,
  chartType: "column" | "pie",
  isPivotChart?: boolean,
) {
  const sheet = runtime.api.getActiveWorkbook()?.getSheetBySheetId(report);
  if (!sheet) throw new Error("The report is gone.");
  const found = await pivotChartAt(state, report, area("B3"), async (cells) =>
    sheet
      .getRange(cells)
      .getRawValues()
      .map((row) => row.map((value) => value ?? null)),
  );
  const place = { id: "added-chart-1", sheetId: report, chartType, area: area("B2:D8"), others: [] };
  const made = chartVisual(place, "", found ? pivotSeries(found.chart, sheet, isPivotChart) : []);
  const { visualAdds } = state.editJournal;
  visualAdds.push({ ...made, chart: made.chart && { ...made.chart, ...(isPivotChart && { isPivotChart }) } });
  return visualAdds;
}

test.each([
  {
    isPivotChart: undefined,
    before: ["('Report'!$D$3,'Report'!$D$5:$D$6)", "('Report'!$B$3:$C$3,'Report'!$B$5:$C$6)"],
    after: [
      "('Report'!$D$3,'Report'!$D$5,'Report'!$D$7)",
      "('Report'!$B$3:$C$3,'Report'!$B$5:$C$5,'Report'!$B$7:$C$7)",
    ],
  },
  {
    isPivotChart: true,
    before: ["'Report'!$D$3:$D$8", "'Report'!$B$3:$C$8"],
    after: ["'Report'!$D$3:$D$9", "'Report'!$B$3:$C$9"],
  },
])(
  "a chart of a pivot table with subtotals refers to its cells, and is updated (pivot chart: $isPivotChart)",
  async (chart) => {
    const { isPivotChart } = chart;
    const book = await openForAgents(SALES);
    await book.change(addPivot("B2", { rowFields: ["Region", "Item"] }));
    const visualAdds = await addPivotChart(book, "column", isPivotChart);
    const seriesOf = ([valuesRef, categoriesRef]: readonly string[]) => ({
      nameRef: "'Report'!$D$2",
      valuesRef,
      categoriesRef,
    });
    const shown = () => visualAdds[0]?.chart?.series;
    expect(shown()).toMatchObject([
      { ...seriesOf(chart.before), categories: ["Pen", "Cup", "Pen"], outerCategories: [["East", "North", ""]] },
    ]);
    const [before] = visualAdds;
    await book.change({ op: "set_cell", sheetId, address: "C2", value: 30 }, { op: "refresh_pivot", sheetId: report });
    // The values of the chart aren't recorded again, since the chart reads them itself. Its other settings are kept.
    expect(visualAdds[0]).toBe(before);
    await book.change(
      { op: "set_cell", sheetId, address: "A2", value: "South" },
      { op: "refresh_pivot", sheetId: report },
    );
    expect(shown()).toMatchObject([
      { ...seriesOf(chart.after), values: [5, 4, 30], outerCategories: [["East", "North", "South"]] },
    ]);
  },
);

test.each([
  { kind: "column", names: [["East", "North"], ["North"], ["East", "North"]] },
  { kind: "pie", names: [["East"], ["North"], ["East"]] },
] as const)("a $kind chart shows columns again that return to its pivot table", async ({ kind, names }) => {
  const book = await openForAgents(SALES);
  await book.change(addPivot("B2", { columnField: "Region" }));
  const visualAdds = await addPivotChart(book, kind);
  const shown = [visualAdds[0]];
  for (const value of ["North", "East"]) {
    await book.change({ op: "set_cell", sheetId, address: "A3", value }, { op: "refresh_pivot", sheetId: report });
    shown.push(visualAdds[0]);
  }
  expect(shown.map((visual) => visual?.chart?.series.map(({ name }) => name))).toEqual(names);
});

test("a refreshed pivot table keeps the number format of its cells", async () => {
  const book = await openForAgents(SALES);
  await book.change(addPivot("B2"));
  await book.change({ op: "format_range", sheetId: report, range: "C3:C5", format: { numberFormat: "0.0" } });
  await book.change(
    { op: "set_range", sheetId, start: "B2", values: [["Bag"]] },
    { op: "refresh_pivot", sheetId: report },
  );
  const sheet = book.workbook.getSheetBySheetId(report);
  expect([3, 5].map((row) => sheet?.getRange(row - 1, 2).getCellStyleData("cell")?.n?.pattern)).toEqual(["0.0", "0.0"]);
});

test("a pivot table's cells can be formatted, but not changed, cleared or moved", async () => {
  const book = await withPivot();
  const sheet = book.workbook.getSheetBySheetId(report);
  if (!sheet) throw new Error("The report is gone.");
  const before = cellsOf(await book.save(), report);
  sheet.getRange("D3").setValue(99);
  sheet.getRange("A1:D4").clearContent();
  sheet.getRange("D3").setFontWeight("bold");
  sheet.getRange("F3").setValue("note");
  expect(sheet.getRange("D3").getCellStyleData()?.bl).toBe(1);
  expect(cellsOf(await book.save(), report)).toEqual({ ...before, F3: "note" });
});

test("GETPIVOTDATA returns the current values of a pivot table, before and after a save", async () => {
  const openComputed = (bytes: Uint8Array) =>
    openForAgents(bytes, undefined, (runtime, ref) => {
      installFormulaEngine(runtime, ref);
      whenSheetsStart(runtime, () => installPivotData(runtime, ref));
    });
  const made = await openComputed(SALES);
  await made.change(addPivot("B2", { rowFields: ["Region", "Item"] }));
  const asked = {
    'GETPIVOTDATA("Units",Report!$B$2)': [12, 51],
    'GETPIVOTDATA("求和项:Units",Report!$B$2,"Region","north")*2': [14, 92],
    'GETPIVOTDATA("Units",Report!$B$2,"Item",B2,"Region",A2)': [3, 42],
    'GETPIVOTDATA("Units",Report!$B$2,"Item","Pen")': ["#REF!", "#REF!"],
    'IFERROR(GETPIVOTDATA("Units",Report!$B$2,"Region","South"),"none")': ["none", "none"],
  };
  const formulas = Object.keys(asked).map((formula) => [`=${formula}`]);
  await made.change({ op: "set_range", sheetId, start: "F1", values: formulas });
  const results = async ({ runtime, workbook }: typeof made) => {
    const calculation = followCalculation(runtime);
    runtime.api.getFormula().executeCalculation();
    await calculation.settled();
    const cells = workbook.getSheetBySheetId(sheetId)?.getRange("F1:F5").getValues();
    return cells?.flat();
  };
  expect(await results(made)).toEqual(Object.values(asked).map(([before]) => before));
  const book = await openComputed((await made.save()).bytes);
  answerReads(book.opened);
  for (const one of [made, book]) {
    await one.change(
      { op: "set_range", sheetId, start: "C2", values: [[42]] },
      { op: "refresh_pivot", sheetId: report },
    );
    expect(await results(one)).toEqual(Object.values(asked).map(([, after]) => after));
  }
});

test("redoing a pivot table on a new sheet restores its colours, which aren't saved as cell formats", async () => {
  const book = await openForAgents(SALES);
  const context = {
    gridRef: { current: book.runtime },
    lazyWorkbookRef: { current: book.state },
    setMessage() {},
    setPendingEdits() {},
  };
  showTableLooks(book.runtime, context.lazyWorkbookRef);
  const values = [{ field: "Units", agg: "sum" } as const];
  const { sheetId: own } = await changeFile(context, (target) =>
    buildPivot(
      target,
      { op: "add_pivot", sheetId, sourceRange: "A1:C4", targetCell: "A3", rowFields: "Item", values },
      { sheetFor: () => target.workbook.insertSheet("Totals").getSheetId() },
    ),
  );
  const grounds = () =>
    ["A3", "B3", "A4", "B6"].map(
      (cell) => book.workbook.getSheetBySheetId(own)?.getRange(cell).getCellStyleData()?.bg?.rgb || undefined,
    );
  const shown = grounds();
  expect(new Set(shown).size).toBe(2);
  await book.runtime.api.undo();
  await book.runtime.api.redo();
  expect(grounds()).toEqual(shown);
  const saved = await book.save();
  const fills = windowOf(saved, "sheet-3").cells.map(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.fillColor);
  expect(new Set(fills)).toEqual(new Set([undefined]));
});

test("a column of amounts is summed, also if its first records are empty", async () => {
  const records = [
    ["Day", "Debit", "Credit"],
    ["Mon", "", 5],
    ["Tue", "", "-"],
    ["Wed", 30, 6],
  ];
  const rows = records.map((record, row) => {
    const cells = record.map((value, at) => {
      const address = `${"ABC"[at]}${row + 1}`;
      return typeof value === "number" ? number(address, value) : value && text(address, value);
    });
    return `<row r="${row + 1}">${cells.join("")}</row>`;
  });
  const { surface } = await openBook(smallWorkbook([{ rows: rows.join("") }]));
  const columns = await pivotSourceColumns(surface.view, { sheetId, area: area("A1:C4") });
  expect(columns.filter(({ isNumeric }) => isNumeric).map(({ label }) => label)).toEqual(["Debit", "Credit"]);
});

/** The first of January and of February 2027. */
const MONTHS = [46_388, 46_419] as const;

async function withMonths(bytes: Uint8Array) {
  const book = await openBook(bytes);
  const sheet = book.workbook.getSheetBySheetId(sheetId);
  for (const [at, month] of MONTHS.entries())
    sheet?.getRange(0, at + 1).setValue({ v: month, t: 2, s: { n: { pattern: 'yyyy"年"m"月"' } } });
  return book;
}

test("pivot fields with dates as headings are named as the cells show them, also in the saved file", async () => {
  const made = await withMonths(SALES);
  const columns = await pivotSourceColumns(made.surface.view, { sheetId, area: area("A1:C4") });
  expect(columns.map(({ label }) => label)).toEqual(["Region", "2027年1月", "2027年2月"]);
  await made.change(addPivot("A1", { rowFields: ["2027年1月"], values: [{ field: "2027年2月", agg: "sum" }] }));
  const shown = { A1: "2027年1月", B1: "求和项:2027年2月", A2: "Cup", B2: 4, A3: "Pen", B3: 8, A4: "总计", B4: 12 };
  const saved = await made.save();
  expect(cellsOf(saved, report)).toEqual(shown);

  const again = await openBook(saved.bytes);
  await again.change({ op: "set_cell", sheetId, address: "C4", value: 40 }, { op: "refresh_pivot", sheetId: report });
  expect(cellsOf(await again.save(), report)).toEqual({ ...shown, B2: 40, B4: 48 });
});
