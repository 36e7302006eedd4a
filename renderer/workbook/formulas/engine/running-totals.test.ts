import { IFunctionService } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { registerFunctions } from "../../../../xlsx-runtime/functions/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";

test("running totals that were filled down are updated after a change above them", async () => {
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

test("running totals with a fixed row or column are updated on both sides of it", async () => {
  const { univer, api } = createHeadlessGrid();
  const length = 6;
  const diagonal = Array.from({ length }, (_, at) => [at, { [at]: { v: 10 ** at, t: 2 } }]);
  const workbook = api.createWorkbook({
    id: "book",
    sheetOrder: ["data", "totals"],
    sheets: {
      data: { id: "data", name: "Data", cellData: Object.fromEntries(diagonal) },
      totals: { id: "totals", name: "Totals", cellData: {} },
    },
  });
  registerFunctions(univer.__getInjector().get(IFunctionService), () => false);
  const sheet = workbook.getSheetByName("Totals");
  const copies = (f: string) => Array.from({ length }, (_, at) => (at === 0 ? { f, si: f } : { si: f }));
  const down = ["=SUM(Data!$A$4:$F1)", "=SUM(Data!$A1:$F$4)", "=SUM(Data!$4:1)", "=SUM(Data!$1:1)"].map(copies);
  sheet?.getRange("A1:D6").setValues(Array.from({ length }, (_, row) => down.map((cells) => cells[row] ?? {})));
  sheet?.getRange("A8:F9").setValues(["=SUM(Data!$D:A)", "=SUM(Data!$A:A)"].map(copies));
  const shown = () => {
    const columns = sheet?.getRange("A1:D6").getValues() ?? [];
    return [
      ...down.map((_, column) => columns.map((row) => row[column])),
      ...(sheet?.getRange("A8:F9").getValues() ?? []),
    ];
  };

  const passing = [1111, 1110, 1100, 1000, 11000, 111000];
  const growing = [1, 11, 111, 1111, 11111, 111111];
  await expect.poll(shown).toEqual([passing, passing, passing, growing, passing, growing]);
  workbook.getSheetByName("Data")?.getRange("D4").setValue(3000);
  const more = passing.map((sum) => sum + 2000);
  const grown = growing.map((sum, at) => (at < 3 ? sum : sum + 2000));
  await expect.poll(shown).toEqual([more, more, more, grown, more, grown]);
  univer.dispose();
});
