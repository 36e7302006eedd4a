import { expect, test } from "vitest";
import { worksheetMetadataSchema } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../file/index.ts";
import { area } from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { References } from "./references.ts";

const { file } = await openWorkbookBytes(smallWorkbook([{ name: "Q's" }, { name: "Sums" }]), "a.xlsx");
const table = {
  range: area("B2:D6"),
  headerRowCount: 1,
  totalsRowCount: 1,
  showRowStripes: false,
  showColumnStripes: false,
  name: "Sales",
  columns: ["Item", "Net [EUR]", "Tax"],
};
const sheets = file.sheets.map((sheet, at) =>
  worksheetMetadataSchema.parse({ ...sheet, tables: at === 0 ? [table] : [] }),
);
const references = new References({
  sheets,
  definedNames: [
    { name: "Rate", formula: "Sums!$A$1" },
    { name: "Rate", formula: "Sums!$A$2", sheetIndex: 0 },
    { name: "Both", formula: "Rate+Sales[Tax]" },
    { name: "Twice", formula: "Rate*2", sheetIndex: 0 },
  ],
});

test.each([
  ["=SUM(Sales[Tax])", "=SUM('Q''s'!$D$3:$D$5)"],
  ["=Sales[[#This Row],[Net '[EUR']]]*2", "='Q''s'!$C4*2"],
  ["=COUNTA(Sales[[#Headers],[Item]:[Tax]])", "=COUNTA('Q''s'!$B$2:$D$2)"],
  ["=SUM(Sales[#All])", "=SUM('Q''s'!$B$2:$D$6)"],
  ["=Sales[[#Totals],[Tax]]", "='Q''s'!$D$6:$D$6"],
  ['=Rate&"Rate"', '=Sums!$A$1&"Rate"'],
  ["='Q''s'!Rate+Sums!rate+'Q''s'!A1", "=Sums!$A$2+Sums!$A$1+'Q''s'!A1"],
  ["='Q''s'!Twice", "=(Sums!$A$2*2)"],
  ["=Both*2", "=(Sums!$A$1+'Q''s'!$D$3:$D$5)*2"],
  ["=ROWS(sales)*SUM('Q''s:Sums'!B1)", "=ROWS('Q''s'!$B$3:$D$5)*SUM('Q''s'!B1,Sums!B1)"],
  // All cells that SUMIF adds up, even if the sum range is given by a single cell.
  [
    "=SUMIF($A$1:$A$9,IF(AVERAGEIF(C1:C4,\"a,)\",D1)>1,\"x\"),'Q''s'!$B2)",
    "=SUMIF($A$1:$A$9,IF(AVERAGEIF(C1:C4,\"a,)\",D1:D4)>1,\"x\"),'Q''s'!$B2:$B10)",
  ],
  [
    '=SUMIF(A:A,"x",B1)+SUMIF(A$1:A9,"x",B1)+SUMIF(A1:A3,"x",B1:B3)',
    '=SUMIF(A:A,"x",B:B)+SUMIF(A$1:A9,"x",B1)+SUMIF(A1:A3,"x",B1:B3)',
  ],
  ["=SUMIF(Sales[Tax],1,F1)", "=SUMIF('Q''s'!$D$3:$D$5,1,F1:F3)"],
  ["=LET(rows,1,OFFSET(A1,rows,0))", undefined],
])("%s", (formula, spelled) => {
  const cell = { sheetId: "sheet-2", row: 3, column: 0, formula };
  expect(references.meaningOf(cell)?.formula).toBe(spelled);
});

test("formulas that were filled down refer to the ranges in their own texts", () => {
  const text = (row: number) => `=A${row}+SUM($B$6:B${row})+C$1+SUM('Q''s'!D:D)`;
  const areasOf = (row: number, from: References) =>
    from.meaningOf({ sheetId: "sheet-2", row: row - 1, column: 4, formula: text(row) }).areas;
  const other = new References({ sheets, definedNames: [] });
  for (const row of [3, 4, 5, 6, 9])
    expect(areasOf(row, other)).toEqual(areasOf(row, new References({ sheets, definedNames: [] })));
});

test("names of a sheet precede those of the workbook, and references across sheets include all of them", () => {
  const meaningOf = (formula: string) => references.meaningOf({ sheetId: "sheet-1", row: 0, column: 0, formula });
  expect(meaningOf("=Rate").areas).toEqual([{ sheetId: "sheet-2", area: area("A2") }]);
  // A name that belongs to the workbook has the same meaning on all sheets.
  expect(meaningOf("=Both").formula).toBe("=(Sums!$A$1+'Q''s'!$D$3:$D$5)");
  expect(meaningOf("=SUM('Q''s:Sums'!B1)").areas.map(({ sheetId }) => sheetId)).toEqual(["sheet-1", "sheet-2"]);
});
