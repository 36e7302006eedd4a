/** Changes the number of records and columns of a table. */
import { type IUndoRedoItem, IUndoRedoService, ObjectMatrix } from "@univerjs/core";
import { getMoveRangeCommandMutations } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { SetSheetsFilterRangeMutation, SheetsFilterService } from "@univerjs/sheets-filter";
import {
  areaContains,
  type CellArea,
  grownArea,
  isSameArea,
  type TableGrowthSize,
} from "../../../../shared/workbook/index.ts";
import { type FormulaTable, grownTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { recordsOf, tablesOf } from "../../formulas/index.ts";
import { emptyStep, type GridRuntime, historyOf, runMutation, targetOf, whileWritingFile } from "../../grid/index.ts";
import { growPivotSources, hooksFor, recordTableGrowth, shrinking, toFileIndex } from "../../journal/index.ts";
import { redrawCells } from "../../loader/index.ts";
import { growStoredTable, type LazyWorkbook, storedTables } from "../../view/index.ts";
import { calculatedCells } from "./calculated-columns.ts";
import { growReferences } from "./growing-references.ts";
import { joinStep, type WritingStep, writeAlong } from "./writing-steps.ts";

interface Resizing extends ReturnType<typeof targetOf> {
  readonly name: string;
  /** The number of rows and columns that the table gains, or loses if negative. */
  readonly size: TableGrowthSize;
  /** Whether the new records come from inserted cells. The insertion redraws all cells below. */
  readonly bringsCells?: boolean;
}

const areaNow = (state: LazyWorkbook, name: string) => tablesOf(state).find((table) => table.name === name)?.area;

/**
 * Records the new size of a table that is in the file. Returns false if its last row was inserted since the file was
 * opened, so that the journal can't express the end of the table.
 */
function resizeStoredTable(
  state: LazyWorkbook,
  { subUnitId: sheetId, name, size }: Resizing,
  after: CellArea,
): boolean {
  const { editJournal } = state;
  const stored = storedTables(state, sheetId).find((table) => table.name === name);
  const lastRow = toFileIndex(editJournal.structuralOps.get(sheetId) ?? [], "row", after.endRow);
  /** Adds as many of the file's rows. Takes them back, and returns false, if the table doesn't get its new area so. */
  const growBy = (rows: number): boolean => {
    const growth = { sheetId, name, ...size, rows };
    growStoredTable(state, growth);
    const now = areaNow(state, name);
    const isRight = now !== undefined && isSameArea(now, after);
    if (isRight) recordTableGrowth(editJournal, growth);
    else growStoredTable(state, shrinking(growth));
    return isRight;
  };
  // Some of the gained or lost rows may not exist in the file, which then has fewer of them.
  return growBy(size.rows) || (stored !== undefined && lastRow !== undefined && growBy(lastRow - stored.range.endRow));
}

function resize(runtime: GridRuntime, state: LazyWorkbook, resizing: Resizing): boolean {
  const { unitId, subUnitId, name, size } = resizing;
  const table = tablesOf(state).find((one) => one.name === name);
  if (!table) return false;
  const { tableAdds } = state.editJournal;
  const at = tableAdds.findIndex((one) => one.sheetId === subUnitId && one.name === name);
  const added = tableAdds[at];
  const before = table.area;
  const after = grownArea(before, size);
  if (added) {
    const { area, columns } = grownTable({ area: added.area, columns: added.columnNames }, size);
    tableAdds[at] = { ...added, area, columnNames: [...columns] };
  } else if (!resizeStoredTable(state, resizing, after)) return false;
  const records = { ...before, endRow: before.endRow - table.totalsRows };
  growPivotSources(state.editJournal, records, { sheetId: subUnitId, name, ...size });
  const filtered = runtime.univer
    .__getInjector()
    .get(SheetsFilterService)
    .getFilterModel(unitId, subUnitId)
    ?.getRange();
  if (filtered?.startRow === before.startRow && areaContains(before, filtered.startRow, filtered.startColumn)) {
    const columns = filtered.endColumn === before.endColumn ? size.columns : 0;
    const range = { ...filtered, ...grownArea(filtered, { ...size, columns }) };
    // The file has this filter as part of the table, so the change of its range isn't recorded.
    whileWritingFile(() =>
      runMutation(runtime, { id: SetSheetsFilterRangeMutation.id, params: { unitId, subUnitId, range } }),
    );
  }
  if (size.down || (resizing.bringsCells && size.rows > 0)) return true;
  const sheet = runtime.api.getWorkbook(unitId)?.getSheetBySheetId(subUnitId);
  // An empty record changes no cells, so the grid has to be told to redraw them.
  const larger = size.rows + size.columns < 0 ? before : after;
  if (sheet) whileWritingFile(() => redrawCells(runtime, sheet, larger));
  return true;
}

/** Changes the size of a table as part of the step. Returns false if that isn't possible. */
export function resizeTable(
  runtime: GridRuntime,
  state: LazyWorkbook,
  step: IUndoRedoItem,
  resizing: Resizing,
): boolean {
  if (!resize(runtime, state, resizing)) return false;
  const { rows, columns, down = 0 } = resizing.size;
  const { undo, redo } = hooksFor(runtime, {
    undo: () => void resize(runtime, state, { ...resizing, size: { rows: -rows, columns: -columns, down: -down } }),
    redo: () => void resize(runtime, state, resizing),
    outlivesSaves: true,
  });
  step.redoMutations.push(redo);
  step.undoMutations.unshift(undo);
  return true;
}

/** Moves the totals of a table as part of the step. Returns false if the grid refuses the move. */
export function moveTotals(
  runtime: GridRuntime,
  { step, sheet }: Pick<WritingStep, "step" | "sheet">,
  { area, totalsRows }: FormulaTable,
  rows: number,
): boolean {
  if (totalsRows === 0) return true;
  const { unitId, subUnitId } = targetOf(sheet);
  const fromRange = { ...area, startRow: area.endRow - totalsRows + 1 };
  const toRange = { ...fromRange, startRow: fromRange.startRow + rows, endRow: fromRange.endRow + rows };
  const place = { fromUnitId: unitId, toUnitId: unitId, fromSubUnitId: subUnitId, toSubUnitId: subUnitId };
  const options = { includeSelection: false };
  const move = runtime.univer
    .__getInjector()
    .invoke(getMoveRangeCommandMutations, { ...place, fromRange, toRange }, options);
  if (move) joinStep(runtime, step, move);
  return move !== null;
}

/** Shortens a table whose last records were emptied, together with all references to its records. */
export function dropEmptyRecords(
  runtime: GridRuntime,
  state: LazyWorkbook,
  sheet: FWorksheet,
  table: FormulaTable,
  rows: number,
): void {
  const { unitId, subUnitId } = targetOf(sheet);
  const { endRow } = recordsOf(table);
  const step = emptyStep(unitId);
  growReferences(runtime, state, step, { table: { ...table, area: { ...table.area, endRow } }, rows: -rows });
  const resizing = { unitId, subUnitId, name: table.name, size: { rows: -rows, columns: 0 } };
  if (!moveTotals(runtime, { step, sheet }, table, -rows) || !resizeTable(runtime, state, step, resizing)) {
    for (const mutation of step.undoMutations.splice(0)) runMutation(runtime, mutation);
    step.redoMutations = [];
    // The emptied rows get the table's formulas again, so that totals include what is entered there next.
    const range = { startRow: endRow - rows + 1, endRow };
    const formulas = calculatedCells(runtime, state, { unitId, subUnitId, range, table: table.name });
    writeAlong(runtime, { step, sheet }, new ObjectMatrix(formulas));
  }
  runtime.univer.__getInjector().get(IUndoRedoService).pushUndoRedo(step);
}

interface ShiftedCells {
  readonly startRow: number;
  readonly endRow: number;
  /** 1 if cells are inserted, and -1 if they are removed. */
  readonly by: 1 | -1;
  /** The table to which the cells belong. */
  readonly table: FormulaTable | undefined;
  /** The tables below the cells, which move with them. */
  readonly below: readonly FormulaTable[];
}

/**
 * Inserts or removes cells, changes the size of their table and moves the tables below, all in one undo step. `shift`
 * moves the cells themselves. Returns false if a table can't follow.
 */
export async function shiftTables(
  runtime: GridRuntime,
  state: LazyWorkbook,
  sheet: FWorksheet,
  { startRow, endRow, by, table, below }: ShiftedCells,
  shift: () => Promise<unknown>,
): Promise<boolean> {
  const place = targetOf(sheet);
  const { unitId } = place;
  const history = historyOf(runtime);
  const count = by * (endRow - startRow + 1);
  const moves = emptyStep(unitId);
  const moveDown = ({ name }: FormulaTable) =>
    resizeTable(runtime, state, moves, { ...place, name, size: { rows: 0, columns: 0, down: count } });
  const resizeOwn = () => {
    const step = emptyStep(unitId);
    const size = { rows: count, columns: 0 };
    const isDone = !table || resizeTable(runtime, state, step, { ...place, name: table.name, size, bringsCells: true });
    history.pushUndoRedo(step);
    return isDone;
  };
  const join = history.joinSteps(unitId);
  let isDone = false;
  try {
    // The tables are moved before the cells, so that no cell has moved if one of them can't follow. Undo also begins with
    // them: it runs the changes in reverse order, so their undo is added last.
    const canMove = below.every(moveDown);
    history.pushUndoRedo({ ...moves, undoMutations: [] });
    try {
      if (!canMove || (by > 0 && !resizeOwn())) return false;
      const before = history.topOf(unitId);
      await shift();
      // Nothing has changed if people were asked first, and declined.
      if (history.topOf(unitId) === before) return true;
    } finally {
      history.pushUndoRedo({ ...moves, redoMutations: [] });
    }
    if (by < 0 && !resizeOwn()) return false;
    if (table && by > 0) {
      const step = emptyStep(unitId);
      const formulas = calculatedCells(runtime, state, { ...place, range: { startRow, endRow }, table: table.name });
      writeAlong(runtime, { step, sheet }, new ObjectMatrix(formulas));
      history.pushUndoRedo(step);
    }
    isDone = true;
    return true;
  } finally {
    const step = join();
    if (step && !isDone) history.undoStep(step);
  }
}
