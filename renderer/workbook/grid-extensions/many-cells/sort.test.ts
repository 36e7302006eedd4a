import { SetWorksheetRowAutoHeightMutation } from "@univerjs/sheets";
import { SortRangeCommand, SortType } from "@univerjs/sheets-sort";
import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { runWithoutPauses } from "../../view/index.ts";
import { installLongSort, stepsOf } from "./sort.ts";

afterEach(() => vi.unstubAllGlobals());

const exchange = (cells: readonly number[], order: readonly number[]) =>
  cells.map((cell, row) => cells[order[row] ?? row] ?? cell);

test.each([
  ["one cycle", [4, 0, 1, 2, 3, 7, 5, 6]],
  ["pairs", [1, 0, 3, 2, 5, 4, 7, 6]],
  ["few rows", [0, 1, 7, 3, 4, 5, 6, 2]],
  ["one cycle of all rows", [1, 2, 3, 4, 5, 6, 7, 0]],
])("each step of a sort can be undone: %s", (_, order) => {
  const before = order.map((_, row) => row);
  for (const rowsAtOnce of [2, 3, 5, 100]) {
    const steps = runWithoutPauses(stepsOf(order, rowsAtOnce));
    let cells = before;
    for (const step of steps) {
      expect(Object.keys(step.order).length).toBeLessThanOrEqual(rowsAtOnce);
      cells = exchange(cells, step.order);
    }
    expect(cells).toEqual(order);
    for (const { back } of steps.toReversed()) cells = exchange(cells, back);
    expect(cells).toEqual(before);
  }
});

test("sorting moves automatic row heights with their rows", async () => {
  const rows = Array.from({ length: 20_001 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`);
  const { runtime, workbook, sheet, surface } = await openForAgents(smallWorkbook([{ rows: rows.join("") }]));
  const usual = sheet.getRowHeight(1);
  const uninstall = installLongSort(runtime, surface.view);
  const target = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  const rowsAutoHeightInfo = [{ row: 1, autoHeight: 60 }];
  runtime.api.syncExecuteCommand(SetWorksheetRowAutoHeightMutation.id, { ...target, rowsAutoHeightInfo });
  const range = { startRow: 0, endRow: rows.length - 1, startColumn: 0, endColumn: 0 };
  const orderRules = [{ colIndex: 0, type: SortType.DESC }];
  await runtime.api.executeCommand(SortRangeCommand.id, { ...target, range, orderRules, hasTitle: false });
  const heights = () => [1, rows.length - 2].map((row) => sheet.getRowHeight(row));
  expect(heights()).toEqual([usual, 60]);
  await workbook.undo();
  expect(heights()).toEqual([60, usual]);
  uninstall();
});
