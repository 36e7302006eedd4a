import { IUniverInstanceService } from "@univerjs/core";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { patchSelectedEnds } from "./selected-ends.ts";

test("the selected cells can be asked for after some of them have gone", async () => {
  patchSelectedEnds();
  const { univer, api } = createHeadlessGrid();
  const workbook = api.createWorkbook({ id: "a" });
  univer.__getInjector().get(IUniverInstanceService).focusUnit("a");
  const sheet = workbook.getActiveSheet();
  const [rows, columns] = [sheet.getMaxRows(), sheet.getMaxColumns()];
  const selected = () => workbook.getActiveRange()?.getRange();
  sheet.insertRows(0, 5);
  sheet.setActiveRange(sheet.getRange(0, 0, rows + 5, 2));
  await workbook.undo();
  expect(selected()).toMatchObject({ startRow: 0, endRow: rows - 1, endColumn: 1 });
  sheet.setActiveRange(sheet.getRange(3, columns - 1, 1, 1));
  sheet.deleteColumns(columns - 2, 2);
  expect(selected()).toMatchObject({ startRow: 3, startColumn: columns - 3, endColumn: columns - 3 });
  expect(workbook.getActiveCell()?.getA1Notation()).toBe(sheet.getRange(3, columns - 3).getA1Notation());
  univer.dispose();
});
