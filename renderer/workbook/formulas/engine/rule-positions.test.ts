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
