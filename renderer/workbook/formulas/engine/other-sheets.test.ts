import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { cellsOf, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installValidations } from "../../features/validations/file-validations.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

test("sums across several sheets are updated with the sheets' cells, rows and names", async () => {
  const month = (name: string, value: number) => ({
    name,
    rows: `<row r="3"><c r="C3"><v>${value}</v></c></row>`,
  });
  const total = `<row r="1"><c r="A1"><f>SUM(一月:三月!C3)</f><v>6</v></c>
    <c r="B1"><f>MAX('一月:三月'!C1:C9,2)*10</f><v>30</v></c></row>`;
  const bytes = smallWorkbook([month("一月", 1), month("二月", 2), month("三月", 3), { name: "总表", rows: total }]);
  const { runtime, workbook, save } = await openInGrid(bytes, undefined, installFormulaEngine);
  const engine = runtime.api.getFormula();
  const sheet = (name: string) => {
    const found = workbook.getSheetByName(name);
    if (!found) throw new Error(`There is no ${name}.`);
    return found;
  };
  const totals = () => ["A1", "B1"].map((address) => sheet("总表").getRange(address).getValue());
  sheet("二月").getRange("C3").setValue(20);
  await expect.poll(totals).toEqual([24, 200]);
  sheet("一月").setName("1 月");
  expect(sheet("总表").getRange("A1").getFormula()).toBe("=SUM('1 月:三月'!C3)");
  sheet("三月").getRange("C3").setValue(30);
  await expect.poll(totals).toEqual([51, 300]);
  for (const name of ["1 月", "二月", "三月"]) {
    workbook.setActiveSheet(sheet(name));
    sheet(name).insertRows(0, 1);
  }
  await engine.onCalculationEnd();
  expect(sheet("总表").getRange("A1").getFormula()).toBe("=SUM('1 月:三月'!C4)");
  expect(totals()).toEqual([51, 300]);
  expect((await save()).file.sheets.map(({ name }) => name)).toContain("1 月");
  workbook.deleteSheet(sheet("二月"));
  await expect.poll(totals).toEqual([31, 300]);
  runtime.univer.dispose();
});

test("sums through several sheets always include the sheets between their ends, also in the file", async () => {
  const branch = (name: string, value: number) => ({ name, rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` });
  const total = { name: "合并", rows: '<row r="1"><c r="A1"><f>SUM(上海:重庆!A1)</f><v>111</v></c></row>' };
  const bytes = smallWorkbook([
    total,
    branch("上海", 1),
    branch("天津", 10),
    branch("重庆", 100),
    branch("北京", 1000),
  ]);
  const { runtime, workbook, save } = await openInGrid(bytes, undefined, installFormulaEngine);
  const sheet = (name: string) => {
    const found = workbook.getSheetByName(name);
    if (!found) throw new Error(`There is no ${name}.`);
    return found;
  };
  const sum = () => [sheet("合并").getRange("A1").getFormula(), sheet("合并").getRange("A1").getValue()];
  workbook.setActiveSheet(sheet("北京"));
  workbook.moveActiveSheet(2);
  await expect.poll(sum).toEqual(["=SUM(上海:重庆!A1)", 1111]);
  const copy = workbook.duplicateSheet(sheet("天津"));
  workbook.deleteSheet(sheet("重庆"));
  const last = workbook.getSheets().at(-1)?.getSheetName();
  expect(last).toBe(copy.getSheetName());
  await expect.poll(sum).toEqual([`=SUM('上海:${last}'!A1)`, 1021]);
  const saved = await save();
  expect(cellsOf(saved, "sheet-1").A1).toBe(`=SUM('上海:${last}'!A1)`);
  runtime.univer.dispose();
});

test("a first or last sheet of a sum across sheets that is moved past the other end is excluded, also in the file", async () => {
  const month = (name: string, value: number) => ({ name, rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` });
  const total = { name: "Year", rows: '<row r="1"><c r="A1"><f>SUM(Jan:Apr!A1)</f><v>1111</v></c></row>' };
  const months = ["Jan", "Feb", "Mar", "Apr"].map((name, at) => month(name, 10 ** at));
  const { runtime, workbook, save } = await openInGrid(
    smallWorkbook([total, ...months]),
    undefined,
    installFormulaEngine,
  );
  workbook.insertDefinedName("First", "SUM(Jan:Feb!$A$1)");
  const sheet = (name: string) => workbook.getSheetByName(name)!;
  const state = () => [
    sheet("Year").getRange("A1").getFormula(),
    sheet("Year").getRange("A1").getValue(),
    workbook.getDefinedName("First")?.getFormulaOrRefString(),
  ];
  const moves = [
    ["Apr", 1, "=SUM(Jan:Mar!A1)", 111, "SUM(Jan:Feb!$A$1)"],
    // If the first sheet of a span moves, but stays before the last one, the span still begins with it, and contains
    // fewer sheets.
    ["Jan", 3, "=SUM(Jan:Mar!A1)", 101, "SUM(Feb!$A$1)"],
    ["Jan", 4, "=SUM(Mar!A1)", 100, "SUM(Feb!$A$1)"],
  ] as const;
  for (const [name, to, ...expected] of moves) {
    const before = state();
    workbook.moveSheet(sheet(name), to);
    await expect.poll(state).toEqual(expected);
    await workbook.undo();
    await expect.poll(state).toEqual(before);
    await workbook.redo();
    await expect.poll(state).toEqual(expected);
  }
  const saved = await save();
  expect(cellsOf(saved, "sheet-1").A1).toBe("=SUM(Mar!A1)");
  expect(saved.file.definedNames).toMatchObject([{ name: "First", formula: "SUM(Feb!$A$1)" }]);
  runtime.univer.dispose();
});

test("sums across several sheets are adjusted to inserted rows in the file, also after a sheet was removed", async () => {
  const month = (name: string, value: number) => ({ name, rows: `<row r="3"><c r="C3"><v>${value}</v></c></row>` });
  const total = `<row r="1"><c r="A1"><f>SUM(一月:二月!C3)</f><v>3</v></c>
    <c r="B1"><f>SUM(一月:三月!C3)</f><v>7</v></c></row>`;
  const bytes = smallWorkbook([month("一月", 1), month("二月", 2), month("三月", 4), { name: "总表", rows: total }]);
  const { runtime, workbook, pending, save } = await openInGrid(bytes, undefined, installFormulaEngine);
  workbook.deleteSheet(workbook.getSheetByName("二月")!);
  expect(pending()).toBe(3);
  await workbook.undo();
  expect(pending()).toBe(0);
  await workbook.redo();
  const sheet = workbook.getSheetByName("总表");
  sheet?.getRange("C1").setFormula("=MAX(一月:三月!C3)");
  for (const name of ["一月", "三月"]) workbook.getSheetByName(name)?.insertRows(0, 1);
  const formulas = { A1: "=SUM(一月!C4)", B1: "=SUM(一月:三月!C4)", C1: "=MAX(一月:三月!C4)" };
  expect(sheet?.getRange("A1:C1").getFormulas()).toEqual([Object.values(formulas)]);
  expect(cellsOf(await save(), "sheet-4")).toEqual(formulas);
  await workbook.undo();
  expect(cellsOf(await save(), "sheet-4").C1).toBe("=MAX(一月:三月!C3)");
  runtime.univer.dispose();
});

test("a drop-down list has its items from another sheet, also after rows were inserted there or it was renamed", async () => {
  const rows = ["P1", "P2", "P3"].map(
    (text, at) => `<row r="${at + 2}"><c r="A${at + 2}" t="str"><v>${text}</v></c></row>`,
  );
  const after = `<dataValidations count="1"><dataValidation type="list" showErrorMessage="1" sqref="B2:B9">
    <formula1>=价目!$A$2:$A$4</formula1></dataValidation></dataValidations>`;
  const bytes = smallWorkbook([
    { name: "价目", rows: rows.join("") },
    { name: "订单", after },
  ]);
  const { runtime, state, opened, workbook, save } = await openInGrid(bytes, undefined, installFormulaEngine);
  installValidations(runtime, state, "sheet-2", windowOf(opened, "sheet-2").dataValidations);
  const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
  const source = () => model.getRules(workbook.getId(), "sheet-2").map(({ formula1 }) => formula1);
  expect(source()).toEqual(["=价目!$A$2:$A$4"]);
  workbook.getSheetByName("价目")?.insertRows(2, 1);
  expect(source()).toEqual(["=价目!$A$2:$A$5"]);
  workbook.getSheetByName("价目")?.setName("Items");
  expect(source()).toEqual(["=Items!$A$2:$A$5"]);
  await workbook.undo();
  expect(source()).toEqual(["=价目!$A$2:$A$5"]);
  await workbook.redo();
  // After a rule was added, the save writes all rules of the sheet again.
  const whole = runtime.api.newDataValidation().requireNumberBetween(1, 9).build();
  await workbook.getSheetByName("订单")?.getRange("C2:C9").setDataValidation(whole);
  const saved = windowOf(await save(), "sheet-2").dataValidations;
  expect(saved.map(({ formulas }) => formulas)).toEqual([["Items!$A$2:$A$5"], ["1", "9"]]);
  runtime.univer.dispose();
});
