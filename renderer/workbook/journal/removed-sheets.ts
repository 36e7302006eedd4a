/** Restores a sheet by undo after a save has removed it from the file: the grid itself has only its cells. */
import type { VisualObject, WorkbookFile, WorksheetMetadata } from "../../../shared/workbook/index.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";
import { changeOf, type JournalChange } from "./journal-change.ts";

interface RemovedSheet {
  /** The host's id of the sheet. */
  readonly hostId: string;
  /** The sheet's metadata in the file. Absent for a sheet that was never saved. */
  readonly metadata?: WorksheetMetadata;
  readonly visuals: readonly VisualObject[];
  /** The journal from the start of the save, with the sheet's edits that were not in the file yet. */
  readonly journal: EditJournal;
}

const removedSheets = new WeakMap<EditJournal, Map<SheetId, RemovedSheet>>();

export function keepRemovedSheet(journal: EditJournal, sheetId: SheetId, sheet: RemovedSheet): void {
  const known = removedSheets.get(journal) ?? new Map<SheetId, RemovedSheet>();
  removedSheets.set(journal, known.set(sheetId, sheet));
}

export function removedSheet(journal: EditJournal, sheetId: SheetId): RemovedSheet | undefined {
  return removedSheets.get(journal)?.get(sheetId);
}

export function removedVisuals(journal: EditJournal): readonly VisualObject[] {
  return [...(removedSheets.get(journal)?.values() ?? [])].flatMap(({ visuals }) => visuals);
}

const SHIFT = /^(insert|remove|move)-/;

/**
 * Restores everything that belongs to the sheet except cells and their formats, which the journal takes from the grid.
 */
export function restoreEntries(
  { file, editJournal: journal }: { readonly file: WorkbookFile; readonly editJournal: EditJournal },
  sheetId: SheetId,
  { journal: then, metadata, visuals }: RemovedSheet,
): JournalChange {
  const isThere = (one: { readonly sheetId: SheetId }) => one.sheetId === sheetId;
  const drawn = new Set(visuals.map(({ id }) => id));
  const charts = new Set(visuals.flatMap(({ chartPath }) => chartPath ?? []));
  const lists = [
    // The view finds tables, pivot tables and drawings in what it knows of the file.
    listed(file.sheets, metadata ? [metadata] : []),
    listed(file.visuals, visuals),
    listed(journal.visualAdds, then.visualAdds.filter(isThere)),
    listed(journal.tableAdds, then.tableAdds.filter(isThere)),
    listed(journal.tableRemovals, then.tableRemovals.filter(isThere)),
    entered(
      journal.tableGrowths,
      [...then.tableGrowths].filter(([, growth]) => isThere(growth)),
    ),
    listed(journal.pivotAdds, then.pivotAdds.filter(isThere)),
    listed(journal.sparklineAdds, then.sparklineAdds.filter(isThere)),
    entered(
      journal.visualEdits,
      [...then.visualEdits].filter(([id]) => drawn.has(id)),
    ),
    entered(
      journal.chartEdits,
      [...then.chartEdits].filter(([path]) => charts.has(path)),
    ),
    entered(
      journal.pivotRefreshUpdates,
      [...then.pivotRefreshUpdates].filter(([, update]) => isThere(update)),
    ),
  ];
  // Tables and drawings are restored with their places in the file. Rows and columns that were moved since are needed
  // for finding the present ones.
  const shifts = (then.structuralOps.get(sheetId) ?? []).filter(({ kind }) => SHIFT.test(kind));
  if (shifts.length > 0) lists.push(entered(journal.structuralOps, [[sheetId, shifts]]));
  return changeOf(
    () => {
      for (const list of lists) list.redo();
    },
    () => {
      for (const list of lists) list.undo();
    },
  );
}

function listed<Item>(list: Item[], items: readonly Item[]): JournalChange {
  return {
    redo: () => void list.push(...items),
    undo: () => void list.splice(0, list.length, ...list.filter((item) => !items.includes(item))),
  };
}

function entered<Key, Value>(map: Map<Key, Value>, entries: readonly (readonly [Key, Value])[]): JournalChange {
  return {
    redo() {
      for (const [key, value] of entries) map.set(key, value);
    },
    undo() {
      for (const [key] of entries) map.delete(key);
    },
  };
}
