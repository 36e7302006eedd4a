/** Reads spilled results of array formulas, which aren't stored in the cells of the sheet. */
import { type IAccessor, type ICellData, type Nullable, ObjectMatrix, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { hasContent } from "./cell-value.ts";

type Results = Readonly<Record<number, Readonly<Record<number, Nullable<ICellData>>>>>;

const NONE: Results = {};

/** The spilled results of a sheet by row and column. */
export const spilledResults = (
  services: Pick<IAccessor, "get">,
  sheet: Pick<Worksheet, "getUnitId" | "getSheetId">,
): Results => services.get(FormulaDataModel).getArrayFormulaCellData()[sheet.getUnitId()]?.[sheet.getSheetId()] ?? NONE;

/** Returns a function that gives the content of a cell, either its own or a spilled result. */
export function contentsOf(sheet: FWorksheet): (row: number, column: number) => Nullable<ICellData> {
  const model = sheet.getSheet();
  const results = spilledResults(sheet.getInject(), model);
  return (row, column) => {
    const own = model.getCellRaw(row, column);
    return results === NONE || hasContent(own) ? own : (results[row]?.[column] ?? own);
  };
}

/** The last row and column with contents. -1 if there are none. */
export function endOf(sheet: FWorksheet): { readonly row: number; readonly column: number } {
  const end = { row: sheet.getLastRow(), column: sheet.getLastColumn() };
  new ObjectMatrix(spilledResults(sheet.getInject(), sheet.getSheet())).forValue((row, column) => {
    end.row = Math.max(end.row, row);
    end.column = Math.max(end.column, column);
  });
  return end;
}
