import { DataValidationType } from "@univerjs/core";
import { DocSimpleSkeleton } from "@univerjs/engine-render";
import { ClearSelectionContentCommand } from "@univerjs/sheets";
import { UpdateSheetDataValidationSettingCommand } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { createHeadlessGrid, LETTER_WIDTH } from "../agents/testing/headless-grid.ts";
import { withFixedSource } from "../features/index.ts";
import { createLeaseRecord } from "../grid/index.ts";
import { widenPastedRange } from "./clipboard/paste-target.ts";
import { shrinkage, spreadOut } from "./rendering/fitted-texts.ts";
import { patchLineHeights } from "./rendering/line-heights.ts";
import { visualGlyphs } from "./rendering/rich-text-order.ts";
import { installCheckboxClearInterceptor } from "./rules/checkbox-clear.ts";
import { refuseUnfitRules } from "./rules/rule-forms.ts";
import { installCopyNames, patchSheetNameCheck } from "./sheet-names.ts";

test.each([
  ["a wide block is repeated down a tall selection", [0, 9, 0, 0], [2, 3], [0, 9, 0, 2]],
  ["two rows can't be repeated evenly in nine", [0, 8, 0, 0], [2, 3], undefined],
  ["a tall block is repeated across a wide selection", [0, 0, 0, 5], [3, 2], [0, 2, 0, 5]],
  ["a pasted block skips hidden rows", [19, 19, 0, 5], [3, 2], [19, 22, 0, 5]],
  ["a block is too wide for the rest of the sheet", [0, 9, 8, 8], [2, 3], undefined],
] as const)("%s", (_, [startRow, endRow, startColumn, endColumn], [rows, columns], expected) => {
  const sheet = { getRowCount: () => 40, getColumnCount: () => 10, getRowVisible: (row: number) => row !== 20 };
  const range = widenPastedRange({ startRow, endRow, startColumn, endColumn }, rows, columns, sheet);
  expect(range && [range.startRow, range.endRow, range.startColumn, range.endColumn]).toEqual(expected);
});

test("a right-to-left text keeps the order of Latin words, and mirrors brackets", () => {
  const glyphs = [..."אב (xy)"].map((content, at) => ({ content, left: 10 * at, width: 10 }));
  const placed = visualGlyphs(glyphs, true);
  const seen = [...placed].sort((a, b) => a.left - b.left).map(({ content }) => content);
  expect(seen.join("")).toBe("(xy) בא");
});

test.each([
  ["several lines are high enough for a fallback font, also empty ones", "说明\n\n质保", [18, 18, 18]],
  ["a single line has its usual height", "说明", [15]],
])("%s", (_, text, heights) => {
  patchLineHeights();
  const layout = new DocSimpleSkeleton(text, "normal normal 11pt Calibri", true, 500, Number.POSITIVE_INFINITY);
  layout.calculate();
  // A second layout must not add the space again.
  const lines = layout.calculate();
  expect(lines.map(({ height }) => height)).toEqual(heights);
  // The space below the letters stays the same.
  expect(lines.at(-1)).toMatchObject({ baseline: (heights.at(-1) ?? 0) - 3 });
});

function openSheets() {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = (id: string, name: string) => ({ id, name, rowCount: 9, columnCount: 9, cellData: {} });
  const sheets = { a: sheet("a", "Sales"), b: sheet("b", "Data") };
  return { runtime, workbook: runtime.api.createWorkbook({ id: "guards", sheetOrder: ["a", "b"], sheets }) };
}

test("a sheet can change the case of its name, but can't take another sheet's name", () => {
  const { runtime, workbook } = openSheets();
  const model = workbook.getWorkbook();
  const restore = patchSheetNameCheck(model);
  const answers = () => ["SALES", "DATA", "New"].map((name) => model.checkSheetName(name));
  expect(answers()).toEqual([false, true, false]);
  expect(model.uniqueSheetName("SALES")).not.toBe("SALES");
  restore();
  expect(answers()).toEqual([true, true, false]);
  runtime.univer.dispose();
});

test("copies of a sheet get unique names of valid length", () => {
  const { runtime, workbook } = openSheets();
  installCopyNames(runtime);
  const sheet = workbook.getActiveSheet();
  sheet.setName("华东区域".repeat(7));
  for (let copy = 0; copy < 2; copy++) workbook.duplicateSheet(sheet);
  const names = workbook.getSheets().map((other) => other.getSheetName());
  expect(names.filter((name) => name.length > 31)).toEqual([]);
  expect(new Set(names).size).toBe(4);
  runtime.univer.dispose();
});

test("a validation refuses lists that are too long for a file, and invalid formulas", async () => {
  const { runtime, workbook } = openSheets();
  refuseUnfitRules(runtime, { current: undefined });
  const cell = workbook.getActiveSheet().getRange("A1");
  cell.setDataValidation(runtime.api.newDataValidation().requireValueInList(["a", "b"]).build());
  const ruleId = cell.getDataValidation()?.rule.uid;
  const set = (type: DataValidationType, formula1: string) => {
    const params = { unitId: "guards", subUnitId: "a", ruleId, setting: { type, formula1 } };
    return runtime.api.executeCommand(UpdateSheetDataValidationSettingCommand.id, params);
  };
  expect(await set(DataValidationType.LIST, "营销中心,".repeat(50))).toBe(true);
  expect(await set(DataValidationType.LIST, "营销中心,".repeat(60))).toBe(false);
  expect(cell.getDataValidation()?.rule.formula1).toHaveLength(250);
  expect(await set(DataValidationType.CUSTOM, "=COUNTIF(A:A,A1;1)")).toBe(false);
  expect(await set(DataValidationType.CUSTOM, "=SUM()>1")).toBe(false);
  expect(await set(DataValidationType.CUSTOM, "=COUNTIF（A:A，A1）=1")).toBe(true);
  expect(cell.getDataValidation()?.rule.formula1).toBe("=COUNTIF(A:A,A1)=1");
  runtime.univer.dispose();
});

test("clearing cells removes only their own checkboxes", async () => {
  const { runtime, workbook } = openSheets();
  installCheckboxClearInterceptor(runtime);
  const sheet = workbook.getActiveSheet();
  const column = sheet.getRange("A1:A4");
  column.setDataValidation(runtime.api.newDataValidation().requireCheckbox().build());
  const typeAt = (address: string) => sheet.getRange(address).getDataValidation()?.rule.type;
  const ranges = [sheet.getRange("A2:B2").getRange()];
  await runtime.api.executeCommand(ClearSelectionContentCommand.id, { unitId: "guards", subUnitId: "a", ranges });
  expect(["A1", "A2", "A3"].map(typeAt)).toEqual([DataValidationType.CHECKBOX, undefined, DataValidationType.CHECKBOX]);
  runtime.univer.dispose();
});

test("a selected source of a drop-down list gets absolute references", () => {
  expect(withFixedSource("='Q1 List'!A2:B$5")).toBe("='Q1 List'!$A$2:$B$5");
  expect(withFixedSource("=States")).toBe("=States");
  expect(withFixedSource("=INDIRECT(B2)")).toBe("=INDIRECT(B2)");
});

test('distributed text fills the width of its cell, and "shrink to fit" reduces its size', () => {
  createHeadlessGrid();
  const placed = (text: string, width: number) =>
    spreadOut(text, "11pt Arial", width)?.map((one) => [one.text, one.left]);
  const end = 100 - LETTER_WIDTH;
  expect(placed("张三", 100)).toEqual([
    ["张", 0],
    ["三", end],
  ]);
  expect(placed("部门 AB", 100)?.map(([text]) => text)).toEqual(["部", "门", "AB"]);
  expect(placed("Hello", 100)).toBeUndefined();
  expect(placed("诸葛孔明", 30)).toBeUndefined();
  expect(shrinkage("诸葛孔明", "normal bold 12pt Arial", 20)).toBe(0.5);
  expect(shrinkage("诸葛孔明", "normal bold 12pt Arial", 40)).toBe(1);
});
