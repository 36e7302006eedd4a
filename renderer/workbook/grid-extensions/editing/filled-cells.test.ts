import { IUniverInstanceService } from "@univerjs/core";
import { AUTO_FILL_APPLY_TYPE, AutoFillCommand, SheetCopyDownCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { dateOfSerial, serialOfDate } from "../../numbers/index.ts";
import { installFilledCells } from "./filled-cells.ts";

const NO_FILE = { current: undefined };
const DAY = "yyyy/m/d";

test("AutoFill computes series exactly, and keeps the heights of rows", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  const sheet = workbook.getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  const fill = (source: string, target: string, applyType: AUTO_FILL_APPLY_TYPE) =>
    runtime.api.executeCommand(AutoFillCommand.id, {
      sourceRange: area(source),
      targetRange: area(target),
      unitId: "a",
      subUnitId: sheet.getSheetId(),
      applyType,
    });
  sheet.getRange("C1:E1").setValues([[120_000, 125_000, 131_000]]);
  await fill("C1:E1", "C1:G1", AUTO_FILL_APPLY_TYPE.SERIES);
  expect(sheet.getRange("F1:G1").getRawValues()).toEqual([[136_333.333333333, 141_833.333333333]]);
  await fill("C1:E1", "A1:E1", AUTO_FILL_APPLY_TYPE.SERIES);
  expect(sheet.getRange("A1:B1").getRawValues()).toEqual([[108_833.333333333, 114_333.333333333]]);

  const height = sheet.getRowHeight(2);
  sheet.getRange("A2").setValue({ f: "=A1*2", s: { ff: "Calibri", fs: 11, tb: 1 } });
  await fill("A2", "A2:A4", AUTO_FILL_APPLY_TYPE.COPY);
  expect(sheet.getRange("A3").getFormula()).toBe("=A2*2");
  expect([1, 2, 3].map((row) => sheet.getRowHeight(row))).toEqual([height, height, height]);
  dispose();
  runtime.univer.dispose();
});

test.each([
  ["numbers of a growing series", [10, 20, 40], [53.3333333333333, 68.3333333333333, 83.3333333333333]],
  ["numbers in merged cells", [1, null, 2, null], [3, null, 4, null, 5]],
  [
    "every third row",
    [{ v: 45_688, s: { n: { pattern: DAY } } }, null, null, { v: 45_695, s: { n: { pattern: DAY } } }, null, null],
    [45_702, null, null, 45_709],
  ],
  ["texts with a number", ["第1组", null, "第2组", null], ["第3组", null, "第4组"]],
  ["numbers with a text between them", [1, "小计", 5], [2, "小计", 6]],
])("dragging the fill handle continues %s", async (_, source, next) => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  sheet
    .getRange(0, 0, source.length, 1)
    .setValues(source.map((value) => [typeof value === "object" ? (value ?? {}) : { v: value }]));
  await runtime.api.executeCommand(AutoFillCommand.id, {
    unitId: "a",
    subUnitId: sheet.getSheetId(),
    sourceRange: area(`A1:A${source.length}`),
    targetRange: area(`A1:A${source.length + next.length}`),
  });
  const filled = sheet.getRange(source.length, 0, next.length, 1).getRawValues().flat();
  expect(filled.map((value) => value ?? null)).toEqual(next);
  dispose();
  runtime.univer.dispose();
});

test("a number is copied beside texts and formulas, and continued beside a series", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  const fillRight = (source: string, targetRange: string) =>
    runtime.api.executeCommand(AutoFillCommand.id, {
      unitId: "a",
      subUnitId: sheet.getSheetId(),
      sourceRange: area(source),
      targetRange: area(targetRange),
    });
  sheet.getRange("A1:A3").setValues([["工资"], [45_000], ["=A2*2"]]);
  await fillRight("A1:A3", "A1:B3");
  expect(sheet.getRange("B1:B2").getRawValues().flat()).toEqual(["工资", 45_000]);
  expect(sheet.getRange("B3").getFormula()).toBe("=B2*2");
  sheet.getRange("A5:A6").setValues([["第1周"], [7]]);
  await fillRight("A5:A6", "A5:B6");
  expect(sheet.getRange("B5:B6").getRawValues().flat()).toEqual(["第2周", 8]);
  dispose();
  runtime.univer.dispose();
});

test("filling ignores hidden cells, and Ctrl+D keeps the selection", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  runtime.univer.__getInjector().get(IUniverInstanceService).focusUnit("a");
  const sheet = workbook.getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  sheet.getRange("A1:B6").setValues([
    ["Kind", "Sum"],
    ["x", 1],
    ["y", 2],
    ["x", 3],
    ["y", 4],
    ["x", 5],
  ]);
  const values = () => sheet.getRange("B2:B6").getRawValues().flat();
  const fillDown = async (selected: string) => {
    sheet.setActiveRange(sheet.getRange(selected));
    await runtime.api.executeCommand(SheetCopyDownCommand.id);
    return sheet.getActiveRange()?.getA1Notation();
  };
  expect(await fillDown("B3")).toBe("B3");
  expect(values()).toEqual([1, 1, 3, 4, 5]);
  const filter = sheet.getRange("A1:B6").createFilter();
  filter?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["x"] } });
  expect(await fillDown("B4")).toBe("B4");
  expect(values()).toEqual([1, 1, 1, 4, 5]);
  sheet.getRange("B4").setValue(7);
  await fillDown("B3:B6");
  expect(values()).toEqual([1, 1, 7, 4, 7]);
  const byHandle = { sourceRange: area("B2:B4"), targetRange: area("B2:B6") };
  await runtime.api.executeCommand(AutoFillCommand.id, byHandle);
  expect(values()).toEqual([1, 1, 7, 4, 13]);
  dispose();
  runtime.univer.dispose();
});

const MONTH = 'yyyy"年"m"月"';

test.each([
  ["the same day of each month", DAY, "2025-01-01 2025-02-01", "2025-03-01 2025-04-01 2025-05-01"],
  ["the same day of each quarter", DAY, "2025-01-15 2025-04-15", "2025-07-15 2025-10-15 2026-01-15"],
  ["month ends", DAY, "2025-01-31 2025-02-28", "2025-03-31 2025-04-30 2025-05-31"],
  ["month ends from a short month on", DAY, "2025-06-30 2025-07-31", "2025-08-31 2025-09-30 2025-10-31"],
  ["the 30th, which February lacks", DAY, "2025-01-30 2025-02-28 2025-03-30", "2025-04-30 2025-05-30 2025-06-30"],
  ["years", DAY, "2023-05-04 2024-05-04", "2025-05-04 2026-05-04 2027-05-04"],
  ["months that go back", DAY, "2025-03-05 2025-02-05", "2025-01-05 2024-12-05 2024-11-05"],
  ["weeks", DAY, "2025-01-29 2025-02-05", "2025-02-12 2025-02-19 2025-02-26"],
  ["thirty days each", DAY, "2025-01-29 2025-02-28", "2025-03-30 2025-04-29 2025-05-29"],
  ["a single day", DAY, "2025-01-31", "2025-02-01 2025-02-02 2025-02-03"],
  ["a single month", MONTH, "2025-11-01", "2025-12-01 2026-01-01 2026-02-01"],
  ["a single year", "yyyy", "2025-01-01", "2026-01-01 2027-01-01 2028-01-01"],
])("AutoFill continues dates by %s", async (_, pattern, given, expected) => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  const sheet = workbook.getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  const serials = (days: string) => days.split(" ").map((day) => serialOfDate(new Date(day)));
  const fill = async (source: readonly number[], from: number, isUp: boolean) => {
    const range = { startRow: from, endRow: from + source.length - 1, startColumn: 0, endColumn: 0 };
    const target = isUp ? { ...range, startRow: from - 3 } : { ...range, endRow: range.endRow + 3 };
    sheet.getRange(range).setValues(source.map((v) => [{ v, s: { n: { pattern } } }]));
    await runtime.api.executeCommand(AutoFillCommand.id, {
      sourceRange: range,
      targetRange: target,
      unitId: "a",
      subUnitId: sheet.getSheetId(),
      applyType: AUTO_FILL_APPLY_TYPE.SERIES,
    });
    const filled = sheet.getRange(isUp ? from - 3 : range.endRow + 1, 0, 3, 1).getRawValues();
    return filled.map(([serial]) => dateOfSerial(Number(serial)).toISOString().slice(0, 10));
  };
  expect(await fill(serials(given), 0, false)).toEqual(expected.split(" "));
  // The same series upwards, beginning with its last dates. A single date is continued backwards.
  const isSingle = !given.includes(" ");
  const start = isSingle ? serials(expected).slice(-1) : serials(given).reverse();
  const above = isSingle ? [given, ...expected.split(" ").slice(0, 2)] : expected.split(" ").reverse();
  expect(await fill(start, 20, true)).toEqual(above);
  dispose();
  runtime.univer.dispose();
});

const TIME = { n: { pattern: "h:mm" } };
const hours = (...times: readonly number[]) => times.map((hour) => Number((hour / 24).toPrecision(15)));

test.each<[string, readonly (string | number)[], readonly (string | number)[], readonly (string | number)[]]>([
  ["months", ["11月"], ["12月", "1月", "2月"], ["8月", "9月", "10月"]],
  ["months with a nought", ["09月", "11月"], ["01月", "03月", "05月"], ["03月", "05月", "07月"]],
  ["quarters", ["Q3"], ["Q4", "Q1", "Q2"], ["Q4", "Q1", "Q2"]],
  ["quarters in words", ["第4季度"], ["第1季度", "第2季度", "第3季度"], ["第1季度", "第2季度", "第3季度"]],
  ["quarters in short", ["第3季"], ["第4季", "第1季", "第2季"], ["第4季", "第1季", "第2季"]],
  ["months in words", ["一月", "二月"], ["三月", "四月", "五月"], ["十月", "十一月", "十二月"]],
  ["every second month", ["九月", "十一月"], ["一月", "三月", "五月"], ["三月", "五月", "七月"]],
  ["the last month", ["十二月"], ["一月", "二月", "三月"], ["九月", "十月", "十一月"]],
  ["months of the old calendar", ["十一月", "腊月"], ["正月", "二月", "三月"], ["八月", "九月", "十月"]],
  ["May", ["Apr", "May"], ["Jun", "Jul", "Aug"], ["Jan", "Feb", "Mar"]],
  [
    "months in capitals",
    ["NOVEMBER", "DECEMBER"],
    ["JANUARY", "FEBRUARY", "MARCH"],
    ["AUGUST", "SEPTEMBER", "OCTOBER"],
  ],
  ["quarters in Chinese numbers", ["第一季", "第二季"], ["第三季", "第四季", "第一季"], ["第二季", "第三季", "第四季"]],
  ["weekdays", ["星期五", "星期六"], ["星期日", "星期一", "星期二"], ["星期二", "星期三", "星期四"]],
  ["Mondays and Thursdays", ["周一", "周四"], ["周日", "周三", "周六"], ["周六", "周二", "周五"]],
  ["signs of the years", ["壬"], ["癸", "甲", "乙"], ["己", "庚", "辛"]],
  ["other numbers", ["第15批"], ["第16批", "第17批", "第18批"], ["第12批", "第13批", "第14批"]],
  ["hours", hours(9), hours(10, 11, 12), hours(6, 7, 8)],
  ["half hours", hours(9, 9.5), hours(10, 10.5, 11), hours(7.5, 8, 8.5)],
  ["hours around midnight", hours(1), hours(2, 3, 4), hours(22, 23, 0)],
])("AutoFill continues %s in both directions", async (_, given, below, above) => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const dispose = installFilledCells(runtime, NO_FILE);
  const range = { startRow: 3, endRow: 2 + given.length, startColumn: 0, endColumn: 0 };
  sheet.getRange(range).setValues(given.map((v) => [typeof v === "number" ? { v, s: TIME } : { v }]));
  const fill = async (target: object, first: number) => {
    await runtime.api.executeCommand(AutoFillCommand.id, {
      sourceRange: range,
      targetRange: { ...range, ...target },
      unitId: "a",
      subUnitId: sheet.getSheetId(),
    });
    return sheet.getRange(first, 0, 3, 1).getRawValues().flat();
  };
  const expected = (values: readonly (string | number)[]) =>
    values.map((value) => (typeof value === "number" ? expect.closeTo(value, 12) : value));
  expect(await fill({ endRow: range.endRow + 3 }, range.endRow + 1)).toEqual(expected(below));
  expect(await fill({ startRow: 0 }, 0)).toEqual(expected(above));
  dispose();
  runtime.univer.dispose();
});
