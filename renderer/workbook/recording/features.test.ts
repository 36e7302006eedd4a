import { expect, test } from "vitest";
import { areaAddress } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { windowOf } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { installSheetFeatures } from "../features/index.ts";
import { installFormulaEngine } from "../formulas/engine/install.ts";
import { openInGrid } from "../saving/testing/file-in-grid.ts";

const RULE = `<dataValidations count="1"><dataValidation type="decimal" operator="greaterThan" sqref="B2:B4">
  <formula1>0</formula1></dataValidation></dataValidations>`;

test("a rule that the grid extends to a new row right after its cells is saved in this way", async () => {
  const bytes = smallWorkbook([{ after: RULE }]);
  const book = await openInGrid(bytes, undefined, installFormulaEngine);
  const { sheet, state, runtime, workbook } = book;
  const raw = windowOf(await openWorkbookBytes(bytes, "a.xlsx"));
  installSheetFeatures(runtime, state, sheet.getSheetId(), { raw, screen: raw });
  const saved = async () => windowOf(await book.save()).dataValidations.map(({ ranges }) => ranges.map(areaAddress));
  sheet.insertRows(4, 1);
  expect(await saved()).toEqual([["B2:B5"]]);
  await workbook.undo();
  expect(await saved()).toEqual([["B2:B4"]]);
  sheet.insertRows(2, 1);
  expect(state.editJournal.dvDirty.size).toBe(0);
  expect(await saved()).toEqual([["B2:B5"]]);
  runtime.univer.dispose();
});

test("only icon sets that files support can be added", async () => {
  const { sheet, runtime, workbook, save } = await openInGrid(smallWorkbook([{}]));
  const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  const ranges = [sheet.getRange("A1:A3").getRange()];
  const add = (icons: readonly (readonly [iconType: string, iconId: number])[]) => {
    const config = icons.map(([iconType, iconId], at) => ({
      iconType,
      iconId: `${iconId}`,
      operator: "greaterThan",
      value: { type: "percent", value: 67 - at * 33 },
    }));
    const rule = { cfId: crypto.randomUUID(), ranges, stopIfTrue: false };
    const params = { ...place, rule: { ...rule, rule: { type: "iconSet", isShowValue: true, config } } };
    return runtime.api.executeCommand("sheet.command.add-conditional-rule", params).catch(() => false);
  };
  const stars = (...ids: number[]) => ids.map((id) => ["3Stars", id] as const);
  expect(await add(stars(0, 1, 2))).toBe(true);
  for (const mixed of [stars(0, 2, 1), [...stars(0, 1), ["3Flags", 2] as const]]) expect(await add(mixed)).toBe(false);
  expect(windowOf(await save()).conditionalRules.map(({ iconSetName }) => iconSetName)).toEqual(["3Stars"]);
  runtime.univer.dispose();
});
