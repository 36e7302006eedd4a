import { afterEach, expect, test, vi } from "vitest";
import { windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "./install.ts";

afterEach(() => vi.unstubAllGlobals());

test("the stored result of an unsupported function remains until its sources change", async () => {
  const rows = `
    <row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><f>A1+A1</f><v>2</v></c></row>
    <row r="2"><c r="A2"><f>NOSUCH(C1)</f><v>77</v></c><c r="B2"><f>A2*2+B1</f><v>156</v></c></row>
    <row r="3"><c r="A3"><f>NOSUCH(A1)</f><v>78</v></c></row>`;
  const { runtime, sheet, save } = await openLoaded(smallWorkbook([{ rows }]), installFormulaEngine);
  const shown = () => ["A2", "B2", "A3"].map((address) => sheet.getRange(address).getValue());
  sheet.getRange("B1").setValue(5);
  await expect.poll(shown).toEqual([77, 159, 78]);
  sheet.getRange("A1").setValue(4);
  await expect.poll(shown).toEqual(["#NAME?", "#NAME?", "#NAME?"]);
  // This result is also needed by programs that don't calculate, and when the file is opened again.
  const saved = await save(true);
  expect(windowOf(saved).cells.find(({ formula }) => formula === "=NOSUCH(C1)")?.value).toBe("#NAME?");
  expect(saved.file.calculateOnLoad).toBe(true);
  await runtime.api.undo();
  await expect.poll(shown).toEqual([77, 159, 78]);
  runtime.univer.dispose();
});

test.each(["the sheet", "the row"])("a formula shows #REF! at once when %s that it reads is deleted", async (lost) => {
  const month = { name: "May", rows: '<row r="3"><c r="A3"><v>5</v></c></row>' };
  const total = { name: "Year", rows: '<row r="1"><c r="A1"><f>May!A3</f><v>5</v></c></row>' };
  const { runtime, workbook } = await openLoaded(smallWorkbook([month, total]), installFormulaEngine);
  const [may, year] = ["May", "Year"].map((name) => workbook.getSheetByName(name));
  const shown = () => year?.getSheet().getCell(0, 0)?.v;
  expect(shown()).toBe(5);
  if (lost === "the row") may?.deleteRows(2, 1);
  else if (may) workbook.deleteSheet(may);
  await expect.poll(shown).toBe("#REF!");
  await workbook.undo();
  await expect.poll(shown).toBe(5);
  runtime.univer.dispose();
});

test("formulas with INDIRECT are updated when sheets are added, removed and renamed", async () => {
  const month = (name: string, value: number) => ({
    name,
    rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>`,
  });
  const cell = (column: string, formula: string, value: string) =>
    `<c r="${column}1"${value.startsWith("#") ? ' t="e"' : ""}><f>${formula}</f><v>${value}</v></c>`;
  const total = [
    cell("A", 'INDIRECT("3月!A1")', "30"),
    cell("B", 'INDIRECT("5月!A1")', "#REF!"),
    cell("C", 'IFERROR(SUM(INDIRECT("5月!A:A")),"缺")', "缺"),
  ];
  const bytes = smallWorkbook([{ name: "汇总", rows: `<row r="1">${total.join("")}</row>` }, month("3月", 30)]);
  const { runtime, workbook, sheet } = await openLoaded(bytes, installFormulaEngine);
  const shown = () => [0, 1, 2, 3].map((column) => sheet.getSheet().getCell(0, column)?.v);
  expect(shown()).toEqual([30, "#REF!", "缺", undefined]);
  workbook.getSheetByName("3月")?.setName("5月");
  await expect.poll(shown).toEqual(["#REF!", 30, 30, undefined]);
  workbook.insertDefinedName("本月", 'INDIRECT("3月!A1")');
  sheet.getRange("D1").setValue({ f: "=SUM(本月)+1" });
  await expect.poll(shown).toEqual(["#REF!", 30, 30, "#REF!"]);
  workbook.create("3月", 20, 10);
  await expect.poll(shown).toEqual([0, 30, 30, 1]);
  const renamed = workbook.getSheetByName("5月");
  if (renamed) workbook.deleteSheet(renamed);
  await expect.poll(shown).toEqual([0, "#REF!", "缺", 1]);
  await workbook.undo();
  await expect.poll(shown).toEqual([0, 30, 30, 1]);
  runtime.univer.dispose();
});

test("an empty text as a result counts as a text for other formulas, whenever they are computed", async () => {
  const formulas = [
    "=5",
    '=""',
    '=IF(1=2,1,"")',
    '=IF(A2<=A1,"less","more")',
    "=A2+A1",
    "=COUNTA(A2:A3)",
    "=ISBLANK(A2)",
  ];
  const others = ['=COUNTIF(A2:A3,"")', "=SUMPRODUCT(--ISTEXT(A2:A3))", '=IF({1;2}=1,"","x")', "", "=COUNTA(A10:A11)"];
  const { runtime, sheet } = await openLoaded(smallWorkbook([{ rows: "" }]), installFormulaEngine);
  const range = sheet.getRange("A1:A12");
  const values = () => range.getValues().flat();
  const expected = [5, "", "", "more", "#VALUE!", 2, 0, 2, 2, "", "x", 2];
  range.setValues([...formulas, ...others].map((f) => [f]));
  await expect.poll(values).toEqual(expected);
  runtime.api.getFormula().executeCalculation();
  await runtime.api.getFormula().onCalculationEnd();
  expect(values()).toEqual(expected);
  runtime.univer.dispose();
});

test("a typed formula takes over the number format of the cells it reads, but a formula of the file doesn't", async () => {
  const styles = mainXml(
    "styleSheet",
    `<numFmts count="1"><numFmt numFmtId="170" formatCode="#,##0.00"/></numFmts><fonts count="1"><font/></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders>
    <cellXfs count="3"><xf/><xf numFmtId="170"/><xf numFmtId="14"/></cellXfs>`,
  );
  const cells = ["MAX(A1:A1)", "INDEX(A1:A1,1)", "B1"].map(
    (formula, at) => `<c r="${"CDE"[at]}1"><f>${formula}</f></c>`,
  );
  const rows = `<row r="1"><c r="A1" s="1"><v>12345.5</v></c><c r="B1" s="2"><v>46000</v></c>${cells.join("")}</row>`;
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  const { runtime, sheet } = await openLoaded(smallWorkbook([{ rows }], { parts }), installFormulaEngine);
  sheet.getRange("F1").setValue("=A1");
  const shown = () => ["C1", "D1", "E1", "F1"].map((address) => sheet.getRange(address).getDisplayValue());
  await expect.poll(shown).toEqual(["12345.5", "12345.5", "46000", "12,345.50"]);
  runtime.univer.dispose();
});
