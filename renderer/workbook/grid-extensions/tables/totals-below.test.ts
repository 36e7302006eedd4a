import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { sortWholeLists } from "../editing/movable-rows.ts";
import { leaveTotalsBelow } from "./totals-below.ts";

test.each([
  ["totals stay below their list", [20, 30, 10, "=SUM(B2:B4)", "=AVERAGE(B2:B4)"], "bacde"],
  ["formulas that use the totals stay below the list", [20, 30, 10, "=B2+B3+B4", "=B5*2"], "bacde"],
  ["notes below the totals stay", [20, 30, 10, "=SUM(B2:B4)", "Ann"], "bacde"],
  ["other amounts between totals stay", [20, 30, "=SUM(B2:B3)", 90, "=B5-B4"], "bacde"],
  ["a record that repeats the one above is sorted", [20, 30, 10, 15, "=B5"], "badec"],
  ["records with running numbers are sorted", [1, ...[2, 3, 4, 5].map((row) => `=COUNT(B$2:B${row})+1`)], "edcba"],
])("%s", async (_, amounts, order) => {
  const runtime = createHeadlessGrid();
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const dispose = leaveTotalsBelow(runtime);
  sheet.getRange("A1:B6").setValues([["Item", "Amount"], ...amounts.map((amount, at) => ["abcde".charAt(at), amount])]);
  const engine = runtime.api.getFormula();
  engine.executeCalculation();
  await engine.onCalculationEnd();
  await runtime.api.executeCommand("sheet.command.sort-range", {
    unitId: "a",
    subUnitId: sheet.getSheetId(),
    range: { startRow: 0, endRow: 5, startColumn: 0, endColumn: 1 },
    orderRules: [{ type: "desc", colIndex: 1 }],
    hasTitle: true,
  });
  expect(sheet.getRange("A2:A6").getRawValues().join("")).toBe(order);
  dispose();
  runtime.univer.dispose();
});

test.each([
  ["stay below their list", ["a 1", "b 2", "合计: 3"], "b a 合计:"],
  [
    "keep their groups together",
    ["a 1", "b 2", "小计 3", "c 4", "d 5", "华东小计 9", "合计 12"],
    "a b 小计 c d 华东小计 合计",
  ],
  ["are told from records with similar names", ["Total-Tools 1", "b 2", "合计部件 3"], "合计部件 b Total-Tools"],
])("totals without formulas %s", async (_, rows, order) => {
  const runtime = createHeadlessGrid();
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const cells = rows.map((row) => row.split(" ")).map(([name = "", amount]) => [name, Number(amount)]);
  sheet.getRange(0, 0, rows.length + 1, 2).setValues([["Item", "Amount"], ...cells]);
  const disposers = [sortWholeLists({ ...runtime, lease: createLeaseRecord() }), leaveTotalsBelow(runtime)];
  await runtime.api.executeCommand("sheet.command.sort-range", {
    unitId: "a",
    subUnitId: sheet.getSheetId(),
    range: { startRow: 0, endRow: rows.length, startColumn: 0, endColumn: 1 },
    orderRules: [{ type: "desc", colIndex: 1 }],
    hasTitle: true,
  });
  expect(sheet.getRange(1, 0, rows.length, 1).getRawValues().join(" ")).toBe(order);
  for (const dispose of disposers.toReversed()) dispose();
  runtime.univer.dispose();
});
