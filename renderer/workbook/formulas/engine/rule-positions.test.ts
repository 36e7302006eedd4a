import { AddDataValidationMutation, DataValidatorRegistryService } from "@univerjs/data-validation";
import { DeleteRangeMoveUpCommand, InsertRangeMoveDownCommand, MoveRangeCommand } from "@univerjs/sheets";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { expect, test } from "vitest";
import { areaAddress } from "../../../../shared/workbook/index.ts";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { installFormulaEngine } from "./install.ts";

test("the source of a drop-down list is adjusted when its cells move", async () => {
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
  const range = sheet.getRange("I3:K3").getRange();
  await runtime.api.executeCommand(InsertRangeMoveDownCommand.id, { range });
  expect(source()).toBe("=$I$2:$I$5");
  await runtime.api.executeCommand(DeleteRangeMoveUpCommand.id, { range });
  expect(source()).toBe("=$I$2:$I$4");
  runtime.univer.dispose();
});

test("checkboxes stay checked when rows are inserted above or between them", async () => {
  const { runtime, sheet } = await openInGrid(smallWorkbook([{}]), undefined, installFormulaEngine);
  const { rule } = runtime.api.newDataValidation().requireCheckbox().build();
  const [unitId, subUnitId] = [sheet.getWorkbook().getUnitId(), sheet.getSheetId()];
  const ranges = [area("B2:B3"), area("B5:B6")];
  runtime.api.syncExecuteCommand(AddDataValidationMutation.id, { unitId, subUnitId, rule: { ...rule, ranges } });
  const boxes = runtime.univer.__getInjector().get(DataValidatorRegistryService).getValidatorItem(rule.type);
  const ticked = async (cell: string) => {
    const found = sheet.getRange(cell).getDataValidation()?.rule;
    return found && (await boxes?.parseFormula(found, unitId, subUnitId, 0, 0));
  };
  const before = await ticked("B2");
  expect(before).toMatchObject({ formula1: 1, formula2: 0 });
  sheet.insertRows(0, 1);
  sheet.insertRows(4, 1);
  expect([await ticked("B3"), await ticked("B7")]).toEqual([before, before]);
  runtime.univer.dispose();
});

test("the formula of a validation refers to the same row after rows were inserted in its range", async () => {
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

test.each([
  ["A2:A1048576", "A2:A1048576", "A3:A1048576", "A2:A1048575"],
  ["A1:A1048576", "A1:A1048576", "A1:A1048576", "A1:A1048576"],
  ["B3:XFD3", "B4:XFD4", "B4:XFD4", "B3:XFD3"],
])(
  "a validation for %s keeps its range when rows are inserted and deleted",
  async (cells, inserted, insertedFirst, deleted) => {
    const { runtime, sheet, workbook } = await openInGrid(smallWorkbook([{}]), undefined, installFormulaEngine);
    const [unitId, subUnitId] = [workbook.getId(), sheet.getSheetId()];
    const { rule } = runtime.api.newDataValidation().requireNumberBetween(1, 9).build();
    const ranges = [area(cells)];
    runtime.api.syncExecuteCommand(AddDataValidationMutation.id, { unitId, subUnitId, rule: { ...rule, ranges } });
    const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
    const now = () => model.getRules(unitId, subUnitId).flatMap((one) => one.ranges.map(areaAddress));
    for (const [change, expected] of [
      [() => sheet.insertRows(2, 1), inserted],
      [() => sheet.insertRows(0, 1), insertedFirst],
      [() => sheet.deleteRows(4, 1), deleted],
    ] as const) {
      change();
      expect(now()).toEqual([expected]);
      await workbook.undo();
      expect(now()).toEqual([cells]);
    }
    runtime.univer.dispose();
  },
);

test("references in a validation's formula are adjusted when their cells move, grow or are on a renamed sheet", async () => {
  const sheets = [{ name: "Data" }, { name: "Limits" }];
  const { runtime, sheet, workbook } = await openInGrid(smallWorkbook(sheets), undefined, installFormulaEngine);
  const formulas = ["=B3>$H$1", "=COUNTIF(C$3:C$9,C3)=1", "=D3>Limits!$A$5"];
  for (const [at, formula] of formulas.entries())
    sheet
      .getRange(2, 1 + at, 7, 1)
      .setDataValidation(runtime.api.newDataValidation().requireFormulaSatisfied(formula).build());
  const model = runtime.univer.__getInjector().get(SheetDataValidationModel);
  const rules = () =>
    model
      .getRules(workbook.getId(), sheet.getSheetId())
      .map(({ ranges, formula1 }) => `${ranges.map(areaAddress).join(" ")} ${formula1}`);
  const before = rules();
  sheet.insertColumns(5, 1);
  expect(rules()[0]).toBe("B3:B9 =B3>$I$1");
  sheet.insertRows(5, 1);
  expect(rules()[1]).toBe("C3:C10 =COUNTIF(C$3:C$10,C3)=1");
  const range = sheet.getRange("C5").getRange();
  await runtime.api.executeCommand(InsertRangeMoveDownCommand.id, { range });
  expect(rules()[1]).toBe("C3:C11 =COUNTIF(C$3:C$11,C3)=1");
  const limits = workbook.getSheetByName("Limits");
  limits?.setName("Caps").activate();
  limits?.insertRows(1, 1);
  expect(rules()[2]).toBe("D3:D10 =D3>Caps!$A$6");
  sheet.activate();
  const area = (cells: string) => sheet.getRange(cells).getRange();
  await runtime.api.executeCommand(MoveRangeCommand.id, { fromRange: area("I1"), toRange: area("K4") });
  expect(rules()[0]).toBe("B3:B10 =B3>$K$4");
  for (let step = 0; step < 6; step++) await workbook.undo();
  expect(rules()).toEqual(before);
  runtime.univer.dispose();
});

test("a validation with many ranges is adjusted once, not once for each range", async () => {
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
  // The row is inserted between the cells that the third area's formula reads.
  sheet.insertRows(8, 1);
  expect(rules()).toEqual(["A3:F3 A6:F6 A13:F13 A16:F16 =AND(B3>1,B2>1)", "A10:F10 =AND(B10>1,B8>1)"]);
  await workbook.undo();
  expect(rules()).toEqual(before);
  runtime.univer.dispose();
});
