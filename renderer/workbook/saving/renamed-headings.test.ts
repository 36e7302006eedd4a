import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { cellsOf } from "../../../xlsx-runtime/testing/saves.ts";
import { onlyTable, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { tablesOf } from "../formulas/index.ts";
import { createTestHost } from "../testing/host.ts";
import { openComputed } from "./testing/edit-and-compare.ts";
import { savesOf } from "./testing/save-as-people-do.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
const BYTES = smallWorkbook([
  {
    name: "Data",
    rows: `<row r="1">${text("A1", "Who")}${text("B1", "Amount")}</row>
      <row r="2">${text("A2", "x")}<c r="B2"><v>1</v></c></row><row r="3">${text("A3", "y")}<c r="B3"><v>2</v></c></row>`,
    ...onlyTable("Sales", "A1:B3", ["Who", "Amount"]),
  },
  { name: "Sum", rows: `<row r="1">${text("A1", "x")}<c r="B1"><f>SUMIFS(Sales[Amount],Sales[Who],A1)</f></c></row>` },
]);
const NAMES = ["Client", "Who", "Buyer"];

test.each([
  "name save name",
  "name save undo save name",
  "name undo redo save name",
  "name save undo redo save name undo redo name",
])("formulas are adjusted when a table's heading is changed: %s", async (steps) => {
  const host = await createTestHost({ bytes: BYTES, name: "a.xlsx" });
  const { sheet, workbook, runtime, state, calculation } = await openComputed(BYTES, host.opened);
  const names = NAMES.values();
  const acts: Readonly<Record<string, () => unknown>> = {
    name: () => sheet.getRange("A1").setValue(names.next().value ?? ""),
    save: savesOf(host, { runtime, state, workbook }),
    undo: () => workbook.undo(),
    redo: () => workbook.redo(),
  };
  const total = workbook.getSheetByName("Sum")?.getRange("B1");
  for (const step of steps.split(" ")) {
    await acts[step]?.();
    await calculation.settled();
    const formula = `=SUMIFS(Sales[Amount],Sales[${sheet.getRange("A1").getValue()}],A1)`;
    await expect.poll(() => [total?.getFormula(), total?.getValue()]).toEqual([formula, 1]);
  }
  runtime.univer.dispose();
});

test("an unsaved formula is adjusted when two table headings exchange their names", async () => {
  const host = await createTestHost({ bytes: BYTES, name: "a.xlsx" });
  const { sheet, workbook, runtime, state, calculation } = await openComputed(BYTES, host.opened);
  const total = workbook.getSheetByName("Sum")?.getRange("C1");
  total?.setValue({ f: "=SUM(Sales[Amount])" });
  await calculation.settled();
  for (const [cell, name] of Object.entries({ B1: "Net", A1: "Amount" })) {
    sheet.getRange(cell).setValue(name);
    await calculation.settled();
  }
  expect(total?.getFormula()).toBe("=SUM(Sales[Net])");
  await savesOf(host, { runtime, state, workbook })();
  const saved = await openWorkbookBytes(host.saved.at(-1) ?? BYTES, "a.xlsx");
  expect(cellsOf(saved, "sheet-2")).toMatchObject({ C1: "=SUM(Sales[Net])" });
  runtime.univer.dispose();
});

test("formulas still refer to an inserted table column after another column was added", async () => {
  const host = await createTestHost({ bytes: BYTES, name: "a.xlsx" });
  const { sheet, workbook, runtime, state, calculation } = await openComputed(BYTES, host.opened);
  const save = savesOf(host, { runtime, state, workbook });
  sheet.insertColumns(1, 1);
  sheet.getRange("B1").setValue("Rate");
  sheet.getRange("B2:B3").setValues([[3], [4]]);
  const total = workbook.getSheetByName("Sum")?.getRange("B1");
  total?.setValue("=SUM(Sales[Rate])");
  await calculation.settled();
  const seen = async () => {
    await calculation.settled();
    return [total?.getFormula(), total?.getValue()];
  };
  const expected = ["=SUM(Sales[Rate])", 7];
  sheet.getRange("D1").setValue("Tax");
  expect(await seen()).toEqual(expected);
  expect(tablesOf(state)[0]?.columns).toEqual(["Who", "Rate", "Amount", "Tax"]);
  await workbook.undo();
  expect(await seen()).toEqual(expected);
  await workbook.redo();
  await save();
  expect(await seen()).toEqual(expected);
  const { file } = await openWorkbookBytes(host.saved.at(-1) ?? new Uint8Array(), "a.xlsx");
  expect(file.sheets[0]?.tables[0]?.columns).toEqual(["Who", "Rate", "Amount", "Tax"]);
  runtime.univer.dispose();
});

test.each<[string, (sheet: FWorksheet, workbook: FWorkbook) => unknown]>([
  ["a column of the table", (sheet) => sheet.deleteColumns(1, 1)],
  ["the records with their table", (sheet) => sheet.deleteRows(0, 3)],
  ["the table's sheet", (sheet, workbook) => workbook.deleteSheet(sheet)],
])("formulas refer to %s again when its removal is undone after a save", async (_, remove) => {
  const host = await createTestHost({ bytes: BYTES, name: "a.xlsx" });
  const { sheet, workbook, runtime, state, calculation } = await openComputed(BYTES, host.opened);
  const save = savesOf(host, { runtime, state, workbook });
  const totalInFile = async () => {
    await calculation.settled();
    await save();
    return cellsOf(await openWorkbookBytes(host.saved.at(-1) ?? BYTES, "a.xlsx"), "sheet-2").B1;
  };
  await remove(sheet, workbook);
  expect(await totalInFile()).toContain("#REF!");
  await workbook.undo();
  expect(await totalInFile()).toBe("=SUMIFS(Sales[Amount],Sales[Who],A1)");
  runtime.univer.dispose();
});
