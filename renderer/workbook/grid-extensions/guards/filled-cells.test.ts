import { AUTO_FILL_APPLY_TYPE, AutoFillCommand } from "@univerjs/sheets";
import { expect, test } from "vitest";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { installFilledCells } from "./filled-cells.ts";

test("filled series are exact, and rows stay as high as they are", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({ id: "a" });
  const sheet = workbook.getActiveSheet();
  const dispose = installFilledCells(runtime);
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
