import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { growRowSums } from "./growing-row-sums.ts";

afterEach(() => vi.unstubAllGlobals());

test.each<[string, string, string | number, string]>([
  ["a mark in the new column", "SUM(A1:C1)", 7, "=SUM(A1:D1)"],
  ["a text in the new column", "SUM(A1:C1)", "absent", "=SUM(A1:C1)"],
  ["a rate that the formula reads separately", "SUM(A1:C1)*D1", 7, "=SUM(A1:C1)*D1"],
  ["a mark beside a range with absolute columns", "SUM($A1:$C1)", 7, "=SUM($A1:$C1)"],
  ["a mark beside a single cell", "C1*2", 7, "=C1*2"],
])("%s, left of %s", async (_, formula, entry, expected) => {
  const cells = ["A", "B", "C"].map((column) => `<c r="${column}1"><v>5</v></c>`).join("");
  const { runtime, state, sheet, workbook } = await openLoaded(
    smallWorkbook([{ rows: `<row r="1">${cells}<c r="E1"><f>${formula}</f><v>15</v></c></row>` }]),
  );
  growRowSums(runtime, { current: state });
  sheet.getRange("D1").setValue(entry);
  expect(sheet.getRange("E1").getFormula()).toBe(expected);
  await workbook.undo();
  expect(sheet.getRange("D1:E1").getFormulas().flat()).toEqual(["", `=${formula}`]);
});

test.each([
  ["formulas like those before them", ["=D2*2", "=E2*2"], "=SUM(A1:E1)"],
  ["other formulas", ["=SUM(A1:C1)", "=MAX(A1:C1)"], "=SUM(A1:C1)"],
])("two columns with %s", async (_, entries, expected) => {
  const cells = ["A", "B", "C"].map((column) => `<c r="${column}1"><f>${column}2*2</f><v>10</v></c>`).join("");
  const { runtime, state, sheet } = await openLoaded(
    smallWorkbook([{ rows: `<row r="1">${cells}<c r="F1"><f>SUM(A1:C1)</f><v>30</v></c></row>` }]),
  );
  growRowSums(runtime, { current: state });
  sheet.getRange("D1:E1").setValues([entries]);
  expect(sheet.getRange("F1").getFormula()).toBe(expected);
});
