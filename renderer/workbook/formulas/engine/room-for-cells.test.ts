import { Dimension } from "@univerjs/core";
import { afterEach, expect, test, vi } from "vitest";
import { cellsOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "./install.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["down", Dimension.ROWS, { A2: 1, A3: 3, B1: 2 }],
  ["to the right", Dimension.COLUMNS, { A2: 3, B1: 1, C1: 2 }],
] as const)("shifting cells %s doesn't change references to areas after the last cell", async (_, dimension, moved) => {
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c></row>
    <row r="2"><c r="A2"><v>3</v></c><c r="B2"><f>SUM(D1:E9,B4:B9)</f><v>0</v></c></row>`;
  const { runtime, sheet, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  sheet.getRange("A1").insertCells(dimension);
  expect(sheet.getRange("B2").getFormula()).toBe("=SUM(D1:E9,B4:B9)");
  expect(cellsOf(await save(true))).toMatchObject({ ...moved, B2: "=SUM(D1:E9,B4:B9)" });
  runtime.univer.dispose();
});
