/** Finds the present formula of a cell, even if the grid hasn't loaded it. */
import type { ICellData, Nullable } from "@univerjs/core";
import { cellKey, type EditJournal, toFileIndex } from "../../journal/index.ts";
import type { FormulaIdentity, LazyWorkbook } from "../../view/index.ts";

export function formulaIdentity({ file, generation }: LazyWorkbook, sheetId: string): FormulaIdentity {
  return { sessionId: file.sessionId, sha256: file.sha256, sheetId, generation };
}

/** Gives the file's formula for a cell of the grid. With a shared id, only if it belongs to that shared formula. */
type FormulaProver = (row: number, column: number, sharedId?: string) => string | undefined;

/** Throws instead of guessing if a sheet's rows or columns have moved since the file was read. */
export function createFormulaProver(
  workbook: LazyWorkbook,
  sheetId: string,
  isLive: () => boolean = () => true,
): FormulaProver {
  const { file } = workbook;
  const identity = formulaIdentity(workbook, sheetId);
  return (row, column, sharedId) => {
    const now = formulaIdentity(workbook, sheetId);
    const isSource =
      workbook.file === file &&
      now.sessionId === identity.sessionId &&
      now.sha256 === identity.sha256 &&
      now.generation === identity.generation;
    if (!isLive() || workbook.disposed || !isSource) throw new Error("Workbook formula source changed");
    if (workbook.formulaMode && sharedId === undefined) return undefined;
    const ops = workbook.editJournal.structuralOps.get(sheetId) ?? [];
    const fileRow = toFileIndex(ops, "row", row);
    const fileColumn = toFileIndex(ops, "column", column);
    if (ops.length > 0 || fileRow === undefined || fileColumn === undefined)
      throw new Error("Unproven formula coordinates");
    const index = workbook.formulaIndexes.get(sheetId);
    if (!index?.matches(identity)) throw new Error("Workbook formula coverage is unknown");
    if (sharedId !== undefined && index.sdkIdAt(fileRow, fileColumn) !== sharedId) return undefined;
    return index.formulaAt(fileRow, fileColumn);
  };
}

interface FormulaContext {
  readonly journal: Pick<EditJournal, "cells">;
  readonly sheetId: string;
  readonly prover: FormulaProver;
}

/** The formula of a cell. `shown` is the one that the grid returns, if any. */
export function resolveCellFormula(
  shown: string | undefined,
  cell: Nullable<ICellData>,
  row: number,
  column: number,
  { journal, sheetId, prover }: FormulaContext,
): string | undefined {
  const edit = journal.cells.get(sheetId)?.get(cellKey(row, column));
  if (edit?.hasValue) return edit.formula;
  if (shown) return shown;
  const sharedId = cell?.si ?? undefined;
  const formula = prover(row, column, sharedId);
  if (sharedId !== undefined && formula === undefined) throw new Error("Unresolved source shared formula");
  return formula;
}

/** The file's formula for a cell that hasn't been edited. */
export function fileFormulaAt(
  workbook: LazyWorkbook | undefined,
  sheetId: string,
  row: number,
  column: number,
): string | undefined {
  const key = cellKey(row, column);
  if (!workbook || workbook.editJournal.structuralOps.get(sheetId)?.length) return undefined;
  if (workbook.editJournal.cells.get(sheetId)?.has(key)) return undefined;
  const index = workbook.formulaIndexes.get(sheetId);
  return index?.matches(formulaIdentity(workbook, sheetId))
    ? index.formulaAt(row, column)
    : workbook.formulaText.get(sheetId)?.get(key);
}
