import { Dimension } from "@univerjs/core";
import { expect, onTestFinished, test } from "vitest";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { plainTextOf } from "./cell-value.ts";
import { createLeaseRecord } from "./lease-record.ts";
import { installWholeCells, runMutation, wholeCellsChange } from "./whole-cells.ts";

test("undo restores the formulas that were replaced by writing many cells at once", () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  onTestFinished(installWholeCells());
  const formulas = ["=A1+1", "=A1+2"];
  const cellData = Object.fromEntries(formulas.map((f, row) => [row, { 1: { f, v: 1 } }]));
  const sheets = { a: { id: "a", name: "a", rowCount: 9, columnCount: 5, cellData } };
  const workbook = runtime.api.createWorkbook({ id: "u", sheetOrder: ["a"], sheets });
  const shown = () => formulas.map((_, row) => workbook.getActiveSheet().getRange(row, 1).getFormula());
  const target = { unitId: "u", subUnitId: "a" };
  const change = wholeCellsChange(runtime, target, { 0: { 1: { f: "=A9" } }, 1: { 1: { f: "=A8" } } });
  runMutation(runtime, change.redo);
  expect(shown()).toEqual(["=A9", "=A8"]);
  runMutation(runtime, change.undo);
  expect(shown()).toEqual(formulas);
});

test("redoing a move restores the moved values, and not those that were typed there later", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  onTestFinished(installWholeCells());
  const workbook = runtime.api.createWorkbook({ id: "u" });
  const sheet = workbook.getActiveSheet();
  const shown = () => sheet.getRange("A1:A2").getRawValues().flat();
  sheet.getRange("A1:A3").setValues([["one"], ["two"], ["three"]]);
  sheet.getRange("A1").deleteCells(Dimension.ROWS);
  sheet.getRange("A1").setValue("typed");
  // When the row is restored, the cell is a new object.
  sheet.deleteRows(0, 1);
  for (let step = 0; step < 3; step += 1) await workbook.undo();
  expect(shown()).toEqual(["one", "two"]);
  await workbook.redo();
  expect(shown()).toEqual(["two", "three"]);
});

test("a cell with rich text shows a value that is filled or written into it, and undo restores the text", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  onTestFinished(installWholeCells());
  const workbook = runtime.api.createWorkbook({ id: "u" });
  const sheet = workbook.getActiveSheet();
  const { body, ...text } = runtime.api.newRichText().insertText("客户05").getData();
  const p = { ...text, body: { ...body, dataStream: "客户05\r\n" } };
  sheet.getRange("A1:A3").setValues([[{ v: "客户05", p }], [{ v: "客户05", p }], [{ v: "客户05", p }]]);
  const shown = () =>
    [0, 1, 2].map((row) => {
      const cell = sheet.getSheet().getCellRaw(row, 0);
      return cell?.p ? plainTextOf(cell.p) : (cell?.f ?? cell?.v);
    });
  await sheet.getRange("A1").autoFill(sheet.getRange("A1:A2"));
  sheet.getRange("A3").setFormula("=B1");
  expect(shown()).toEqual(["客户05", "客户06", "=B1"]);
  for (let step = 0; step < 2; step += 1) await workbook.undo();
  expect(shown()).toEqual(["客户05", "客户05", "客户05"]);
});
