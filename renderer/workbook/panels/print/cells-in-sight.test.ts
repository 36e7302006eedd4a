import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { cellsInSight } from "./cells-in-sight.ts";

test("the printed pages end at the last cell with visible content", async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c></row><row r="3"><c r="B3"><v>2</v></c></row>';
  const { sheet, workbook } = await openLoaded(smallWorkbook([{ rows }]));
  const end = () => cellsInSight(sheet, workbook.getWorkbook().getStyles());
  expect(end()).toEqual({ endRow: 2, endColumn: 1 });
  sheet.getRange(1, 0, 1, sheet.getMaxColumns()).setBackgroundColor("#ffee00");
  sheet.getRange(0, 1, sheet.getMaxRows(), 1).setBackgroundColor("#ffee00");
  sheet.getRange("F20").setFontWeight("bold");
  expect(end()).toEqual({ endRow: 2, endColumn: 1 });
  sheet.getRange("C5").setBackgroundColor("#ffee00");
  expect(end()).toEqual({ endRow: 4, endColumn: 2 });
  sheet.getRange("C5:D8").merge();
  expect(end()).toEqual({ endRow: 7, endColumn: 3 });
});
