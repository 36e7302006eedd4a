import { Direction, ICommandService, type IRange } from "@univerjs/core";
import {
  AFTER_CELL_EDIT,
  AUTO_FILL_APPLY_TYPE,
  AutoFillCommand,
  CopySheetCommand,
  DeleteRangeMoveUpCommand,
  InsertRangeMoveDownCommand,
  InsertRowCommand,
  IRefSelectionsService,
  MoveRangeCommand,
  RefSelectionsService,
  SelectionMoveType,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { ReCalcSheetsFilterCommand, SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import { IEditorBridgeService, MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { afterEach, expect, test, vi } from "vitest";
import { area, sheetXml, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { tablesOf } from "../../formulas/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { fillCalculatedColumns, startCalculatedColumns } from "./calculated-columns.ts";
import { keepFilterRanges } from "./filters.ts";
import { growTables } from "./growing-tables.ts";
import { namePointedColumns } from "./pointed-columns.ts";
import { showTableLooks } from "./shown-looks.ts";
import { dropEmptyRecords } from "./table-size.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const UNITS = [5, 3, 4, 1, 2];
const PERCENT = mainXml(
  "styleSheet",
  `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><sz val="9"/><name val="Calibri"/></font></fonts>
  <fills count="1"><fill/></fills><borders count="1"><border/></borders>
  <cellXfs count="2"><xf/><xf numFmtId="9" fontId="1"/></cellXfs>`,
);

/**
 * Opens a table with five records from A2 on, whose amounts are calculated. There is a total below them if `totals` is
 * 1. With `format` 1, their first cells have a number format and a small font.
 */
async function openTable(totals: 0 | 1, format: 0 | 1 = 0) {
  const records = UNITS.map((units, at) => {
    const row = at + 2;
    const amount = `<c r="B${row}"><f>Sales[[#This Row],[Units]]*$D$1</f><v>${units * 2}</v></c>`;
    return `<row r="${row}"><c r="A${row}" s="${format}"><v>${units}</v></c>${amount}</row>`;
  });
  const end = 6 + totals;
  const total = totals ? `<row r="7">${text("A7", "Total")}<c r="B7"><f>SUM(B2:B6)</f><v>30</v></c></row>` : "";
  const columns =
    '<tableColumns count="2"><tableColumn id="1" name="Units"/><tableColumn id="2" name="Amount"/></tableColumns>';
  const style = '<tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/>';
  const table = mainXml(
    "table",
    `<autoFilter ref="A1:B6"/>${columns}${style}`,
    `id="1" name="Sales" displayName="Sales" ref="A1:B${end}" totalsRowCount="${totals}"`,
  );
  const sheets = [
    {
      rows: `<row r="1">${text("A1", "Units")}${text("B1", "Amount")}<c r="D1"><v>2</v></c></row>${records.join("")}${total}`,
      after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
      parts: [{ kind: "table", path: "xl/tables/table1.xml", content: table }],
    },
  ];
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: PERCENT }];
  return teachTables(smallWorkbook(sheets, { parts }));
}

async function teachTables(bytes: Uint8Array) {
  const book = await openLoaded(bytes);
  const ref = { current: book.state };
  for (const teach of [keepFilterRanges, fillCalculatedColumns, showTableLooks]) teach(book.runtime, ref);
  const { runtime, workbook, sheet } = book;
  const insertRows = (startRow: number, endRow: number) =>
    runtime.api.executeCommand(InsertRowCommand.id, {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      direction: Direction.UP,
      range: { startRow, endRow, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 } satisfies IRange,
    });
  return { ...book, insertRows, filtered: () => sheet.getFilter()?.getRange().getA1Notation() };
}

test("a table includes records that are entered right below it, until an undo", async () => {
  const { runtime, workbook, sheet, state, filtered, save } = await openTable(0, 1);
  const dispose = growTables(runtime, { current: state });
  const end = () => tablesOf(state)[0]?.area.endRow;
  sheet.getRange("A7:A8").setValues([[9], [8]]);
  expect([end(), filtered()]).toEqual([7, "A1:B8"]);
  expect(sheet.getRange("B8").getFormula()).toBe("=Sales[[#This Row],[Units]]*$D$1");
  await workbook.undo();
  expect([end(), filtered(), sheet.getRange("B7").getFormula()]).toEqual([5, "A1:B6", ""]);
  await workbook.redo();
  expect(end()).toBe(7);
  // None of the following cells extends the table.
  for (const [address, content] of [
    ["B9", "=SUM(B2:B8)"],
    ["A9", "合计"],
    ["D9", 1],
  ] as const) {
    sheet.getRange(address).setValue(content);
    expect(end()).toBe(7);
  }
  sheet.getRange("A9:B9").clearContent().merge();
  sheet.getRange("A9").setValue(7);
  expect(end()).toBe(7);
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheet.getSheetId() });
  const saved = await save();
  const { file } = saved;
  const inFile = windowOf(saved).cells.find(({ row, column }) => row === 7 && column === 0);
  expect(file.styles[inFile?.styleIndex ?? 0]).toEqual(file.styles[1]);
  expect(file.sheets.map(({ tables }) => tables[0]?.range)).toEqual([area("A1:B8"), area("A1:B8")]);
  dispose();
});

test("a new record of a table doesn't change another table beside it", async () => {
  const amount = (row: number) => `<c r="E${row}"><f>Right[[#This Row],[Units]]*2</f><v>2</v></c>`;
  const rows = [2, 3, 4, 5].map(
    (row) =>
      `<row r="${row}">${row < 4 ? `<c r="A${row}"><v>1</v></c>` : ""}<c r="D${row}"><v>1</v></c>${row === 4 ? '<c r="E4"><v>99</v></c>' : amount(row)}</row>`,
  );
  const headings = `<row r="1">${text("A1", "Units")}${text("D1", "Units")}${text("E1", "Amount")}</row>`;
  const tables = [
    ["Left", "A1:A3", ["Units"]],
    ["Right", "D1:E5", ["Units", "Amount"]],
  ] as const;
  const parts = tables.flatMap(([name, range, columns], at) =>
    onlyTable(name, range, columns).parts.map((part) => ({ ...part, path: `xl/tables/table${at + 1}.xml` })),
  );
  const after = '<tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>';
  const { runtime, sheet, state } = await teachTables(
    smallWorkbook([{ rows: headings + rows.join(""), after, parts }]),
  );
  growTables(runtime, { current: state });
  sheet.getRange("A4").setValue(5);
  expect(tablesOf(state).map(({ area }) => area.endRow)).toEqual([3, 4]);
  expect(sheet.getRange("E4").getValue()).toBe(99);
});

test("selecting all records of a column for a formula inserts a structured reference", async () => {
  const { runtime, workbook, sheet, state } = await openTable(1);
  const injector = runtime.univer.__getInjector();
  const editor = { visible$: { subscribe: () => ({ unsubscribe() {} }) } };
  injector.add([IEditorBridgeService, { useValue: editor as never }]);
  injector.add([IRefSelectionsService, { useClass: RefSelectionsService }]);
  namePointedColumns(runtime, { current: state });
  const marks = injector.get(IRefSelectionsService);
  for (const range of ["A2:A6", "B2:B5", "B2:B7"].map(area))
    marks.setSelections(
      workbook.getId(),
      sheet.getSheetId(),
      [{ range, primary: null, style: null }],
      SelectionMoveType.MOVE_END,
    );
  const { writeCellInterceptor } = injector.get(SheetInterceptorService);
  const entered = (f: string, sheetName = sheet.getSheetName()) =>
    writeCellInterceptor.fetchThroughInterceptors(AFTER_CELL_EDIT)({ f }, {
      worksheet: { getName: () => sheetName },
    } as never)?.f;
  const unchanged = "SUM(B2:B5,B2:B7,B2:B6,$A$2:$A$6)";
  expect(entered(`=SUM(A2:A6)+${unchanged}`)).toBe(`=SUM(Sales[Units])+${unchanged}`);
  expect(entered(`=SUM(${sheet.getSheetName()}!A2:A6,A2:A6)`, "Other")).toBe("=SUM(Sales[Units],A2:A6)");
});

test("a table includes a record that is filled down from its last one", async () => {
  const { runtime, workbook, sheet, state } = await openTable(0);
  growTables(runtime, { current: state });
  await runtime.api.executeCommand(AutoFillCommand.id, {
    sourceRange: area("A6:B6"),
    targetRange: area("A6:B7"),
    applyType: AUTO_FILL_APPLY_TYPE.COPY,
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
  });
  expect(tablesOf(state)[0]?.area.endRow).toBe(6);
});

test.each([0, 1] as const)("Tab in a table's last cell adds a record, with %i totals below", async (totals) => {
  const { runtime, workbook, sheet, state, save } = await openTable(totals);
  growTables(runtime, { current: state });
  const { univer } = runtime;
  univer.__getInjector().get(ICommandService).registerCommand(MoveSelectionEnterAndTabCommand);
  const tab = { direction: Direction.RIGHT, keycode: KeyCode.TAB };
  const end = () => tablesOf(state)[0]?.area.endRow;
  sheet.getRange("B6").activate();
  await runtime.api.executeCommand(MoveSelectionEnterAndTabCommand.id, tab);
  expect([end(), workbook.getActiveCell()?.getA1Notation()]).toEqual([6 + totals, "A7"]);
  expect(sheet.getRange("B7").getFormula()).toBe("=Sales[[#This Row],[Units]]*$D$1");
  expect((await save()).file.sheets[0]?.tables[0]?.range).toEqual(area(`A1:B${7 + totals}`));
  await workbook.undo();
  expect([end(), sheet.getRange("B7").getFormula()]).toEqual([5 + totals, totals ? "=SUM(B2:B6)" : ""]);
});

test.each([0, 1] as const)(
  "a table's last records are removed when they are empty, with %i totals below",
  async (totals) => {
    const { runtime, workbook, sheet, state, filtered, insertRows, save } = await openTable(totals);
    await insertRows(5 + totals, 5 + totals);
    if (totals) sheet.getRange("B8").setValue("=SUM(B2:B7)");
    const contents = () => [5, 6, 7, 8].map((row) => sheet.getRange(`B${row}`).getFormula());
    const table = () => tablesOf(state)[0];
    const [before, whole] = [contents(), table()?.area];
    const empty = (cells: string) => sheet.getRange(cells).clear();
    empty("A6:B7");
    const drop = (rows: number) => {
      const full = table();
      if (full) dropEmptyRecords(runtime, state, sheet, full, rows);
    };
    drop(2);
    const amount = "=Sales[[#This Row],[Units]]*$D$1";
    expect(contents()).toEqual([amount, totals ? "=SUM(B2:B5)" : "", "", ""]);
    expect([table()?.area, filtered()]).toEqual([area(`A1:B${5 + totals}`), "A1:B5"]);
    expect((await save()).file.sheets[0]?.tables[0]?.range).toEqual(area(`A1:B${5 + totals}`));
    await workbook.undo();
    await workbook.undo();
    expect([contents(), table()?.area, filtered()]).toEqual([before, whole, "A1:B7"]);
    // In the file, a table can't end in a row that was inserted since the file was opened. So the last records stay, and
    // get the table's formulas again.
    empty("A7:B7");
    drop(1);
    expect([contents(), table()?.area]).toEqual([before, whole]);
  },
);

test("a new record above the totals doesn't move cells beside the table", async () => {
  const { runtime, workbook, sheet, state, filtered, save } = await openTable(1);
  growTables(runtime, { current: state });
  const { univer } = runtime;
  univer.__getInjector().get(ICommandService).registerCommand(MoveSelectionEnterAndTabCommand);
  sheet.getRange("D6:D8").setValues([["x"], ["y"], ["z"]]);
  sheet.getRange("F1").setValue("=B7");
  sheet.getRange("B6").activate();
  const contents = () => [
    ...["A7", "B7", "A8", "B8", "F1"].map((at) => sheet.getRange(at).getFormula() || sheet.getRange(at).getRawValue()),
    ...sheet.getRange("D6:D8").getValues().flat(),
  ];
  const before = contents();
  await runtime.api.executeCommand(MoveSelectionEnterAndTabCommand.id, {
    direction: Direction.RIGHT,
    keycode: KeyCode.TAB,
  });
  const record = [null, "=Sales[[#This Row],[Units]]*$D$1"];
  expect(contents()).toEqual([...record, "Total", "=SUM(B2:B7)", "=B8", "x", "y", "z"]);
  expect([filtered(), workbook.getActiveCell()?.getA1Notation()]).toEqual(["A1:B7", "A7"]);
  expect((await save()).file.sheets[0]?.tables[0]).toMatchObject({ range: area("A1:B8"), totalsRowCount: 1 });
  await workbook.undo();
  expect([contents(), filtered()]).toEqual([before, "A1:B6"]);
});

test("applying a filter includes records entered below its list, but no totals", async () => {
  const { sheet, filtered } = await teachTables(smallWorkbook([{}]));
  sheet.getRange("A1:B3").setValues([
    ["Item", "Amount"],
    ["a", 1],
    ["b", 2],
  ]);
  sheet.getRange("A1:B3").createFilter();
  sheet.getRange("A4:B6").setValues([
    ["a", 3],
    ["c", 4],
    ["Total", "=SUM(B2:B5)"],
  ]);
  expect(filtered()).toBe("A1:B3");
  sheet.getFilter()?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["a"] } });
  expect(filtered()).toBe("A1:B5");
  expect(sheet.getFilter()?.getFilteredOutRows()).toEqual([2, 4]);
});

test("moving cells into a filtered list doesn't extend its filter", async () => {
  const { runtime, sheet, filtered } = await teachTables(smallWorkbook([{}]));
  sheet.getRange("A1:A5").setValues([["Kind"], ["a"], ["b"], ["a"], ["b"]]);
  sheet.getRange("A1:B5").createFilter();
  const move = (from: string, to: string) =>
    runtime.api.executeCommand(MoveRangeCommand.id, { fromRange: area(from), toRange: area(to) });
  await move("D1:D6", "B4:B9");
  expect(filtered()).toBe("A1:B5");
  // If the whole list is moved, the filter moves with it.
  await move("A1:B5", "D11:E15");
  expect(filtered()).toBe("D11:E15");
});

test("a filter moves to another sheet with its list, unless that sheet has a filter", async () => {
  const { runtime, workbook, sheet, save } = await teachTables(smallWorkbook([{}, { name: "Other" }]));
  const other = workbook.getSheetByName("Other");
  const cells = [["Kind"], ["a"], ["b"], ["a"], ["b"]];
  sheet.getRange("A1:A5").setValues(cells);
  sheet
    .getRange("A1:A5")
    .createFilter()
    ?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["a"] } });
  const hidden = [[2, 4], undefined];
  const shown = () => [sheet, other].map((one) => one?.getFilter()?.getFilteredOutRows());
  expect(shown()).toEqual(hidden);
  const move = (from: string, to: string) => {
    const ids = { fromSubUnitId: sheet.getSheetId(), toSubUnitId: other?.getSheetId() };
    return runtime.api.executeCommand(MoveRangeCommand.id, { fromRange: area(from), toRange: area(to), ...ids });
  };
  await move("A1:A5", "C11:C15");
  expect(shown()).toEqual([undefined, [12, 14]]);
  const { sheets } = (await save()).package;
  const refs = sheets.map(({ xml }) => /<autoFilter ref="([^"]*)/.exec(String(xml.bytes))?.[1]);
  expect(refs).toEqual([undefined, "C11:C15"]);
  await workbook.undo();
  expect(shown()).toEqual(hidden);
  other?.getRange("A1:A5").setValues(cells);
  other?.getRange("A1:A5").createFilter();
  await move("A1:A5", "C11:C15");
  expect(shown()).toEqual([undefined, []]);
  await workbook.undo();
  expect(shown()).toEqual([[2, 4], []]);
});

test("a filter follows its list when cells above it are inserted or deleted", async () => {
  const { runtime, workbook, sheet, filtered, save } = await teachTables(smallWorkbook([{}]));
  sheet.getRange("A5:B7").setValues([
    ["Item", "Amount"],
    ["a", 1],
    ["b", 2],
  ]);
  sheet
    .getRange("A5:B7")
    .createFilter()
    ?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["b"] } });
  const hidden = () => sheet.getFilter()?.getFilteredOutRows();
  const shift = (id: string, cells: string) => runtime.api.executeCommand(id, { range: area(cells) });
  for (const [id, cells, moved, row] of [
    [InsertRangeMoveDownCommand.id, "A2:B3", "A7:B9", 7],
    [DeleteRangeMoveUpCommand.id, "A1:C1", "A4:B6", 4],
    [InsertRangeMoveDownCommand.id, "D2", "A5:B7", 5],
  ] as const) {
    await shift(id, cells);
    expect([filtered(), hidden()]).toEqual([moved, [row]]);
    if (moved === "A7:B9") expect(windowOf(await save()).autoFilter).toMatchObject({ startRow: 6, endRow: 8 });
    await workbook.undo();
    expect([filtered(), hidden()]).toEqual(["A5:B7", [5]]);
  }
});

test("reapplying a filter keeps its criteria in the file, also on a protected sheet", async () => {
  const rows = [1, 2, 3, 4, 5].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const criteria = '<filterColumn colId="0"><top10 val="2" filterVal="4"/></filterColumn>';
  const after = `<sheetProtection sheet="1" autoFilter="0"/><autoFilter ref="A1:A4">${criteria}</autoFilter>`;
  const { runtime, refused, filtered, save } = await teachTables(smallWorkbook([{ rows, after }]));
  await runtime.api.executeCommand(ReCalcSheetsFilterCommand.id);
  expect([filtered(), refused]).toEqual(["A1:A5", []]);
  expect(sheetXml(await save())).toContain(`<autoFilter ref="A1:A5">${criteria}</autoFilter>`);
});

test("a table's filter covers exactly its records, also after rows were inserted", async () => {
  const { runtime, sheet, insertRows, filtered } = await openTable(0);
  sheet.getRange("A7:B7").setValues([[9, 9]]);
  expect(filtered()).toBe("A1:B6");
  // This command is otherwise only registered by the page.
  runtime.univer.__getInjector().get(ICommandService).registerCommand(SmartToggleSheetsFilterCommand);
  for (const selected of ["A3", "B3:D9"]) {
    sheet.getRange(selected).activate();
    for (const range of [undefined, "A1:B6"]) {
      await runtime.api.executeCommand(SmartToggleSheetsFilterCommand.id);
      expect(filtered()).toBe(range);
    }
  }
  // More rows are inserted than there are records below them.
  await insertRows(5, 7);
  expect(filtered()).toBe("A1:B9");

  const withTotals = await openTable(1);
  expect(withTotals.filtered()).toBe("A1:B6");
  await withTotals.insertRows(6, 6);
  expect(withTotals.filtered()).toBe("A1:B7");
  await withTotals.workbook.undo();
  expect(withTotals.filtered()).toBe("A1:B6");
});

test("a table without headings has no filter", async () => {
  const { workbook, sheet, filtered, save } = await openTable(0);
  sheet.getFilter()?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["2"] } });
  sheet.deleteRow(0);
  expect(filtered()).toBeUndefined();
  expect(sheet.getRange("A1:B3").createFilter()).toBeNull();
  const saved = await save();
  expect(saved.file.sheets[0]?.tables).toMatchObject([{ range: area("A1:B5"), headerRowCount: 0 }]);
  expect(sheetXml(saved)).not.toContain("hidden=");
  // The filter doesn't appear when the file is opened again, either.
  expect((await teachTables(saved.bytes)).filtered()).toBeUndefined();
  await workbook.undo();
  expect(filtered()).toBe("A1:B6");
});

test("a record that is moved above its table's header no longer belongs to the table", async () => {
  const { sheet, workbook, filtered, save } = await openTable(0);
  const saved = async () => (await save()).file.sheets[0]?.tables[0];
  sheet.moveRows(sheet.getRange("A4"), 0);
  expect(filtered()).toBe("A2:B6");
  expect(await saved()).toMatchObject({ range: area("A2:B6"), headerRowCount: 1 });
  await workbook.undo();
  expect(await saved()).toMatchObject({ range: area("A1:B6"), headerRowCount: 1 });
});

test("a list's filter covers its records without the totals right below them", async () => {
  const records = UNITS.map((units, at) => `<row r="${at + 2}"><c r="A${at + 2}"><v>${units}</v></c></row>`).join("");
  const totals = `<row r="7"><c r="A7"><f>SUM(A2:A6)</f><v>15</v></c></row><row r="8"><c r="A8"><f>A7*2</f><v>30</v></c></row>`;
  const { workbook, sheet, insertRows, filtered, save } = await teachTables(
    smallWorkbook([
      { rows: `<row r="1">${text("A1", "Units")}</row>${records}${totals}`, after: '<autoFilter ref="A1:A6"/>' },
    ]),
  );
  sheet.getRange("A7").setValue({ f: "=SUM(A2:A6)+1" });
  expect(filtered()).toBe("A1:A6");
  // More rows are inserted than there are records below them.
  await insertRows(3, 6);
  expect(filtered()).toBe("A1:A10");
  sheet.getRange("A11").setValue("Total");
  expect(windowOf(await save()).autoFilter).toMatchObject({ startRow: 0, endRow: 9 });
  for (const range of ["A1:A10", "A1:A6"]) {
    await workbook.undo();
    expect(filtered()).toBe(range);
  }
  // Rows right above the totals are also below the last record, and don't join the filter.
  await insertRows(6, 6);
  expect(filtered()).toBe("A1:A6");
});

test.each([
  ["between records", 3, 4],
  ["before the first", 1, 1],
  ["above the totals", 6, 6],
])("rows inserted %s get the table's formulas", async (_, first, last) => {
  const { sheet, insertRows, save } = await openTable(1);
  await insertRows(first, last);
  const saved = windowOf(await save()).cells;
  for (let row = first; row <= last; row++) {
    expect(sheet.getRange(row, 1).getFormula()).toBe("=Sales[[#This Row],[Units]]*$D$1");
    expect(saved.find((cell) => cell.row === row && cell.column === 1)?.formula).toBe(
      "=Sales[[#This Row],[Units]]*$D$1",
    );
    expect(sheet.getRange(row, 0).getFormula()).toBe("");
  }
});

/** Cells with a format from the file always have a fill in their style, even if it is empty. */
const FORMATS = [
  ["without a format", 0],
  ["with a number format", 1],
] as const;

test.each(FORMATS)(
  "sorting records %s keeps the table's alternating colours, and moves a cell's own colour",
  async (_, format) => {
    const { sheet, workbook } = await openTable(1, format);
    const fills = () =>
      [2, 3, 4, 5, 6].map((row) => sheet.getRange(`A${row}`).getCellStyleData()?.bg?.rgb || undefined);
    const before = fills();
    expect(new Set(before).size).toBe(2);
    sheet.getRange("A2").setBackgroundColor("#ff0000");
    sheet.getRange("A2:B6").sort({ column: 0, ascending: true });
    expect(fills()).toEqual([...before.slice(0, 4), "#ff0000"]);
    await workbook.undo();
    expect(fills()).toEqual(["#ff0000", ...before.slice(1)]);
  },
);

test.each(FORMATS)(
  "filling records %s keeps the table's alternating colours, and copies a cell's own colour",
  async (_, format) => {
    const { runtime, sheet, workbook } = await openTable(1, format);
    const fills = () =>
      [2, 3, 4, 5, 6].map((row) => sheet.getRange(`A${row}`).getCellStyleData()?.bg?.rgb || undefined);
    const before = fills();
    const fill = (sourceRange: IRange, targetRange: IRange) =>
      runtime.api.executeCommand(AutoFillCommand.id, {
        sourceRange,
        targetRange,
        applyType: AUTO_FILL_APPLY_TYPE.COPY,
        unitId: workbook.getId(),
        subUnitId: sheet.getSheetId(),
      });
    await fill(area("A2"), area("A2:A6"));
    expect(sheet.getRange("A2:A6").getRawValues().flat()).toEqual([5, 5, 5, 5, 5]);
    expect(fills()).toEqual(before);
    sheet.getRange("A4").setBackgroundColor("#ff0000");
    await fill(area("A4"), area("A4:A5"));
    expect(fills()).toEqual([...before.slice(0, 2), "#ff0000", "#ff0000", before[4]]);
  },
);

test.each(FORMATS)("records %s keep alternating colours when rows are inserted or removed", async (_, format) => {
  const { sheet, workbook, insertRows } = await openTable(1, format);
  const fillOf = (row: number) => sheet.getRange(`A${row}`).getCellStyleData()?.bg?.rgb || undefined;
  const fills = () => [2, 3, 4, 5, 6, 7, 8].map(fillOf);
  const [odd, even, , , , total] = fills();
  sheet.getRange("A4").setBackgroundColor("#ff0000");
  await insertRows(2, 2);
  await expect.poll(fills).toEqual([odd, even, odd, "#ff0000", odd, even, total]);
  await workbook.undo();
  await expect.poll(fills).toEqual([odd, even, "#ff0000", even, odd, total, undefined]);
  sheet.deleteRows(1, 1);
  await expect.poll(fills).toEqual([odd, "#ff0000", odd, even, total, undefined, undefined]);
});

test.each([
  ["all formats", { s: null }],
  ["the colour of a cell", { s: { bg: { rgb: null } } }],
  ["the whole cell", null],
])("clearing %s shows the table's colour again", async (_, given) => {
  const { runtime, sheet, workbook } = await openTable(0);
  const fillOf = () => sheet.getRange("A2").getCellStyleData()?.bg?.rgb;
  const stripe = fillOf();
  expect(stripe).toBeTruthy();
  sheet.getRange("A2").setBackgroundColor("#ff0000");
  await runtime.api.executeCommand(SetRangeValuesMutation.id, {
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
    cellValue: { 1: { 0: given } },
  });
  expect(fillOf()).toBe(stripe);
});

test("a table includes a column that is entered right beside it, until an undo", async () => {
  const { runtime, workbook, sheet, state, filtered, save } = await openTable(1);
  growTables(runtime, { current: state });
  const columns = () => tablesOf(state)[0]?.columns;
  sheet.getRange("C3").setValue("late");
  expect([columns(), filtered()]).toEqual([["Units", "Amount", "Column1"], "A1:C6"]);
  await workbook.undo();
  expect([columns(), filtered(), sheet.getRange("C1").getValue()]).toEqual([["Units", "Amount"], "A1:B6", null]);
  await workbook.redo();
  sheet.getRange("C1").setValue("Note");
  expect(columns()).toEqual(["Units", "Amount", "Note"]);
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheet.getSheetId() });
  const { file, package: saved } = await save();
  const grown = { range: area("A1:C7"), columns: ["Units", "Amount", "Note"] };
  expect(file.sheets.map(({ tables }) => tables[0])).toMatchObject([grown, grown]);
  expect(saved.parts.text("xl/tables/table1.xml")).toContain('<autoFilter ref="A1:C6"/>');
});

test.each([0, 1] as const)("a formula in an empty column fills the column, with %i totals below", async (totals) => {
  const { runtime, workbook, sheet, state } = await openTable(totals);
  growTables(runtime, { current: state });
  startCalculatedColumns(runtime, { current: state });
  const formulas = () => [2, 3, 4, 5, 6, 7].map((row) => sheet.getRange(`C${row}`).getFormula());
  sheet.getRange("C4").setValue("=A4/B4");
  await expect.poll(formulas).toEqual(["=A2/B2", "=A3/B3", "=A4/B4", "=A5/B5", "=A6/B6", ""]);
  await workbook.undo();
  expect(formulas()).toEqual(["", "", "=A4/B4", "", "", ""]);
  // A new formula in place of the common one also fills the column.
  await workbook.redo();
  sheet.getRange("C3").setValue("=A3*B3");
  await expect.poll(formulas).toEqual(["=A2*B2", "=A3*B3", "=A4*B4", "=A5*B5", "=A6*B6", ""]);
  await workbook.undo();
  expect(formulas()).toEqual(["=A2/B2", "=A3*B3", "=A4/B4", "=A5/B5", "=A6/B6", ""]);
  for (const _ of [1, 2]) await workbook.undo();
  expect(formulas()).toEqual(["", "", "=A4/B4", "", "", ""]);
  // A cell with its own formula is left alone.
  sheet.getRange("C6").setValue("=B6");
  await Promise.resolve();
  expect(formulas()).toEqual(["", "", "=A4/B4", "", "=B6", ""]);
});

test.each<[what: string, at: string, values: (string | number)[][], filled?: string]>([
  ["a total of the table", "C2", [["=SUM(Sales[Units])"]]],
  ["a total by its cells", "C2", [["=SUM(A2:A6)"]]],
  ["the name of a total", "C2", [["合计"]]],
  ["a formula beside the headings", "C1", [["=A2*2"]]],
  ["an amount beside the headings", "C1", [[1.06]]],
  ["a list that is longer than the table", "C5", [["a"], ["b"], ["c"], ["d"]]],
  ["a cell above an earlier one", "C2", [["a"]], "C5"],
])("a table doesn't include %s", async (_, at, values, filled) => {
  const { runtime, sheet, state } = await openTable(0);
  if (filled) sheet.getRange(filled).setValue("x");
  growTables(runtime, { current: state });
  const { startRow, startColumn } = area(at);
  sheet.getRange(startRow, startColumn, values.length, 1).setValues(values);
  expect(tablesOf(state)[0]?.area).toEqual(area("A1:B6"));
});

test("each sheet's filter follows its list, whichever was created last", async () => {
  const rows = ["a", "b", "c"].map((value, at) => `<row r="${at + 1}">${text(`A${at + 1}`, value)}</row>`).join("");
  const { runtime, workbook, state } = await openLoaded(smallWorkbook([{ rows }, { rows }]));
  keepFilterRanges(runtime, { current: state });
  const sheets = workbook.getSheets();
  for (const sheet of sheets) sheet.getRange("A1:A3").createFilter();
  for (const sheet of sheets) sheet.insertRows(0, 1);
  expect(sheets.map((sheet) => sheet.getFilter()?.getRange().getA1Notation())).toEqual(["A2:A4", "A2:A4"]);
});
