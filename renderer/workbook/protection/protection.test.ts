import { Direction } from "@univerjs/core";
import { AutoFillCommand, InsertColCommand, InsertRowCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { readZipSync } from "../../../ooxml/index.ts";
import { cellsOf, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { commonGuards, lockCells, nextUnlockedCell } from "./cell-locks.ts";
import { keepsObjects } from "./protection.ts";
import { t } from "./texts.ts";

afterEach(() => vi.unstubAllGlobals());

/** The first format is locked. The second one isn't, and hides formulas. */
const STYLES = mainXml(
  "styleSheet",
  `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="1"><fill/></fills>
  <borders count="1"><border/></borders><cellXfs count="2"><xf/><xf><protection locked="0" hidden="1"/></xf></cellXfs>`,
);

async function openProtected(protection: string, book = "") {
  const sheet = {
    before: '<cols><col min="4" max="4" width="12" style="1"/></cols>',
    rows: '<row r="1"><c r="A1"><v>7</v></c><c r="B1" s="1"><v>8</v></c></row><row r="4"><c r="D4" s="0"><v>9</v></c></row>',
    after: `${protection}<protectedRanges><protectedRange name="open" sqref="F1:F9"/><protectedRange name="kept" sqref="G1:G9" password="CC1A"/></protectedRanges>`,
  };
  const bytes = smallWorkbook([sheet], {
    before: book,
    parts: [{ kind: "styles", path: "xl/styles.xml", content: STYLES }],
  });
  const { sheet: shown, ...loaded } = await openLoaded(bytes);
  const change = (address: string, value = 42) => {
    shown.getRange(address).setValue(value);
    return shown.getRange(address).getRawValue() === value;
  };
  return { ...loaded, sheet: shown, change };
}

test("on a protected sheet, only unlocked cells can be changed", async () => {
  const { change, refused, sheet, workbook, state } = await openProtected('<sheetProtection sheet="1"/>');
  const taken = ["A1", "B1", "C1", "D1", "D4", "F2", "G2"].filter((address) => change(address));
  expect(taken).toEqual(["B1", "D1", "F2"]);
  expect(new Set(refused)).toEqual(new Set([t.cellIsLocked()]));
  // The engine reads a formula before it is written to the cell.
  sheet.getRange("A1").setValue({ f: "=1+1" });
  expect([sheet.getRange("A1").getFormula(), sheet.getRange("A1").getRawValue()]).toEqual(["", 7]);
  sheet.getRange("B1").setFontWeight("bold");
  sheet.insertRows(0, 1);
  expect(refused.slice(-2)).toEqual([t.sheetIsProtected(), t.sheetIsProtected()]);
  expect(sheet.getRange("B1").getRawValue()).toBe(42);
  expect(workbook.create("More", 5, 5).getSheetName()).toBe("More");

  const restore = lockCells(workbook.getWorkbook(), sheet.getSheet(), [sheet.getRange("A1:A2").getRange()], {
    locked: false,
  });
  expect(["A1", "A2", "A3"].map((address) => change(address, 5))).toEqual([true, true, false]);
  restore();
  expect(change("A2", 6)).toBe(false);
  state.editJournal.sheetProtection.set("sheet-1", { protected: false });
  expect(change("A2", 6)).toBe(true);
});

test("for several cells, only their common settings are shown", async () => {
  const { sheet, workbook } = await openProtected("");
  const guardsOf = (...cells: string[]) =>
    commonGuards(
      workbook.getWorkbook(),
      sheet.getSheet(),
      cells.map((address) => sheet.getRange(address).getRange()),
    );
  const [usual, open] = [
    { locked: true, hidden: false },
    { locked: false, hidden: true },
  ];
  expect([guardsOf("A1:A9"), guardsOf("B1"), guardsOf("D9:D90", "B1"), guardsOf("A1:B1")]).toEqual([
    usual,
    open,
    open,
    {},
  ]);
  lockCells(workbook.getWorkbook(), sheet.getSheet(), [sheet.getRange("B1").getRange()], { hidden: false });
  expect([guardsOf("B1"), guardsOf("A1:B1")]).toEqual([{ locked: false, hidden: false }, { hidden: false }]);
});

test("inserting, filling and pasting copy with the format whether a cell is locked", async () => {
  const { sheet, workbook, runtime, save, state } = await openProtected("");
  const target = { unitId: workbook.getId(), subUnitId: "sheet-1" };
  const styleOf = (address: string) => sheet.getRange(address).getCellStyleData();
  const above = [0, 1].map((column) => ({ s: sheet.getSheet().getCellRaw(0, column)?.s }));
  await runtime.api.executeCommand(InsertRowCommand.id, {
    ...target,
    direction: Direction.UP,
    range: { startRow: 1, endRow: 1, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 },
    cellValue: { 1: above },
  });
  await runtime.api.executeCommand(AutoFillCommand.id, {
    ...target,
    sourceRange: sheet.getRange("B1").getRange(),
    targetRange: sheet.getRange("B1:B3").getRange(),
  });
  // An unlocked cell is pasted, and a locked one that replaces an unlocked one.
  sheet.getRange("C2").setValue({ v: 1, s: styleOf("B1") });
  sheet.getRange("D2").setValue({ v: 1, s: styleOf("A1") });
  sheet.getRange("B1").setFontWeight("bold");
  const open = ["B1", "B2", "B3", "C2"];
  const saved = await save();
  const unlocked = windowOf(saved).cells.filter(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.unlocked);
  expect(unlocked.map(({ row, column }) => `${"ABCD"[column]}${row + 1}`).sort()).toEqual(open);
  state.editJournal.sheetProtection.set("sheet-1", { protected: true });
  const all = [1, 2, 3].flatMap((row) => ["A", "B", "C"].map((column) => `${column}${row}`));
  const takes = (address: string) => {
    sheet.getRange(address).setValue(5);
    return sheet.getRange(address).getRawValue() === 5;
  };
  expect([...all, "D2"].filter(takes).sort()).toEqual(open);
});

test("Tab moves through the unlocked cells row by row, and from the last to the first", async () => {
  const { sheet, workbook, state } = await openProtected('<sheetProtection sheet="1"/>');
  const walk = (row: number, column: number, step: 1 | -1) => {
    const found = nextUnlockedCell(state, workbook.getWorkbook(), sheet.getSheet(), { row, column }, step);
    return found && `${"ABCDEFGH"[found.column]}${found.row + 1}`;
  };
  // B1 is unlocked, as are column D except for D4, and the range F1:F9.
  expect([walk(0, 0, 1), walk(0, 1, 1), walk(0, 5, 1), walk(2, 5, 1)]).toEqual(["B1", "D1", "D2", "F4"]);
  expect([walk(0, 3, -1), walk(3, 5, -1)]).toEqual(["B1", "F3"]);
  const last = { row: sheet.getMaxRows() - 1, column: 3 };
  expect([walk(last.row, last.column, 1), walk(0, 1, -1)]).toEqual(["B1", `D${last.row + 1}`]);
});

test("references in locked cells are adjusted when the cells of another sheet move", async () => {
  const formula = (text: string) => `<row r="1"><c r="A1"><f>${text}</f><v>9</v></c></row>`;
  const list = `<dataValidations count="1"><dataValidation type="list" sqref="C1"><formula1>Data!$A$2:$A$3</formula1></dataValidation></dataValidations>`;
  const bytes = smallWorkbook([
    { name: "Data", rows: '<row r="3"><c r="A3"><v>9</v></c></row>' },
    { name: "Locked", rows: formula("Data!A3*1"), after: `<sheetProtection sheet="1"/>${list}` },
    { name: "Open", rows: formula("SUM(Data!A1:A3)") },
  ]);
  const { runtime, workbook, sheet, refused, save } = await openLoaded(bytes, installFormulaEngine);
  const formulas = () => ["Locked", "Open"].map((name) => workbook.getSheetByName(name)?.getRange("A1").getFormula());
  sheet.insertRows(1, 2);
  expect(formulas()).toEqual(["=Data!A5*1", "=SUM(Data!A1:A5)"]);
  expect(cellsOf(await save(), "sheet-2")).toEqual({ A1: "=Data!A5*1" });
  sheet.setName("Lists");
  expect(formulas()).toEqual(["=Lists!A5*1", "=SUM(Lists!A1:A5)"]);
  await runtime.api.undo();
  await runtime.api.undo();
  expect(formulas()).toEqual(["=Data!A3*1", "=SUM(Data!A1:A3)"]);
  expect(refused).toEqual([]);
});

test("the permissions of a protected file are read, also whether its sheets can change", async () => {
  const { refused, sheet, workbook } = await openProtected(
    '<sheetProtection sheet="1" formatCells="0" insertRows="0"/>',
    '<workbookProtection lockStructure="1"/>',
  );
  sheet.getRange("A1").setFontWeight("bold");
  sheet.insertRows(1, 1);
  expect(refused).toEqual([]);
  sheet.insertColumns(1, 1);
  expect(refused).toEqual([t.sheetIsProtected()]);
  sheet.setName("Other");
  expect(refused.at(-1)).toBe(t.structureIsProtected());
  expect(workbook.getSheets().map((one) => one.getSheetName())).toEqual(["Sheet1"]);
});

test("if a protected sheet allows inserting rows and columns, merged cells and values move, and one undo reverts it", async () => {
  const { refused, sheet, workbook, runtime } = await openProtected(
    '<sheetProtection sheet="1" insertRows="0" insertColumns="0"/><mergeCells count="1"><mergeCell ref="A3:A4"/></mergeCells>',
  );
  const look = () => [
    ["A1", "B1", "D4", "A5", "B5", "E4", "E5"].map((address) => sheet.getRange(address).getRawValue()),
    sheet.getMergedRanges().map((range) => range.getA1Notation()),
  ];
  const before = look();
  const target = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  const bold = { s: { bl: 1 } };
  const whole = { startRow: 0, endRow: sheet.getMaxRows() - 1, startColumn: 0, endColumn: sheet.getMaxColumns() - 1 };
  for (const [command, lines, after] of [
    [{ id: InsertRowCommand.id, direction: Direction.UP }, { startRow: 1, endRow: 1 }, ["A4:A5", 9, "D5"]],
    [{ id: InsertColCommand.id, direction: Direction.LEFT }, { startColumn: 0, endColumn: 0 }, ["B3:B4", 9, "E4"]],
  ] as const) {
    const { id, direction } = command;
    const range = { ...whole, ...lines };
    const cellValue = { [range.startRow]: { [range.startColumn]: bold } };
    expect(await runtime.api.executeCommand(id, { ...target, direction, range, cellValue })).toBe(true);
    const [merged, value, address] = after;
    expect([look()[1], sheet.getRange(address).getRawValue()]).toEqual([[merged], value]);
    await workbook.undo();
    expect(look()).toEqual(before);
  }
  expect(refused).toEqual([]);
});

test("the objects on a protected sheet are locked, unless the file allows changing them", async () => {
  const keeps = async (protection: string) => keepsObjects((await openProtected(protection)).state, "sheet-1");
  expect(await keeps('<sheetProtection sheet="1" objects="1"/>')).toBe(true);
  expect(await keeps('<sheetProtection sheet="1"/>')).toBe(false);
  const { state } = await openProtected("");
  expect(keepsObjects(state, "sheet-1")).toBe(false);
  state.editJournal.sheetProtection.set("sheet-1", { protected: true });
  expect(keepsObjects(state, "sheet-1")).toBe(true);
});

test("rows and columns can't be inserted inside a pivot table, and it can't be sorted", async () => {
  const { sheet, state, refused } = await openProtected("");
  const area = { startRow: 0, startColumn: 0, endRow: 3, endColumn: 1 };
  state.editJournal.pivotAdds.push({
    sheetId: "sheet-1",
    sourceSheetId: "sheet-1",
    sourceArea: area,
    name: "P",
    fieldNames: ["a"],
    location: { startRow: 5, startColumn: 5, endRow: 8, endColumn: 7 },
    rowFields: [0],
    values: [],
  } as unknown as (typeof state.editJournal.pivotAdds)[number]);
  const isRefused = (act: () => unknown, reason = t.pivotIsWhole()) => {
    const before = refused.length;
    act();
    return refused.slice(before).includes(reason);
  };
  expect(isRefused(() => sheet.insertRows(6, 1))).toBe(true);
  expect(isRefused(() => sheet.deleteRows(8, 2))).toBe(true);
  expect(isRefused(() => sheet.insertColumns(7, 1))).toBe(true);
  expect(isRefused(() => sheet.getRange("E5:G9").merge())).toBe(true);
  expect(isRefused(() => sheet.getRange("F6:H9").sort({ column: 1, ascending: false }), t.pivotKeepsOrder())).toBe(
    true,
  );
  expect(isRefused(() => sheet.insertRows(5, 1))).toBe(false);
  expect(state.editJournal.pivotAdds[0]?.location).toMatchObject({ startRow: 6, endRow: 9 });
  expect(isRefused(() => sheet.insertRows(10, 1))).toBe(false);
  expect(isRefused(() => sheet.deleteRows(6, 4))).toBe(false);
});

test("a chart sheet refuses cells and formats, but can be protected and set up for printing", async () => {
  const before = '<sheetViews><sheetView workbookViewId="0"/></sheetViews>';
  const { workbook, sheet, state, save, refused } = await openLoaded(
    smallWorkbook([{}, { name: "Chart", kind: "chartsheet", before }]),
  );
  const [, shown] = workbook.getSheets();
  for (const one of [sheet, shown, shown && workbook.duplicateSheet(shown)]) {
    one?.getRange("B2").setValue(7);
    one?.getRange("B2").setFontWeight("bold");
    one?.insertRows(0, 1);
  }
  expect(refused).toEqual(Array(6).fill(t.noCells()));
  state.editJournal.pageSetup.set("sheet-2", { orientation: "landscape", showGridlines: false });
  state.editJournal.sheetProtection.set("sheet-2", { protected: true });
  const saved = await save();
  expect(new TextDecoder().decode(readZipSync(saved.bytes).get("xl/worksheets/sheet2.xml"))).toContain(
    '</sheetViews><sheetProtection content="1" objects="1"/><pageSetup orientation="landscape"/></chartsheet>',
  );
});
