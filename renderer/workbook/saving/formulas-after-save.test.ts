import { afterEach, expect, test, vi } from "vitest";
import { areaAddress } from "../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { captureJournal } from "../journal/index.ts";
import { openLoaded } from "../loader/testing/open-loaded.ts";
import { adoptSaved } from "./adopt-saved.ts";
import { buildSavePayload } from "./payload.ts";

afterEach(() => vi.unstubAllGlobals());

test("after a save, a formula of the file still has a single result, and doesn't spill", async () => {
  const rows = `<row r="1"><c r="A1"><v>7</v></c><c r="B1"><f>A1:A2*2</f><v>14</v></c></row>
    <row r="2"><c r="A2"><v>8</v></c><c r="B2"><v>1</v></c></row>`;
  const { runtime, sheet, state, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const shown = () => [1, 2].map((row) => sheet.getRange(`B${row}`).getValue());
  sheet.getRange("A1").setValue(10);
  await expect.poll(shown).toEqual([20, 1]);
  const payload = buildSavePayload(runtime, state, { withResults: true });
  const journal = captureJournal(state.editJournal);
  const { file } = await save(true);
  const sheetIdMap = [{ sourceSheetId: "sheet-1", candidateSheetId: "sheet-1" }];
  adoptSaved(runtime, state, { payload, journal }, { state: "available", file, sheetIdMap });
  expect(state.editJournal.cells.size).toBe(0);
  sheet.getRange("A1").setValue(20);
  await expect.poll(shown).toEqual([40, 1]);
  runtime.univer.dispose();
});

test("array formulas that spill are saved as such with their results, and also spill after the file is opened again", async () => {
  const rows = `<row r="1"><c r="A1"><v>14</v></c></row><row r="2"><c r="A2"><v>27</v></c></row>`;
  const { runtime, sheet, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const formulas = {
    B1: "=ROUND(A1:A2,-1)",
    C1: "=INDEX(A1:B2,0,1)",
    D1: "=SUM(ROUND(A1:A2,-1))",
    C2: "=B1:B2",
    D2: "=LET(x,SUM(A1:A2),x*2)",
    B4: "=XLOOKUP(14,A1:A2,A1:B2)",
  };
  for (const [cell, f] of Object.entries(formulas)) sheet.getRange(cell).setValue({ f });
  const shown = (of = sheet) => of.getRange("B1:D4").getValues();
  const before = [
    [10, "#SPILL!", 40],
    [30, 10, 82],
    [null, 30, null],
    [14, 10, null],
  ];
  await expect.poll(shown).toEqual(before);
  const range = { startRow: 0, endRow: 3, startColumn: 0, endColumn: 3 };
  const arraysIn = ({ readRange }: Awaited<ReturnType<typeof save>>) =>
    readRange({ sheetId: "sheet-1", range }).cells.flatMap(({ arrayRef }) => arrayRef ?? []);
  // This is the payload for a recovery copy, and the next one that for a save.
  expect(arraysIn(await save())).toEqual(["B1:B2", "C1", "D1", "C2:C3", "D2", "B4:C4"]);
  const saved = await save(true);
  expect(arraysIn(saved)).toEqual(["B1:B2", "C1", "D1", "C2:C3", "D2", "B4:C4"]);
  runtime.univer.dispose();

  const again = await openLoaded(saved.bytes, installFormulaEngine);
  expect(shown(again.sheet)).toEqual(before);
  again.sheet.getRange("A1").setValue(52);
  const after = [
    [50, "#SPILL!", 80],
    [30, 50, 158],
    [null, 30, null],
    ["#N/A", null, null],
  ];
  await expect.poll(() => shown(again.sheet)).toEqual(after);
  again.runtime.univer.dispose();
});

test("a formula that spills is saved with its current number of results", async () => {
  const { sheet: first, ...made } = await openLoaded(smallWorkbook([{ rows: "" }]), installFormulaEngine);
  first.getRange("A1:B1").setValues([[4, 3]]);
  const formulas = { A3: "=SEQUENCE(A1,B1)", E3: "=SEQUENCE(A1)/(A1>2)", G3: "=A3#*2" };
  for (const [cell, f] of Object.entries(formulas)) first.getRange(cell).setValue({ f });
  await expect.poll(() => ["I6", "E6"].map((cell) => first.getRange(cell).getValue())).toEqual([24, 4]);
  const { bytes } = await made.save(true);
  made.runtime.univer.dispose();

  const { runtime, sheet, state, save } = await openLoaded(bytes, installFormulaEngine);
  sheet.getRange("A1:B1").setValues([[2, 2]]);
  await expect.poll(() => sheet.getRange("G3:I6").getValues().flat().filter(Boolean)).toEqual([2, 4, 6, 8]);
  await expect.poll(() => sheet.getRange("E3").getValue()).toBe("#DIV/0!");
  const range = { startRow: 2, endRow: 9, startColumn: 0, endColumn: 9 };
  const payload = buildSavePayload(runtime, state, { withResults: true });
  const journal = captureJournal(state.editJournal);
  const { file, readRange } = await save(true);
  const { cells } = readRange({ sheetId: "sheet-1", range });
  expect(cells.flatMap(({ arrayRef }) => arrayRef ?? [])).toEqual(["A3:B4", "E3:E4", "G3:H4"]);
  expect(cells.flatMap(({ value }) => value ?? [])).toEqual([1, 2, "#DIV/0!", 2, 4, 3, 4, "#DIV/0!", 6, 8]);

  const sheetIdMap = [{ sourceSheetId: "sheet-1", candidateSheetId: "sheet-1" }];
  adoptSaved(runtime, state, { payload, journal }, { state: "available", file, sheetIdMap });
  sheet.getRange("A1:B1").setValues([[4, 3]]);
  await expect.poll(() => ["I6", "E6"].map((cell) => sheet.getRange(cell).getValue())).toEqual([24, 4]);
  const { formulaValues } = buildSavePayload(runtime, state, { withResults: true });
  const spills = formulaValues.flatMap(({ spill }) => (spill ? areaAddress(spill) : []));
  expect(spills).toEqual(["A3:C6", "E3:E6", "G3:I6"]);
  runtime.univer.dispose();
});

test("a copied sheet has the latest results of its array formulas", async () => {
  const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f t="array" ref="B1:B2">A1:A2*10</f><v>10</v></c></row>
    <row r="2"><c r="A2"><v>2</v></c><c r="B2"><v>20</v></c></row>`;
  const { runtime, workbook, sheet, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  sheet.getRange("A1:A2").setValues([[3], [4]]);
  const copy = workbook.duplicateSheet(sheet);
  await expect.poll(() => [sheet, copy].map((one) => one.getRange("B2").getValue())).toEqual([40, 40]);
  const { file, readRange } = await save(true);
  const range = { startRow: 0, endRow: 1, startColumn: 1, endColumn: 1 };
  const results = file.sheets.map(({ id }) => readRange({ sheetId: id, range }).cells.map(({ value }) => value));
  expect(results).toEqual([
    [30, 40],
    [30, 40],
  ]);
  runtime.univer.dispose();
});
