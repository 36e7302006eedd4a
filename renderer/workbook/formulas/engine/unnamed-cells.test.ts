import { expect, test } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

const number = (cell: string, value: number) => `<c r="${cell}"><v>${value}</v></c>`;
const formula = (cell: string, text: string) => `<c r="${cell}"><f>${text}</f></c>`;

/** Column A of the sheet Data has the squares of 1 to 12. */
test.each([
  ["INDEX(Data!A:A,10)", 81],
  ["OFFSET(Data!$A$1,9,0)", 81],
  ["MATCH(100,Data!A:A,0)", 11],
  ["SUM(Data!A1:INDEX(Data!A:A,7))", 91],
  ["SUM(Data!3:3)", 7, "A3"],
  ["SUMIF(Data!A2:A5,&quot;&gt;3&quot;,Data!B2)", 7, "B4"],
  ["SUM(Data!A2:Data!A4)", 27, "A3"],
] as const)("%s is updated when cells change that it reads indirectly", async (text, expected, changed?: string) => {
  const rows = Array.from({ length: 12 }, (_, at) => `<row r="${at + 1}">${number(`A${at + 1}`, (at + 1) ** 2)}</row>`);
  const bytes = smallWorkbook([
    { name: "Totals", rows: `<row r="1">${formula("A1", text)}</row>` },
    { name: "Data", rows: rows.join("") },
  ]);
  const { runtime, workbook, sheet } = await openInGrid(bytes, undefined, installFormulaEngine);
  runtime.api.getFormula().executeCalculation();
  const result = () => sheet.getRange("A1").getValue();
  await expect.poll(result).toBeGreaterThanOrEqual(0);
  const data = workbook.getSheetByName("Data");
  if (changed) data?.getRange(changed).setValue(7);
  else data?.insertRows(4, 1);
  await expect.poll(result).toBe(expected);
  runtime.univer.dispose();
});

test("a sum over a spilled result is complete, also if another formula reads a part of it first", async () => {
  const rows = [1, 2, 3].map((row) => {
    const spilled = '<c r="C1" cm="1"><f t="array" ref="C1:C3">A1:A3*2</f></c>';
    return `<row r="${row}">${number(`A${row}`, row)}${row === 1 ? spilled + formula("E1", "SUM(C1:C3)") : ""}</row>`;
  });
  const bytes = smallWorkbook([
    { name: "Totals", rows: `<row r="1">${formula("A1", "SUM(Data!3:3)")}</row>` },
    { name: "Data", rows: rows.join("") },
  ]);
  const { runtime, workbook } = await openInGrid(bytes, undefined, installFormulaEngine);
  runtime.api.getFormula().executeCalculation();
  const data = workbook.getSheetByName("Data");
  const total = () => data?.getRange("E1").getValue();
  await expect.poll(total).toBe(12);
  data?.getRange("A3").setValue(50);
  await expect.poll(total).toBe(106);
  runtime.univer.dispose();
});
