/** The formulas of one sheet as the file holds them, asked for by their cells in the file. */
import {
  cellKey,
  groupIndex,
  isFormulaReadComplete,
  validateFormulaRead,
  type WorkbookFormulaCellsResult,
} from "../../../shared/workbook/index.ts";
import { offsetFormula } from "../../../xlsx-runtime/formulas/index.ts";

/** What a sheet's formulas were read from. An index of anything else says nothing about the sheet. */
export interface FormulaIdentity {
  readonly sessionId: string;
  readonly sha256: string;
  readonly sheetId: string;
  readonly generation: number;
}

export interface FormulaIndex {
  matches(identity: FormulaIdentity): boolean;
  /** Begins with "="; absent for a cell without a formula. */
  formulaAt(row: number, column: number): string | undefined;
  /** The id that the grid's cells of one shared formula carry. */
  sdkIdAt(row: number, column: number): string | undefined;
}

/** Absent for a read that is incomplete or contradicts itself. */
export function createFormulaIndex(
  read: WorkbookFormulaCellsResult,
  identity: FormulaIdentity,
): FormulaIndex | undefined {
  if (!isFormulaReadComplete(read)) return undefined;
  try {
    validateFormulaRead(read, { kind: "formulas" });
  } catch {
    return undefined;
  }
  const groups = groupIndex(read.sharedGroups ?? []);
  const ownFormulas = new Map<number, string>();
  for (const { row, column, formula } of read.cells) if (formula) ownFormulas.set(cellKey(row, column), formula);
  return {
    matches: (other) =>
      other.sessionId === identity.sessionId &&
      other.sha256 === identity.sha256 &&
      other.sheetId === identity.sheetId &&
      other.generation === identity.generation,
    formulaAt(row, column) {
      const own = ownFormulas.get(cellKey(row, column));
      if (own !== undefined) return own;
      const group = groups.at(row, column)?.group;
      return group && offsetFormula(group.formula, row - group.row, column - group.column);
    },
    sdkIdAt(row, column) {
      const group = groups.at(row, column)?.group;
      return group && `file-${group.si}`;
    },
  };
}
