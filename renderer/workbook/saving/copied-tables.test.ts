import { CopySheetCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { onlyTable, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { tablesOf } from "../formulas/index.ts";
import { installCopyNames } from "../grid-extensions/sheet-names.ts";
import { openInGrid } from "./testing/file-in-grid.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;
const ROWS = `<row r="1">${text("A1", "Units")}${text("B1", "Amount")}<c r="D1"><f>SUM(Sales[Amount])</f><v>6</v></c></row>
  <row r="2"><c r="A2"><v>1</v></c><c r="B2"><f>Sales[[#This Row],[Units]]*2</f><v>2</v></c></row>
  <row r="3"><c r="A3"><v>2</v></c><c r="B3"><f>Sales[[#This Row],[Units]]*2</f><v>4</v></c></row>`;

test("formulas of a copied sheet refer to its own table, which has the same name as in the file", async () => {
  const bytes = smallWorkbook([{ rows: ROWS, ...onlyTable("Sales", "A1:B3", ["Units", "Amount"]) }]);
  const { runtime, workbook, sheet, state, save } = await openInGrid(bytes, undefined, (grid, ref) => {
    installFormulaEngine(grid, ref);
    installCopyNames(grid);
  });
  // This formula isn't in the file yet, but only in the journal.
  sheet.getRange("D2").setValue({ f: "=MAX(Sales[Amount])" });
  const copyOf = async (source: typeof sheet) => {
    const before = new Set(workbook.getSheets().map((one) => one.getSheetId()));
    const [unitId, subUnitId] = [workbook.getId(), source.getSheetId()];
    await runtime.api.executeCommand(CopySheetCommand.id, { unitId, subUnitId });
    const copy = workbook.getSheets().find((one) => !before.has(one.getSheetId()));
    if (!copy) throw new Error("There is no copy.");
    return copy;
  };
  const first = await copyOf(sheet);
  const second = await copyOf(first);
  workbook.deleteSheet(first);
  second.getRange("A2").setValue(10);
  const shown = (of: typeof sheet) => ["B2", "D1", "D2"].map((at) => of.getRange(at).getValue());
  await expect.poll(() => shown(second)).toEqual([20, 24, 20]);
  expect(shown(sheet)).toEqual([2, 6, 4]);
  const formulas = { B2: "=Sales22[[#This Row],[Units]]*2", D1: "=SUM(Sales22[Amount])", D2: "=MAX(Sales22[Amount])" };
  for (const [at, formula] of Object.entries(formulas)) expect(second.getRange(at).getFormula()).toBe(formula);

  const saved = await save();
  const copy = saved.file.sheets.find(({ name }) => name === second.getSheetName());
  const ofFile =
    copy && saved.readRange({ sheetId: copy.id, range: { startRow: 0, endRow: 2, startColumn: 0, endColumn: 3 } });
  expect(ofFile?.cells.flatMap(({ formula }) => formula ?? [])).toEqual(
    expect.arrayContaining(Object.values(formulas)),
  );
  expect(copy?.tables.map(({ name }) => name)).toEqual(["Sales22"]);
  expect(tablesOf(state).map(({ name }) => name)).toEqual(["Sales", "Sales22"]);
  runtime.univer.dispose();
});
