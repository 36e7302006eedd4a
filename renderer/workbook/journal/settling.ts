/**
 * People go on editing while a save runs. When it is done, the edits that it has written leave the journal, and those
 * made since stay.
 */
import { CellEdits } from "./cell-edits.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";
import type { JournalChange } from "./journal-change.ts";
import { recordTableGrowth, shrinking } from "./table-growths.ts";

const copied = <Key, Inner extends ReadonlyMap<unknown, unknown> | readonly unknown[]>(
  map: ReadonlyMap<Key, Inner>,
  copy: (inner: Inner) => Inner,
) => new Map([...map].map(([key, inner]) => [key, copy(inner)] as const));

const captures = new WeakMap<EditJournal, number>();

const countCapture = (journal: EditJournal) => captures.set(journal, captureCount(journal) + 1);

/**
 * A count that goes up when a save copies the journal, and again when the file holds that copy. A step of the history
 * that was made at a lower count can't simply restore the journal's old entries: its edits are in the file by now.
 */
export function captureCount(journal: EditJournal): number {
  return captures.get(journal) ?? 0;
}

/**
 * A change whose undo outlives saves. Until a save, `exact` restores the journal's entries. Once the file holds the
 * change, `afterSave` records the opposite change instead.
 */
export function acrossSaves(journal: EditJournal, exact: JournalChange, afterSave: JournalChange): JournalChange {
  const captured = captureCount(journal);
  const now = () => (captureCount(journal) === captured ? exact : afterSave);
  return { undo: () => now().undo(), redo: () => now().redo(), outlivesSaves: true };
}

/** A copy of the journal as it is now. Its entries are never changed in place, so the copy shares them. */
export function captureJournal(journal: EditJournal): EditJournal {
  countCapture(journal);
  const { sheets } = journal;
  return {
    cells: copied(journal.cells, (cells) => new CellEdits(cells)),
    structuralOps: new Map(journal.structuralOps),
    chartEdits: new Map(journal.chartEdits),
    visualAdds: [...journal.visualAdds],
    clipboard: { ...journal.clipboard },
    visualEdits: new Map(journal.visualEdits),
    tableAdds: [...journal.tableAdds],
    tableRemovals: [...journal.tableRemovals],
    tableGrowths: new Map(journal.tableGrowths),
    pivotAdds: [...journal.pivotAdds],
    sparklineAdds: [...journal.sparklineAdds],
    sheets: {
      added: new Map(sheets.added),
      removed: new Map(sheets.removed),
      renamed: new Map(sheets.renamed),
      hidden: new Map(sheets.hidden),
      tabColors: new Map(sheets.tabColors),
      orderDirty: sheets.orderDirty,
    },
    filterDirty: new Set(journal.filterDirty),
    cfDirty: new Set(journal.cfDirty),
    dvDirty: new Set(journal.dvDirty),
    sheetProtection: new Map(journal.sheetProtection),
    workbookProtection: { ...journal.workbookProtection },
    protectedRangesDirty: new Set(journal.protectedRangesDirty),
    theme: { ...journal.theme },
    definedNames: { ...journal.definedNames, moved: new Map(journal.definedNames.moved) },
    hyperlinks: copied(journal.hyperlinks, (links) => new Map(links)),
    pageSetup: new Map(journal.pageSetup),
    noteDirty: new Set(journal.noteDirty),
    pivotCacheRefresh: new Set(journal.pivotCacheRefresh),
    pivotRefreshUpdates: new Map(journal.pivotRefreshUpdates),
  };
}

/** Drops the entries that a save has written. They are compared by identity, since a changed entry is a new record. */
function dropWritten<Key, Value>(map: Map<Key, Value>, written: ReadonlyMap<Key, Value> | undefined): void {
  const values = new Set(written?.values());
  for (const [key, value] of [...map]) if (values.has(value)) map.delete(key);
}

/** Drops written entries with plain values, such as names, which are compared by key and value. */
function dropEqual<Key, Value>(map: Map<Key, Value>, written: ReadonlyMap<Key, Value> | undefined): void {
  for (const [key, value] of written ?? []) if (map.get(key) === value) map.delete(key);
}

function dropListed<Item>(list: Item[], written: readonly Item[] = []): void {
  const items = new Set(written);
  list.splice(0, list.length, ...list.filter((item) => !items.has(item)));
}

function dropEach<Inner extends Map<unknown, unknown> | unknown[]>(
  map: Map<SheetId, Inner>,
  written: ReadonlyMap<SheetId, Inner>,
  drop: (inner: Inner, written: Inner | undefined) => void,
): void {
  for (const [sheetId, inner] of [...map]) {
    drop(inner, written.get(sheetId));
    if (("size" in inner ? inner.size : inner.length) === 0) map.delete(sheetId);
  }
}

/**
 * Whether things that the grid itself keeps have changed since the save began. The journal only marks their sheets, so
 * it can't tell.
 */
export interface ChangedSince {
  filter(sheetId: SheetId): boolean;
  conditionalFormats(sheetId: SheetId): boolean;
  validations(sheetId: SheetId): boolean;
  notes(sheetId: SheetId): boolean;
  protectedRanges(sheetId: SheetId): boolean;
  names(): boolean;
  order(): boolean;
}

export function settleJournal(journal: EditJournal, written: EditJournal, changed: ChangedSince): void {
  countCapture(journal);
  for (const [sheetId, cells] of [...journal.cells]) {
    const before = written.cells.get(sheetId);
    if (before) cells.drop(before);
    if (cells.size === 0) journal.cells.delete(sheetId);
  }
  for (const [sheetId, ops] of [...journal.structuralOps]) {
    const saved = new Set(written.structuralOps.get(sheetId));
    const left = ops.filter((op) => !saved.has(op));
    if (left.length > 0) journal.structuralOps.set(sheetId, left);
    else journal.structuralOps.delete(sheetId);
  }
  dropEach(journal.hyperlinks, written.hyperlinks, dropEqual);
  dropWritten(journal.chartEdits, written.chartEdits);
  dropWritten(journal.visualEdits, written.visualEdits);
  dropWritten(journal.pageSetup, written.pageSetup);
  dropWritten(journal.pivotRefreshUpdates, written.pivotRefreshUpdates);
  dropWritten(journal.sheetProtection, written.sheetProtection);
  dropListed(journal.visualAdds, written.visualAdds);
  dropListed(journal.tableAdds, written.tableAdds);
  dropListed(journal.tableRemovals, written.tableRemovals);
  for (const growth of written.tableGrowths.values()) recordTableGrowth(journal, shrinking(growth));
  dropListed(journal.pivotAdds, written.pivotAdds);
  dropListed(journal.sparklineAdds, written.sparklineAdds);
  for (const path of written.pivotCacheRefresh) journal.pivotCacheRefresh.delete(path);

  const { sheets } = journal;
  for (const sheetId of written.sheets.removed.keys()) sheets.removed.delete(sheetId);
  for (const sheetId of written.sheets.added.keys()) sheets.added.delete(sheetId);
  dropEqual(sheets.renamed, written.sheets.renamed);
  dropEqual(sheets.hidden, written.sheets.hidden);
  dropEqual(sheets.tabColors, written.sheets.tabColors);
  sheets.orderDirty &&= changed.order();

  const marked = [
    [journal.filterDirty, written.filterDirty, changed.filter],
    [journal.cfDirty, written.cfDirty, changed.conditionalFormats],
    [journal.dvDirty, written.dvDirty, changed.validations],
    [journal.noteDirty, written.noteDirty, changed.notes],
    [journal.protectedRangesDirty, written.protectedRangesDirty, changed.protectedRanges],
  ] as const;
  for (const [marks, before, isChanged] of marked)
    for (const sheetId of before) if (!isChanged(sheetId)) marks.delete(sheetId);
  journal.definedNames.dirty &&= changed.names();
  dropEqual(journal.definedNames.moved, written.definedNames.moved);
  if (journal.workbookProtection.desired === written.workbookProtection.desired)
    journal.workbookProtection.desired = null;
  if (journal.theme.colors === written.theme.colors) delete journal.theme.colors;
  if (journal.theme.fonts === written.theme.fonts) delete journal.theme.fonts;
}
