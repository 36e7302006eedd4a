import { IFunctionService } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { registerFunctions } from "../../../../xlsx-runtime/functions/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";

test("totals that were filled down from one formula follow a change above them", async () => {
  const rows = 60;
  const { univer, api } = createHeadlessGrid();
  const cellData = Object.fromEntries(Array.from({ length: rows }, (_, row) => [row, { 0: { v: row + 1, t: 2 } }]));
  const workbook = api.createWorkbook({
    id: "book",
    sheetOrder: ["s"],
    sheets: { s: { id: "s", name: "S", cellData } },
  });
  registerFunctions(univer.__getInjector().get(IFunctionService), () => false);
  const sheet = workbook.getActiveSheet();
  const calculated = () => new Promise<void>((resolve) => void api.getFormula().calculationEnd(() => resolve()));
  const shown = () => [10, 40, 60].map((row) => sheet.getRange(row - 1, 1).getValue());

  const filled = calculated();
  const [first, ...others] = Array.from({ length: rows }, () => [{ si: "filled" }]);
  sheet.getRange(0, 1, rows, 1).setValues([[{ ...first?.[0], f: "=SUM($A$1:A1)" }], ...others]);
  await filled;
  await expect.poll(shown).toEqual([55, 820, 1830]);

  const changed = calculated();
  sheet.getRange(19, 0).setValue(0);
  await changed;
  await expect.poll(shown).toEqual([55, 800, 1810]);
  univer.dispose();
});
