import { ICommandService } from "@univerjs/core";
import { expect, test } from "vitest";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { solveRate } from "../../../../xlsx-runtime/numbers/index.ts";
import { linkedWorkbook } from "../../../../xlsx-runtime/testing/linked-workbook.ts";
import { onlyTable, type SmallSheet, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installWholeCells, runMutation, type WholeCells, wholeCellsChange } from "../../grid/index.ts";
import { CellEdits, cellKey } from "../../journal/index.ts";
import { rememberFormulas } from "../../reading/remember.ts";
import { createLazyWorkbook } from "../../view/lazy-workbook.ts";
import { calculationGate } from "../calculation/gate.ts";
import { recalculateActiveSheet } from "../calculation/recalculate.ts";
import { createGrid, gridDataOf } from "../testing/file-in-grid.ts";
import { adoptFileArrays } from "./file-arrays.ts";
import { installFormulaEngine } from "./install.ts";

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
const number = (cell: string, value: number) => `<c r="${cell}"><v>${value}</v></c>`;
const rows = `
  <row r="1">${text("A1", "Net")}${text("B1", "Tax [%]")}<c r="D1"><f>NOSUCH(A2)</f><v>77</v></c></row>
  <row r="2">${number("A2", 10)}${number("B2", 5)}<c r="D2"><f>A:A+1</f><v>11</v></c></row>
  <row r="3">${number("A3", 30)}${number("B3", 7)}
    <c r="D3"><f t="array" ref="D3:D4">A2:A3*2</f><v>20</v></c></row>
  <row r="4">${number("A4", 40)}${number("D4", 60)}</row>`;

const SHEETS = [
  {
    name: "Q's",
    rows,
    ...onlyTable("My_Sales", "A1:B4", ["Net", "Tax [%]"], { attributes: 'totalsRowCount="1"' }),
  },
  { name: "My Sheet" },
];

/** Returns a grid with the whole file, in the state in which the loader leaves it. */
async function gridWithFile(workbook = {}, sheets: readonly SmallSheet[] = SHEETS) {
  const bytes = smallWorkbook(sheets, workbook);
  const opened = await openWorkbookBytes(bytes, "book.xlsx");
  const lazy = createLazyWorkbook(opened.file, true);
  lazy.flags.preloadComplete = true;
  const runtime = createGrid();
  const dispose = installFormulaEngine(runtime, { current: lazy });
  const { data, formulas } = gridDataOf(opened);
  for (const one of Object.values(data.sheets)) Object.assign(one, { rowCount: 20, columnCount: 26 });
  // In the page, too, the grid exists before the file has been read.
  await new Promise((resolve) => setTimeout(resolve, 20));
  const sheet = runtime.api.createWorkbook(data).getActiveSheet();
  rememberFormulas(
    lazy,
    sheet.getSheetId(),
    formulas.map(({ cached, ...cell }) => ({ ...cell, value: cached })),
  );
  adoptFileArrays(runtime, sheet);
  const shownIn = (address: string) => sheet.getRange(address).getValue();
  return { runtime, sheet, lazy, shownIn, dispose };
}

test("formulas that people type get the value that they expect", async () => {
  const { runtime, sheet, lazy, shownIn, dispose } = await gridWithFile();
  runtime.api.getActiveWorkbook()?.insertDefinedName("Markup", "'Q''s'!$B$2+15");
  const expected: Record<string, [formula: string, value: unknown]> = {
    F1: ["=SUM(A2:A3)", 40],
    F2: ["=Z9", 0],
    F3: ["=VLOOKUP(10,A2:Z3,20,FALSE)", 0],
    F4: ['=IF(A2=10,"","x")', ""],
    F5: ["=SUM(my_sales[Net])", 40],
    F6: ["=SUM(My_Sales[[#All],[Net]:[Tax '[%']]])", 92],
    F7: ["=My_Sales[[#Totals],[Net]]", 40],
    F8: ["=ROWS(My_Sales)", 2],
    F9: ["=RATE(360,-1,300000,0,0,5)", solveRate({ periods: 360, payment: -1, present: 300000, future: 0, type: 0 })],
    F10: ['="a\nb"&1', "a\nb1"],
    F11: ['=CELL("filename",A1)', "[book.xlsx]Q's"],
    // The engine's own function throws without a reference.
    N1: ['=CELL("width")', "#VALUE!"],
    N2: ['=IFERROR(CELL("width"),7)', 7],
    // The columns here are 88 pixels wide.
    N3: ['=CELL("width",A1)', 12],
    F12: ["=SUM(A2:A3*{1;10})", 310],
    F13: ["=IFS(TRUE,Z9)", 0],
    F14: ['=SWITCH("b","a",1,Z9)', 0],
    F15: ['=MAXIFS(B2:B3,A2:A3,">99")', 0],
    F16: ['=SEARCH("b?~*","aab1*")', 3],
    F17: ['=SEARCH("x*","Tax [%]",2)', 3],
    // The engine's own parser returns -1 for the first formula, and errors for the others.
    F18: ["=1+--2", 3],
    F19: ["=- Markup*50%%+SUM(my_sales A2:A9)", 39.9],
    M1: ["=EDATE(DATE(2024,1,31),1)-DATE(2024,2,29)", 0],
    M2: ["=EDATE(DATE(2024,2,29),-12)-DATE(2023,2,28)", 0],
    M3: ["=YEARFRAC(DATE(2024,2,29),DATE(2025,2,28))", 1],
    M4: ["=COUPPCD(DATE(2024,1,31),DATE(2026,2,28),2)-DATE(2023,8,31)", 0],
    N4: ['=HYPERLINK("#A2","Sum")', "Sum"],
    L1: ["=SORT(A2:A3,1,-1)", 30],
    H2: ["=My_Sales[@Net]*2", 20],
    H3: ["=[@Net]+ROW([@Net])", 33],
    I3: ["=@A:A", 30],
    K1: [`=CELL("address",A2)&CELL("address",'My Sheet'!A2)`, "$A$2'My Sheet'!$A$2"],
    J1: ["=A2:A3+1", 11],
    I1: ["=SUM(J1#)", 42],
  };
  const edits = new CellEdits();
  lazy.editJournal.cells.set(sheet.getSheetId(), edits);
  for (const [address, [f]] of Object.entries(expected)) {
    const range = sheet.getRange(address);
    const [row, column] = [range.getRow(), range.getColumn()];
    edits.set(cellKey(row, column), { row, column, hasValue: true, value: null, formula: f });
    range.setValue({ f });
  }
  await expect.poll(() => shownIn("J1")).toBe(11);
  const found = Object.fromEntries(Object.keys(expected).map((address) => [address, shownIn(address)]));
  expect(found).toEqual(Object.fromEntries(Object.entries(expected).map(([address, [, value]]) => [address, value])));
  expect(shownIn("J2")).toBe(31);
  dispose();
  runtime.univer.dispose();
});

test("dates are counted from 1904 where the workbook does so", async () => {
  const { runtime, sheet, shownIn } = await gridWithFile({ before: '<workbookPr date1904="1"/>' });
  const now = new Date();
  const today = Date.UTC(now.getFullYear(), now.getMonth(), now.getDate());
  const expected: Record<string, [formula: string, value: unknown]> = {
    F1: ["=YEAR(A2)+MONTH(Z9)", 1905],
    F2: ["=DATE(1904,1,11)", 10],
    F3: ["=EDATE(A2,1)", 41],
    F4: ['=TEXT(A2,"yyyy-mm-dd")&TEXT(1.5,"[h]:mm")', "1904-01-1136:00"],
    F5: ['=DAYS("1904-01-21",A2)', 10],
    F6: ['=DATEVALUE("1904-01-11")+VALUE("1904-01-12")', 21],
    F7: ["=TODAY()", (today - Date.UTC(1904, 0, 1)) / 86_400_000],
    F8: ["=INT(NOW())-TODAY()", 0],
    F9: ["=SUM(YEAR(A2:A3))", 3808],
    G1: ["=DATE(1903,1,1)", "#NUM!"],
    G2: ['=YEAR("1904/1/1")', 1904],
    G3: ['=COUNTIF(A1:A4,">1904-1-15")', 2],
    G4: ['=SUMIFS(A1:A4,A1:A4,"<=1904/1/31",A1:A4,">5")', 40],
    G5: ['=COUNTIF(A1:A4,"1904年1月11日")&COUNTIF(A1:A4,">=1904年1月11日")', "13"],
    // A date in a cell with text counts as the same day as in a criterion.
    G6: ["=COUNTIF(H1:H3,H1)", 2],
    // Days before 1904 can't be stored, and count as earlier than all others.
    G7: ['=COUNTIF(J1:J3,">1903-12-1")&COUNTIF(J1:L1,">1903-12-1")&COUNTIF(J1:L1,"<1903-12-1")', "330"],
    G8: ['=A2-"1904-01-06"', 5],
    G9: ['=--H2&"|"&"1904/1/12"*1&"|"&SUM(H1:H3+0)&"|"&("12:00"+0)', "10|11|31|0.5"],
    M1: [
      '=INT("1904-1-11")&"|"&ROUND(H1,0)&"|"&SUM("1904/1/12",1)&"|"&MAX("1904年1月13日")&"|"&ABS(H3)',
      "10|10|12|12|11",
    ],
    M2: ['=VALUE(H3)&"|"&N(VALUE(H2))&"|"&MOD(H3,7)&"|"&FLOOR("1904-1-8",5)', "11|10|4|5"],
    M3: [
      '=YEAR(H1)&TEXT(H1,"yyyy-m-d")&"|"&TEXT(H1,"0")&"|"&DAY("1904年1月13日")&"|"&HOUR("1904-1-2 6:00")',
      "19041904-1-11|10|13|6",
    ],
    M4: ['=INT("1903-12-1")', "#NUM!"],
  };
  for (const address of ["J1:J3", "J1:L1"]) sheet.getRange(address).setValue(20);
  for (const [at, v] of ["1904/1/11", "1904-01-11", "1904/1/12"].entries()) sheet.getRange(at, 7).setValue({ v, t: 1 });
  for (const [address, [f]] of Object.entries(expected)) sheet.getRange(address).setValue({ f });
  await expect.poll(() => shownIn("G2")).toBe(1904);
  const found = Object.fromEntries(Object.keys(expected).map((address) => [address, shownIn(address)]));
  expect(found).toEqual(Object.fromEntries(Object.entries(expected).map(([address, [, value]]) => [address, value])));
  runtime.univer.dispose();
});

test("formulas of the file keep their stored results until a cell that they read changes", async () => {
  const { runtime, sheet, shownIn } = await gridWithFile();
  expect([shownIn("D1"), shownIn("D2"), shownIn("D3"), shownIn("D4")]).toEqual([77, 11, 20, 60]);
  sheet.getRange("A2").setValue(12);
  await expect.poll(() => shownIn("D2")).toBe(13);
  expect([shownIn("D3"), shownIn("D4")]).toEqual([24, 60]);
  sheet.getRange("A3").setValue(50);
  await expect.poll(() => shownIn("D4")).toBe(100);
  runtime.univer.dispose();
});

test("formulas are calculated again after many cells were written at once, also over a spilled result", async () => {
  const { runtime, sheet, shownIn } = await gridWithFile();
  const uninstall = installWholeCells();
  const write = (cells: WholeCells) =>
    runMutation(
      runtime,
      wholeCellsChange(runtime, { unitId: sheet.getSheet().getUnitId(), subUnitId: sheet.getSheetId() }, cells).redo,
    );
  sheet.getRange("F1").setValue({ f: "=A2:A3*2" });
  await expect.poll(() => shownIn("F2")).toBe(60);
  write({ 1: { 0: { v: 12 } }, 2: { 0: { v: 50 } } });
  await expect.poll(() => [shownIn("D2"), shownIn("D4"), shownIn("F2")]).toEqual([13, 100, 100]);
  write({ 1: { 5: { v: "taken" } } });
  await expect.poll(() => shownIn("F1")).toBe("#SPILL!");
  uninstall();
  runtime.univer.dispose();
});

test("in manual mode, formulas are only calculated on request", async () => {
  const { runtime, sheet, shownIn } = await gridWithFile();
  calculationGate(runtime).manual = true;
  sheet.getRange("A2").setValue(12);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(shownIn("D2")).toBe(11);
  recalculateActiveSheet(runtime);
  await expect.poll(() => shownIn("D2")).toBe(13);
  expect(Reflect.get(runtime.univer.__getInjector().get(ICommandService), "_commandExecutionStack")).toEqual([]);
  runtime.univer.dispose();
});

test("formulas that refer to other workbooks use the values that the file has stored", async () => {
  const formulas: Record<string, [formula: string, stored: unknown, computed: unknown]> = {
    A1: ["[1]数据!A1*C1", 360, 1200],
    A2: ["IFERROR(VLOOKUP(C1,[1]数据!$A$1:$B$9,2,0),0)", 55, 66],
    A3: ["IF(C1&gt;5,'[1]My Data'!A1,0)", 0, "ten"],
    A4: ["SUMIF([1]数据!$A:$A,C1,[1]数据!$B:$B)+SUMIF(C1:C2,C1)", 58, 76],
    A5: ["SUM([1]数据!A1:A3)+C1", 136, 143],
    A6: ["[1]数据!A7+C1", 3, 10],
    A7: ["A1+1", 361, 1201],
    // The file has no copies of the cells to which these formulas refer in the other workbook.
    A8: ["[1]!Rate*C1", 6, "#REF!"],
    A9: ["[1]Lost!A1*C1", 9, "#REF!"],
  };
  const rows = Object.entries(formulas).map(
    ([address, [f, stored]], at) =>
      `<row r="${at + 1}"><c r="${address}"><f>${f}</f><v>${stored}</v></c>${at === 0 ? number("C1", 3) : ""}</row>`,
  );
  const { runtime, sheet, lazy, shownIn } = await gridWithFile(linkedWorkbook, [{ rows: rows.join("") }]);
  const shown = () => Object.keys(formulas).map(shownIn);
  expect(shown()).toEqual(Object.values(formulas).map(([, stored]) => stored));
  const edit = { row: 0, column: 2, hasValue: true, value: 10 };
  lazy.editJournal.cells.set(sheet.getSheetId(), new CellEdits([[cellKey(0, 2), edit]]));
  sheet.getRange("C1").setValue(10);
  await expect.poll(() => shownIn("A7")).toBe(1201);
  expect(shown()).toEqual(Object.values(formulas).map(([, , computed]) => computed));
  // The file has no copies of the cells for the first two formulas. They needn't be empty, so the result is an error.
  sheet.getRange("D1").setValue({ f: "=[1]数据!D50" });
  sheet.getRange("D2").setValue({ f: "=SUM('[1]My Data'!A1:A5)" });
  sheet.getRange("D3").setValue({ f: "=[1]数据!B3" });
  await expect.poll(() => shownIn("D3")).toBe(66);
  expect([shownIn("D1"), shownIn("D2")]).toEqual(["#REF!", "#REF!"]);
  runtime.univer.dispose();
});
