import { SetSheetsFilterRangeMutation } from "@univerjs/sheets-filter";
import {
  areaAddress,
  areasTouch,
  type CellArea,
  isSameArea,
  type SheetTable,
  type WorkbookTableAdd,
} from "../../../../shared/workbook/index.ts";
import { defineMessages, UserError } from "../../../ui-kit/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { runMutation, whileWritingFile } from "../../grid/index.ts";
import { describedTable, showTableFilter } from "../../grid-extensions/index.ts";
import { acrossSaves, addedLook, mapAreaToCurrent } from "../../journal/index.ts";
import { redrawCells } from "../../loader/index.ts";
import { knownSheetIds, pivotAreas, removeStoredTable, storedTables } from "../../view/index.ts";
import { areaOf, sizeOf } from "../range-checks.ts";
import { keepTableLook, namePlainCells } from "./delete-table.ts";
import { gridContent, writeGridCells } from "./grid-cells.ts";
import { insertRows } from "./insert-rows.ts";
import { changeJournal, type Executors, inPlace, type PlanTarget, sheetOf } from "./target.ts";

const t = defineMessages({
  areaTaken: [
    "{area} 已有表格或数据透视表，请选择别的区域。",
    "There is a table or a PivotTable at {area} already. Choose other cells.",
  ],
  hasMerges: [
    "这里有合并的单元格。请先取消合并，再创建表格。",
    "There are merged cells here. Unmerge them before you create a table.",
  ],
  newTable: ["表", "Table"],
});

const DEFAULT_STYLE = "TableStyleMedium2";

function findTable(target: PlanTarget, sheetId: string, name: string): WorkbookTableAdd {
  const table = target.state.editJournal.tableAdds.find(
    (one) => one.sheetId === sheetId && one.name.toLowerCase() === name.toLowerCase(),
  );
  if (!table) throw new Error(`Table "${name}" not found in session journal.`);
  return table;
}

/** Records a table's new size. Moves with the rows and columns around it are recorded by the journal itself. */
function resize(target: PlanTarget, before: WorkbookTableAdd, after: Partial<WorkbookTableAdd>): void {
  const moved = findTable(target, before.sheetId, before.name);
  const resized = { ...moved, ...after };
  replaceTable(target, moved, resized);
  stretchFilterArrows(target, resized);
}

/** Extends the filter of a table that has grown. The grid doesn't include rows below a filter, or new columns. */
function stretchFilterArrows(target: PlanTarget, { sheetId, area }: WorkbookTableAdd): void {
  const before = sheetOf(target, sheetId).getFilter()?.getRange().getRange();
  if (!before || !areasTouch(before, { ...area, endRow: area.startRow }) || isSameArea(before, area)) return;
  const place = { unitId: target.workbook.getId(), subUnitId: sheetId };
  const put = (range: CellArea) => () =>
    whileWritingFile(() =>
      runMutation(target.runtime, { id: SetSheetsFilterRangeMutation.id, params: { ...place, range } }),
    );
  changeJournal(target, { redo: put(area), undo: put(before), outlivesSaves: true });
}

/** The index of a table's record. It is found by name, since changes of the table replace the record. */
function placeAmong(tableAdds: readonly WorkbookTableAdd[], { sheetId, name }: WorkbookTableAdd): number {
  return tableAdds.findIndex((table) => table.sheetId === sheetId && table.name === name);
}

/**
 * Replaces a table after a save may have written it into the file. It is then removed, and the other is added as a new
 * table.
 */
function swapAfterSave(
  { state }: PlanTarget,
  from: WorkbookTableAdd | undefined,
  to: WorkbookTableAdd | undefined,
): () => void {
  const { tableAdds } = state.editJournal;
  return () => {
    if (from) {
      const added = placeAmong(tableAdds, from);
      if (added >= 0) tableAdds.splice(added, 1);
      else removeStoredTable(state, from.sheetId, from.name);
    }
    if (to) tableAdds.push(to);
  };
}

/** Replaces a table's record in the journal, with an undo that still works after a save. */
function replaceTable(
  target: PlanTarget,
  before: WorkbookTableAdd | undefined,
  after: WorkbookTableAdd | undefined,
): void {
  const { editJournal } = target.state;
  const { tableAdds } = editJournal;
  const swap = (from: WorkbookTableAdd | undefined, to: WorkbookTableAdd | undefined) => () => {
    const at = from ? placeAmong(tableAdds, from) : tableAdds.length;
    if (at >= 0) tableAdds.splice(at, from ? 1 : 0, ...(to ? [to] : []));
  };
  changeJournal(
    target,
    acrossSaves(
      editJournal,
      { undo: swap(after, before), redo: swap(before, after) },
      { undo: swapAfterSave(target, after, before), redo: swapAfterSave(target, before, after) },
    ),
  );
  for (const table of [before, after]) if (table) redrawTable(target, table);
}

/** Redraws the cells of a changed table, since its colours aren't in them. */
function redrawTable(target: PlanTarget, { sheetId, area }: WorkbookTableAdd): void {
  const redraw = () => whileWritingFile(() => redrawCells(target.runtime, sheetOf(target, sheetId), area));
  changeJournal(target, { redo: redraw, undo: redraw, outlivesSaves: true });
}

function forgetStoredTable(
  target: PlanTarget,
  sheetId: string,
  table: SheetTable,
  { name, area }: Pick<WorkbookTableAdd, "name" | "area">,
): void {
  const { editJournal } = target.state;
  const { tableRemovals } = editJournal;
  const stored = storedTables(target.state, sheetId);
  const at = stored.indexOf(table);
  const removal = { sheetId, name };
  const { columns = [], headerRowCount, totalsRowCount } = table;
  const again: WorkbookTableAdd = {
    sheetId,
    name,
    area,
    columnNames: columns,
    ...addedLook(table),
    ...(totalsRowCount && { hasTotals: true }),
    ...(headerRowCount === 0 && { lacksHeader: true }),
  };
  const exact = {
    redo() {
      stored.splice(at, 1);
      tableRemovals.push(removal);
    },
    undo() {
      stored.splice(at, 0, table);
      tableRemovals.splice(tableRemovals.indexOf(removal), 1);
    },
  };
  const afterSave = { undo: swapAfterSave(target, undefined, again), redo: swapAfterSave(target, again, undefined) };
  changeJournal(target, acrossSaves(editJournal, exact, afterSave));
}

/** Makes column names unique, ignoring case. */
function distinctNames(wanted: readonly string[], taken: Iterable<string> = []): string[] {
  const used = new Set([...taken].map((name) => name.toLowerCase()));
  return wanted.map((base) => {
    let name = base;
    for (let number = 2; used.has(name.toLowerCase()); number++) name = `${base}${number}`;
    used.add(name.toLowerCase());
    return name;
  });
}

function takenNames({ state, workbook }: PlanTarget): string[] {
  const inFile = knownSheetIds(state).flatMap((id) => storedTables(state, id).flatMap(({ name }) => name ?? []));
  const added = state.editJournal.tableAdds.map(({ name }) => name);
  return [...inFile, ...added, ...workbook.getDefinedNames().map((name) => name.getName())];
}

function freeTableName(target: PlanTarget): string {
  const taken = new Set(takenNames(target).map((name) => name.toLowerCase()));
  for (let number = 1; ; number++) {
    const name = `${t.newTable()}${number}`;
    if (!taken.has(name.toLowerCase())) return name;
  }
}

/** Refuses an area that touches a table or pivot table, since these can't overlap. */
export function assertNoTable(target: PlanTarget, sheetId: string, area: CellArea, except?: CellArea): void {
  const { editJournal } = target.state;
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const taken = [
    ...storedTables(target.state, sheetId).flatMap(({ range }) => mapAreaToCurrent(ops, range) ?? []),
    ...editJournal.tableAdds.flatMap((table) => (table.sheetId === sheetId ? table.area : [])),
    ...pivotAreas(target.state, sheetId),
  ];
  const own = except && areaAddress(except);
  const other = taken.find((one) => areaAddress(one) !== own && areasTouch(one, area));
  if (!other) return;
  const at = areaAddress(other);
  throw new UserError(() => t.areaTaken({ area: at }), `${areaAddress(area)} overlaps the table at ${at}.`);
}

function assertFree(target: PlanTarget, sheetId: string, area: CellArea): void {
  assertNoTable(target, sheetId, area);
  const merges = sheetOf(target, sheetId).getMergedRanges();
  if (merges.some((merge) => areasTouch(merge.getRange(), area)))
    throw new UserError(
      t.hasMerges,
      `${areaAddress(area)} has merged cells, which a table can't have — unmerge them first.`,
    );
}

/** Writes the headings that aren't texts or aren't unique. */
function writeHeaders(target: PlanTarget, sheetId: string, area: CellArea, names: readonly string[]): void {
  writeGridCells(
    target,
    sheetOf(target, sheetId),
    names.map((value, at) => ({
      row: area.startRow,
      column: area.startColumn + at,
      data: gridContent({ value }),
    })),
  );
}

function assertCount(table: WorkbookTableAdd, what: "row" | "column", first: number, count: number): void {
  const { rows, columns } = sizeOf(table.area);
  const known = what === "row" ? rows - 1 : columns;
  if (first + count - 1 > known) throw new Error(`Table "${table.name}" has only ${known} ${what}(s).`);
  if (count >= known) throw new Error(`Table "${table.name}" must keep at least one ${what}.`);
}

export const TABLE_EXECUTORS = {
  async add_table(target, { sheetId, range, name = freeTableName(target), style = DEFAULT_STYLE, bandedRows = true }) {
    const area = areaOf(range);
    const { rows, columns } = sizeOf(area);
    if (rows < 2) throw new Error("A table needs a header row and at least one row below it.");
    if (takenNames(target).some((taken) => taken.toLowerCase() === name.toLowerCase()))
      throw new Error(`The name ${name} is already taken in this workbook.`);
    assertFree(target, sheetId, area);
    // The filter of a list can't overlap a table.
    const filter = sheetOf(target, sheetId).getFilter();
    if (filter && areasTouch(filter.getRange().getRange(), area)) filter.remove();
    const header = { ...area, endRow: area.startRow };
    const cells = await target.readCells(sheetId, header);
    target.assertCurrent();
    const held = Array.from({ length: columns }, (_, at) => cells.at(area.startRow, area.startColumn + at));
    const columnNames = distinctNames(
      held.map(({ value }, at) => String(value ?? "").slice(0, 255) || `Column${at + 1}`),
    );
    const table = { sheetId, area, name, columnNames, style, bandedRows };
    // The table is added before its headings are written. Otherwise, a table right above would take them for a new
    // record.
    replaceTable(target, undefined, table);
    try {
      if (held.some(({ value, formula }, at) => formula !== undefined || value !== columnNames[at]))
        writeHeaders(target, sheetId, area, columnNames);
    } catch (error) {
      // The headings can't be written into cells of an array formula, but a save would do so.
      replaceTable(target, table, undefined);
      throw error;
    }
    // The file has this filter as part of the table, so it isn't recorded separately.
    whileWritingFile(() => showTableFilter(target.runtime, target.state, sheetOf(target, sheetId)));
    target.created.push({ op: "add_table", id: name, name });
  },

  add_table_row(target, { sheetId, tableName, row, count }) {
    const table = findTable(target, sheetId, tableName);
    const { area } = table;
    const dataRows = area.endRow - area.startRow;
    if (row !== undefined && row > dataRows + 1) throw new Error(`Table "${table.name}" has only ${dataRows} row(s).`);
    const first = area.startRow + (row ?? dataRows + 1);
    inPlace(target, () => insertRows(target, sheetId, first, count));
    resize(target, table, { area: { ...area, endRow: area.endRow + count } });
  },

  delete_table_row(target, { sheetId, tableName, row, count }) {
    const table = findTable(target, sheetId, tableName);
    const { area } = table;
    assertCount(table, "row", row, count);
    inPlace(target, () => sheetOf(target, sheetId).deleteRows(area.startRow + row, count));
    resize(target, table, { area: { ...area, endRow: area.endRow - count } });
  },

  add_table_column(target, { sheetId, tableName, column, columnName, count }) {
    const table = findTable(target, sheetId, tableName);
    const { area, columnNames } = table;
    const { columns } = sizeOf(area);
    const position = column ?? columns + 1;
    if (position > columns + 1) throw new Error(`Table "${table.name}" has only ${columns} column(s).`);
    const wanted = Array.from({ length: count }, (_, at) => (at === 0 ? columnName : `${columnName}${at + 1}`));
    const names = distinctNames(wanted, columnNames);
    const first = area.startColumn + position - 1;
    inPlace(target, () => sheetOf(target, sheetId).insertColumnsBefore(first, count));
    writeHeaders(target, sheetId, { ...area, startColumn: first }, names);
    resize(target, table, {
      area: { ...area, endColumn: area.endColumn + count },
      columnNames: columnNames.toSpliced(position - 1, 0, ...names),
    });
  },

  delete_table_column(target, { sheetId, tableName, column, count }) {
    const table = findTable(target, sheetId, tableName);
    const { area, columnNames } = table;
    assertCount(table, "column", column, count);
    inPlace(target, () => sheetOf(target, sheetId).deleteColumns(area.startColumn + column - 1, count));
    resize(target, table, {
      area: { ...area, endColumn: area.endColumn - count },
      columnNames: columnNames.toSpliced(column - 1, count),
    });
  },

  async delete_table(target, { sheetId, tableName }) {
    const { state } = target;
    const isMeant = ({ name }: { readonly name?: string | undefined }) =>
      name?.toLowerCase() === tableName.toLowerCase();
    const stored = storedTables(state, sheetId).find(isMeant);
    const known = tablesOf(state).find(isMeant);
    const added = stored ? undefined : findTable(target, sheetId, tableName);
    if (!known) throw new Error(`Table "${tableName}" is not there any more.`);
    const { name, area } = known;
    const look = stored ? { ...stored, range: area } : added && describedTable(added, state.file.themeColors);
    if (look) await keepTableLook(target, sheetId, look);
    namePlainCells(target, known);
    const filter = sheetOf(target, sheetId).getFilter();
    if (filter && areasTouch(filter.getRange().getRange(), area)) filter.remove();
    if (stored) forgetStoredTable(target, sheetId, stored, { name, area });
    else replaceTable(target, added, undefined);
  },
} satisfies Partial<Executors>;
