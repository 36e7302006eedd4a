import { afterEach, expect, test, vi } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";

afterEach(() => vi.unstubAllGlobals());

test("a formula of the file with several results shows only one: that of its row, or else the first", async () => {
  const formulas = {
    E3: ["B1:B5*2", 6],
    E4: ["TREND(B1:B5)", 1],
    E5: ["SMALL(B1:B5,ROW(A1:A3))", 1],
    E8: ["TRANSPOSE(B1:B5)", 1],
    E9: ["FREQUENCY(B1:B5,3)", 3],
    E10: ["B1:B5*2", "#VALUE!"],
  } as const;
  const rows = Array.from({ length: 10 }, (_, at) => {
    const [formula] = formulas[`E${at + 1}` as keyof typeof formulas] ?? [];
    const number = at < 5 ? `<c r="B${at + 1}"><v>${at + 1}</v></c>` : "";
    return `<row r="${at + 1}">${number}${formula ? `<c r="E${at + 1}"><f>${formula}</f><v>0</v></c>` : ""}</row>`;
  });
  const bytes = smallWorkbook([{ rows: rows.join("") }]);
  const { sheet, runtime, calculation } = await openComputed(bytes, await openWorkbookBytes(bytes, "a.xlsx"));
  sheet.getRange("B1").setValue(9);
  sheet.getRange("B1").setValue(1);
  await calculation.settled();
  const found = Object.keys(formulas).map((cell) => sheet.getRange(cell).getValue());
  expect(found.map((value) => (typeof value === "number" ? Math.round(value) : value))).toEqual(
    Object.values(formulas).map(([, value]) => value),
  );
  runtime.univer.dispose();
});
