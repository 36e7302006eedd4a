import { CellValueType, type ICellData } from "@univerjs/core";
import { AUTO_FILL_APPLY_TYPE, AutoFillCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { afterEach, expect, test, vi } from "vitest";
import { area, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { countPendingEdits } from "../../journal/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { growTotals } from "./growing-totals.ts";

afterEach(() => vi.unstubAllGlobals());

/** Opens a list with amounts in B2:B4 beside their numbers in A2:A4, and these formulas from B6 on. */
async function openList(...formulas: readonly string[]) {
  const records = [2, 3, 4].map(
    (row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*10</f><v>${row}0</v></c></row>`,
  );
  const totals = formulas.map((formula, at) => `<row r="${at + 6}"><c r="B${at + 6}"><f>${formula}</f></c></row>`);
  const book = await openLoaded(smallWorkbook([{ name: "Data", rows: records.join("") + totals.join("") }]));
  growTotals(book.runtime, { current: book.state });
  return book;
}

const put = (address: string, content: string | number | ICellData) => (sheet: FWorksheet) =>
  void sheet.getRange(address).setValue(content);

test.each<[string, string, string, (sheet: FWorksheet) => void]>([
  ["a number", "SUM(B2:B4)", "=SUM(B2:B5)", put("B5", 7)],
  ["a number as it is typed", "SUM(B2:B4)", "=SUM(B2:B5)", (sheet) => void sheet.getRange("B5").setValue({ v: "7" })],
  ["the records' formula", "SUBTOTAL(9,$B2:$B4)", "=SUBTOTAL(9,$B2:$B5)", put("B5", "=A5*10")],
  ["a number", "SUMIFS(B2:B4,$A2:$A4,3)/COUNT(A2:A4)", "=SUMIFS(B2:B5,$A2:$A5,3)/COUNT(A2:A5)", put("B5", 7)],
  ["a sum of numbers", "ROUND(AVERAGE(Data!B2:B4)*A$1,2)", "=ROUND(AVERAGE(Data!B2:B5)*A$1,2)", put("B5", "=3+4")],
  ["a share", "SUM(B2:B4)", "=SUM(B2:B4)", put("B5", { v: 0.06, s: { n: { pattern: "0%" } } })],
  ["a text", "SUM(B2:B4)", "=SUM(B2:B4)", put("B5", "EUR")],
  ["a subtotal", "SUM(B2:B4)", "=SUM(B2:B4)", put("B5", "=SUM(B2:B4)")],
  ["a formula that reads the total", "SUM(B2:B4)", "=SUM(B2:B4)", put("B5", "=B6/2")],
  ["a number beside it", "SUM(B2:B4)", "=SUM(B2:B4)", put("A5", 7)],
  ["a format", "SUM(B2:B4)", "=SUM(B2:B4)", (sheet) => void sheet.getRange("B5").setFontWeight("bold")],
  ["a number below a range that ends before", "SUM(B1:B3)", "=SUM(B1:B3)", put("B5", 7)],
  ["a number below a single cell", "B4*2", "=B4*2", put("B5", 7)],
  ["a rate", "SUM(B2:B4)*(1+B5)", "=SUM(B2:B4)*(1+B5)", put("B5", 0.06)],
  ["a number below an absolute range", "SUM(B$2:B$4)", "=SUM(B$2:B$4)", put("B5", 7)],
  ["a number below a partly absolute range", "SUMIFS(B2:B4,A$2:A$4,3)", "=SUMIFS(B2:B4,A$2:A$4,3)", put("B5", 7)],
  ["a number below two cells of a list", "SUM(B3:B4)", "=SUM(B3:B4)", put("B5", 7)],
  [
    "a number below a list of two",
    "SUM(B3:B4)",
    "=SUM(B3:B5)",
    (sheet) => {
      put("B2", "Cost")(sheet);
      put("B5", 7)(sheet);
    },
  ],
])("%s right above %s", async (_, formula, expected, write) => {
  const { sheet } = await openList(formula);
  write(sheet);
  expect(sheet.getRange("B6").getFormula()).toBe(expected);
});

test("all totals of a row include a new record", async () => {
  const { sheet } = await openList("SUM(B2:B4)");
  const beside = {
    A6: ['=COUNTIF(A2:A4,">2")', '=COUNTIF(A2:A5,">2")'],
    C6: ['=COUNTIF(A2:A4,">2")', '=COUNTIF(A2:A5,">2")'],
    D6: ["=SUMPRODUCT(A2:A4,B2:B4)", "=SUMPRODUCT(A2:A5,B2:B5)"],
    E6: ["=SUM(E2:E4)*(1+E5)", "=SUM(E2:E4)*(1+E5)"],
    F6: ["=SUM(F2:F4)", "=SUM(F2:F4)"],
    // These are moving averages, whose ranges shift from row to row, and no totals.
    G6: ["=AVERAGE(B2:B4)", "=AVERAGE(B2:B4)"],
    G7: ["=AVERAGE(B3:B5)", "=AVERAGE(B3:B5)"],
  };
  sheet.getRange("F4:F5").setValues([[200], ["net"]]);
  for (const [cell, [formula = ""]] of Object.entries(beside)) sheet.getRange(cell).setValue(formula);
  sheet.getRange("B5").setValue(7);
  for (const [cell, [, expected]] of Object.entries(beside))
    expect(sheet.getRange(cell).getFormula(), cell).toBe(expected);
});

test("a total includes a record below an amount that is stored as text", async () => {
  const { sheet } = await openList("SUM(B2:B4)");
  sheet.getRange("B4").setValue({ v: "1,988.03", t: CellValueType.STRING });
  sheet.getRange("B5").setValue(7);
  expect(sheet.getRange("B6").getFormula()).toBe("=SUM(B2:B5)");
});

test("two filled cells are enough for a new record without an amount", async () => {
  const { sheet } = await openList("SUM(B2:B4)");
  for (const column of ["C", "D"]) sheet.getRange(`${column}2:${column}4`).setValues([["Ann"], ["Ben"], ["Cem"]]);
  sheet.getRange("C5").setValue("Dora");
  expect(sheet.getRange("B6").getFormula(), "it could be a note").toBe("=SUM(B2:B4)");
  sheet.getRange("D5").setValue("Emil");
  expect(sheet.getRange("B6").getFormula()).toBe("=SUM(B2:B5)");
});

test("totals include several inserted rows one by one, as they are filled", async () => {
  const { runtime, workbook, sheet, state, save } = await openList("SUM(B2:B4)", "MAX(B2:B4)");
  sheet.insertRowsBefore(4, 3);
  const totals = () => sheet.getRange("B9:B10").getFormulas().flat();
  sheet.getRange("B5").setValue(1);
  expect(totals()).toEqual(["=SUM(B2:B5)", "=MAX(B2:B5)"]);
  sheet.getRange("A6:B7").setValues([
    [1, 2],
    [3, 4],
  ]);
  expect(totals()).toEqual(["=SUM(B2:B7)", "=MAX(B2:B7)"]);
  await runtime.api.executeCommand(AutoFillCommand.id, {
    sourceRange: area("B7"),
    targetRange: area("B7:B8"),
    applyType: AUTO_FILL_APPLY_TYPE.COPY,
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
  });
  expect(totals()).toEqual(["=SUM(B2:B8)", "=MAX(B2:B8)"]);
  const saved = async () =>
    windowOf(await save()).cells.flatMap(({ row, column, formula }) => (row > 7 && column === 1 ? formula : []));
  expect(await saved()).toEqual(totals());
  for (const end of [7, 5, 4]) {
    await workbook.undo();
    expect(totals()).toEqual([`=SUM(B2:B${end})`, `=MAX(B2:B${end})`]);
    expect(await saved()).toEqual(totals());
  }
  await workbook.redo();
  expect([...totals(), sheet.getRange("B5").getValue()]).toEqual(["=SUM(B2:B5)", "=MAX(B2:B5)", 1]);
  expect(await saved()).toEqual(totals());
  await workbook.undo();
  await workbook.undo();
  expect(countPendingEdits(state.editJournal)).toBe(0);
});
