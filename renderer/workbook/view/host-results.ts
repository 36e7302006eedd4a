/** The results that the host has computed, for a workbook that is too large for the grid's engine. */
import { type CellKey, type SheetId, shiftCellMap } from "../journal/index.ts";
import type { ComputedCell, LazyWorkbook } from "./lazy-workbook.ts";

const NONE: ReadonlyMap<CellKey, ComputedCell> = new Map();

/**
 * The results that the host has computed for a sheet, by the present places of their cells. Cells that were filled or
 * cleared since are left out.
 */
export function hostResults(
  { editJournal, recalc }: LazyWorkbook,
  sheetId: SheetId,
): ReadonlyMap<CellKey, ComputedCell> {
  const overlay = recalc.overlay.get(sheetId);
  if (!overlay?.size) return NONE;
  const saved = recalc.savedInputs.get(sheetId);
  const edits = editJournal.cells.get(sheetId);
  const inFile = new Map([...overlay].filter(([key]) => saved?.get(key)?.startsWith("=") !== false));
  const current = shiftCellMap(inFile, editJournal.structuralOps.get(sheetId) ?? []);
  for (const key of current.keys()) {
    const edit = edits?.get(key);
    if (edit?.hasValue && !edit.formula) current.delete(key);
  }
  return current;
}
