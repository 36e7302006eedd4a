import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";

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
