import { CommandType, ICommandService } from "@univerjs/core";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import { expect, test, vi } from "vitest";
import { getOrCreate } from "../../../shared/index.ts";
import { cellsOf, sheetXml, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFileNames, installFileNotes, installSheetFeatures } from "../features/index.ts";
import { cellKey } from "../journal/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { buildSavePayload } from "./payload.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const cell = (address: string, value: string | number, formula?: string) =>
  `<c r="${address}">${formula ? `<f>${formula}</f>` : ""}<v>${value}</v></c>`;
const row = (number: number, ...cells: string[]) => `<row r="${number}">${cells.join("")}</row>`;

/** A sheet with numbers and formulas, and another sheet that refers to it. */
const BOOK = smallWorkbook([
  {
    name: "Data",
    rows:
      row(1, cell("A1", 1), cell("B1", 10)) +
      row(2, cell("A2", 2), cell("B2", 20)) +
      row(3, cell("A3", 3), cell("B3", 30), cell("C3", 33, "A3+B3")) +
      row(5, cell("A5", 6, "SUM(A1:A3)")),
  },
  { name: "Other", rows: row(1, cell("A1", 3, "Data!A3"), cell("B1", 7)) },
  { name: "Idle", rows: row(1, cell("A1", 5)) },
]);

test("typed values, formulas and formats reach the file, and nothing else changes", async () => {
  const book = await openInGrid(BOOK);
  const { sheet } = book;
  sheet.getRange("A1").setValue(100);
  sheet.getRange("B2").setValue("text");
  sheet.getRange("D1").setValue({ f: "=A1*2" });
  sheet.getRange("D2").setValue(true);
  sheet.getRange("B3").setFontWeight("bold");
  sheet.getRange("B3").setBackgroundColor("#ffee00");
  sheet.getRange("A2").setNumberFormat("0.00%");
  sheet.getRange("A5").setValue({ f: null });
  const saved = await book.save();
  expect(cellsOf(saved)).toEqual({
    A1: 100,
    B1: 10,
    D1: "=A1*2",
    A2: 2,
    B2: "text",
    D2: true,
    A3: 3,
    B3: 30,
    C3: "=A3+B3",
    A5: 6,
  });
  const styles = windowOf(saved).cells.map(({ row, column, styleIndex }) => [
    row,
    column,
    saved.file.styles[styleIndex ?? 0],
  ]);
  expect(styles).toContainEqual([2, 1, expect.objectContaining({ bold: true, fillColor: "#FFEE00" })]);
  expect(styles).toContainEqual([1, 0, expect.objectContaining({ numberFormat: "0.00%" })]);
  expect(saved.touchedEntries).not.toContain("xl/worksheets/sheet3.xml");
});

test("edits are saved in the right cells after rows and columns were inserted and removed", async () => {
  const book = await openInGrid(BOOK);
  const { sheet } = book;
  sheet.getRange("B3").setValue(31);
  sheet.getRange("D3").setValue({ f: "=A3*B3" });
  sheet.insertRowsBefore(1, 2);
  sheet.getRange("A2").setValue("new");
  sheet.deleteColumns(2, 1);
  const saved = await book.save();
  expect(cellsOf(saved)).toEqual({
    A1: 1,
    B1: 10,
    A2: "new",
    A4: 2,
    B4: 20,
    A5: 3,
    B5: 31,
    C5: "=A5*B5",
    A7: "=SUM(A1:A5)",
  });
  expect(cellsOf(saved, "sheet-2").A1).toBe("=Data!A5");
});

test("undone edits aren't saved, and redone ones are", async () => {
  const book = await openInGrid(BOOK);
  const { sheet, runtime } = book;
  sheet.getRange("A1").setValue(100);
  sheet.deleteRows(1, 1);
  sheet.getRange("A2").setFontWeight("bold");
  sheet.getRange("F1:G2").merge();
  sheet.setColumnWidth(1, 140);
  expect(book.pending()).toBeGreaterThan(3);
  for (let step = 0; step < 5; step++) await runtime.api.undo();
  expect(book.pending()).toBe(0);
  await runtime.api.redo();
  await runtime.api.redo();
  expect(cellsOf(await book.save())).toMatchObject({ A1: 100, A2: 3, A4: "=SUM(A1:A2)" });
});

test("sheets are added, copied with their edits, renamed, hidden, moved and removed", async () => {
  const book = await openInGrid(BOOK);
  const { workbook, sheet } = book;
  sheet.getRange("B1").setValue(11);
  const copy = workbook.duplicateSheet(sheet);
  copy.setName("Copy");
  copy.getRange("B2").setValue(22);
  const added = workbook.insertSheet("New");
  added.getRange("A1").setValue({ f: "=Data!B1+Copy!B2" });
  sheet.setName("Figures");
  workbook.getSheetByName("Other")?.hideSheet();
  workbook.deleteSheet("sheet-3");
  workbook.moveSheet(added, 0);
  const saved = await book.save();
  expect(saved.file.sheets.map(({ name, hidden }) => (hidden ? `(${name})` : name))).toEqual([
    "New",
    "Figures",
    "Copy",
    "(Other)",
  ]);
  const byName = (name: string) => cellsOf(saved, saved.file.sheets.find((one) => one.name === name)?.id);
  expect(byName("New")).toEqual({ A1: "=Figures!B1+Copy!B2" });
  expect(byName("Figures")).toMatchObject({ B1: 11, B2: 20 });
  expect(byName("Copy")).toMatchObject({ B1: 11, B2: 22, A5: "=SUM(A1:A3)" });
  expect(byName("Other").A1).toBe("=Figures!A3");
});

test("sizes, hidden lines, merged cells, frozen panes, notes, names, rules and filters are saved", async () => {
  const book = await openInGrid(BOOK);
  const { api } = book.runtime;
  const { workbook, sheet } = book;
  sheet.setRowHeight(0, 40);
  sheet.setColumnWidth(1, 140);
  sheet.hideRows(3, 1);
  sheet.hideColumns(4, 1);
  sheet.getRange("F1:G2").merge();
  sheet.setFrozenRows(1);
  sheet.getRange("B2").createOrUpdateNote({ id: "n", row: 1, col: 1, note: "Ann:\nCheck", width: 100, height: 50 });
  workbook.insertDefinedName("TaxRate", "Data!$B$1");
  sheet.getRange("B1:B3").setDataValidation(api.newDataValidation().requireNumberBetween(1, 99).build());
  sheet.addConditionalFormattingRule(
    sheet
      .newConditionalFormattingRule()
      .whenNumberGreaterThan(15)
      .setRanges([sheet.getRange("B1:B3").getRange()])
      .setBold(true)
      .build(),
  );
  sheet.getRange("A1:B3").createFilter();
  sheet.getFilter()?.setColumnFilterCriteria(1, { colId: 1, filters: { filters: ["20"] } });
  const saved = await book.save();
  const { rows, merges, dataValidations, conditionalRules, autoFilter } = windowOf(saved);
  expect(rows).toContainEqual(expect.objectContaining({ row: 0, height: 30, customHeight: true }));
  expect(rows.filter(({ hidden }) => hidden).map(({ row }) => row)).toEqual([2, 3]);
  expect(merges).toEqual([{ startRow: 0, startColumn: 5, endRow: 1, endColumn: 6 }]);
  expect(dataValidations).toMatchObject([{ ruleType: "decimal", formulas: ["1", "99"] }]);
  expect(conditionalRules).toMatchObject([{ ruleType: "cellIs", operator: "greaterThan", formulas: ["15"] }]);
  expect(autoFilter).toEqual({ startRow: 0, startColumn: 0, endRow: 2, endColumn: 1 });
  const [data] = saved.file.sheets;
  expect(data).toMatchObject({
    freeze: { frozenRows: 1 },
    comments: [{ row: 1, column: 1, author: "Ann", text: "Check" }],
  });
  expect(data?.columnWidths).toMatchObject([
    { startColumn: 1, width: 20 },
    { startColumn: 4, hidden: true },
  ]);
  expect(saved.file.definedNames).toMatchObject([{ name: "TaxRate", formula: "Data!$B$1" }]);
});

test("moved and filled cells are saved at their present places", async () => {
  const book = await openInGrid(BOOK);
  const { sheet, runtime } = book;
  const area = (startRow: number, endRow: number, startColumn: number, endColumn: number) => ({
    startRow,
    endRow,
    startColumn,
    endColumn,
  });
  await runtime.api.executeCommand("sheet.command.move-range", {
    fromRange: area(0, 0, 0, 1),
    toRange: area(9, 9, 0, 1),
  });
  await sheet.getRange("C3").autoFill(sheet.getRange("C3:C5"));
  sheet.moveColumns(sheet.getRange("B:B"), 0);
  expect(cellsOf(await book.save())).toEqual({
    A2: 20,
    B2: 2,
    A3: 30,
    B3: 3,
    C3: "=B3+A3",
    C4: "=B4+A4",
    B5: "=SUM(B1:B3)",
    C5: "=B5+A5",
    A10: 10,
    B10: 1,
  });
});

test("links move with their cells, and any number of them is saved", async () => {
  const book = await openInGrid(BOOK);
  const { sheet, state, runtime } = book;
  const id = sheet.getSheetId();
  state.hyperlinkTargets.set(id, new Map([[cellKey(0, 0), "https://a.example/"]]));
  state.editJournal.hyperlinks.set(id, new Map([[cellKey(1, 0), "https://b.example/"]]));
  const target = { unitId: book.workbook.getId(), subUnitId: id };
  const range = { startRow: 0, endRow: 2, startColumn: 0, endColumn: 0 };
  await runtime.api.executeCommand("sheet.command.reorder-range", { ...target, range, order: { 0: 1, 1: 2, 2: 0 } });
  const fromRange = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 };
  const toRange = { startRow: 8, endRow: 8, startColumn: 3, endColumn: 3 };
  await runtime.api.executeCommand("sheet.command.move-range", { fromRange, toRange });
  const links = () => windowOf(saved).hyperlinks.map(({ row, column, target: to }) => [row, column, to]);
  const saved = await book.save();
  expect(links()).toEqual([
    [2, 0, "https://a.example/"],
    [8, 3, "https://b.example/"],
  ]);
  await runtime.api.undo();
  await runtime.api.undo();
  expect([...(state.editJournal.hyperlinks.get(id) ?? [])]).toEqual([[cellKey(1, 0), "https://b.example/"]]);
  for (let row = 0; row < 1500; row++)
    state.editJournal.hyperlinks.get(id)?.set(cellKey(row, 5), `https://c.example/${row}`);
  expect(book.payload().hyperlinkEdits).toHaveLength(1501);
});

test("the number format of a whole column is saved as a column format, and not for each empty cell", async () => {
  const book = await openInGrid(BOOK);
  const { sheet } = book;
  sheet.getRange("B1:B40").setNumberFormat("0.00");
  const [data] = (await book.save()).file.sheets;
  expect(book.payload().structuralOps).toMatchObject([{ kind: "set-col-style", start: 1, end: 1 }]);
  expect(book.payload().edits.map(({ row }) => row)).toEqual([0, 1, 2, 3, 4]);
  expect(data?.columnWidths).toHaveLength(1);
});

test("inserted rows and columns have the height and width of their neighbours, also in the file", async () => {
  const sized = '<row r="1" ht="40" customHeight="1"><c r="A1"><v>1</v></c></row>';
  const cols = '<cols><col min="1" max="1" width="30" customWidth="1"/></cols>';
  const book = await openLoaded(smallWorkbook([{ rows: sized + row(2, cell("A2", 2)), before: cols }]));
  book.sheet.insertColumnsAfter(0, 1);
  book.sheet.insertRowsAfter(0, 1);
  book.sheet.insertRowsAfter(2, 1);
  const saved = await book.save();
  expect(saved.file.sheets[0]?.columnWidths.map(({ endColumn, width }) => [endColumn, width])).toEqual([
    [0, 30],
    [1, 30],
  ]);
  expect(windowOf(saved).rows.map(({ row, height }) => [row, Math.round(height ?? 0)])).toEqual([
    [0, 40],
    [1, 40],
  ]);
  vi.unstubAllGlobals();
});

test("the fill of a whole row is saved as a row format, and combined with the formats of columns", async () => {
  const book = await openInGrid(BOOK);
  const { sheet } = book;
  sheet.getRange(0, 1, sheet.getMaxRows(), 1).setNumberFormat("0.00");
  sheet.getRange(1, 0, 1, sheet.getMaxColumns()).setBackgroundColor("#ffee00");
  sheet.getRange("B7").setValue(7);
  const saved = await book.save();
  const { cells, rows } = windowOf(saved);
  const styleOf = (index = 0) => saved.file.styles[index];
  expect(styleOf(rows.find(({ row }) => row === 1)?.styleIndex)).toMatchObject({ fillColor: "#FFEE00" });
  const second = cells.filter(({ row }) => row === 1);
  expect(
    second.map(({ column }) => column),
    "no others are written",
  ).toEqual([0, 1, 2]);
  expect(styleOf(second[1]?.styleIndex)).toMatchObject({ fillColor: "#FFEE00", numberFormat: "0.00" });
  expect(styleOf(cells.find(({ row }) => row === 6)?.styleIndex)).toMatchObject({ numberFormat: "0.00" });
});

test("the file's rules, notes, names and filters remain beside new ones", async () => {
  const rules = `<autoFilter ref="A1:B3"><filterColumn colId="0"><top10 val="1" foo="kept"/></filterColumn></autoFilter><conditionalFormatting sqref="A1:A3"><cfRule type="cellIs" dxfId="0" priority="2"
    operator="lessThan" foo="kept"><formula>5</formula></cfRule></conditionalFormatting><conditionalFormatting sqref="B1:B3">
    <cfRule type="iconSet" priority="1"><iconSet iconSet="3Arrows"><cfvo type="percent" val="0"/><cfvo type="num" val="3"/>
    <cfvo type="num" val="6" gte="0"/></iconSet></cfRule></conditionalFormatting><dataValidations count="1"><dataValidation
    type="list" allowBlank="1" sqref="B1" foo="kept"><formula1>"a,b"</formula1></dataValidation></dataValidations>`;
  const book = await openInGrid(
    smallWorkbook(
      [{ name: "Data", rows: row(1, cell("A1", 1)) + row(3, cell("B3", 3)), after: rules.replaceAll(/\n\s*/g, " ") }],
      {
        after: '<definedNames><definedName name="Total">Data!$A$1*2</definedName></definedNames>',
      },
    ),
  );
  const { runtime, state, sheet, workbook } = book;
  state.file.sheets[0]?.comments.push({ row: 0, column: 0, author: "Ann", text: "Old" });
  const raw = windowOf(book.opened);
  installFileNames(runtime, state);
  installFileNotes(runtime, state);
  installSheetFeatures(runtime, state, "sheet-1", { raw, screen: raw });
  expect(book.pending()).toBe(0);
  sheet.getRange("C1").createOrUpdateNote({ id: "n", row: 0, col: 2, note: "New", width: 100, height: 50 });
  workbook.insertDefinedName("TaxRate", "Data!$B$1");
  sheet.getRange("C1:C3").setDataValidation(runtime.api.newDataValidation().requireNumberBetween(1, 99).build());
  sheet.addConditionalFormattingRule(
    sheet
      .newConditionalFormattingRule()
      .whenCellEmpty()
      .setRanges([sheet.getRange("C1").getRange()])
      .setBold(true)
      .build(),
  );
  sheet.getFilter()?.setColumnFilterCriteria(1, { colId: 1, filters: { filters: ["3"] } });
  const saved = await book.save();
  const xml = sheetXml(saved);
  expect(xml.match(/foo="kept"/g)).toHaveLength(3);
  expect(xml).toContain('<filterColumn colId="1"><filters><filter val="3"/>');
  const { conditionalRules, dataValidations, autoFilter } = windowOf(saved);
  expect(conditionalRules.map(({ ruleType, priority }) => [ruleType, priority])).toEqual([
    ["cellIs", 1],
    ["iconSet", 2],
    ["cellIs", 3],
  ]);
  expect(conditionalRules[1]?.cfvos).toMatchObject([{ kind: "percent" }, { value: "3" }, { value: "6", gte: false }]);
  expect(dataValidations.map(({ ruleType }) => ruleType)).toEqual(["list", "decimal"]);
  expect(autoFilter).toEqual({ startRow: 0, startColumn: 0, endRow: 2, endColumn: 1 });
  expect(saved.file.sheets[0]?.comments).toMatchObject([{ author: "Ann", text: "Old" }, { text: "New" }]);
  expect(saved.file.definedNames).toMatchObject([
    { name: "Total", formula: "Data!$A$1*2" },
    { name: "TaxRate", formula: "Data!$B$1" },
  ]);
});

test("cells of a large file that aren't loaded yet can't be lost by moving or sorting", async () => {
  const book = await openInGrid(BOOK);
  const { sheet, state, runtime } = book;
  const target = { unitId: book.workbook.getId(), subUnitId: sheet.getSheetId() };
  const swapFirstRows = (endRow: number) =>
    runtime.api.executeCommand("sheet.command.reorder-range", {
      ...target,
      range: { startRow: 0, endRow, startColumn: 0, endColumn: 0 },
      order: { 0: 1, 1: 0 },
    });
  state.flags.preloadComplete = false;
  state.loadedRanges.set(sheet.getSheetId(), { startRow: 0, startColumn: 0, endRow: 2, endColumn: 1 });
  sheet.moveColumns(sheet.getRange("A:A"), 2);
  expect(await swapFirstRows(4)).toBe(false);
  expect(book.pending()).toBe(0);
  expect(sheet.getRange("A1:B1").getValues()).toEqual([[1, 10]]);
  expect(await swapFirstRows(1)).toBe(true);
  expect(cellsOf(await book.save())).toMatchObject({ A1: 2, A2: 1, A3: 3, B1: 10 });
});

test("a command that runs in response to an edit doesn't prevent undoing it", async () => {
  const book = await openInGrid(BOOK);
  const commands = book.runtime.univer.__getInjector().get(ICommandService);
  commands.registerCommand({ id: "test.command.follow", type: CommandType.COMMAND, handler: () => true });
  commands.onCommandExecuted(({ id }) => {
    if (id === SetRangeValuesMutation.id) commands.syncExecuteCommand("test.command.follow");
  });
  book.sheet.getRange("A1").setValue("typed");
  expect(book.pending()).toBe(1);
  await book.workbook.undo();
  expect(book.pending()).toBe(0);
  await book.workbook.redo();
  expect(cellsOf(await book.save())).toMatchObject({ A1: "typed" });
});

test("a formula that is entered again is saved with its result, also if that is an error", async () => {
  const { sheet, runtime, state } = await openInGrid(BOOK);
  const ofFile = [
    ["sheet-1", cellKey(2, 2), 33],
    ["sheet-1", cellKey(4, 0), 6],
    ["sheet-2", cellKey(0, 0), 3],
  ] as const;
  for (const [sheetId, key, result] of ofFile)
    getOrCreate(state.cachedFormulaValues, sheetId, () => new Map()).set(key, result);
  for (const value of [33, "#DIV/0!"]) {
    sheet.getRange("C3").setValue({ f: "=A3+B3", v: value });
    const { formulaValues } = buildSavePayload(runtime, state, { withResults: true });
    expect(formulaValues).toEqual([{ sheetId: "sheet-1", row: 2, column: 2, value }]);
  }
  // The engine has set this format together with the result. It wasn't chosen by a person.
  const cell = { f: "=TODAY()", v: 46385 };
  sheet.getRange("C3").setValue(cell);
  sheet
    .getSheet()
    .getCellMatrix()
    .setValue(2, 2, { ...cell, s: { n: { pattern: "yyyy/m/d" } } });
  const { formulaValues } = buildSavePayload(runtime, state, { withResults: true });
  expect(formulaValues).toMatchObject([{ value: 46385, numberFormat: "yyyy/m/d" }]);
});

test("a long list is saved with all its results", async () => {
  const { sheet, runtime, state } = await openInGrid(BOOK);
  const cells = sheet.getSheet().getCellMatrix();
  const rows = 100_001;
  for (let row = 0; row < rows; row++) cells.setValue(row, 5, { f: "=1+1", v: row });
  // The formula was sorted to this row, and still has the result of its former row.
  sheet.getRange("C3").setValue({ f: "=A3+B3", v: 1748 });
  cells.setValue(2, 2, { f: "=A3+B3" });
  const { formulaValues } = buildSavePayload(runtime, state, { withResults: true });
  expect(formulaValues.filter(({ column }) => column === 5)).toHaveLength(rows);
  expect(formulaValues).toContainEqual({ sheetId: "sheet-1", row: 2, column: 2, value: null });
  // In a large workbook, the host computes the results of the visible cells.
  state.formulaMode = false;
  state.recalc.overlay.set("sheet-1", new Map([[cellKey(7, 5), { formula: "=1+1", value: 1748 }]]));
  const ofLarge = buildSavePayload(runtime, state, { withResults: true }).formulaValues;
  expect(ofLarge.findLast(({ row, column }) => row === 7 && column === 5)).toMatchObject({ value: 7 });
  expect(ofLarge.length).toBeGreaterThan(rows);
});
