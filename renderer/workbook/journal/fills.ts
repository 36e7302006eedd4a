/** One constant in a whole rectangle, which takes one record however many cells it has. */
import { getOrCreate } from "../../../shared/index.ts";
import { areaContains, type CellScalar } from "../../../shared/workbook/index.ts";
import type { BulkConstantFill, EditJournal, JournalCell, SheetId } from "./edit-journal.ts";

/** It belongs to the page, so that ids stay apart over workbooks that are opened one after another. */
let lastJournalId = 0;

/** The entries that the fill displaced come with it, for whoever undoes it. */
export function addBulkConstantFill(
  { bulkConstantFills, cells }: EditJournal,
  given: Omit<BulkConstantFill, "journalId"> & { readonly journalId?: number },
): { fill: BulkConstantFill; purgedCells: JournalCell[] } {
  const fill = { ...given, journalId: given.journalId ?? ++lastJournalId };
  getOrCreate(bulkConstantFills, fill.sheetId, () => []).push(fill);
  const purgedCells: JournalCell[] = [];
  const entries = cells.get(fill.sheetId);
  for (const [key, cell] of entries ?? []) {
    if (!cell.hasValue || !areaContains(fill, cell.row, cell.column)) continue;
    purgedCells.push(cell);
    const { row, column, style, styleReset } = cell;
    if (style || styleReset)
      entries?.set(key, {
        row,
        column,
        hasValue: false,
        value: null,
        ...(style && { style }),
        ...(styleReset && { styleReset }),
      });
    else entries?.delete(key);
  }
  return { fill, purgedCells };
}

/** With an id, everything that shares it goes; without one, only this very record. */
export function removeBulkConstantFill(
  { bulkConstantFills }: EditJournal,
  fill: Omit<BulkConstantFill, "journalId"> & { readonly journalId?: number },
): void {
  const fills = bulkConstantFills.get(fill.sheetId);
  if (!fills) return;
  const kept =
    fill.journalId === undefined
      ? fills.toSpliced(fills.lastIndexOf(fill as BulkConstantFill), fills.includes(fill as BulkConstantFill) ? 1 : 0)
      : fills.filter(({ journalId }) => journalId !== fill.journalId);
  if (kept.length > 0) bulkConstantFills.set(fill.sheetId, kept);
  else bulkConstantFills.delete(fill.sheetId);
}

/** What fills give a cell that has no value edit of its own. */
export function bulkFillValueAt(
  { bulkConstantFills }: EditJournal,
  sheetId: SheetId,
  row: number,
  column: number,
): { found: false } | { found: true; value: CellScalar } {
  const fill = bulkConstantFills.get(sheetId)?.findLast((one) => areaContains(one, row, column));
  return fill ? { found: true, value: fill.value } : { found: false };
}

export function copyFills({ bulkConstantFills }: EditJournal, from: SheetId, to: SheetId): void {
  const fills = bulkConstantFills.get(from);
  if (!fills) return;
  const newIds = new Map<number, number>();
  bulkConstantFills.set(
    to,
    fills.map((fill) => ({
      ...fill,
      sheetId: to,
      journalId: getOrCreate(newIds, fill.journalId, () => ++lastJournalId),
    })),
  );
}
