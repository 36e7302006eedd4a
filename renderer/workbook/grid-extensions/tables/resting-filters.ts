/**
 * The grid has one filter for each sheet, but a file has one for each table. So the grid's filter always belongs to the
 * table whose filter people used last. The filters of other tables are inactive ("resting"): their criteria are kept,
 * and their rows stay hidden.
 */
import { type ICommandInfo, ICommandService, type IRange, type IUndoRedoItem } from "@univerjs/core";
import { SetRowHiddenMutation, SetRowVisibleMutation, SheetsSelectionsService } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  ClearSheetsFilterCriteriaCommand,
  type ISetSheetsFilterRangeMutationParams,
  ReCalcSheetsFilterCommand,
  RemoveSheetFilterCommand,
  RemoveSheetsFilterMutation,
  SetSheetsFilterCriteriaMutation,
  SetSheetsFilterRangeMutation,
  SmartToggleSheetsFilterCommand,
} from "@univerjs/sheets-filter";
import { areaContains, areasTouch, type CellArea, type FilterColumn } from "../../../../shared/workbook/index.ts";
import type { FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import {
  filterAreaOf,
  filterColumnsOf,
  filterColumnsOfTable,
  OPEN_PANEL,
  storedCriteria,
  tablesWithHeadings,
} from "../../features/index.ts";
import {
  type Disposer,
  emptyStep,
  type GridRuntime,
  historyOf,
  inReverse,
  listenFirst,
  targetOf,
  whileWritingFile,
  wrapMethod,
} from "../../grid/index.ts";
import { hooksFor, markFilterChange, restingFilters } from "../../journal/index.ts";
import { isSheetLoading } from "../../reading/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { hideRecords } from "./filter-controller.ts";
import { joinStep } from "./writing-steps.ts";

/** A step that changes the filters of a sheet's tables. */
interface FilterStep {
  readonly runtime: GridRuntime;
  readonly state: LazyWorkbook;
  readonly sheet: FWorksheet;
  readonly step: IUndoRedoItem;
}

const changeOn = (sheet: FWorksheet, { id }: { readonly id: string }, params: object = {}) => ({
  id,
  params: { ...targetOf(sheet), ...params },
});

/** Joins adjacent rows to ranges. */
function rangesOfRows(rows: Iterable<number>, { startColumn, endColumn }: CellArea): IRange[] {
  const ranges: IRange[] = [];
  for (const row of [...rows].sort((a, b) => a - b)) {
    const last = ranges.at(-1);
    if (last?.endRow === row - 1) last.endRow = row;
    else ranges.push({ startRow: row, endRow: row, startColumn, endColumn });
  }
  return ranges;
}

function setRows({ runtime, step, sheet }: FilterStep, rows: Iterable<number>, area: CellArea, to: "hidden" | "shown") {
  const ranges = rangesOfRows(rows, area);
  if (ranges.length === 0) return;
  const [hide, show] = [SetRowHiddenMutation, SetRowVisibleMutation].map((one) => changeOn(sheet, one, { ranges }));
  const [redo, undo] = to === "hidden" ? [hide, show] : [show, hide];
  if (redo && undo) joinStep(runtime, step, { redos: [redo], undos: [undo] });
}

function hiddenRowsOf(sheet: FWorksheet, table: FormulaTable): number[] {
  const { startRow, endRow } = filterAreaOf(table);
  const rows = Array.from({ length: endRow - startRow }, (_, at) => startRow + 1 + at);
  return rows.filter((row) => !sheet.getSheet().getRowRawVisible(row));
}

/**
 * Records the criteria of a table's resting filter, as part of the step. Undoing the step restores the previous ones.
 */
function rest(
  { runtime, state, sheet, step }: FilterStep,
  { name, area }: FormulaTable,
  asked: readonly FilterColumn[],
  when: "now" | "taken back",
): void {
  const keep = () => {
    const filter = new Map(asked.map((one) => [area.startColumn + one.colId, one]));
    restingFilters(state.editJournal, sheet.getSheetId()).set(name, filter);
  };
  const { undo, redo } = hooksFor(runtime, { undo: keep, redo: keep, outlivesSaves: true });
  if (when === "taken back") {
    step.undoMutations.unshift(undo);
    return;
  }
  keep();
  step.redoMutations.push(redo);
}

/** The table to which the grid's filter belongs. */
export function shownTable(state: LazyWorkbook, sheet: FWorksheet): FormulaTable | undefined {
  const range = sheet.getFilter()?.getRange().getRange();
  return range && tablesWithHeadings(state, sheet).find(({ area }) => areasTouch(area, range));
}

/** The rows that only this table's filter hides. Tables side by side share rows, which another filter may hide, too. */
function ownHiddenRows({ state, sheet }: FilterStep, table: FormulaTable): number[] {
  const others = tablesWithHeadings(state, sheet).filter(
    (other) => other.name !== table.name && filterColumnsOfTable(state, sheet.getSheetId(), other).length > 0,
  );
  const isShared = (row: number) => others.some(({ area }) => row >= area.startRow && row <= area.endRow);
  return hiddenRowsOf(sheet, table).filter((row) => !isShared(row));
}

/** Gives the grid's filter to a table, with the criteria and hidden rows of the table's resting filter. */
function activateFilter(on: FilterStep, table: FormulaTable): void {
  const { runtime, state, sheet, step } = on;
  const sheetId = sheet.getSheetId();
  const range = filterAreaOf(table);
  joinStep(runtime, step, {
    redos: [changeOn(sheet, SetSheetsFilterRangeMutation, { range })],
    undos: [changeOn(sheet, RemoveSheetsFilterMutation)],
  });
  const asked = filterColumnsOfTable(state, sheetId, table);
  const hidden = asked.length > 0 ? hiddenRowsOf(sheet, table) : [];
  const criteria = storedCriteria(state, sheet, range, asked, new Set(hidden));
  const ask = (col: number, one: object | null) =>
    changeOn(sheet, SetSheetsFilterCriteriaMutation, { col, criteria: one });
  joinStep(runtime, step, {
    redos: criteria.map((one) => ask(one.column, one.criteria)),
    undos: criteria.map(({ column }) => ask(column, null)),
  });
  const own = new Set(sheet.getFilter()?.getFilteredOutRows());
  const unshared = new Set(ownHiddenRows(on, table));
  const taken = hidden.filter((row) => own.has(row) || unshared.has(row));
  joinStep(runtime, step, { redos: [hideRecords(targetOf(sheet), new Set(taken))], undos: [] });
  setRows(on, taken, range, "shown");
  rest(on, table, filterColumnsOf(sheet), "taken back");
}

/** Joins the step to the previous one in the history, since opening a filter isn't a change that people would undo. */
function joinLastStep(runtime: GridRuntime, step: IUndoRedoItem): void {
  const history = historyOf(runtime);
  const last = history.topOf(step.unitID);
  const join = history.joinSteps(step.unitID, last);
  history.pushUndoRedo(step);
  join();
  if (!last) history.prune(step.unitID, (one) => (one === step ? "leave out" : "keep"));
}

/** Takes the grid's filter from a table. The table's filter becomes a resting one, which still hides its rows. */
function deactivateFilter(on: FilterStep, from: FormulaTable): void {
  const { runtime, state, sheet, step } = on;
  const filter = sheet.getFilter();
  if (!filter) return;
  const range = filter.getRange().getRange();
  const [asked, hidden] = [filterColumnsOf(sheet), filter.getFilteredOutRows()];
  const criteria = asked.map(({ colId }) => {
    const col = range.startColumn + colId;
    return changeOn(sheet, SetSheetsFilterCriteriaMutation, { col, criteria: filter.getColumnFilterCriteria(col) });
  });
  joinStep(runtime, step, {
    redos: [changeOn(sheet, RemoveSheetsFilterMutation)],
    undos: [
      changeOn(sheet, SetSheetsFilterRangeMutation, { range }),
      ...criteria,
      hideRecords(targetOf(sheet), new Set(hidden)),
    ],
  });
  setRows(on, hidden, range, "hidden");
  rest(on, from, asked, "now");
  // The sheet's filter now belongs to another table, so a save has to write all of it.
  const mark = markFilterChange(state.editJournal, sheet.getSheetId(), "whole filter");
  const { undo, redo } = hooksFor(runtime, { ...mark, outlivesSaves: true });
  step.redoMutations.push(redo);
  step.undoMutations.unshift(undo);
}

/** Moves the grid's filter to another table. This doesn't change the file, which has a filter for each table. */
function moveFilter(runtime: GridRuntime, state: LazyWorkbook, sheet: FWorksheet, to: FormulaTable): void {
  const step = emptyStep(targetOf(sheet).unitId);
  const on = { runtime, state, sheet, step };
  const from = shownTable(state, sheet);
  if (!from) return;
  deactivateFilter(on, from);
  activateFilter(on, to);
  joinLastStep(runtime, step);
}

/**
 * Moves a table with the criteria of its filter and the rows that these hide. `move` moves the table itself as part of
 * the step, and returns it in its new place.
 */
export function moveWithFilter(on: FilterStep, table: FormulaTable, move: () => FormulaTable, to: FWorksheet): void {
  const { state, sheet, step } = on;
  const sheetId = sheet.getSheetId();
  const isShown = shownTable(state, sheet)?.name === table.name;
  const asked = isShown ? filterColumnsOf(sheet) : filterColumnsOfTable(state, sheetId, table);
  const carry = () => {
    // The undo of this part has to come last. A filter reads its records when it is restored, so these have to be
    // there.
    const leaving = { ...on, step: { ...step, redoMutations: [], undoMutations: [] } };
    if (isShown) deactivateFilter(leaving, table);
    const hidden = asked.length > 0 ? ownHiddenRows(on, table) : [];
    setRows(leaving, hidden, table.area, "shown");
    step.redoMutations.push(...leaving.step.redoMutations);
    step.undoMutations.push(...leaving.step.undoMutations);
    const moved = move();
    const onTarget = { ...on, sheet: to };
    const down = moved.area.startRow - table.area.startRow;
    setRows(
      onTarget,
      hidden.map((row) => row + down),
      moved.area,
      "hidden",
    );
    if (asked.length > 0) {
      rest(on, table, asked, "taken back");
      rest(onTarget, moved, asked, "now");
    }
    if (moved.headerRows > 0 && !to.getFilter()) activateFilter(onTarget, moved);
    const [next] = sheet.getFilter() ? [] : tablesWithHeadings(state, sheet);
    if (isShown && next) activateFilter(on, next);
  };
  // The criteria are saved with the table, but hidden rows are a change of the sheet that has to be recorded.
  if (asked.length > 0) carry();
  else whileWritingFile(carry);
}

/** Removes all filters of a sheet. Rows hidden by a resting filter are shown again, since its arrows disappear, too. */
function removeFilters(runtime: GridRuntime, state: LazyWorkbook, sheet: FWorksheet, shown: FormulaTable): boolean {
  const { unitId } = targetOf(sheet);
  const history = historyOf(runtime);
  const join = history.joinSteps(unitId);
  try {
    const step = emptyStep(unitId);
    const on = { runtime, state, sheet, step };
    for (const table of tablesWithHeadings(state, sheet)) {
      const asked = table.name === shown.name ? [] : filterColumnsOfTable(state, sheet.getSheetId(), table);
      if (asked.length === 0) continue;
      setRows(on, hiddenRowsOf(sheet, table), table.area, "shown");
      rest(on, table, [], "now");
      rest(on, table, asked, "taken back");
    }
    history.pushUndoRedo(step);
    return runtime.univer
      .__getInjector()
      .get(ICommandService)
      .syncExecuteCommand(RemoveSheetFilterCommand.id, targetOf(sheet));
  } finally {
    join();
  }
}

/**
 * After the grid's filter was removed with its table or list, gives it to another table whose resting filter hides
 * rows. Without its arrows, people couldn't show these rows again.
 */
function passFilterOn(runtime: GridRuntime, state: LazyWorkbook, step: IUndoRedoItem): void {
  const isOf = (mutation: { readonly id: string }) => (one: { readonly id: string }) => one.id === mutation.id;
  const removal = step.redoMutations.find(isOf(RemoveSheetsFilterMutation));
  const { subUnitId = "" } = (removal?.params ?? {}) as Partial<ReturnType<typeof targetOf>>;
  const sheet = runtime.api.getWorkbook(step.unitID)?.getSheetBySheetId(subUnitId);
  // A plan may set another filter next. The sheet is looked at when all of it is done.
  if (!sheet || sheet.getFilter() || state.flags.appliesPlan) return;
  const on = { runtime, state, sheet, step };
  const tables = tablesWithHeadings(state, sheet);
  // If the step also removed rows or columns, the filter's former cells have moved or are gone.
  const before =
    step.redoMutations.length === 1 ? step.undoMutations.find(isOf(SetSheetsFilterRangeMutation)) : undefined;
  const range = (before?.params as ISetSheetsFilterRangeMutationParams | undefined)?.range;
  const from = range && tables.find(({ area }) => areasTouch(area, range));
  if (from) rest(on, from, [], "now");
  // A table keeps its arrows when the filter of a list beside it goes.
  const isOfList = range !== undefined && !from;
  const next = nextFiltered(state, sheet) ?? (isOfList ? tables[0] : undefined);
  if (next) activateFilter(on, next);
}

/** The first table whose resting filter hides rows. */
const nextFiltered = (state: LazyWorkbook, sheet: FWorksheet) =>
  tablesWithHeadings(state, sheet).find((table) => filterColumnsOfTable(state, sheet.getSheetId(), table).length > 0);

/** Gives the grid's filter to a table after a plan has taken it from something else on the sheet. */
export function showTableFilter(runtime: GridRuntime, state: LazyWorkbook, sheet: FWorksheet): void {
  const next = nextFiltered(state, sheet) ?? tablesWithHeadings(state, sheet)[0];
  if (!next || sheet.getFilter()) return;
  const step = emptyStep(targetOf(sheet).unitId);
  activateFilter({ runtime, state, sheet, step }, next);
  historyOf(runtime).pushUndoRedo(step);
}

/** The parameters for a click on a filter arrow. `table` is set if the arrow belongs to a resting filter. */
export interface FilterArrowClick {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly col: number;
  readonly table?: string;
}

const FILTER_USES: ReadonlySet<string> = new Set([
  OPEN_PANEL,
  ClearSheetsFilterCriteriaCommand.id,
  ReCalcSheetsFilterCommand.id,
]);

export function moveFilterWithUse(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);

  /** The table that a filter command concerns, if its filter is resting. */
  function restingTable(state: LazyWorkbook, sheet: FWorksheet, { id, params }: Readonly<ICommandInfo>) {
    const shown = shownTable(state, sheet);
    if (!shown) return undefined;
    const others = tablesWithHeadings(state, sheet).filter(({ name }) => name !== shown.name);
    if (id === OPEN_PANEL) return others.find(({ name }) => name === (params as FilterArrowClick).table);
    const cell = injector.get(SheetsSelectionsService).getCurrentLastSelection()?.primary;
    return cell && others.find(({ area }) => areaContains(area, cell.actualRow, cell.actualColumn));
  }

  const hook = listenFirst(commands, (command) => {
    const state = lazyWorkbookRef.current;
    const sheet = FILTER_USES.has(command.id) ? runtime.api.getActiveWorkbook()?.getActiveSheet() : undefined;
    const table = state && sheet && restingTable(state, sheet, command);
    // The hidden rows are known only when the whole sheet is loaded. The command is repeated then.
    if (table && !isSheetLoading(state, sheet.getSheetId()))
      whileWritingFile(() => moveFilter(runtime, state, sheet, table));
  });
  return inReverse([
    () => hook.dispose(),
    historyOf(runtime).extendEachStep((step) => {
      if (lazyWorkbookRef.current) passFilterOn(runtime, lazyWorkbookRef.current, step);
    }),
    wrapMethod(SmartToggleSheetsFilterCommand, "handler", (own) => (accessor, params) => {
      const [state, sheet] = [lazyWorkbookRef.current, runtime.api.getActiveWorkbook()?.getActiveSheet()];
      const shown = state && sheet && shownTable(state, sheet);
      return shown ? removeFilters(runtime, state, sheet, shown) : own(accessor, params);
    }),
  ]);
}
