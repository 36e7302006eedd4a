/**
 * Extends a table when people or agents write right below it, by new records, or right beside it, by new columns.
 * Otherwise, its totals, filter and sorting would ignore them. Tab in the last cell of a table adds a record.
 */
import { Direction, type ICellData, ICommandService, type Nullable, ObjectMatrix, Rectangle } from "@univerjs/core";
import { SheetsSelectionsService } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { SheetsFilterService } from "@univerjs/sheets-filter";
import { MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { type FormulaTable, readsThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import { namesTotals, readsAbove, tablesOf } from "../../formulas/index.ts";
import {
  type Disposer,
  emptyStep,
  type GridRuntime,
  gridValue,
  hasContent,
  historyOf,
  inReverse,
  refuseCommand,
  targetOf,
} from "../../grid/index.ts";
import { isSheetProtected } from "../../protection/index.ts";
import { type LazyWorkbook, type Ref, touchesPivot } from "../../view/index.ts";
import { calculatedCells } from "./calculated-columns.ts";
import { growReferences } from "./growing-references.ts";
import { MAX_EMPTY_ROWS } from "./growing-totals.ts";
import { noteGrownTable } from "./grown-with-plan.ts";
import { newColumnCount } from "./new-columns.ts";
import { columnsOf, formatsOfColumns, formatsOfRecords } from "./table-formats.ts";
import { moveTotals, resizeTable } from "./table-size.ts";
import {
  contentAt,
  followAllWriting,
  type WritingStep,
  type WrittenLines,
  writeAlong,
  writtenLines,
} from "./writing-steps.ts";

const isComputed = (cell: Nullable<ICellData>) => Boolean(cell?.f || cell?.si);

type OnTables = WritingStep & { readonly runtime: GridRuntime; readonly state: LazyWorkbook };

export function growTables(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const filters = injector.get(SheetsFilterService);
  const tabs = commands.beforeCommandExecuted((command) => {
    if (command.id !== MoveSelectionEnterAndTabCommand.id) return;
    const { keycode, direction } = (command.params ?? {}) as { keycode?: KeyCode; direction?: Direction };
    const [selected, ...others] = injector.get(SheetsSelectionsService).getCurrentSelections();
    const [state, sheet] = [lazyWorkbookRef.current, runtime.api.getActiveWorkbook()?.getActiveSheet()];
    const cell = selected?.primary;
    if (keycode !== KeyCode.TAB || direction !== Direction.RIGHT || others.length > 0 || !state || !sheet || !cell)
      return;
    const table = tablesOf(state).find(
      ({ sheetName, area, totalsRows }) =>
        sheetName === sheet.getSheetName() &&
        area.endRow - totalsRows === cell.endRow &&
        area.endColumn === cell.endColumn,
    );
    if (table && Rectangle.equals(selected.range, cell) && beginRecord(runtime, state, sheet, table))
      refuseCommand(commands, command, "the table got a new record, where the selection went");
  });

  const stopFollowing = followAllWriting(runtime, lazyWorkbookRef, ({ step, sheet, state }) => {
    if (!state) return;
    const tables = () => tablesOf(state).filter(({ sheetName }) => sheetName === sheet.getSheetName());
    if (tables().length === 0) return;
    const written = writtenLines(step.redoMutations, sheet.getSheetId());
    for (const table of tables()) {
      const { area, totalsRows } = table;
      const on = { runtime, step, sheet, state };
      if (totalsRows === 0) {
        const rows = newRecords(on, table, written);
        if (rows > 0 && addRecords(on, table, rows, written)) noteGrownTable(state, table.name);
      } else {
        const { startRow, rows } = filledAboveTotals(on, table, written);
        const records = { ...area, endRow: startRow - 1 };
        if (rows > 0) growReferences(runtime, state, step, { table: { ...table, area: records }, rows });
      }
    }
    for (const table of tables()) {
      const filtered = filters.getFilterModel(targetOf(sheet).unitId, sheet.getSheetId())?.getRange();
      const hasRoom = roomAround(state, sheet, table);
      const isFree = (cells: CellArea) => hasRoom(cells) && !(filtered && areasTouch(filtered, cells));
      const columns = newColumnCount({ step, sheet, state }, table, written, isFree);
      if (columns > 0 && addColumns({ runtime, step, sheet, state }, table, columns)) noteGrownTable(state, table.name);
    }
  });
  return inReverse([() => tabs.dispose(), stopFollowing]);
}

/**
 * Returns a function that tells whether a table can take in an area near it. It can't overlap merged cells, pivot
 * tables or other tables.
 */
function roomAround(state: LazyWorkbook, sheet: FWorksheet, { name, sheetName }: FormulaTable) {
  const others = tablesOf(state).filter((other) => other.sheetName === sheetName && other.name !== name);
  const taken = [...others.map(({ area }) => area), ...sheet.getSheet().getMergeData()];
  return (cells: CellArea) =>
    !taken.some((area) => areasTouch(area, cells)) && !touchesPivot(state, sheet.getSheetId(), cells);
}

/** The number of rows below the table that this step has filled with records. */
function newRecords({ step, sheet, state }: OnTables, table: FormulaTable, written: WrittenLines): number {
  const { area, name } = table;
  const columns = columnsOf(area);
  const before = writtenLines(step.undoMutations, sheet.getSheetId());
  const hasRoom = roomAround(state, sheet, table);
  /** Whether a cell reads the table, as totals do. A formula that reads only its own row may belong to a record. */
  const readsTable = ({ f }: ICellData) => f?.toLowerCase().includes(`${name.toLowerCase()}[`) && !readsThisRow(f);
  const isRecord = (row: number) => {
    const cells = columns.map((column) => contentAt(written, row, column));
    const isNew = columns.every(
      (column, at) =>
        (cells[at] || !hasContent(sheet.getSheet().getCellRaw(row, column))) && !contentAt(before, row, column),
    );
    return (
      cells.some((cell) => cell !== undefined) &&
      isNew &&
      !namesTotals(cells) &&
      !cells.some((cell) => cell && readsTable(cell)) &&
      !readsAbove(sheet, area, row) &&
      hasRoom({ ...area, startRow: row, endRow: row })
    );
  };
  let rows = 0;
  while (isRecord(area.endRow + rows + 1)) rows++;
  return rows;
}

/**
 * The number of empty rows above the table's totals that this step has filled, if only empty ones follow. An inserted
 * row that only has the table's formulas counts as empty.
 */
function filledAboveTotals({ step, sheet }: OnTables, { area, ...table }: FormulaTable, written: WrittenLines) {
  const before = writtenLines(step.undoMutations, sheet.getSheetId());
  const cellNow = (row: number, column: number) => sheet.getSheet().getCellRaw(row, column);
  const isFilled = (row: number) => {
    const contents = columnsOf(area).map((column) => contentAt(written, row, column));
    const isEntered = contents.some((cell) => cell && !isComputed(cell));
    const wasEmpty = (column: number, at: number) => {
      const cell = contentAt(before, row, column) ?? (contents[at] ? undefined : cellNow(row, column));
      return !hasContent(cell) || (isEntered && isComputed(cell));
    };
    return contents.some(Boolean) && columnsOf(area).every(wasEmpty);
  };
  const isEmpty = (row: number) => {
    const filled = columnsOf(area)
      .flatMap((column) => cellNow(row, column) ?? [])
      .filter(hasContent);
    return filled.length < columnsOf(area).length && filled.every(isComputed);
  };
  const last = area.endRow - table.totalsRows;
  const first = area.startRow + table.headerRows;
  let endRow = last;
  while (endRow > Math.max(first, last - MAX_EMPTY_ROWS) && !isFilled(endRow) && isEmpty(endRow)) endRow--;
  let startRow = endRow + 1;
  while (startRow - 1 > first && isFilled(startRow - 1)) startRow--;
  return { startRow, rows: endRow - startRow + 1 };
}

/**
 * Adds columns to the table as part of the step. Columns without a heading get one, since formulas and files need
 * their names.
 */
function addColumns({ runtime, step, sheet, state }: OnTables, table: FormulaTable, columns: number): boolean {
  const { name, area, headerRows } = table;
  const place = targetOf(sheet);
  const size = { rows: 0, columns };
  const cells = formatsOfColumns(sheet, table, columns);
  if (!resizeTable(runtime, state, step, { ...place, name, size })) return false;
  const names = tablesOf(state).find((one) => one.name === name)?.columns ?? [];
  for (let column = area.endColumn + 1; headerRows > 0 && column <= area.endColumn + columns; column++) {
    const cell = sheet.getSheet().getCellRaw(area.startRow, column);
    const name = names[column - area.startColumn];
    if (!cell?.p && cell?.v !== name)
      cells.setValue(area.startRow, column, { ...cells.getValue(area.startRow, column), ...gridValue(name ?? null) });
  }
  writeAlong(runtime, { step, sheet }, cells);
  return true;
}

/** Adds records to the table as part of the step, which has `written` some of their cells. */
function addRecords(
  { runtime, step, sheet, state }: OnTables,
  table: FormulaTable,
  rows: number,
  written: WrittenLines,
): boolean {
  const { area, name } = table;
  const place = targetOf(sheet);
  const missing = formatsOfRecords(sheet, table, rows);
  if (!resizeTable(runtime, state, step, { ...place, name, size: { rows, columns: 0 } })) return false;
  const range = { startRow: area.endRow + 1, endRow: area.endRow + rows };
  const calculated = new ObjectMatrix<ICellData>(calculatedCells(runtime, state, { ...place, range, table: name }));
  calculated.forValue((row, column, cell) => {
    if (!contentAt(written, row, column)) missing.setValue(row, column, { ...missing.getValue(row, column), ...cell });
  });
  writeAlong(runtime, { step, sheet }, missing);
  growReferences(runtime, state, step, { table, rows });
  return true;
}

/** Whether there is anything beside the table from a row on. Inserting a whole row into the sheet would change it. */
function standsBeside(sheet: FWorksheet, { startColumn, endColumn }: CellArea, firstRow: number): boolean {
  const rows = sheet.getSheet().getCellMatrix().getMatrix();
  return Object.keys(rows).some((row) => {
    const cells = Number(row) >= firstRow ? rows[Number(row)] : undefined;
    return Object.keys(cells ?? {}).some(
      (at) => (Number(at) < startColumn || Number(at) > endColumn) && hasContent(cells?.[Number(at)]),
    );
  });
}

/**
 * Adds an empty record below the last one. Totals in its place move down: on their own if there is something beside
 * them, and otherwise with everything below.
 */
function beginRecord(runtime: GridRuntime, state: LazyWorkbook, sheet: FWorksheet, table: FormulaTable): boolean {
  const { area, totalsRows } = table;
  if (isSheetProtected(state, sheet.getSheetId())) return false;
  const history = historyOf(runtime);
  const row = area.endRow - totalsRows + 1;
  const { unitId } = targetOf(sheet);
  const records = { ...area, endRow: row - 1 };
  if (totalsRows > 0 && !standsBeside(sheet, area, row - 1)) {
    const before = history.topOf(unitId);
    sheet.insertRowsBefore(row, 1);
    const step = history.topOf(unitId);
    if (step && step !== before) growReferences(runtime, state, step, { table: { ...table, area: records }, rows: 1 });
  } else {
    const below = { ...area, startRow: area.endRow + 1, endRow: area.endRow + 1 };
    const isFree =
      below.endRow < sheet.getMaxRows() &&
      !columnsOf(area).some((column) => hasContent(sheet.getSheet().getCellRaw(below.endRow, column))) &&
      roomAround(state, sheet, table)(below);
    if (!isFree) return false;
    const step = emptyStep(unitId);
    if (!moveTotals(runtime, { step, sheet }, table, 1)) return false;
    if (!addRecords({ runtime, step, sheet, state }, { ...table, area: records }, 1, new Map())) return false;
    history.pushUndoRedo(step);
  }
  sheet.getRange(row, area.startColumn).activate();
  return true;
}
