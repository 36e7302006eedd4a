/** A save takes a while, and people go on editing. What it has written leaves the journal; what came since stays. */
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
 * Goes up when a save takes the journal down, and when the file has it. A step of the history from before can't restore
 * what the journal held then: the file has the step's edits by now.
 */
export function captureCount(journal: EditJournal): number {
  return captures.get(journal) ?? 0;
}

/**
 * Takes back exactly what the journal held. Once a save has put that into the file, it makes an opposite change instead:
 * `anew`.
 */
export function acrossSaves(journal: EditJournal, exact: JournalChange, anew: JournalChange): JournalChange {
  const captured = captureCount(journal);
  const now = () => (captureCount(journal) === captured ? exact : anew);
  return { undo: () => now().undo(), redo: () => now().redo(), outlivesSaves: true };
}

/** The journal as it is now, whatever becomes of it. Its entries are never changed in place, so they are shared. */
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

/** Entries are compared by identity, since a record that changed since is another one. */
function dropWritten<Key, Value>(map: Map<Key, Value>, written: ReadonlyMap<Key, Value> | undefined): void {
  const values = new Set(written?.values());
  for (const [key, value] of [...map]) if (values.has(value)) map.delete(key);
}

/** The same for values that are no records: these go by their keys. */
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

/** What the grid keeps by itself is only marked here, so whoever calls tells whether it changed since the save. */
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
