import { ISheetRowFilteredService } from "@univerjs/engine-formula";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { createLazyWorkbook } from "../../view/lazy-workbook.ts";
import { createGrid, gridDataOf } from "../testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

const MONTHS = ["1月", "2月", "3月"];

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;

/** The rows of a sheet with n, 10n and 100n in C1:C3. The last one is a formula. */
const monthRows = (n: number) => `
  <row r="1">${text("B1", "餐饮")}<c r="C1"><v>${n}</v></c></row>
  <row r="2">${text("B2", "交通")}<c r="C2"><v>${n * 10}</v></c></row>
  <row r="3">${text("B3", "餐饮")}<c r="C3"><f>C1*100</f><v>${n * 100}</v></c></row>`;

/**
 * Formulas with their results, and with their new results if C1 of the last month is 1000. Filters hide the second row
 * of the first month, and the third row of the second.
 */
const FORMULAS: readonly (readonly [formula: string, result: unknown, later?: unknown])[] = [
  ['=SUMPRODUCT(SUMIF(INDIRECT(A1:A3&"!B:B"),"餐饮",INDIRECT(A1:A3&"!C:C")))', 606, 101303],
  ['=SUM(COUNTIF(INDIRECT({1,2,3}&"月!C1:C16"),">=100"))', 3, 4],
  ['=SUMPRODUCT(SUMIFS(INDIRECT(A1:A3&"!C:C"),INDIRECT(A1:A3&"!B:B"),"交通"))', 60],
  ['=SUM(SUMIF(INDIRECT(A1:A3&"!B:B"),D1:E1,INDIRECT(A1:A3&"!C:C")))', 666, 101363],
  ['=SUMPRODUCT(SUBTOTAL(9,INDIRECT(A1:A3&"!C1:C3")))', 456, 101153],
  ["=SUBTOTAL(9,'1月'!C1:C3)&SUM(SUBTOTAL(9,OFFSET('1月'!C1,ROW(1:3)-1,0)))", "101101"],
  ["=SUMPRODUCT(SUBTOTAL(3,OFFSET('2月'!C1,ROW(1:3)-1,0))*('2月'!B1:B3=\"餐饮\"))", 1],
  ["=SUMPRODUCT(N(OFFSET('3月'!C1,ROW(1:3)-1,0)))&SUM(N(OFFSET('3月'!C1,{0,2},0)))", "333303", "101030101000"],
  ['=SUMPRODUCT(N(INDIRECT(A1:A3&"!C1")))&T(INDIRECT(A1&"!B2"))&SUM(N({1,2,3}))', "6交通6", "1003交通6"],
  // The list has an empty cell, a month without a sheet, or references to several cells each.
  ['=SUMPRODUCT(SUMIF(INDIRECT(A1:A4&"!B:B"),"餐饮",INDIRECT(A1:A4&"!C:C")))', "#REF!"],
  ['=SUM(COUNTIF(INDIRECT({3,4}&"月!B:B"),"交通"))', "#REF!"],
  ['=SUM(INDIRECT(A1:A3&"!C1:C3"))', "#VALUE!"],
  ['=INDIRECT("laptopformat1")', "#REF!"],
  ['=SUM(INDIRECT(A3&"!C1:C3"))', 333, 101030],
];

test("functions like SUMIF with an array from INDIRECT or OFFSET have a result for each range, and are updated", async () => {
  const list = MONTHS.map((name, at) => {
    const kinds = at === 0 ? text("D1", "餐饮") + text("E1", "交通") : "";
    return `<row r="${at + 1}">${text(`A${at + 1}`, name)}${kinds}</row>`;
  });
  const months = MONTHS.map((name, at) => ({ name, rows: monthRows(at + 1) }));
  const opened = await openWorkbookBytes(smallWorkbook([{ name: "汇总", rows: list.join("") }, ...months]), "a.xlsx");
  const lazy = createLazyWorkbook(opened.file, true);
  lazy.flags.preloadComplete = true;
  const runtime = createGrid();
  const dispose = installFormulaEngine(runtime, { current: lazy });
  const { data } = gridDataOf(opened);
  for (const one of Object.values(data.sheets)) Object.assign(one, { rowCount: 100, columnCount: 26 });
  // In the page, too, the grid exists before the file has been read.
  await new Promise((resolve) => setTimeout(resolve, 20));
  const workbook = runtime.api.createWorkbook(data);
  const sheet = workbook.getActiveSheet();
  const filtered = ["1月", "2月"].map((name) => workbook.getSheetByName(name)?.getSheetId());
  const rows = runtime.univer.__getInjector().get(ISheetRowFilteredService);
  rows.register((_, sheetId, row) => row > 0 && sheetId === filtered[row - 1]);
  const shown = () =>
    Object.fromEntries(FORMULAS.map(([formula], row) => [formula, sheet.getRange(row, 6).getValue()]));

  sheet.getRange(0, 6, FORMULAS.length, 1).setValues(FORMULAS.map(([f]) => [{ f }]));
  await expect.poll(shown).toEqual(Object.fromEntries(FORMULAS));
  workbook.getSheetByName("3月")?.getRange(0, 2).setValue(1000);
  const later = FORMULAS.map(([formula, result, changed = result]) => [formula, changed]);
  await expect.poll(shown).toEqual(Object.fromEntries(later));
  dispose();
  runtime.univer.dispose();
});
