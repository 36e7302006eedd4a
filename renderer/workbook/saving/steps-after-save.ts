/**
 * Undo goes on after a save: its steps change what the file has by now. Only what neither the grid nor the journal could
 * bring back has to go.
 */
import { type IMutationInfo, type IUndoRedoItem, IUndoRedoService } from "@univerjs/core";
import { RemoveColMutation, RemoveRowMutation, RemoveSheetMutation } from "@univerjs/sheets";
import { isRecord } from "../../../shared/index.ts";
import { GridHistory } from "../grid/history.ts";
import type { GridRuntime } from "../grid/runtime.ts";
import { type EditJournal, isUndoHook, keepDrawingsOfSheet, outlivesSaves } from "../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../loader/lazy-workbook.ts";
import { visualsForReturn } from "../visuals/visual-change.ts";

/** The grid brings back a sheet's cells with their looks and rules, but nothing that spans them. */
function hasMoreThanCells({ file, editJournal }: LazyWorkbook, written: EditJournal, sheetId: string): boolean {
  const sheet = file.sheets.find(({ id }) => id === sheetId);
  const lists = [sheet?.tables, sheet?.pivotTables, sheet?.sparklines, sheet?.cellImages];
  const isThere = (one: { readonly sheetId: string }) => one.sheetId === sheetId;
  return (
    lists.some((list) => list && list.length > 0) ||
    [written, editJournal].some(({ tableAdds, pivotAdds, sparklineAdds }) =>
      [tableAdds, pivotAdds, sparklineAdds].some((added) => added.some(isThere)),
    )
  );
}

/** Whether a sheet that the save has taken out of the file can come back with all that it had. */
function canReturn(state: LazyWorkbook, written: EditJournal, sheetId: string): boolean {
  if (!state.formulaMode || hasMoreThanCells(state, written, sheetId)) return false;
  const visuals = visualsForReturn(state, sheetId);
  if (visuals) keepDrawingsOfSheet(state.editJournal, sheetId, visuals);
  return visuals !== undefined;
}

/** `state` still has the file from before the save. */
export function pruneHistory({ univer }: GridRuntime, state: LazyWorkbook, written: EditJournal): void {
  const history = univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) return;
  const isLost = (mutation: IMutationInfo): boolean => {
    const { id, params } = mutation;
    // The cells of a large workbook are not all in the grid.
    if (!state.formulaMode && (id === RemoveRowMutation.id || id === RemoveColMutation.id)) return true;
    if (id !== RemoveSheetMutation.id) return !outlivesSaves(mutation);
    const sheetId = isRecord(params) ? String(params.subUnitId) : "";
    return written.sheets.removed.has(sheetId) && !canReturn(state, written, sheetId);
  };
  const isOfJournal = ({ undoMutations }: IUndoRedoItem) => undoMutations.every(isUndoHook);
  history.prune(unitIdOf(state.file), (item) => {
    if (!item.redoMutations.some(isLost) && !item.undoMutations.some((one) => isUndoHook(one) && isLost(one)))
      return "keep";
    return isOfJournal(item) ? "leave out" : "end";
  });
}

export function clearHistory({ univer }: GridRuntime, { file }: LazyWorkbook): void {
  univer.__getInjector().get(IUndoRedoService).clearUndoRedo(unitIdOf(file));
}
