import type { FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import { sheetXml, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { growTotals } from "./growing-totals.ts";
import { completeRecords } from "./new-records.ts";

afterEach(() => vi.unstubAllGlobals());

const RECORDS = [2, 3, 4, 5, 6];

/** Opens a list with running numbers, names, amounts, taxes, sums and balances in rows 2 to 6, and totals in row 8. */
async function openInvoices(isWithout: (cell: string) => boolean = () => false) {
  const cell = (at: string, content: string) => (isWithout(at) ? "" : `<c r="${at}"${content}</c>`);
  const records = RECORDS.map((row) =>
    [
      `<row r="${row}">`,
      cell(`A${row}`, `><f>ROW()-1</f><v>${row - 1}</v>`),
      cell(`B${row}`, ` t="str"><v>Customer ${row}</v>`),
      cell(`C${row}`, `><v>${row}00</v>`),
      cell(`D${row}`, `><f>ROUND(C${row}*$J$1,2)</f><v>${row * 13}</v>`),
      cell(`E${row}`, `><f>C${row}+D${row}</f><v>${row * 113}</v>`),
      cell(`F${row}`, `><f>N(F${row - 1})+E${row}-H${row}</f><v>${row}</v>`),
      "</row>",
    ].join(""),
  );
  const totals = ["C", "D", "E", "H"].map((column) => `<c r="${column}8"><f>SUM(${column}2:${column}6)</f></c>`);
  const rows = `<row r="1"><c r="J1"><v>0.13</v></c></row>${records.join("")}<row r="8">${totals.join("")}</row>`;
  const book = await openLoaded(smallWorkbook([{ name: "Data", rows }]));
  const ref = { current: book.state };
  completeRecords(book.runtime, ref);
  growTotals(book.runtime, ref);
  return book;
}

const formulasIn = (sheet: FWorksheet, range: string) => sheet.getRange(range).getFormulas().flat();

test("a new record gets the list's formulas as soon as it has an amount, and totals include it", async () => {
  const { workbook, sheet, state, save } = await openInvoices();
  sheet.getRange("B7").setValue("Customer 7");
  expect(formulasIn(sheet, "A7:F7").join("")).toBe("");
  sheet.getRange("C7").setValue(1000);
  const record = ["=ROW()-1", "", "", "=ROUND(C7*$J$1,2)", "=C7+D7", "=N(F6)+E7-H7"];
  const totals = ["=SUM(C2:C7)", "=SUM(D2:D7)", "=SUM(E2:E7)", "", "", "=SUM(H2:H7)"];
  expect(formulasIn(sheet, "A7:F7")).toEqual(record);
  expect(formulasIn(sheet, "C8:H8")).toEqual(totals);
  const saved = windowOf(await save()).cells.flatMap(({ row, formula }) => (row >= 6 && formula ? formula : []));
  expect(saved).toEqual([...record, ...totals].filter(Boolean));
  sheet.getRange("D7").clear();
  sheet.getRange("C7").setValue(2000);
  expect(formulasIn(sheet, "D7"), "nobody asked for it again").toEqual([""]);
  for (let steps = 0; steps < 3; steps++) await workbook.undo();
  expect(formulasIn(sheet, "A7:F7").join("")).toBe("");
  expect(formulasIn(sheet, "C8")).toEqual(["=SUM(C2:C6)"]);
  await workbook.undo();
  expect(countPendingEdits(state.editJournal)).toBe(0);
});

test.each<[string, string, (sheet: FWorksheet) => void, (cell: string) => boolean]>([
  ["three of the last five have it", "=C7+D7", (sheet) => sheet.getRange("C7").setValue(1), (at) => /E[35]/.test(at)],
  ["two of the last five have it", "", (sheet) => sheet.getRange("C7").setValue(1), (at) => /E[356]/.test(at)],
  ["the record has its own", "=C7", (sheet) => sheet.getRange("C7:E7").setValues([[1, 2, "=C7"]]), () => false],
  ["what it reads is only marked", "", (sheet) => void sheet.getRange("C7").setFontWeight("bold"), () => false],
  ["a total is put below", "", (sheet) => sheet.getRange("C7").setValue("=SUM(C2:C6)"), () => false],
  ["a total is named below", "", (sheet) => sheet.getRange("B7:C7").setValues([["Total", 7]]), () => false],
  ["a group's total is named below", "", (sheet) => sheet.getRange("B7:C7").setValues([["华东小计", 7]]), () => false],
  [
    "a share is put below amounts",
    "",
    (s) => s.getRange("C7").setValue({ v: 0.1, s: { n: { pattern: "0%" } } }),
    () => false,
  ],
])("where %s, the formula is %j", async (_, expected, write, isWithout) => {
  const { sheet } = await openInvoices(isWithout);
  write(sheet);
  expect(sheet.getRange("E7").getFormula()).toBe(expected);
});

test("a code typed as a number counts like the codes stored as texts", async () => {
  const records = RECORDS.map(
    (row) =>
      `<row r="${row}"><c r="A${row}" t="str"><v>660${row}</v></c><c r="B${row}"><f>LEFT(A${row},2)</f></c></row>`,
  );
  const { runtime, sheet, state } = await openLoaded(smallWorkbook([{ rows: records.join("") }]));
  completeRecords(runtime, { current: state });
  sheet.getRange("A7").setValue(6602);
  expect(formulasIn(sheet, "B7")).toEqual(["=LEFT(A7,2)"]);
});

/** Opens a list of debits and credits. `isCredit` tells which of them a record has. */
async function openLedger(isCredit: (row: number) => boolean) {
  const rows = RECORDS.map((row) => {
    const amount = `<c r="${isCredit(row) ? "C" : "B"}${row}"><v>${row}00</v></c>`;
    return `<row r="${row}"><c r="A${row}" t="str"><v>rent</v></c>${amount}<c r="D${row}"><f>IF(B${row}&gt;0,"D","C")</f></c></row>`;
  });
  const { runtime, sheet, state } = await openLoaded(smallWorkbook([{ rows: rows.join("") }]));
  completeRecords(runtime, { current: state });
  return sheet;
}

test("a credit gets its formula even though that reads the empty debit", async () => {
  const sheet = await openLedger((row) => row === 4);
  sheet.getRange("A7").setValue("rent");
  expect(formulasIn(sheet, "D7")).toEqual([""]);
  sheet.getRange("C7").setValue(700);
  expect(formulasIn(sheet, "D7")).toEqual(['=IF(B7>0,"D","C")']);
});

test("debits and credits that are pasted together all get the formula", async () => {
  const sheet = await openLedger(() => false);
  sheet.getRange("A7:C9").setValues([
    ["rent", "", 1],
    ["rent", 2, ""],
    ["rent", "", 3],
  ]);
  expect(formulasIn(sheet, "D7:D9")).toEqual([7, 8, 9].map((row) => `=IF(B${row}>0,"D","C")`));
});

test("records that are pasted together get the formulas of the list above", async () => {
  const { sheet } = await openInvoices();
  sheet.getRange("B20:C21").setValues([
    ["far", 1],
    ["away", 2],
  ]);
  expect(formulasIn(sheet, "D20:E21").join("")).toBe("");
  sheet.insertRowsBefore(6, 2);
  sheet.getRange("B6:C9").setValues([
    ["changed", 1],
    ["new", 2],
    ["new", 3],
    ["new", 4],
  ]);
  expect(formulasIn(sheet, "E6:E9")).toEqual(["=C6+D6", "=C7+D7", "=C8+D8", "=C9+D9"]);
  expect(formulasIn(sheet, "C10:E10")).toEqual(["=SUM(C2:C9)", "=SUM(D2:D9)", "=SUM(E2:E9)"]);
});

test("cells below a total or an empty row get no formulas", async () => {
  const { sheet } = await openInvoices();
  sheet.getRange("B9:C9").setValues([["Deposits", 1]]);
  expect(formulasIn(sheet, "A9:F9").join("")).toBe("");
  sheet.getRange("A8:H9").clear();
  sheet.getRange("B8:C8").setValues([["Deposits", 1]]);
  expect(formulasIn(sheet, "A8:F8").join("")).toBe("");
});

const BORDERED = mainXml(
  "styleSheet",
  `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><sz val="10"/><name val="宋体"/></font></fonts>
  <fills count="1"><fill/></fills>
  <borders count="2"><border/><border><top style="thin"><color rgb="FF00AA00"/></top></border></borders>
  <cellXfs count="4"><xf/><xf fontId="1" borderId="1"/><xf fontId="1" borderId="1" numFmtId="14"/>
  <xf fontId="1" borderId="1" numFmtId="4"/></cellXfs>`,
);

test("a new record gets the formats of those above it, except in cells with their own", async () => {
  const records = RECORDS.map(
    (row) => `<row r="${row}"><c r="A${row}" s="2"><v>${46000 + row}</v></c><c r="B${row}" s="1" t="str"><v>Ann</v></c>
      <c r="C${row}" s="3"><v>${row}</v></c><c r="D${row}" s="3"><f>C${row}*2</f></c><c r="E${row}" s="1"/></row>`,
  );
  const book = await openLoaded(
    smallWorkbook([{ rows: records.join("") }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: BORDERED }],
    }),
  );
  const { runtime, workbook, sheet, state, save } = book;
  completeRecords(runtime, { current: state });
  const stylesIn = async (row: number) => {
    const saved = await save();
    return windowOf(saved).cells.flatMap((cell) =>
      cell.row === row - 1 ? saved.file.styles[cell.styleIndex ?? 0] : [],
    );
  };
  sheet.getRange("A7:C7").setValues([[{ v: 46010, s: { n: { pattern: "yyyy/m/d" } } }, { v: "Ben" }, { v: 7 }]]);
  sheet.getRange("E7").setValue("urgent");
  expect(await stylesIn(7)).toEqual(await stylesIn(6));
  sheet.getRange("B8").setFontSize(20);
  sheet.getRange("A8:C8").setValues([["open", "Cem", 0.5]]);
  sheet.getRange("A9").setValue(3);
  expect(await stylesIn(8)).toMatchObject([{}, { fontSize: 20, fontFamily: "Calibri" }, {}, {}]);
  const [{ fontSize, numberFormat } = {}] = await stylesIn(9);
  expect([fontSize, numberFormat], "a number below dates is no day").toEqual([10, undefined]);
  for (let steps = 0; steps < 5; steps++) await workbook.undo();
  expect(countPendingEdits(state.editJournal)).toBe(0);
});

test("new records get the conditional formats and drop-down lists of those above them until they are undone", async () => {
  const colours = (cells: string, at: number) =>
    `<conditionalFormatting sqref="${cells}"><cfRule type="expression" priority="${at + 1}"><formula>$B2&gt;5</formula></cfRule></conditionalFormatting>`;
  const list = (cells: string) =>
    `<dataValidation type="list" sqref="${cells}"><formula1>"open,done"</formula1></dataValidation>`;
  const rows = RECORDS.map(
    (row) =>
      `<row r="${row}">${["A", "B", "C", "D"].map((column) => `<c r="${column}${row}"><v>${row}</v></c>`).join("")}</row>`,
  );
  // The places of the rules: a rule in several pieces, one of a single cell, one of a list beside the records, and one
  // that the next record already has.
  const places = ["A2:C5 A6:C6 A7", "B6", "F2:F6"];
  const validated = ["C2:C6", "D2:D6", "D7"];
  const after = `${places.map(colours).join("")}<dataValidations count="3">${validated.map(list).join("")}</dataValidations>`;
  const { runtime, workbook, sheet, state, save } = await openLoaded(smallWorkbook([{ rows: rows.join(""), after }]));
  completeRecords(runtime, { current: state });
  const placesNow = async () => [...sheetXml(await save()).matchAll(/sqref="([^"]+)"/g)].map(([, cells]) => cells);
  sheet.getRange("A7:B8").setValues([
    [1, 7],
    [2, 8],
  ]);
  expect(await placesNow()).toEqual(["A2:C5 A6:C8", "B6", "F2:F6", "C2:C8", "D2:D6", "D7"]);
  sheet.getRange("A9:B9").setValues([["Total", 30]]);
  expect((await placesNow())[0]).toBe("A2:C5 A6:C8");
  await workbook.undo();
  await workbook.undo();
  expect(await placesNow()).toEqual([...places, ...validated]);
  expect(countPendingEdits(state.editJournal)).toBe(0);
});
