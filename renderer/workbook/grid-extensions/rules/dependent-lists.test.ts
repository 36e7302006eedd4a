import { DataValidationStatus, type ISheetDataValidationRule } from "@univerjs/core";
import { AddDataValidationMutation } from "@univerjs/data-validation";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  DataValidationListCacheService,
  SheetDataValidationModel,
  SheetsDataValidationValidatorService,
} from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { createHeadlessGrid } from "../../agents/testing/headless-grid.ts";
import { installMovedReferences } from "../../formulas/engine/moves/moved-references.ts";
import { installRulePositions } from "../../formulas/engine/rule-positions.ts";
import { createLeaseRecord } from "../../grid/lease-record.ts";
import { installCheckedCells } from "./checked-cells.ts";
import { installDependentLists } from "./dependent-lists.ts";
import { installRuleFormulas } from "./rule-formulas.ts";

const CATEGORIES = [
  ["办公用品", "笔", "纸", "订书机"],
  ["电脑耗材", "硒鼓", "鼠标", ""],
  ["清洁用品", "抹布", "洗手液", ""],
];

async function openStock(formula1: string) {
  const runtime = { ...createHeadlessGrid(), lease: createLeaseRecord() };
  const injector = runtime.univer.__getInjector();
  const workbook = runtime.api.createWorkbook({
    id: "a",
    sheetOrder: ["s", "c"],
    sheets: {
      s: { id: "s", name: "流水", rowCount: 300, columnCount: 9, cellData: {} },
      c: { id: "c", name: "分类", rowCount: 30, columnCount: 9, cellData: {} },
    },
  });
  const sight = {
    areasOf: () => [{ startRow: 0, endRow: 60, startColumn: 0, endColumn: 9 }],
    onMoved() {},
    dispose() {},
  };
  installRulePositions(runtime);
  installRuleFormulas(runtime, sight);
  installCheckedCells(runtime, sight);
  installDependentLists(runtime);
  installMovedReferences(runtime, { current: undefined });
  workbook.getSheetBySheetId("c")?.getRange("A1:D3").setValues(CATEGORIES);
  for (const [at, [name = ""]] of CATEGORIES.entries())
    workbook.insertDefinedName(name, `分类!$B$${at + 1}:$D$${at + 1}`);
  const sheet = workbook.getActiveSheet();
  sheet.getRange("B2:C4").setValues([
    ["电脑耗材", "鼠标"],
    ["清洁用品", "抹布"],
    ["办公用品", "抹布"],
  ]);
  const rule: ISheetDataValidationRule = {
    uid: "r",
    type: "list",
    formula1,
    allowBlank: true,
    ranges: [sheet.getRange("C2:C300").getRange()],
  };
  runtime.api.syncExecuteCommand(AddDataValidationMutation.id, { unitId: "a", subUnitId: "s", rule });
  const rules = injector.get(SheetDataValidationModel);
  const offered = (row: number) => {
    const own = rules.getRuleByLocation("a", "s", row - 1, 2);
    return own && injector.get(DataValidationListCacheService).getOrCompute("a", "s", own).list.join(" ");
  };
  const judged = async (row: number) =>
    (await injector.get(SheetsDataValidationValidatorService).validatorCell("a", "s", row - 1, 2)) ===
    DataValidationStatus.VALID;
  const seen = () => Promise.all([2, 3, 4].map(async (row) => `${offered(row)}: ${await judged(row)}`));
  const written = () =>
    rules
      .getRules("a", "s")
      .map(
        (one) => `${one.ranges.map(areaAddress).join(" ")} ${one.formula1}${one.allowBlank ? "" : ", always filled"}`,
      );
  return { runtime, workbook, sheet, seen, written };
}

test.each([
  "=INDIRECT(B2)",
  "=INDIRECT($B2)",
  "=OFFSET(分类!$A$1,MATCH($B2,分类!$A$1:$A$3,0)-1,1,1,COUNTA(OFFSET(分类!$A$1,MATCH($B2,分类!$A$1:$A$3,0)-1,1,1,3)))",
])("a drop-down list with %s offers the items of the row's own category", async (formula) => {
  const { runtime, sheet, seen } = await openStock(formula);
  await expect.poll(seen).toEqual(["硒鼓 鼠标: true", "抹布 洗手液: true", "笔 纸 订书机: false"]);
  sheet.getRange("B4").setValue("清洁用品");
  sheet.getRange("B2").setValue("办公用品");
  await expect.poll(seen).toEqual(["笔 纸 订书机: false", "抹布 洗手液: true", "抹布 洗手液: true"]);
  runtime.univer.dispose();
});

test.each<[string, (sheet: FWorksheet) => unknown, string]>([
  ["the first row is removed", (sheet) => sheet.deleteRows(1, 2), "C2:C298 =INDIRECT(B2)"],
  ["rows are inserted above", (sheet) => sheet.insertRows(1, 2), "C4:C302 =INDIRECT(B4)"],
  ["rows are inserted between them", (sheet) => sheet.insertRows(4, 2), "C2:C302 =INDIRECT(B2)"],
  ["the first row is moved down", (sheet) => sheet.moveRows(sheet.getRange("A2:A2"), 6), "C2:C300 =INDIRECT(B2)"],
  ["a column is inserted", (sheet) => sheet.insertColumns(0, 1), "D2:D300 =INDIRECT(C2)"],
  [
    "the first cell loses its validation",
    (sheet) => sheet.getRange("C2").setDataValidation(null),
    "C3:C300 =INDIRECT(B3)",
  ],
])("a drop-down list depends on its own row after %s", async (_, change, after) => {
  const { runtime, workbook, sheet, written } = await openStock("=INDIRECT(B2)");
  change(sheet);
  await expect.poll(written).toEqual([after]);
  await workbook.undo();
  expect(written()).toEqual(["C2:C300 =INDIRECT(B2)"]);
  runtime.univer.dispose();
});
