import type { FWorkbook } from "@univerjs/sheets/facade";
import { resolveTableReferences, spellOutNames } from "../../../xlsx-runtime/formulas/index.ts";
import { ownNamesOfSheets } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { tablesOf } from "./engine/workbook-tables.ts";

/** Returns a function that gives the formula of a cell with names and tables replaced by their cells. */
export function formulaSpeller(
  workbook: FWorkbook | null,
  state: Pick<LazyWorkbook, "file" | "editJournal"> | undefined,
): (formula: string, place: { readonly sheetName: string; readonly row: number }) => string {
  const names = workbook?.getDefinedNames() ?? [];
  const meanings = new Map(names.map((name) => [name.getName().toLowerCase(), name.getFormulaOrRefString()]));
  const ownNames = state ? ownNamesOfSheets(state) : [];
  const tables = state ? tablesOf(state) : [];
  return (formula, place) =>
    resolveTableReferences(spellOutNames(formula, place.sheetName, ownNames, meanings), tables, place);
}
