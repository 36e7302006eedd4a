import type { SheetTable } from "../../../shared/workbook/index.ts";
import { grownTable, type TableShape } from "../../../xlsx-runtime/formulas/index.ts";
import {
  type AddedTable,
  addedLook,
  addedShape,
  type SheetId,
  shapeOfAdded,
  shiftsOf,
  type TableGrowth,
  tableAfter,
} from "../journal/index.ts";
import type { LazyWorkbook } from "./lazy-workbook.ts";

type Known = Pick<LazyWorkbook, "file" | "editJournal">;

/** The ids of all sheets in the file and of all added ones, including removed sheets. */
export function knownSheetIds({ file, editJournal }: Known): SheetId[] {
  return [...new Set([...file.sheets.map(({ id }) => id), ...editJournal.sheets.added.keys()])];
}

/** The tables of a sheet in the file, in their places there. A copied sheet has its own. */
export function storedTables({ file, editJournal }: Known, sheetId: SheetId): SheetTable[] {
  return file.sheets.find(({ id }) => id === sheetId)?.tables ?? editJournal.sheets.added.get(sheetId)?.tables ?? [];
}

/** Removes a table from the file with the next save. */
export function removeStoredTable({ file, editJournal }: Known, sheetId: SheetId, name: string): void {
  const tables = storedTables({ file, editJournal }, sheetId);
  const at = tables.findIndex((table) => table.name === name);
  if (at < 0) return;
  tables.splice(at, 1);
  editJournal.tableRemovals.push({ sheetId, name });
}

/** Changes the size of a table of the file. */
export function growStoredTable(state: Known, { sheetId, name, ...size }: TableGrowth): void {
  const tables = storedTables(state, sheetId);
  const at = tables.findIndex((table) => table.name === name);
  const table = tables[at];
  if (!table) return;
  const { area, columns } = grownTable({ area: table.range, columns: table.columns ?? [] }, size);
  tables[at] = { ...table, range: area, ...(table.columns && { columns }) };
}

export interface TablePlace extends TableShape {
  readonly sheetId: SheetId;
}

function takeFromFile(state: Known, name: string): AddedTable | undefined {
  const { structuralOps, tableRemovals } = state.editJournal;
  for (const sheetId of knownSheetIds(state)) {
    const tables = storedTables(state, sheetId);
    const at = tables.findIndex((table) => table.name === name);
    const table = tables[at];
    const shape = table && tableAfter(shiftsOf(structuralOps.get(sheetId) ?? []), table);
    if (!shape) continue;
    tables.splice(at, 1);
    tableRemovals.push({ sheetId, name, movedAs: name });
    const inFile = { sheetId, at, table };
    return { sheetId, name, ...addedShape(shape), ...addedLook(table), inFile };
  }
  return undefined;
}

/**
 * Drops the record of a moved table if it is back in its original place, so that a save has nothing to write. Returns
 * whether that is so.
 */
function putBackInFile(state: Known, placed: AddedTable): boolean {
  const { sheetId, name, inFile } = placed;
  const { structuralOps, tableRemovals } = state.editJournal;
  const removal = tableRemovals.findIndex((one) => one.sheetId === sheetId && one.name === name && one.movedAs);
  if (inFile?.sheetId !== sheetId || removal < 0) return false;
  const shape = tableAfter(shiftsOf(structuralOps.get(sheetId) ?? []), inFile.table);
  if (!shape || JSON.stringify(shape) !== JSON.stringify(shapeOfAdded(placed))) return false;
  tableRemovals.splice(removal, 1);
  storedTables(state, sheetId).splice(inFile.at, 0, inFile.table);
  return true;
}

/** Records the new place of a table whose cells have moved. A table of the file keeps its other settings there. */
export function placeTable(state: Known, name: string, { sheetId, ...shape }: TablePlace): void {
  const { tableAdds } = state.editJournal;
  const at = tableAdds.findIndex((table) => table.name === name);
  const table = tableAdds[at] ?? takeFromFile(state, name);
  if (!table) return;
  const { hasTotals: _, lacksHeader: __, ...look } = table;
  const placed = { ...look, sheetId, ...addedShape(shape) };
  const now = putBackInFile(state, placed) ? [] : [placed];
  if (at < 0) tableAdds.push(...now);
  else tableAdds.splice(at, 1, ...now);
}

/** Removes tables from the saved file that were removed or moved during the save. */
export function takeOutTables(state: Known): void {
  const { tableAdds, tableRemovals } = state.editJournal;
  for (const { sheetId, name } of tableRemovals) {
    const tables = storedTables(state, sheetId);
    const at = tables.findIndex((table) => table.name === name);
    const [table] = at < 0 ? [] : tables.splice(at, 1);
    const moved = tableAdds.findIndex((one) => one.inFile && one.name === name);
    const added = tableAdds[moved];
    if (table && added) tableAdds[moved] = { ...added, inFile: { sheetId, at, table } };
  }
}
