import { areaHolds, type CellArea } from "../../../shared/workbook/index.ts";
import { type FormulaTable, movedFormula, offsetFormula, outOfTable } from "../../../xlsx-runtime/formulas/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { tablesOf } from "./engine/workbook-tables.ts";

type Place = readonly [row: number, column: number];

/** Gives the formula that a copied cell gets, or undefined where it gets the value. */
export type FormulaOfCopy = (formula: string, from: Place, to: Place) => string | undefined;

interface CopiedFrom {
  readonly sheetName: string;
  /** Absent for rows that a filter has parted. */
  readonly area: CellArea | undefined;
}

/**
 * What is copied moves its relative references along, what is cut keeps them all but those into the cut cells. A formula that
 * reads its table's own row would read another record's wherever else it stands.
 */
export function formulasOfCopies(
  state: Pick<LazyWorkbook, "file" | "editJournal"> | undefined,
  { sheetName: fromSheet, area }: CopiedFrom,
  sheetName: string,
  { isCut = false } = {},
): FormulaOfCopy {
  // A table whose cells are all cut goes along with them.
  const comesAlong = (table: FormulaTable) =>
    isCut && area !== undefined && table.sheetName === fromSheet && areaHolds(area, table.area);
  const tables = state ? tablesOf(state).filter((table) => !comesAlong(table)) : [];
  return (formula, [fromRow, fromColumn], [row, column]) => {
    const [rows, columns] = [row - fromRow, column - fromColumn];
    const pasted =
      isCut && area
        ? movedFormula(formula, { sheetName: fromSheet, area }, { sheetName, rows, columns })
        : offsetFormula(formula, rows, columns);
    const from = { sheetName: fromSheet, row: fromRow, column: fromColumn };
    return outOfTable(pasted, tables, from, { sheetName, row, column }, area);
  };
}
