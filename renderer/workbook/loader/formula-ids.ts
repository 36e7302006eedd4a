/**
 * Marks the cells with formulas in a workbook that is too large for the grid's engine, where cells only have results.
 */
import type { ICellData } from "@univerjs/core";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { applyMutation, type GridRuntime, targetOf, whileWritingFile } from "../grid/index.ts";
import { cellKey } from "../journal/index.ts";
import {
  createFormulaIndex,
  type FormulaIdentity,
  type FormulaIndex,
  hostSheetId,
  type LazyWorkbook,
  unitIdOf,
} from "../view/index.ts";
import type { CellMatrix } from "./cells/cell-matrix.ts";

const CELLS_PER_CHUNK = 20_000;

function identityOf({ file, generation }: LazyWorkbook, sheetId: string): FormulaIdentity {
  return { sessionId: file.sessionId, sha256: file.sha256, sheetId, generation };
}

/** Reads the formulas of the file. Undefined if the workbook was closed or reloaded meanwhile. */
export async function readFormulaIndex(
  lazy: LazyWorkbook,
  sheetId: string,
  isCurrent: () => boolean,
): Promise<FormulaIndex | undefined> {
  const identity = identityOf(lazy, sheetId);
  const known = lazy.formulaIndexes.get(sheetId);
  if (known?.matches(identity)) return known;
  const { sessionId } = lazy.file;
  const read = await window.workbookHost.readWorkbookFormulas({
    sessionId,
    sheetId: hostSheetId(lazy, sheetId),
    compactSharedFormulas: true,
  });
  const now = identityOf(lazy, sheetId);
  const isSame =
    now.sessionId === identity.sessionId && now.sha256 === identity.sha256 && now.generation === identity.generation;
  if (!isCurrent() || lazy.disposed || !isSame) return undefined;
  const index = createFormulaIndex(read, identity);
  if (index) lazy.formulaIndexes.set(sheetId, index);
  return index;
}

export function installFormulaIds(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  sheet: FWorksheet,
  area: CellArea | undefined = lazy.loadedRanges.get(sheet.getSheetId()),
): void {
  const sheetId = sheet.getSheetId();
  const index = lazy.formulaIndexes.get(sheetId);
  const isMoved = (lazy.editJournal.structuralOps.get(sheetId)?.length ?? 0) > 0;
  if (!area || lazy.disposed || lazy.formulaMode || isMoved || !index?.matches(identityOf(lazy, sheetId))) return;
  if (sheet.getWorkbook().getUnitId() !== unitIdOf(lazy.file)) return;
  const cells = sheet.getSheet().getCellMatrix();
  const edits = lazy.editJournal.cells.get(sheetId);
  const height = Math.max(1, Math.floor(CELLS_PER_CHUNK / (area.endColumn - area.startColumn + 1)));
  for (let from = area.startRow; from <= area.endRow; from += height) {
    const patch: CellMatrix = {};
    for (let row = from; row <= Math.min(area.endRow, from + height - 1); row++) {
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const formula = index.formulaAt(row, column);
        const edit = edits?.get(cellKey(row, column));
        if (formula === undefined || (edit?.hasValue && edit.formula !== formula)) continue;
        const si = index.sdkIdAt(row, column);
        const cell: ICellData = { ...cells.getValue(row, column), f: formula, ...(si && { si }) };
        const line = patch[row] ?? {};
        patch[row] = line;
        line[column] = cell;
      }
    }
    if (Object.keys(patch).length > 0)
      whileWritingFile(() =>
        applyMutation(runtime, SetRangeValuesMutation.id, { ...targetOf(sheet), cellValue: patch }),
      );
  }
}
