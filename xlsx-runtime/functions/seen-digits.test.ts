import { expect, test } from "vitest";
import { openWorkbookBytes } from "../file/index.ts";
import { recalculate } from "../sidecar/recalculation/recalculate.ts";
import { smallWorkbook } from "../testing/small-workbook.ts";

/** Amounts with two decimals, whose total as binary fractions differs slightly from the exact one. */
const AMOUNTS = Array.from({ length: 420 }, (_, at) => ((at * 7919 + 13) % 100_000) / 100);
/** B1:B3 are displayed as 0.1, 0.3 and 0.283, and C1:C3 contain card numbers. */
const BESIDE = [
  ["0.1", "6222021234567890123"],
  ["0.30000000000000004", "6222021234567899999"],
  ["0.28300000000000003", "7"],
];
const ROWS = AMOUNTS.map((amount, at) => {
  const [b, c] = BESIDE[at] ?? [];
  const beside = b && `<c r="B${at + 1}"><v>${b}</v></c><c r="C${at + 1}"><v>${c}</v></c>`;
  return `<row r="${at + 1}"><c r="A${at + 1}"><v>${amount}</v></c>${beside ?? ""}</row>`;
}).join("");

const RESULTS: Readonly<Record<string, string>> = {
  // The totals of the same amounts, which are added up in different orders.
  "(SUBTOTAL(9,A1:A420)=SUM(A1:A420))&(SUBTOTAL(109,A1:A420)-SUM(A1:A420))&(AGGREGATE(9,6,A1:A420)=SUM(A1:A420))":
    "TRUE0TRUE",
  '(SUMPRODUCT(A1:A420,A1:A420^0)=SUM(A1:A420))&(SUMIFS(A1:A420,A1:A420,">=0")=SUM(A1:A420))&(SUBTOTAL(1,A1:A420)=AVERAGE(A1:A420))':
    "TRUETRUETRUE",
  "SUMPRODUCT({3;0.1},{12.35;3})&SUMPRODUCT({1;2}/3,{3;3})": "37.353",
  // Comparisons, lookups and criteria by the digits that people see.
  "(B2=0.3)&(B2<>0.3)&(B2>0.3)&(B2<=0.3)&(B3=28.3%)&SUM(--(B1:B3=0.3))": "TRUEFALSEFALSETRUETRUE1",
  "MATCH(0.3,B1:B3,0)&XMATCH(0.283,B1:B3)&VLOOKUP(0.3,B1:C3,1,FALSE)&XLOOKUP(28.3%,B1:B3,B1:B3)&HLOOKUP(0.3,B2:C3,1,FALSE)":
    "230.30.2830.3",
  "MATCH(0.3,B1:B2)&LOOKUP(0.3,B1:B2)&MATCH(0.3,{0.1;0.30000000000000004},0)&RANK(0.3,B1:B3)": "20.321",
  // Searches in a descending list, and binary searches.
  "MATCH(B2,{0.5;0.3;0.1},-1)&XMATCH(B2,{0.1;0.3;0.5},0,2)&XMATCH(B2,{0.5;0.3;0.1},1,-2)&XLOOKUP(B2,{0.1;0.3;0.5},{1;2;3},,1,2)":
    "2222",
  "ROWS(UNIQUE(VSTACK(B2,0.3)))&MODE(0.1,B2,0.3)&PERCENTRANK({0.1;0.3;0.5},B2)&CONCAT(SORTBY({1;2},VSTACK(B2,0.3),1,{1;2},-1))":
    "10.30.521",
  'COUNTIF(B1:B3,0.3)&COUNTIF(B1:B3,"<=0.283")&COUNTIF(B1:B3,">0.3")&SUMIF(B1:B3,0.283,B1:B3)&COUNTIFS(B1:B3,"<>0.3")':
    "1200.2832",
  'SWITCH(B2,0.3,"y","n")&DELTA(B2,0.3)&GESTEP(0.3,B2)': "y11",
  "(SQRT(2)^2=2)&(SQRT(2)^2-2)&(1/3*3=1)&(1E-20=0)&(1E-20-0>0)": "TRUE0TRUEFALSETRUE",
  // Long numbers that only differ in their last digits are different.
  "(C1=C2)&COUNTIF(C1:C3,C1)&MATCH(C2,C1:C3,0)&(1E15+1=1E15)": "FALSE12FALSE",
  'CONCAT(UNIQUE({"a";"A";"007";"7";7;"6222021234567890123";"6222021234567899999"}))&CONCAT(UNIQUE({1,2,1},TRUE,TRUE))':
    "a00777622202123456789012362220212345678999992",
  // Rounding leaves no tiny remainder, and rounds halves up.
  "(CEILING(23525.67,0.01)=23525.67)&LEN(CEILING(23525.67,0.01))&FLOOR.MATH(2.349,0.01)&MROUND(7.05,0.1)&SUM(CEILING({1.1;2.2},0.5))":
    "TRUE82.347.14",
  'FIXED(1.005)&FIXED(312.465,2,TRUE)&DOLLAR(10.075)&RMB(0.285)&FIXED(-1.005,2)&FIXED(1234.567,-2)&FIXED("2")':
    "1.01312.47¥10.08¥0.29-1.011,2002.00",
  "INT(4.35*100)&INT(2.9999999999999996)&ROUNDUP(2.0000000000000018,0)&TRUNC(B2*10)&ROUNDDOWN(1.15*100,0)": "435323115",
  "QUOTIENT(0.6,0.2)&MOD(0.6,0.2)&MOD(5.3,0.1)&MOD(-7,3)&MOD(7,-3)&SUM(MOD({7;8.5},{3;2}))&IFERROR(MOD(1,0),0)":
    "3002-21.50",
};

test("numbers are compared as they are displayed", async () => {
  const sheetId = "sheet-1";
  const formulas = Object.keys(RESULTS);
  const { cells } = await recalculate(await openWorkbookBytes(smallWorkbook([{ rows: ROWS }]), "a.xlsx"), {
    edits: formulas.map((formula, row) => ({ sheetId, row, column: 4, input: `=${formula}` })),
    reads: [{ sheetId, range: { startRow: 0, endRow: formulas.length - 1, startColumn: 4, endColumn: 4 } }],
  });
  const found = Object.fromEntries(cells.map(({ row, formatted }) => [formulas[row], formatted]));
  expect(found).toEqual(RESULTS);
});
