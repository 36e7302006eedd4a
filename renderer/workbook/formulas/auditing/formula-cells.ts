/** Lists all formulas of the workbook that the grid has. */
import { ObjectMatrix } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";

export interface FormulaCell {
  readonly sheetId: string;
  readonly sheetName: string;
  readonly row: number;
  readonly column: number;
  readonly formula: string;
}

/**
 * The cells whose formula matches, by default all cells with formulas. For shared formulas, each cell has the text that
 * applies to it.
 */
export function formulaCellsOf(
  { univer }: GridRuntime,
  workbook: FWorkbook,
  matches: (formula: string) => boolean = () => true,
): FormulaCell[] {
  const all = univer.__getInjector().get(FormulaDataModel).getFormulaData()[workbook.getId()];
  const found: FormulaCell[] = [];
  for (const sheet of workbook.getSheets()) {
    const [sheetId, sheetName] = [sheet.getSheetId(), sheet.getSheetName()];
    new ObjectMatrix(all?.[sheetId] ?? undefined).forValue((row, column, cell) => {
      if (cell?.f && matches(cell.f))
        found.push({ sheetId, sheetName, row, column, formula: offsetFormula(cell.f, cell.y ?? 0, cell.x ?? 0) });
    });
  }
  return found;
}
