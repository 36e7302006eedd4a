import { Dimension } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { expect, test } from "vitest";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { followCalculation } from "../../saving/testing/shown-results.ts";
import { installFormulaEngine } from "./install.ts";

const number = (cell: string, value: number) => `<c r="${cell}"><v>${value}</v></c>`;
const formula = (cell: string, text: string) => `<c r="${cell}"><f>${text}</f></c>`;
const table = (cell: string, markup: string) => `<c r="${cell}"><f t="dataTable" ${markup}/><v>1</v></c>`;
const row = (at: number, ...cells: string[]) => `<row r="${at}">${cells.join("")}</row>`;

/**
 * A calculation with an amount, a rate and months, whose result comes from another sheet. Several what-if tables use
 * it.
 */
const model = [
  row(1, number("A1", 1000), number("B1", 0.06), number("C1", 12), formula("D1", "Steps!A2")),
  row(3, formula("A3", "D1"), number("B3", 6), number("C3", 24)),
  row(4, number("A4", 0.03), table("B4", 'ref="B4:C5" dt2D="1" dtr="1" r1="C1" r2="B1"'), number("C4", 1)),
  row(5, number("A5", 0.12), number("B5", 1), number("C5", 1), formula("E5", "SUM(B4:C5)")),
  row(7, formula("B7", "D1"), formula("C7", "A1*2")),
  row(8, number("A8", 500), table("B8", 'ref="B8:C8" r1="A1"'), number("C8", 1)),
  row(10, number("B10", 500), number("C10", 3000)),
  row(11, formula("A11", "D1"), table("B11", 'ref="B11:C11" dtr="1" r1="A1"'), number("C11", 1)),
];
const steps = row(1, formula("A1", "Loan!A1*Loan!B1")) + row(2, formula("A2", "A1/12*Loan!C1"));

test("what-if tables are calculated again after a change, and still saved as what-if tables", async () => {
  const sheets = [
    { name: "Loan", rows: model.join("") },
    { name: "Steps", rows: steps },
  ];
  const { runtime, workbook, sheet, save } = await openLoaded(smallWorkbook(sheets), installFormulaEngine);
  const { settled } = followCalculation(runtime);
  const shown = () => ["B4:C5", "B8:C8", "B11:C11", "E5"].map((area) => sheet.getRange(area).getValues().flat());
  sheet.getRange("A1").setValue(2000);
  await settled();
  const expected = [[30, 120, 120, 480], [30, 1000], [30, 180], [750]];
  expect(shown()).toEqual(expected);

  sheet.getRange("B4:C5").clearContent();
  await settled();
  expect(shown()[0]).toEqual([null, null, null, null]);
  await workbook.undo();
  sheet.insertRows(1, 1);
  await settled();
  const { readRange } = await save(true);
  const range = { startRow: 4, endRow: 11, startColumn: 1, endColumn: 2 };
  const { cells } = readRange({ sheetId: "sheet-1", range });
  const saved = cells.flatMap(({ row, value }) => ([4, 5, 8, 11].includes(row) ? value : []));
  expect(saved).toEqual(expected.slice(0, 3).flat());
  expect(cells.flatMap(({ arrayRef, formula }) => (arrayRef ? [[arrayRef, formula]] : []))).toEqual([
    ["B5:C6", "=TABLE($C$1,$B$1,A4:C4,A5:A6)"],
    ["B9:C9", "=TABLE(,$A$1,A8:C8,A9)"],
    ["B12:C12", "=TABLE($A$1,,A11:C11,A12)"],
  ]);
  runtime.univer.dispose();
});

test.each([
  ["a row", (sheet: FWorksheet) => sheet.deleteRows(0, 1)],
  ["cells", (sheet: FWorksheet) => sheet.getRange("A1:E1").deleteCells(Dimension.ROWS)],
])("a what-if table shows #REF!, also in the file, after its input cells were removed with %s", async (_, lose) => {
  const sheets = [
    { name: "Loan", rows: model.join("") },
    { name: "Steps", rows: steps },
  ];
  const { runtime, sheet, save } = await openLoaded(smallWorkbook(sheets), installFormulaEngine);
  const { settled } = followCalculation(runtime);
  lose(sheet);
  await settled();
  expect(["B3", "C4", "B7", "C10"].map((cell) => sheet.getRange(cell).getValue())).toEqual(Array(4).fill("#REF!"));
  const { cells } = (await save(true)).readRange({ sheetId: "sheet-1", range: area("A1:E20") });
  expect(cells.flatMap(({ arrayRef, formula, value }) => (arrayRef ? [[arrayRef, formula, value]] : []))).toEqual([
    ["B3:C4", "=TABLE(#REF!,#REF!,A2:C2,A3:A4)", "#REF!"],
    ["B7:C7", "=TABLE(,#REF!,A6:C6,A7)", "#REF!"],
    ["B10:C10", "=TABLE(#REF!,,A9:C9,A10)", "#REF!"],
  ]);
  runtime.univer.dispose();
});
