import { CFValueType, ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { afterEach, expect, test, vi } from "vitest";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openComputed } from "../../saving/testing/edit-and-compare.ts";
import { includeSpilledResults } from "./results-beside.ts";

afterEach(() => vi.unstubAllGlobals());

test("data bars show the spilled results of an array formula", async () => {
  const { sheet, workbook, runtime, calculation } = await openComputed(smallWorkbook([{}]));
  const restore = includeSpilledResults(runtime);
  sheet.getRange("A1:A2").setValues([[50], [100]]);
  sheet.getRange("C1").setValue("=SORT(A1:A2)");
  const rule = sheet.newConditionalFormattingRule().setDataBar({
    min: { type: CFValueType.num, value: 0 },
    max: { type: CFValueType.num, value: 100 },
    positiveColor: "#63C384",
    nativeColor: "#63C384",
    isShowValue: true,
  });
  sheet.addConditionalFormattingRule(rule.setRanges([sheet.getRange("C1:C2").getRange()]).build());
  const formats = runtime.univer.__getInjector().get(ConditionalFormattingService);
  const bars = () =>
    [0, 1].map((row) => formats.composeStyle(workbook.getId(), sheet.getSheetId(), row, 2)?.dataBar?.value);
  await calculation.settled();
  await expect.poll(bars).toEqual([50, 100]);
  sheet.getRange("A2").setValue(80);
  await calculation.settled();
  await expect.poll(bars).toEqual([50, 80]);
  restore();
  runtime.univer.dispose();
});
