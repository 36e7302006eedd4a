import { DataValidationOperator, DataValidationStatus, DataValidationType } from "@univerjs/core";
import { AddDataValidationMutation } from "@univerjs/data-validation";
import { ReorderRangeMutation } from "@univerjs/sheets";
import { SheetsDataValidationValidatorService } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { installCheckedCells } from "./checked-cells.ts";
import { checkTimes } from "./time-rules.ts";

test("a validation checks the result of a formula", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const area = { startRow: 0, endRow: 40, startColumn: 0, endColumn: 9 };
  installCheckedCells(runtime, { areasOf: () => [area], onMoved() {}, dispose() {} });
  const rule = runtime.api.newDataValidation().requireNumberBetween(1, 10_000).build();
  await sheet.getRange("B1:B9").setDataValidation(rule);
  const checks = runtime.univer.__getInjector().get(SheetsDataValidationValidatorService);
  const judge = (row = 0) => checks.validatorCell("a", sheet.getSheetId(), row, 1);
  const engine = runtime.api.getFormula();
  sheet.getRange("A1").setValue(1000);
  sheet.getRange("B1").setValue({ f: "=A1*1.5", v: 0 });
  expect(await judge()).toBe(DataValidationStatus.INVALID);
  await engine.onCalculationEnd();
  await expect.poll(() => judge()).toBe(DataValidationStatus.VALID);
  sheet.getRange("A1").setValue(9000);
  await engine.onCalculationEnd();
  await expect.poll(() => judge()).toBe(DataValidationStatus.INVALID);
  // The result of the check has to be updated when the rows are sorted.
  sheet.getRange("B2").setValue(5);
  expect(await judge(1)).toBe(DataValidationStatus.VALID);
  const range = { startRow: 0, endRow: 1, startColumn: 1, endColumn: 1 };
  const params = { unitId: "a", subUnitId: sheet.getSheetId(), range, order: { 0: 1, 1: 0 } };
  runtime.api.syncExecuteCommand(ReorderRangeMutation.id, params);
  await expect.poll(() => judge()).toBe(DataValidationStatus.VALID);
  runtime.univer.dispose();
});

test("a validation accepts times within its limits", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const area = { startRow: 0, endRow: 3, startColumn: 0, endColumn: 0 };
  checkTimes(runtime);
  installCheckedCells(runtime, { areasOf: () => [area], onMoved() {}, dispose() {} });
  const [type, operator] = [DataValidationType.TIME, DataValidationOperator.BETWEEN];
  const rule = { uid: "r", type, operator, formula1: "0.25", formula2: "=23/24", ranges: [area] };
  runtime.api.syncExecuteCommand(AddDataValidationMutation.id, { unitId: "a", subUnitId: sheet.getSheetId(), rule });
  const checks = runtime.univer.__getInjector().get(SheetsDataValidationValidatorService);
  sheet.getRange("A1:A3").setValues([[5 / 24], [9.5 / 24], ["soon"]]);
  await runtime.api.getFormula().onCalculationEnd();
  const judge = (row: number) => checks.validatorCell("a", sheet.getSheetId(), row, 0);
  const { VALID, INVALID } = DataValidationStatus;
  await expect.poll(() => Promise.all([0, 1, 2].map(judge))).toEqual([INVALID, VALID, INVALID]);
  runtime.univer.dispose();
});
