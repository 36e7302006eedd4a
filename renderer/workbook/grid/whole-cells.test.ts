import { expect, onTestFinished, test } from "vitest";
import { createHeadlessGrid } from "../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "./lease-record.ts";
import { installWholeCells, runMutation, wholeCellsChange } from "./whole-cells.ts";

test("undo gives back the formulas that stood where many cells were written", () => {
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
