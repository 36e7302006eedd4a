/**
 * What was added in this session is known by its record, which is another one as soon as it changes. Where that happens while
 * a save puts it into the file, the file has it as it was.
 */
import { areaAddress } from "../../../shared/workbook/index.ts";
import { tablesOf } from "../formulas/index.ts";
import { type EditJournal, mergeVisualEdit, recordTableGrowth } from "../journal/index.ts";
import { replaceStored } from "../pivots/index.ts";
import {
  growStoredTable,
  knownSheetIds,
  type LazyWorkbook,
  placeTable,
  removeStoredTable,
  type TablePlace,
} from "../view/index.ts";

/** Also what has gone since. Asked before the journal lets go of what was written. */
export function changedAdditions(state: LazyWorkbook, written: EditJournal) {
  const now = state.editJournal;
  const tables = written.tableAdds.filter((table) => !now.tableAdds.includes(table));
  return {
    visuals: written.visualAdds.filter((visual) => !now.visualAdds.includes(visual)),
    tables: tables.filter(({ inFile }) => !inFile),
    /** Where those are by now that were written as they had moved. */
    moved: tables.flatMap(({ name, inFile }) => (inFile ? [{ name, place: placeOf(state, name) }] : [])),
    pivots: written.pivotAdds.filter((pivot) => !now.pivotAdds.includes(pivot)),
  };
}

function placeOf(state: LazyWorkbook, name: string): TablePlace | undefined {
  const table = tablesOf(state).find((one) => one.name === name);
  return table && { ...table, columns: table.formerNames };
}

/** Has the next save bring them up to date, once the view has the written file. */
export function changeWritten(
  state: LazyWorkbook,
  { visuals, tables, moved, pivots }: ReturnType<typeof changedAdditions>,
): void {
  const { file, editJournal } = state;
  for (const { id } of visuals) {
    const stored = file.visuals.find((visual) => visual.id === id);
    // The changed one is still to be added.
    if (stored) mergeVisualEdit(editJournal, stored, { remove: true });
  }
  for (const { name, place } of moved) {
    const at = editJournal.tableAdds.findIndex((table) => table.name === name);
    if (at >= 0) editJournal.tableAdds.splice(at, 1);
    if (place) placeTable(state, name, place);
    else for (const sheetId of knownSheetIds(state)) removeStoredTable(state, sheetId, name);
  }
  for (const { sheetId, name } of tables) {
    const at = editJournal.tableAdds.findIndex((table) => table.sheetId === sheetId && table.name === name);
    const [changed] = at < 0 ? [] : editJournal.tableAdds.splice(at, 1);
    const stored = tablesOf(state).find((table) => table.name === name)?.area;
    if (!stored) continue;
    const startsThere = changed?.area.startRow === stored.startRow && changed.area.startColumn === stored.startColumn;
    // Formulas of the file that name it would lose it if it went and came back.
    if (changed && startsThere) {
      const [rows, columns] = [changed.area.endRow - stored.endRow, changed.area.endColumn - stored.endColumn];
      const growth = { sheetId, name, rows, columns };
      growStoredTable(state, growth);
      recordTableGrowth(editJournal, growth);
    } else {
      removeStoredTable(state, sheetId, name);
      if (changed) editJournal.tableAdds.push(changed);
    }
  }
  for (const { sheetId, name, location } of pivots) {
    const at = editJournal.pivotAdds.findIndex((pivot) => pivot.sheetId === sheetId && pivot.name === name);
    const [changed] = at < 0 ? [] : editJournal.pivotAdds.splice(at, 1);
    const outputRef = areaAddress(location);
    const stored = file.sheets.find(({ id }) => id === sheetId)?.pivotTables.find((one) => one.outputRef === outputRef);
    if (!stored?.cachePath) continue;
    const { path, cachePath } = stored;
    replaceStored(editJournal, { path, cachePath }, { sheetId, location }, changed);
  }
}
