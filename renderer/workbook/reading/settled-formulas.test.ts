import { afterAll, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { readFileCells } from "./area-cells.ts";

afterAll(() => void vi.unstubAllGlobals());

test("results are available immediately after an entry", async () => {
  const rows = [1, 2, 3].map(
    (row) =>
      `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*2</f><v>${row * 2}</v></c></row>`,
  );
  const { runtime, workbook, state, sheet } = await openLoaded(
    smallWorkbook([{ rows: rows.join("") }]),
    installFormulaEngine,
  );
  await expect.poll(() => sheet.getRange("B1:B3").getValues().flat()).toEqual([2, 4, 6]);

  sheet.getRange("A1").setValue(10);
  const area = { startRow: 0, endRow: 2, startColumn: 1, endColumn: 1 };
  const read = await readFileCells(runtime, { workbook, state }, sheet.getSheetId(), area);
  expect(read.at(0, 1).value).toBe(20);
});
