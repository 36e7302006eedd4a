/**
 * Changes the cells of defined names. Formulas with these names must have the same results on the page and in the file.
 */
import { Dimension } from "@univerjs/core";
import { CopySheetCommand, MoveRangeCommand } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, it, vi } from "vitest";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { defineName, seenNames } from "../features/index.ts";
import { openComputed, recompute } from "./testing/edit-and-compare.ts";
import { firstDifference, resultsOf } from "./testing/shown-results.ts";

afterEach(() => vi.unstubAllGlobals());

const NAMES = {
  工资列: "Data!$C$3:$C$6",
  Column: "Data!$D:$D",
  Parts: "Data!$C$3,Data!$C$5:$C$6",
  Twice: "SUM(Data!$C$3:$C$6)*2",
  Nested: "SUM(工资列)+1",
};
/** Hidden names. They are in no list, but formulas can use them. */
const HIDDEN = ["Column", "Parts"];
const FORMULAS = ["SUM(工资列)", "SUM(column)", "SUM(Parts)", "Twice+0", "Nested+0"];
const START = [1111, 18, 1101, 2222, 1112];
const BROKEN = ["#REF!", "#REF!", "#REF!", "#REF!", "#REF!"];

function namedBook(): Uint8Array {
  const rows = [3, 4, 5, 6].map(
    (row) => `<row r="${row}"><c r="C${row}"><v>${10 ** (row - 3)}</v></c><c r="D${row}"><v>${row}</v></c></row>`,
  );
  const totals = FORMULAS.map((formula, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>${formula}</f></c></row>`);
  const names = Object.entries(NAMES).map(
    ([name, formula]) => `<definedName name="${name}" hidden="${HIDDEN.includes(name)}">${formula}</definedName>`,
  );
  const sheets = [
    { name: "Data", rows: rows.join("") },
    { name: "Totals", rows: totals.join("") },
  ];
  return smallWorkbook(sheets, { after: `<definedNames>${names.join("")}</definedNames>` });
}

type Edit = (sheet: FWorksheet, workbook: FWorkbook) => unknown;

it.each<[what: string, edit: Edit, expected: unknown[]]>([
  ["a column is inserted before its cells", (sheet) => sheet.insertColumns(0, 1), START],
  ["a column before its cells is deleted", (sheet) => sheet.deleteColumns(0, 1), START],
  ["rows are inserted among its cells", (sheet) => sheet.insertRows(3, 2), START],
  ["a row of its cells is deleted", (sheet) => sheet.deleteRows(4, 1), [1011, 13, 1001, 2022, 1012]],
  ["all its columns are deleted", (sheet) => sheet.deleteColumns(2, 2), BROKEN],
  ["its column is moved", (sheet) => sheet.moveColumns(sheet.getRange("C:C"), 0), START],
  ["its first row is moved away", (sheet) => sheet.moveRows(sheet.getRange("3:3"), 8), [1110, 18, 1101, 2220, 1111]],
  [
    "cells are shifted right",
    (sheet) => sheet.getRange("A3:A6").insertCells(Dimension.COLUMNS),
    [1111, 1111, 1101, 2222, 1112],
  ],
  ["cells are shifted up", (sheet) => sheet.getRange("C1").deleteCells(Dimension.ROWS), START],
  ["its sheet is renamed", (sheet) => sheet.setName("New data"), START],
  ["its sheet is removed", (sheet, workbook) => workbook.deleteSheet(sheet), BROKEN],
  [
    "it is given other cells",
    (_, workbook) => workbook.getDefinedName("工资列")?.setRef("Data!$C$3:$C$4"),
    [11, 18, 1101, 2222, 12],
  ],
])("formulas with a name are updated when %s", async (_, edit, expected) => {
  const { runtime, workbook, sheet, save, calculation } = await openComputed(namedBook());
  const isError = (value: unknown) => typeof value === "string" && value.startsWith("#");
  const shown = async () => {
    await calculation.settled();
    // If there are several errors, the engine decides which one is the result.
    return [...resultsOf(workbook).values()].map(({ value }) => (isError(value) ? "#REF!" : value));
  };
  expect(await shown()).toEqual(START);
  await edit(sheet, workbook);
  expect(await shown()).toEqual(expected);
  const { bytes } = await save(true);
  expect(firstDifference(resultsOf(workbook), await recompute(bytes))).toBeUndefined();
  await workbook.undo();
  expect(await shown()).toEqual(START);
  await workbook.redo();
  expect(await shown()).toEqual(expected);
  runtime.univer.dispose();
});

it("formulas with a name are updated when its cells are moved", async () => {
  const { runtime, workbook, sheet, calculation } = await openComputed(namedBook());
  const [fromRange, toRange] = ["C3:C6", "F8:F11"].map((cells) => sheet.getRange(cells).getRange());
  await runtime.api.executeCommand(MoveRangeCommand.id, { fromRange, toRange });
  sheet.getRange("F8").setValue(2);
  await calculation.settled();
  expect([...resultsOf(workbook).values()].map(({ value }) => value)).toEqual([1112, 18, 1102, 2224, 1113]);
  runtime.univer.dispose();
});

it("hidden names aren't listed, and stay hidden in the file unless people define them again", async () => {
  const { runtime, workbook, save } = await openComputed(namedBook());
  const seen = () => seenNames(runtime, workbook).map((name) => name.getName());
  expect(seen()).toEqual(["工资列", "Twice", "Nested"]);
  defineName(runtime, workbook, "Parts", "Data!$D$3");
  expect(seen()).toEqual(["工资列", "Twice", "Nested", "Parts"]);
  const { file } = await openWorkbookBytes((await save(true)).bytes, "a.xlsx");
  const hidden = file.definedNames.filter((name) => name.hidden);
  expect(hidden).toEqual([{ name: "Column", formula: "Data!$D:$D", hidden: true }]);
  expect(file.definedNames).toContainEqual({ name: "Parts", formula: "Data!$D$3" });
  runtime.univer.dispose();
});

it("inserting a row adjusts thousands of defined names", async () => {
  const names = Array.from(
    { length: 10_000 },
    (_, at) => `<definedName name="Old_${at}" hidden="1">Data!$A$${at + 2}</definedName>`,
  );
  const book = smallWorkbook([{ name: "Data" }], { after: `<definedNames>${names.join("")}</definedNames>` });
  const { runtime, workbook, sheet, calculation } = await openComputed(book);
  sheet.insertRows(0, 1);
  expect(workbook.getDefinedName("old_9999")?.getFormulaOrRefString()).toBe("Data!$A$10002");
  await calculation.settled();
  runtime.univer.dispose();
});

it("names can be used with a sheet, and refer to that sheet's own names", async () => {
  const own = (sheet: string, at: number) =>
    `<definedName name="Own" localSheetId="${at}">'${sheet}'!$A$1:$A$2</definedName>`;
  const numbers = (factor: number) =>
    [1, 2].map((row) => `<row r="${row}"><c r="A${row}"><v>${row * factor}</v></c></row>`).join("") +
    `<row r="5"><c r="A5"><f>SUM(Own)</f></c></row>`;
  const totals = ["'Data'!Rate", "totals!rate*2", "SUM(Data!Own)", "SUM('More data'!own)", 'Own&"Own"'];
  const cells = totals.map((formula, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>${formula}</f></c></row>`);
  const sheets = [
    { name: "Data", rows: numbers(1) },
    { name: "More data", rows: numbers(10) },
    { name: "Totals", rows: cells.join("") },
  ];
  const names = `<definedName name="Rate">Data!$A$2</definedName>${own("Data", 0)}${own("More data", 1)}`;
  const book = smallWorkbook(sheets, { after: `<definedNames>${names}</definedNames>` });
  const { runtime, workbook, sheet, save, calculation } = await openComputed(book);
  const shown = async () => {
    await calculation.settled();
    return [...resultsOf(workbook).values()].map(({ value }) => value);
  };
  expect(await shown()).toEqual([3, 30, 2, 4, 3, 30, "#NAME?"]);
  sheet.insertRows(1, 1);
  sheet.getRange("A2").setValue(100);
  sheet.setName("Old data");
  expect(await shown()).toEqual([103, 30, 2, 4, 103, 30, "#NAME?"]);
  const { bytes } = await save(true);
  expect(firstDifference(resultsOf(workbook), await recompute(bytes))).toBeUndefined();
  runtime.univer.dispose();
});

it("a copied sheet has its own names, which refer to its cells", async () => {
  const rows = [1, 2].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const total = '<row r="5"><c r="A5"><f>SUM(Own)</f></c></row>';
  const after = '<definedNames><definedName name="Own" localSheetId="0">Data!$A$1:$A$2</definedName></definedNames>';
  const book = smallWorkbook([{ name: "Data", rows: rows + total }], { after });
  const { runtime, workbook, sheet, save, calculation } = await openComputed(book);
  const shown = async () => {
    await calculation.settled();
    return [...resultsOf(workbook).values()].map(({ value }) => value);
  };
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: sheet.getSheetId() });
  const copy = workbook.getSheets()[1];
  copy?.getRange("A2").setValue(100);
  expect(await shown()).toEqual([3, 101]);
  copy?.insertRows(1, 1);
  copy?.getRange("A2").setValue(1000);
  expect(await shown()).toEqual([3, 1101]);
  const { bytes } = await save(true);
  expect(firstDifference(resultsOf(workbook), await recompute(bytes))).toBeUndefined();
  runtime.univer.dispose();
});
