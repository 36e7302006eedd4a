import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/index.ts";
import { installFrozenLines } from "./frozen-lines.ts";

type Sheet = ReturnType<ReturnType<typeof openFrozen>["workbook"]["getActiveSheet"]>;

/** Two sheets, the first of which is shown, with three rows and two columns frozen in each. */
function openFrozen() {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  installFrozenLines(runtime);
  const freeze = { startRow: 3, ySplit: 3, startColumn: 2, xSplit: 2 };
  const sheet = (id: string) => ({ id, name: id, rowCount: 20, columnCount: 20, cellData: {}, freeze });
  const sheets = { shown: sheet("shown"), other: sheet("other") };
  return { runtime, workbook: runtime.api.createWorkbook({ id: "frozen", sheetOrder: ["shown", "other"], sheets }) };
}

test.each<[string, (sheet: Sheet) => unknown, rows: number, columns: number]>([
  ["rows inserted among the frozen ones", (sheet) => sheet.insertRowsBefore(1, 2), 5, 2],
  ["rows inserted below them", (sheet) => sheet.insertRowsBefore(3, 2), 3, 2],
  ["an inserted column", (sheet) => sheet.insertColumnsBefore(0, 1), 3, 3],
  ["removed rows, of which one is frozen", (sheet) => sheet.deleteRows(2, 3), 2, 2],
  ["a removed column", (sheet) => sheet.deleteColumns(1, 1), 3, 1],
  ["a row moved below them", (sheet) => sheet.moveRows(sheet.getRange("1:1"), 8), 2, 2],
  ["a column moved among them", (sheet) => sheet.moveColumns(sheet.getRange("F:F"), 0), 3, 3],
])("frozen panes are adjusted to %s, and those of other sheets stay", async (_, change, rows, columns) => {
  for (const changed of [0, 1]) {
    const { runtime, workbook } = openFrozen();
    const frozen = () => workbook.getSheets().map((sheet) => [sheet.getFrozenRows(), sheet.getFrozenColumns()]);
    const sheet = workbook.getSheets()[changed];
    if (sheet) change(sheet);
    expect(frozen()[changed]).toEqual([rows, columns]);
    expect(frozen()[1 - changed]).toEqual([3, 2]);
    await workbook.undo();
    expect(frozen()).toEqual([
      [3, 2],
      [3, 2],
    ]);
    runtime.univer.dispose();
  }
});
