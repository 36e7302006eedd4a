/** A formula may fill the cells beside it with its results. The sheet itself has nothing in these. */
import { type IAccessor, type ICellData, type Nullable, ObjectMatrix, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { hasContent } from "./cell-value.ts";

type Results = Readonly<Record<number, Readonly<Record<number, Nullable<ICellData>>>>>;

const NONE: Results = {};

/** By row and column. */
export const resultsBeside = (
  services: Pick<IAccessor, "get">,
  sheet: Pick<Worksheet, "getUnitId" | "getSheetId">,
): Results => services.get(FormulaDataModel).getArrayFormulaCellData()[sheet.getUnitId()]?.[sheet.getSheetId()] ?? NONE;

/** Tells what each cell holds, be it its own or the result of a formula beside it. */
export function contentsOf(sheet: FWorksheet): (row: number, column: number) => Nullable<ICellData> {
  const model = sheet.getSheet();
  const results = resultsBeside(sheet.getInject(), model);
  return (row, column) => {
    const own = model.getCellRaw(row, column);
    return results === NONE || hasContent(own) ? own : (results[row]?.[column] ?? own);
  };
}

/** The last row and the last column that hold anything. -1 where none does. */
export function endOf(sheet: FWorksheet): { readonly row: number; readonly column: number } {
  const end = { row: sheet.getLastRow(), column: sheet.getLastColumn() };
  new ObjectMatrix(resultsBeside(sheet.getInject(), sheet.getSheet())).forValue((row, column) => {
    end.row = Math.max(end.row, row);
    end.column = Math.max(end.column, column);
  });
  return end;
}
