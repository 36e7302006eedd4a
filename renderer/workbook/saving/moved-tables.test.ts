import type { IRange } from "@univerjs/core";
import { MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { areaAddress } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { area, cellsOf, sheetXml, windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { tablesOf } from "../formulas/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import { createTestHost } from "../testing/host.ts";
import { openComputed } from "./testing/edit-and-compare.ts";
import { savesOf } from "./testing/save-as-people-do.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const number = (at: string, value: number) => `<c r="${at}"><v>${value}</v></c>`;
/** The style's name has this form after the table was copied from another workbook. */
const STYLE = '<tableStyleInfo name="TableStyleMedium2 2" showFirstColumn="1" showRowStripes="1"/>';

/**
 * Two tables. The first one has the stock of two items, with a calculated column and a total. The second one has what
 * was sold, and looks up the units of its items.
 */
const TABLES = [
  mainXml(
    "table",
    `<autoFilter ref="A1:C3"/><tableColumns count="3"><tableColumn id="1" name="Item" totalsRowLabel="Total"/>
    <tableColumn id="2" name="Units"/><tableColumn id="3" name="Twice" totalsRowFunction="sum"><calculatedColumnFormula>Stock[[#This Row],[Units]]*2</calculatedColumnFormula></tableColumn></tableColumns>${STYLE}`,
    'id="1" name="Stock" displayName="Stock" ref="A1:C4" totalsRowCount="1"',
  ),
  mainXml(
    "table",
    `<autoFilter ref="E1:F3"/><tableColumns count="2"><tableColumn id="1" name="Item"/><tableColumn id="2" name="Left"/></tableColumns>${STYLE}`,
    'id="2" name="Out" displayName="Out" ref="E1:F3"',
  ),
];

function stock(): Uint8Array {
  const twice = (row: number, value: number) => `<c r="C${row}"><f>Stock[[#This Row],[Units]]*2</f><v>${value}</v></c>`;
  const left = (row: number, value: number) =>
    `<c r="F${row}"><f>SUMIFS(Stock[Units],Stock[Item],E${row})</f><v>${value}</v></c>`;
  const rows = `
    <row r="1">${text("A1", "Item")}${text("B1", "Units")}${text("C1", "Twice")}${text("E1", "Item")}${text("F1", "Left")}</row>
    <row r="2">${text("A2", "bolt")}${number("B2", 5)}${twice(2, 10)}${text("E2", "nut")}${left(2, 7)}</row>
    <row r="3">${text("A3", "nut")}${number("B3", 7)}${twice(3, 14)}${text("E3", "bolt")}${left(3, 5)}</row>
    <row r="4">${text("A4", "Total")}<c r="C4"><f>SUBTOTAL(109,Stock[Twice])</f><v>24</v></c></row>`;
  return smallWorkbook([
    {
      name: "Data",
      rows,
      after: '<tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>',
      parts: TABLES.map((content, at) => ({ kind: "table", path: `xl/tables/table${at + 1}.xml`, content })),
    },
    { name: "Other" },
  ]);
}

const move = (from: string, to: string, toSubUnitId?: string) => {
  const sheets = toSubUnitId && { fromSubUnitId: "sheet-1", toSubUnitId };
  return { fromRange: area(from) as IRange, toRange: area(to) as IRange, ...sheets };
};

test.each([
  ["elsewhere on its sheet", move("A1:C4", "B10:D13"), "Data!B10:D13", "Data"],
  ["over a part of its own place", move("A1:C4", "B3:D6"), "Data!B3:D6", "Data"],
  ["with the cells around it", move("A1:C6", "H3:J8"), "Data!H3:J6", "Data"],
  ["to another sheet", move("A1:C4", "B3:D6", "sheet-2"), "Other!B3:D6", "Other"],
])("a table that is moved %s is still a table, and references to it are adjusted", async (_, params, place, name) => {
  const bytes = stock();
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openComputed(bytes, host.opened);
  const { runtime, workbook, sheet, state, calculation } = book;
  const save = savesOf(host, book);
  const placed = () =>
    tablesOf(state).map((table) => `${table.name} ${table.sheetName}!${areaAddress(table.area)} ${table.columns}`);
  const left = () => ["F2", "F3"].map((cell) => sheet.getRange(cell).getValue());
  const seen = () => [placed().toSorted(), left(), sheet.getRange("F2").getFormula()];
  const before = seen();
  const after = [["Out Data!E1:F3 Item,Left", `Stock ${place} Item,Units,Twice`], ...before.slice(1)];
  await runtime.api.executeCommand(MoveRangeCommand.id, params);
  await calculation.settled();
  expect(seen()).toEqual(after);

  await workbook.undo();
  await calculation.settled();
  expect(seen()).toEqual(before);
  expect(countPendingEdits(state.editJournal)).toBe(0);
  await workbook.redo();
  await calculation.settled();
  await save();
  expect(seen()).toEqual(after);
  const inFile = async (saved: Uint8Array) => {
    const { file, package: parts } = await openWorkbookBytes(saved, "a.xlsx");
    const tables = file.sheets.flatMap((one) =>
      one.tables.map((table) => [one.name, areaAddress(table.range), table.columns, table.totalsRowCount ?? 0]),
    );
    return { tables: tables.toSorted(), parts: parts.parts };
  };
  const [saved = bytes] = host.saved.slice(-1);
  const written = await inFile(saved);
  const [, address = ""] = place.split("!");
  expect(written.tables).toContainEqual([name, address, ["Item", "Units", "Twice"], 1]);
  expect(written.parts.text("xl/tables/table1.xml")).toContain("calculatedColumnFormula");

  await workbook.undo();
  await calculation.settled();
  expect(seen()).toEqual(before);
  await save();
  expect((await inFile(host.saved.at(-1) ?? bytes)).tables).toEqual((await inFile(bytes)).tables);
  runtime.univer.dispose();
});

test.each([
  ["on its sheet", move("A1:C4", "B10:D13"), "sheet-1"],
  ["to another sheet", move("A1:C4", "B10:D13", "sheet-2"), "sheet-2"],
])("the criteria of a table's filter move along %s, with the rows that it hides", async (_, params, targetId) => {
  const bytes = stock();
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openComputed(bytes, host.opened);
  const { runtime, workbook, sheet, calculation } = book;
  const save = savesOf(host, book);
  const hidden = () =>
    workbook.getSheets().map((one) => {
      const rows = one.getSheet();
      return Array.from({ length: 13 }, (_, row) => row + 1).filter((row) => !rows.getRowVisible(row - 1));
    });
  const asked = () => workbook.getSheets().map((one) => one.getFilter()?.getRange().getA1Notation());
  sheet.getFilter()?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["nut"] } });
  const before = [hidden(), asked()];
  expect(before).toEqual([
    [[2], []],
    ["A1:C3", undefined],
  ]);
  const isOther = targetId === "sheet-2";
  const after = isOther
    ? [
        [[], [11]],
        ["E1:F3", "B10:D12"],
      ]
    : [
        [[11], []],
        ["B10:D12", undefined],
      ];
  await runtime.api.executeCommand(MoveRangeCommand.id, params);
  expect([hidden(), asked()]).toEqual(after);
  await workbook.undo();
  expect([hidden(), asked()]).toEqual(before);
  await workbook.redo();
  expect([hidden(), asked()]).toEqual(after);
  await calculation.settled();
  await save();
  const saved = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  const moved = saved.file.sheets.find(({ id }) => id === targetId)?.tables.find(({ name }) => name === "Stock");
  expect(moved?.filterColumns).toMatchObject([{ colId: 0, values: ["nut"] }]);
  const hiddenIn = (id: string) =>
    windowOf(saved, id).rows.flatMap(({ row, hidden: isHidden }) => (isHidden ? row + 1 : []));
  expect(["sheet-1", "sheet-2"].map(hiddenIn)).toEqual(after[0]);
  await workbook.undo();
  expect([hidden(), asked()]).toEqual(before);
  runtime.univer.dispose();
});

test("moving a part of a table doesn't move the table, and tables can't overlap", async () => {
  const { runtime, sheet, state } = await openComputed(stock());
  const areas = () => tablesOf(state).map(({ area: cells }) => areaAddress(cells));
  await runtime.api.executeCommand(MoveRangeCommand.id, move("A1:C3", "A10:C12"));
  expect([areas(), sheet.getRange("A11").getValue()]).toEqual([["A1:C4", "E1:F3"], "bolt"]);
  await runtime.api.executeCommand(MoveRangeCommand.id, move("E1:F3", "C2:D4"));
  expect([areas(), sheet.getRange("E1").getValue()]).toEqual([["A1:C4", "E1:F3"], "Item"]);
  runtime.univer.dispose();
});

test("cells that are moved into a table are unmerged, and merged cells below a table move with it", async () => {
  const { runtime, workbook, sheet, save } = await openComputed(stock());
  const merged = () => sheet.getMergeData().map((range) => range.getA1Notation());
  for (const range of ["H1:I1", "A6:C6"]) sheet.getRange(range).merge();
  await runtime.api.executeCommand(MoveRangeCommand.id, move("H1:I1", "B2:C2"));
  expect(merged()).toEqual(["A6:C6"]);
  await workbook.undo();
  expect(merged().toSorted()).toEqual(["A6:C6", "H1:I1"]);
  await workbook.redo();
  await runtime.api.executeCommand(MoveRangeCommand.id, move("A1:C6", "A4:C9"));
  sheet.deleteRows(4, 1);
  expect(merged()).toEqual(["A8:C8"]);
  expect(sheetXml(await save()).match(/<mergeCell .*?>/g)).toEqual(['<mergeCell ref="A8:C8"/>']);
  runtime.univer.dispose();
});

test.each([
  ["its former sheet is removed", "Data", "Other!H1", "=SUM(Stock[Units])", 12],
  ["its former sheet is copied", undefined, "Copy!F2", "=SUMIFS(Stock[Units],Stock[Item],E2)", 7],
  ["its new sheet is removed", "Other", "Data!F2", "=SUMIFS(#REF!,#REF!,E2)", undefined],
])(
  "formulas still refer to a table that was moved to another sheet when %s",
  async (_, removed, place, formula, value) => {
    const { runtime, workbook, sheet, calculation, save } = await openComputed(stock());
    workbook.getSheetByName("Other")?.getRange("H1").setValue("=SUM(Stock[Units])");
    await runtime.api.executeCommand(MoveRangeCommand.id, move("A1:C4", "B3:D6", "sheet-2"));
    await calculation.settled();
    const gone = removed && workbook.getSheetByName(removed);
    if (gone) workbook.deleteSheet(gone);
    else workbook.duplicateSheet(sheet).setName("Copy");
    await calculation.settled();
    const [name = "", cell = ""] = place.split("!");
    const shown = workbook.getSheetByName(name)?.getRange(cell);
    if (value !== undefined) expect(shown?.getValue()).toBe(value);
    const saved = await save(true);
    const id = saved.file.sheets.find((one) => one.name === name)?.id;
    expect(cellsOf(saved, id)).toMatchObject({ [cell]: formula });
    runtime.univer.dispose();
  },
);

test.each([
  ["moved back", "undo", "A1:C4"],
  ["moved", "redo", "B10:D13"],
] as const)("a table that is %s during a save is at its last place, also in the next save", async (_, last, at) => {
  const bytes = stock();
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openComputed(bytes, host.opened);
  const { runtime, workbook, sheet, state } = book;
  const save = savesOf(host, book);
  sheet.getRange("H9").setValue(1);
  await runtime.api.executeCommand(MoveRangeCommand.id, move("A1:C4", "B10:D13"));
  if (last === "redo") await workbook.undo();
  const saving = save();
  await workbook[last]();
  await saving;
  const places = (tables = tablesOf(state)) =>
    tables.map((table) => `${table.name} ${areaAddress(table.area)}`).toSorted();
  expect(places()).toEqual(["Out E1:F3", `Stock ${at}`]);
  await save();
  const { file } = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
  expect(file.sheets[0]?.tables.map(({ name, range }) => `${name} ${areaAddress(range)}`).toSorted()).toEqual(places());
  expect(sheet.getRange("F2").getValue()).toBe(7);
  runtime.univer.dispose();
});
