import type { Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { cellCountOf } from "../../../shared/workbook/index.ts";
import { withinItsSheet } from "../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { formulaSpeller } from "./spelled-out.ts";

/**
 * Returns a function that gives a sheet's formulas in a form for other workbooks, with names and tables replaced by
 * their cells. It gives undefined for formulas that read other sheets or spill. These are copied as values.
 */
export function formulasForOthers(
  runtime: GridRuntime,
  sheet: Worksheet,
  state: Pick<LazyWorkbook, "file" | "editJournal"> | undefined,
): (formula: string, row: number, column: number) => string | undefined {
  const sheetName = sheet.getName();
  const unitId = sheet.getUnitId();
  const spellOut = formulaSpeller(runtime.api.getWorkbook(unitId), state);
  const model = runtime.univer.__getInjector().get(FormulaDataModel);
  const spilled = model.getArrayFormulaRange()[unitId]?.[sheet.getSheetId()];
  return (formula, row, column) => {
    const area = spilled?.[row]?.[column];
    if (area && cellCountOf(area) > 1) return undefined;
    return withinItsSheet(spellOut(formula, { sheetName, row }), sheetName);
  };
}
