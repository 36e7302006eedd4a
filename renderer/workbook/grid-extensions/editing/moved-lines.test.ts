import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { installMovedLines } from "./moved-lines.ts";

test("a filter follows moved rows and columns, and keeps its header", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  const sheet = workbook.getActiveSheet();
  installMovedLines(runtime);
  sheet.getRange("B2:D6").setValues([["x", "y", "z"], ...Array.from({ length: 4 }, (_, row) => [row, row, row])]);
  const filter = sheet.getRange("B2:D6").createFilter();
  filter?.setColumnFilterCriteria(2, { colId: 2, filters: { filters: ["1", "2"] } });
  const state = () => [
    sheet.getFilter()?.getRange().getA1Notation(),
    ...[1, 2, 3].map((column) => Boolean(sheet.getFilter()?.getColumnFilterCriteria(column))),
  ];
  const before = ["B2:D6", false, true, false];
  expect(state()).toEqual(before);
  // These moves change nothing: the header stays in place, and the row is dropped where it was.
  sheet.moveRows(sheet.getRange("2:2"), 5);
  sheet.moveRows(sheet.getRange("4:4"), 3);
  expect(state()).toEqual(before);
  sheet.moveColumns(sheet.getRange("C:C"), 4);
  sheet.moveRows(sheet.getRange("1:1"), 9);
  expect(state()).toEqual(["B1:D5", false, false, true]);
  await workbook.undo();
  await workbook.undo();
  expect(state()).toEqual(before);
  runtime.univer.dispose();
});
