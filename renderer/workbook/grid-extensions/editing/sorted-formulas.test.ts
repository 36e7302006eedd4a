import { expect, test } from "vitest";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { runMutation } from "../../grid/whole-cells.ts";
import { formulasInOrder } from "../many-cells/sorted-formulas.ts";
import { writeSortedFormulas } from "./sorted-formulas.ts";

const openList = () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  const sheet = workbook.getActiveSheet();
  const formulas = [2, 3, 4].map((row) => [`=Jan!E${row}`, `=B${row}+A${row}`, `=SUM(Jan:Mar!E${row},$A$1,A${row})`]);
  sheet.getRange("A2:A4").setValues([[30], [10], [20]]);
  sheet.getRange("B2:D4").setFormulas(formulas);
  // A formula that E4 and E5 share with E3, as filled cells do.
  sheet.getRange("E3").setValue({ f: "=Jan!A3+A3", si: "shared" });
  for (const below of ["E4", "E5"]) sheet.getRange(below).setValue({ si: "shared" });
  const shown = () => sheet.getRange("B2:E5").getFormulas();
  return { runtime, workbook, sheet, shown };
};

const SORTED = [
  ["=Jan!E3", "=B2+A2", "=SUM(Jan:Mar!E3,$A$1,A2)", "=Jan!A3+A2"],
  ["=Jan!E4", "=B3+A3", "=SUM(Jan:Mar!E4,$A$1,A3)", "=Jan!A4+A3"],
  ["=Jan!E2", "=B4+A4", "=SUM(Jan:Mar!E2,$A$1,A4)", ""],
  // This row isn't sorted, but its cell still shares a formula with sorted ones.
  ["", "", "", "=Jan!A5+A5"],
];

test("sorting keeps references to other sheets, in short and in long lists", async () => {
  const short = openList();
  const dispose = writeSortedFormulas(short.runtime);
  const before = short.shown();
  short.sheet.getRange("A2:E4").sort({ column: 0, ascending: true });
  expect(short.sheet.getRange("A2:A4").getRawValues()).toEqual([[10], [20], [30]]);
  expect(short.shown()).toEqual(SORTED);
  await short.workbook.undo();
  expect(short.shown()).toEqual(before);
  dispose();

  const long = openList();
  const target = { unitId: "a", subUnitId: long.sheet.getSheetId() };
  const order = [0, 2, 3, 1];
  const list = long.sheet.getSheet();
  for (const { redo } of formulasInOrder(long.runtime, target, list, area("A2:E4"), [1, 2, 3, 4], order))
    runMutation(long.runtime, redo);
  expect(long.shown()).toEqual(SORTED);
  for (const { runtime } of [short, long]) runtime.univer.dispose();
});
