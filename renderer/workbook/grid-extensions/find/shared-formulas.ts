import type { ICellData, Nullable, Worksheet } from "@univerjs/core";
import type { GridRuntime } from "../../grid/index.ts";
import { formulasOf } from "../many-cells/shared-formulas.ts";

/**
 * Returns a function that reads a cell of the grid. If the cell shares its formula with others, the result contains the
 * formula's text.
 */
export function cellsWithFormulaText(runtime: GridRuntime, sheet: Worksheet) {
  const formulaOf = formulasOf(runtime, sheet);
  return (row: number, column: number): Nullable<ICellData> => {
    const cell = sheet.getCellRaw(row, column);
    const f = cell?.f ? undefined : formulaOf(cell, row, column);
    return f ? { ...cell, f } : cell;
  };
}
