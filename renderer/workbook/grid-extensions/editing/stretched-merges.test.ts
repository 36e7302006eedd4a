import type { FWorksheet } from "@univerjs/sheets/facade";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/index.ts";
import { shrinkMergesFirst } from "./stretched-merges.ts";

test.each<[what: string, insert: (sheet: FWorksheet) => unknown, after: readonly string[]]>([
  ["columns", (sheet) => sheet.insertColumnsBefore(2, 3), ["A4:A5", "A6:A7", "B1:F1", "G1:H1", "I1:J1"]],
  ["a row", (sheet) => sheet.insertRowsBefore(4, 1), ["A4:A6", "A7:A8", "B1:C1", "D1:E1", "F1:G1"]],
])(
  "inserting %s extends one merged cell and moves the next ones, also after undo and redo",
  async (_, insert, after) => {
    const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
    const workbook = runtime.api.createWorkbook({ id: "a" });
    shrinkMergesFirst(runtime);
    const sheet = workbook.getActiveSheet();
    const before = ["A4:A5", "A6:A7", "B1:C1", "D1:E1", "F1:G1"];
    for (const range of before) sheet.getRange(range).merge();
    const merged = () =>
      sheet
        .getMergeData()
        .map((range) => range.getA1Notation())
        .sort();
    insert(sheet);
    expect(merged()).toEqual(after);
    await workbook.undo();
    expect(merged()).toEqual(before);
    await workbook.redo();
    expect(merged()).toEqual(after);
    runtime.univer.dispose();
  },
);

test("a column is inserted among 40,000 merged cells within seconds", async () => {
  const runtime = createHeadlessGrid();
  const mergeData = Array.from({ length: 40_000 }, (_, row) => {
    const startColumn = row % 2;
    return { startRow: row, endRow: row, startColumn, endColumn: startColumn + 1 };
  });
  const sheets = { list: { id: "list", rowCount: mergeData.length, mergeData } };
  const workbook = runtime.api.createWorkbook({ id: "a", sheetOrder: ["list"], sheets });
  const model = workbook.getActiveSheet().getSheet();
  const before = process.cpuUsage();
  workbook.getActiveSheet().insertColumnsBefore(1, 1);
  expect(model.getMergedCell(0, 0)?.endColumn).toBe(2);
  await workbook.undo();
  expect(model.getMergedCell(0, 0)?.endColumn).toBe(1);
  expect(model.getMergeData()).toHaveLength(mergeData.length);
  // This takes less than a second if nothing else is running. It would take a minute if each merged cell was compared
  // with all others.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(15);
  runtime.univer.dispose();
});
