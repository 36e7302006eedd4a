import { IOtherFormulaManagerService } from "@univerjs/engine-formula";
import { ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { expect, test } from "vitest";
import { sumOf } from "../../../../shared/index.ts";
import { type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { installRulePositions } from "../../formulas/engine/rule-positions.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import type { CellsInSight } from "./cells-in-sight.ts";
import { computeRuleFormulas, installRuleFormulas } from "./rule-formulas.ts";

test("a conditional format for whole columns is only computed for visible cells", async () => {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const injector = runtime.univer.__getInjector();
  let seen: CellArea = { startRow: 0, endRow: 40, startColumn: 0, endColumn: 9 };
  const listeners: Parameters<CellsInSight["onMoved"]>[0][] = [];
  const workbook = runtime.api.createWorkbook({
    id: "wide",
    sheetOrder: ["a"],
    sheets: { a: { id: "a", name: "Wide", rowCount: 90_000, columnCount: 9, cellData: {} } },
  });
  installRulePositions(runtime);
  installRuleFormulas(runtime, {
    areasOf: () => [seen],
    onMoved: (listener) => void listeners.push(listener),
    dispose() {},
  });
  const sheet = workbook.getActiveSheet();
  for (const formula of ["=MOD(ROW(),2)=0", "=MOD(ROW(),3)=0"]) {
    const rule = sheet.newConditionalFormattingRule().whenFormulaSatisfied(formula).setBackground("#FF0000");
    sheet.addConditionalFormattingRule(rule.setRanges([sheet.getRange("B3:D90000").getRange()]).build());
  }
  const isFilled = (row: number) =>
    "bg" in (injector.get(ConditionalFormattingService).composeStyle("wide", "a", row - 1, 2)?.style ?? {});
  const filledRows = (first: number) => Array.from({ length: 6 }, (_, at) => first + at).filter(isFilled);

  await expect.poll(() => filledRows(6)).toEqual([6, 8, 9, 10]);
  seen = { ...seen, startRow: 70_000, endRow: 70_040 };
  for (const listener of listeners) listener({ unitId: "wide", sheetId: "a", areas: [seen] });
  await expect.poll(() => filledRows(70_008)).toEqual([70_008, 70_010, 70_011, 70_012]);
  await computeRuleFormulas(runtime, sheet, { ...seen, startRow: 500, endRow: 540 });
  expect(filledRows(510)).toEqual([510, 512, 513, 514]);
  const formulas = Object.values(injector.get(IOtherFormulaManagerService).getOtherFormulaData().wide?.a ?? {});
  expect(sumOf(formulas.flatMap((formula) => formula?.ranges.map(cellCountOf) ?? []))).toBeLessThan(1000);
  runtime.univer.dispose();
});
