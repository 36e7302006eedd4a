import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "../engine/install.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["zeros that stand in for results are computed", '<calcPr fullCalcOnLoad="1"/>', 14],
  ["other results are taken as they are", "", 0],
])("%s", async (_, after, shown) => {
  const rows = '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><f>A1*2</f><v>0</v></c></row>';
  const { sheet, runtime, state } = await openLoaded(smallWorkbook([{ rows }], { after }));
  await expect.poll(() => sheet.getRange("B1").getValue()).toBe(shown);
  expect(state.editJournal.cells.size).toBe(0);
  runtime.univer.dispose();
});

test("formulas find what a cell has from another workbook, which the engine can't read", async () => {
  const rows = '<row r="1"><c r="A1"><f>[1]Rates!$A$1+1</f><v>78</v></c><c r="B1"><f>A1*2</f><v>0</v></c></row>';
  const book = smallWorkbook([{ rows }], { after: '<calcPr fullCalcOnLoad="1"/>' });
  const { sheet, runtime } = await openLoaded(book, (grid, ref) => void installFormulaEngine(grid, ref));
  await expect.poll(() => sheet.getRange("B1").getValue()).toBe(156);
  runtime.univer.dispose();
});
