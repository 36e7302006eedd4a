import { AddDataValidationMutation } from "@univerjs/data-validation";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

test("a list's source moves with its cells", async () => {
  const { runtime, sheet, workbook } = await openInGrid(smallWorkbook([{}]), undefined, installFormulaEngine);
  const list = runtime.api.newDataValidation().requireValueInRange(sheet.getRange("H1:H3")).build();
  list.rule.formula1 = "=$H$1:$H$3";
  sheet.getRange("B5:B9").setDataValidation(list);
  const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
  const source = () => model.getRules(workbook.getId(), sheet.getSheetId())[0]?.formula1;
  sheet.insertRows(0, 1);
  expect(source()).toBe("=$H$2:$H$4");
  sheet.insertColumns(3, 1);
  expect(source()).toBe("=$I$2:$I$4");
  runtime.univer.dispose();
});

test("a rule's formula stays with its row when rows come into the rule", async () => {
  const { runtime, sheet, workbook } = await openInGrid(smallWorkbook([{}]), undefined, installFormulaEngine);
  const validation = runtime.api.newDataValidation().requireFormulaSatisfied('=$F3="paid"').build();
  sheet.getRange("E3:F17").setDataValidation(validation);
  const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
  const rules = () =>
    model
      .getRules(workbook.getId(), sheet.getSheetId())
      .map(({ ranges, formula1 }) => `${ranges.map(areaAddress).join(" ")} ${formula1}`);
  sheet.insertRows(7, 1);
  expect(rules()).toEqual(['E3:F18 =$F3="paid"']);
  sheet.insertRows(2, 2);
  expect(rules()).toEqual(['E5:F20 =$F5="paid"']);
  await workbook.undo();
  expect(rules()).toEqual(['E3:F18 =$F3="paid"']);
  sheet.insertColumns(1, 1);
  expect(rules()).toEqual(['F3:G18 =$G3="paid"']);
  runtime.univer.dispose();
});

test("a rule for many areas moves once, not once for each of them", async () => {
  const { runtime, sheet, workbook } = await openInGrid(smallWorkbook([{}]), undefined, installFormulaEngine);
  const unitId = workbook.getId();
  const subUnitId = sheet.getSheetId();
  const { rule } = runtime.api.newDataValidation().requireFormulaSatisfied("=AND(B3>1,B2>1)").build();
  const ranges = [3, 6, 9, 12, 15].map((row) => sheet.getRange(`A${row}:F${row}`).getRange());
  runtime.api.syncExecuteCommand(AddDataValidationMutation.id, { unitId, subUnitId, rule: { ...rule, ranges } });
  const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
  const rules = () =>
    model.getRules(unitId, subUnitId).map(({ ranges, formula1 }) => `${ranges.map(areaAddress).join(" ")} ${formula1}`);
  const before = rules();
  // Between the cells that the third area's formula reads.
  sheet.insertRows(8, 1);
  expect(rules()).toEqual(["A3:F3 A6:F6 A13:F13 A16:F16 =AND(B3>1,B2>1)", "A10:F10 =AND(B10>1,B8>1)"]);
  await workbook.undo();
  expect(rules()).toEqual(before);
  runtime.univer.dispose();
});
