import { expect, test } from "vitest";
import { onlyTable, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { whenSheetsStart } from "../../grid/index.ts";
import { showTableLooks } from "../../grid-extensions/tables/shown-looks.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

const TABLE = onlyTable("Sales", "A2:B5", ["Item", "Amount"]);

test("structured references are updated with a table's rows and columns", async () => {
  const rows = `<row r="1"><c r="D1"><f>SUM(Sales[Amount])</f><v>3750</v></c></row>
    <row r="2"><c r="A2" t="str"><v>Item</v></c><c r="B2" t="str"><v>Amount</v></c></row>
    <row r="3"><c r="B3"><v>1250</v></c></row><row r="4"><c r="B4"><v>1000</v></c></row><row r="5"><c r="B5"><v>1500</v></c></row>
    <row r="9"><c r="D9"><f>SUM(Sales[Amount])*2</f><v>7500</v></c></row>`;
  const bytes = smallWorkbook([{ rows, ...TABLE }]);
  const { runtime, sheet } = await openInGrid(bytes, undefined, installFormulaEngine);
  const engine = runtime.api.getFormula();
  engine.executeCalculation();
  await engine.onCalculationEnd();
  const totals = () => [1, 2, 9, 10, 11, 12].flatMap((row) => sheet.getRange(`D${row}`).getValue() ?? []);
  expect(totals()).toEqual([3750, 7500]);
  sheet.insertRows(0, 1);
  await engine.onCalculationEnd();
  expect(totals()).toEqual([3750, 7500]);
  sheet.insertRows(4, 1);
  sheet.getRange("B5").setValue(10);
  await engine.onCalculationEnd();
  expect(totals()).toEqual([3760, 7520]);
  sheet.deleteRows(3, 1);
  await engine.onCalculationEnd();
  expect(totals()).toEqual([2510, 5020]);
  sheet.moveColumns(sheet.getRange("B:B"), 0);
  await engine.onCalculationEnd();
  expect(totals()).toEqual([2510, 5020]);
  // The headings of a table are always texts, also in the file.
  sheet.getRange("B3").setValue({ f: "=1+1" });
  await expect.poll(() => sheet.getRange("B3").getCellData()).toMatchObject({ v: "2" });
  expect(sheet.getRange("B3").getFormula()).toBe("");
  runtime.univer.dispose();
});

test("structured references are adjusted when a column is renamed, also after undo", async () => {
  const rows = `<row r="1"><c r="D1"><f>SUM(Sales[Amount])</f><v>3</v></c></row>
    <row r="2"><c r="A2" t="str"><v>Item</v></c><c r="B2" t="str"><v>Amount</v></c></row>
    <row r="3"><c r="B3"><v>1</v></c></row><row r="4"><c r="B4"><v>2</v></c></row><row r="5"/>`;
  const { runtime, workbook, sheet, save } = await openInGrid(
    smallWorkbook([{ rows, ...TABLE }]),
    undefined,
    installFormulaEngine,
  );
  const total = sheet.getRange("D1");
  const heading = sheet.getRange("B2");
  const follows = (name: string) =>
    expect
      .poll(() => [heading.getValue(), total.getFormula(), total.getValue()])
      .toEqual([name, `=SUM(Sales[${name}])`, 3]);
  runtime.api.getFormula().executeCalculation();
  await runtime.api.getFormula().onCalculationEnd();
  heading.setValue("Net");
  await follows("Net");
  sheet.getRange("D2").setValue({ f: "=MAX(Sales[Net])" });
  await expect.poll(() => sheet.getRange("D2").getValue()).toBe(2);
  await workbook.undo();
  await workbook.undo();
  await follows("Amount");
  // Column names are texts, and each name is unique.
  for (const [typed, name] of [
    [2024, "2024"],
    ["item", "item2"],
    ["", "Column1"],
  ] as const) {
    heading.setValue(typed);
    await follows(name);
  }
  const saved = await save();
  expect(saved.file.sheets[0]?.tables?.[0]?.columns).toEqual(["Item", "Column1"]);
  runtime.univer.dispose();
});

test("formulas in table rows are still calculated after the rows got other stripe colours", async () => {
  const record = (row: number) =>
    `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*10</f><v>${row * 10}</v></c></row>`;
  const rows = `<row r="2"><c r="A2" t="str"><v>Item</v></c><c r="B2" t="str"><v>Amount</v></c></row>${[3, 4, 5].map(record).join("")}`;
  const { runtime, sheet } = await openInGrid(smallWorkbook([{ rows, ...TABLE }]), undefined, (grid, ref) => {
    installFormulaEngine(grid, ref);
    whenSheetsStart(grid, () => showTableLooks(grid, ref));
  });
  const engine = runtime.api.getFormula();
  engine.executeCalculation();
  await engine.onCalculationEnd();
  for (const row of [3, 0]) {
    sheet.insertRows(row, 1);
    await engine.onCalculationEnd();
  }
  sheet.getRange("A7").setValue(7);
  await engine.onCalculationEnd();
  expect(["B4", "B6", "B7"].map((address) => sheet.getRange(address).getValue())).toEqual([30, 40, 70]);
  runtime.univer.dispose();
});

test("INDIRECT finds a table's column by its present name, and is updated with its cells", async () => {
  const rows = `<row r="1"><c r="D1"><f>SUM(INDIRECT("sales["&amp;B2&amp;"]"))</f><v>30</v></c></row>
    <row r="2"><c r="A2" t="str"><v>Item</v></c><c r="B2" t="str"><v>Amount</v></c></row>
    <row r="3"><c r="B3"><v>10</v></c></row><row r="4"><c r="B4"><v>20</v></c></row>`;
  const { runtime, sheet } = await openInGrid(smallWorkbook([{ rows, ...TABLE }]), undefined, installFormulaEngine);
  const total = () => sheet.getRange("D1").getValue();
  sheet.getRange("B5").setValue(5);
  await expect.poll(total).toBe(35);
  sheet.getRange("B2").setValue("Total");
  sheet.getRange("B3").setValue(11);
  await expect.poll(total).toBe(36);
  runtime.univer.dispose();
});
