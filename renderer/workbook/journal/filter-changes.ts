import { getOrCreate } from "../../../shared/index.ts";
import type { FilterColumn } from "../../../shared/workbook/index.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";
import { addTo, type JournalChange } from "./journal-change.ts";

export type ChangedFilterColumn = number | "whole filter";

const changes = new WeakMap<EditJournal, Map<SheetId, Set<ChangedFilterColumn>>>();

/**
 * The filter columns that have changed, by their present places. A save only replaces these, since the grid doesn't know
 * all settings of a file's filter.
 */
export function changedFilterColumns(journal: EditJournal, sheetId: SheetId): Set<ChangedFilterColumn> {
  const onSheets = getOrCreate(changes, journal, () => new Map());
  return getOrCreate(onSheets, sheetId, () => new Set());
}

export const markFilterChange = (journal: EditJournal, sheetId: SheetId, changed: ChangedFilterColumn): JournalChange =>
  addTo(changedFilterColumns(journal, sheetId), changed);

/** The criteria of a table's filter, by the columns of the sheet. */
export type TableFilter = ReadonlyMap<number, FilterColumn>;

const resting = new WeakMap<EditJournal, Map<SheetId, Map<string, TableFilter>>>();

/**
 * The criteria of resting filters, by the names of their tables. The grid has only one active filter for each sheet.
 */
export function restingFilters(journal: EditJournal, sheetId: SheetId): Map<string, TableFilter> {
  const onSheets = getOrCreate(resting, journal, () => new Map());
  return getOrCreate(onSheets, sheetId, () => new Map());
}
