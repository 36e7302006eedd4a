import { CFValueType, ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { expect, test } from "vitest";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { hideEmptyBars } from "./empty-bars.ts";

test("there is no data bar for a zero", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const workbook = runtime.api.createWorkbook({
    id: "plan",
    sheetOrder: ["a"],
    sheets: { a: { id: "a", cellData: { 0: { 0: { v: 0, t: 2 } }, 1: { 0: { v: 0.5, t: 2 } } } } },
  });
  hideEmptyBars(runtime);
  const sheet = workbook.getActiveSheet();
  const rule = sheet.newConditionalFormattingRule().setDataBar({
    min: { type: CFValueType.num, value: 0 },
    max: { type: CFValueType.num, value: 1 },
    positiveColor: "#63C384",
    nativeColor: "#63C384",
    isShowValue: true,
  });
  sheet.addConditionalFormattingRule(rule.setRanges([sheet.getRange("A1:A2").getRange()]).build());
  const formats = runtime.univer.__getInjector().get(ConditionalFormattingService);
  const bars = () => [0, 1].map((row) => formats.composeStyle("plan", "a", row, 0)?.dataBar?.value);
  await expect.poll(bars).toEqual([undefined, 50]);
  runtime.univer.dispose();
});
