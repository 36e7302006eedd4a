import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { showUndoneSheet } from "./undone-sheet.ts";

test("undo and redo switch to the sheet that they change", async () => {
  const sheets = [{ name: "Data" }, { name: "Sum" }];
  const { runtime, sheet, workbook } = await openInGrid(smallWorkbook(sheets), undefined, showUndoneSheet);
  const shown = () => workbook.getActiveSheet().getSheetName();
  sheet.insertRows(1, 1);
  const goToSum = () => workbook.getSheetByName("Sum")?.activate();
  goToSum();
  await workbook.undo();
  expect(shown()).toBe("Data");
  goToSum();
  await workbook.redo();
  expect(shown()).toBe("Data");
  runtime.univer.dispose();
});
