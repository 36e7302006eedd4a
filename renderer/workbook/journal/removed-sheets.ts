/** What lay over a sheet that a save has taken out of the file. When the grid brings the sheet back, it has the cells alone. */
import type { AddedVisual, EditJournal, SheetId } from "./edit-journal.ts";

const drawings = new WeakMap<EditJournal, Map<SheetId, readonly AddedVisual[]>>();

export function keepDrawingsOfSheet(journal: EditJournal, sheetId: SheetId, visuals: readonly AddedVisual[]): void {
  const known = drawings.get(journal) ?? new Map();
  drawings.set(journal, known.set(sheetId, visuals));
}

export function drawingsOfSheet(journal: EditJournal, sheetId: SheetId): readonly AddedVisual[] {
  return drawings.get(journal)?.get(sheetId) ?? [];
}
