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

/** Of the file's sheets and of those that came since, also where they have gone again. */
export function knownSheetIds({ file, editJournal }: Known): SheetId[] {
  return [...new Set([...file.sheets.map(({ id }) => id), ...editJournal.sheets.added.keys()])];
}

/** The tables that a sheet has from the file, where they are there. Those of a copied sheet are the copy's own. */
export function storedTables({ file, editJournal }: Known, sheetId: SheetId): SheetTable[] {
  return file.sheets.find(({ id }) => id === sheetId)?.tables ?? editJournal.sheets.added.get(sheetId)?.tables ?? [];
}

/** Takes a table out of the file with the next save. */
export function removeStoredTable({ file, editJournal }: Known, sheetId: SheetId, name: string): void {
  const tables = storedTables({ file, editJournal }, sheetId);
  const at = tables.findIndex((table) => table.name === name);
  if (at < 0) return;
  tables.splice(at, 1);
  editJournal.tableRemovals.push({ sheetId, name });
}

/** Gives a table from the file more rows and columns at its end, or takes them away. */
export function growStoredTable(state: Known, { sheetId, name, ...size }: TableGrowth): void {
  const tables = storedTables(state, sheetId);
  const at = tables.findIndex((table) => table.name === name);
  const table = tables[at];
  if (!table) return;
  const { area, columns } = grownTable({ area: table.range, columns: table.columns ?? [] }, size);
  tables[at] = { ...table, range: area, ...(table.columns && { columns }) };
}

/** Where a table is, and what it is made of there. */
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

/** False unless it is again just where the file has it. No save has anything to write of it then. */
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

/** For a table whose cells have moved. One of the file keeps what the file knows of it, on whichever sheet it is. */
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

/** The saved file still has the tables that went, or moved, while it was written. */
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
