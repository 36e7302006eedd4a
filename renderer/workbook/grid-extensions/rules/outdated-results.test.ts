import { DataValidationStatus, ICommandService } from "@univerjs/core";
import { SetFormulaCalculationResultMutation } from "@univerjs/engine-formula";
import { SheetsDataValidationValidatorService } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { dropOutdatedResults } from "./outdated-results.ts";

test("a cell that changes during a calculation is judged by the next one", async () => {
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
