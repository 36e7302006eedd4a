import type { ICellData, Nullable, Worksheet } from "@univerjs/core";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { sharedFormulasOn } from "../../formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";

/**
 * Keeps shared formulas readable while cells are overwritten: only one of the cells that share a formula holds its
 * text.
 */
export function sharedFormulas(runtime: GridRuntime, sheet: Worksheet) {
  const formulas = sharedFormulasOn(runtime, sheet);
  return (id: string) => {
    const { f, row, column } = formulas.get(id) ?? {};
    return f === undefined ? undefined : ([f, row ?? 0, column ?? 0] as const);
  };
}

/** Returns a function that reads the formula of a cell, even if the cell shares it with others. */
export function formulasOf(runtime: GridRuntime, sheet: Worksheet) {
  const shared = sharedFormulas(runtime, sheet);
  return (cell: Nullable<ICellData>, row: number, column: number): string | undefined => {
    const [text, ownRow = row, ownColumn = column] = cell?.f ? [cell.f] : cell?.si ? (shared(cell.si) ?? []) : [];
    return text && offsetFormula(text, row - ownRow, column - ownColumn);
  };
}
