import { DataValidationStatus, ICommandService } from "@univerjs/core";
import {
  type ISetFormulaCalculationResultMutation,
  SetFormulaCalculationResultMutation,
} from "@univerjs/engine-formula";
import {
  DataValidationListCacheService,
  SheetDataValidationModel,
  SheetsDataValidationValidatorService,
} from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { askAgainForLostResults, dropOutdatedResults } from "./outdated-results.ts";

test("a cell that changes during a calculation is validated after the next one", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const injector = runtime.univer.__getInjector();
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  const rule = runtime.api.newDataValidation().requireFormulaSatisfied("=LEN(A1)<9").build();
  await sheet.getRange("A1:A9").setDataValidation(rule);
  const judge = (row: number) =>
    injector.get(SheetsDataValidationValidatorService).validatorCell("a", sheet.getSheetId(), row, 0);

  let second: Promise<DataValidationStatus> | undefined;
  injector.get(ICommandService).beforeCommandExecuted(({ id }) => {
    if (id !== SetFormulaCalculationResultMutation.id || second) return;
    sheet.getRange("A2").setValue("much too long");
    second = judge(1);
  });
  dropOutdatedResults(runtime);
  sheet.getRange("A1").setValue("Paid");
  await judge(0);
  expect(await second).toBe(DataValidationStatus.INVALID);
  runtime.univer.dispose();
});

test("a drop-down list asks for its options again if a calculation has lost them", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const injector = runtime.univer.__getInjector();
  const sheet = runtime.api.createWorkbook({ id: "a" }).getActiveSheet();
  sheet.getRange("A1").setValue("Paid");
  let isLost = false;
  injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    const { unitOtherData = {} } = (params ?? {}) as Partial<ISetFormulaCalculationResultMutation>;
    if (id !== SetFormulaCalculationResultMutation.id || isLost) return;
    isLost = Object.keys(unitOtherData.a ?? {}).length > 0;
    delete unitOtherData.a;
  });
  askAgainForLostResults(runtime);
  const list = runtime.api.newDataValidation().requireValueInRange(sheet.getRange("A1:A2")).build();
  await sheet.getRange("B1:B9").setDataValidation(list);
  const [rule] = injector.get(SheetDataValidationModel).getRules("a", sheet.getSheetId());
  const lists = injector.get(DataValidationListCacheService);
  await expect.poll(() => rule && lists.getOrCompute("a", sheet.getSheetId(), rule).list).toEqual(["Paid"]);
  expect(isLost).toBe(true);
  runtime.univer.dispose();
});
