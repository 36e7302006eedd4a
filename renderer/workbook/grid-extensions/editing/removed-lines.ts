/** Removes rows and columns, and inserts rows in several places at once. */
import {
  type IAccessor,
  type ICellData,
  ICommandService,
  type IRange,
  type IUndoRedoCommandInfosByInterceptor,
  IUndoRedoService,
  IUniverInstanceService,
  ObjectMatrix,
  sequenceExecute,
  type Worksheet,
} from "@univerjs/core";
import {
  AddWorksheetMergeMutation,
  getSheetCommandTarget,
  getVisibleRanges,
  type IInsertRowCommandParams,
  type IInsertRowMutationParams,
  InsertRowByRangeCommand,
  InsertRowCommand,
  InsertRowMutation,
  type IRemoveRowByRangeCommandParams,
  RemoveColByRangeCommand,
  RemoveRowByRangeCommand,
  RemoveRowCommand,
  RemoveRowMutation,
  RemoveWorksheetMergeMutation,
  SetRangeValuesMutation,
  SetSelectionsOperation,
  SheetInterceptorService,
  SheetRangeThemeModel,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import { SetSheetsFilterRangeMutation, SheetsFilterService } from "@univerjs/sheets-filter";
import { areaContains, type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { shiftArea, shiftIndex } from "../../../../xlsx-runtime/formulas/index.ts";
import { recordsOf, tablesOf } from "../../formulas/index.ts";
import {
  type Disposer,
  type GridRuntime,
  hasContent,
  heightBelow,
  inReverse,
  insertionOfRows,
  keepScreenFilled,
  type RowsChange,
  removalOfRows,
  rowsShift,
  wrapMethod,
} from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { cellsWritten } from "../clipboard/typed-texts.ts";
import { filterControllerOf } from "../tables/filter-controller.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { mergeControllerOf } from "./merge-controller.ts";
import { keepingMergedContents } from "./merged-contents.ts";

/**
 * When people remove rows, those that a filter hides stay. The others are removed in one step, and everything else on
 * the sheet is adjusted only once.
 */
export function installRemovedLines(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  return inReverse([
    hideTheSameRows(runtime),
    wrapMethod(RemoveRowByRangeCommand, "handler", () =>
      keepingPlace(runtime, "row", removeRows(runtime, lazyWorkbookRef)),
    ),
    wrapMethod(InsertRowByRangeCommand, "handler", (own) => (accessor, params) => {
      const rows = params as NewRows;
      if (rows.ranges) return insertRows(accessor, rows);
      const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService), rows)?.worksheet;
      if (!sheet) return own(accessor, params);
      // The command begins by reading the height of a neighbouring row, which the new ones get.
      const restore = wrapMethod(sheet, "getRowHeight", () => () => {
        restore();
        return heightBelow(sheet, rows.range.startRow - 1);
      });
      try {
        return own(accessor, params);
      } finally {
        restore();
      }
    }),
    wrapMethod(RemoveColByRangeCommand, "handler", (own) =>
      keepingPlace(runtime, "column", (accessor, params) => {
        const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService), params)?.worksheet;
        const remove = () => own(withoutSelecting(accessor), params) as boolean;
        return sheet ? keepingMergedContents(runtime, accessor, sheet, "column", [params.range], remove) : remove();
      }),
    ),
    followMerges(runtime),
    followFilter(runtime),
    // This method of the grid goes through all rows after each change, for a kind of stripes that is not used here.
    wrapMethod(injector.get(SheetRangeThemeModel), "refreshSheetRowVisibleFuncSet", () => () => {}),
  ]);
}

type Removal = (accessor: IAccessor, params: IRemoveRowByRangeCommandParams) => boolean;

/** If fewer rows or columns of a list remain in sight after a removal, the sheet is scrolled to show more of it. */
const FEW_LINES = 3;

/**
 * Keeps the selection in its place after rows or columns were removed, and scrolls so that the rest of the list is in
 * sight.
 */
const keepingPlace =
  ({ api }: GridRuntime, axis: "row" | "column", remove: Removal) =>
  (accessor: IAccessor, params?: IRemoveRowByRangeCommandParams): boolean => {
    const target = params && getSheetCommandTarget(accessor.get(IUniverInstanceService), params);
    const shown = api.getActiveWorkbook()?.getActiveSheet();
    const fillScreen = shown && shown.getSheetId() === target?.subUnitId ? keepScreenFilled(shown, axis) : undefined;
    if (!target || !remove(accessor, params)) return false;
    void fillScreen?.(FEW_LINES);
    const { unitId, subUnitId } = target;
    const selections = [...accessor.get(SheetsSelectionsService).getCurrentSelections()];
    if (selections.length > 0 && target.workbook.getActiveSheet() === target.worksheet)
      accessor.get(ICommandService).syncExecuteCommand(SetSelectionsOperation.id, { unitId, subUnitId, selections });
    return true;
  };

const EMPTY: ICellData = { v: null, t: null, p: null, f: null, si: null };

/**
 * A table needs at least one record. If all of them are removed, the first row stays, and only keeps its formulas. This
 * doesn't apply to agents' plans, whose next operations count on the row being gone.
 */
function lastRecords(state: LazyWorkbook | undefined, sheet: Worksheet, ranges: readonly IRange[]) {
  const tables = state && !state.flags.appliesPlan ? tablesOf(state) : [];
  const isRemoved = ({ startRow, endRow }: CellArea) =>
    ranges.some((range) => range.startRow <= startRow && range.endRow >= endRow);
  const emptied = tables.filter(
    (table) => table.sheetName === sheet.getName() && isRemoved(recordsOf(table)) && !isRemoved(table.area),
  );
  const rows = new Set(emptied.map((table) => recordsOf(table).startRow));
  const cells = new ObjectMatrix<ICellData>();
  for (const row of rows)
    for (const [at, cell] of Object.entries(sheet.getCellMatrix().getMatrix()[row] ?? {})) {
      const isFormula = cell?.f || cell?.si;
      const stays = isFormula && emptied.some(({ area }) => areaContains(area, row, Number(at)));
      if (hasContent(cell) && !stays) cells.setValue(row, Number(at), EMPTY);
    }
  return { rows, cells };
}

type GivenRows = IRemoveRowByRangeCommandParams & Pick<RowsChange, "ranges">;
type NewRows = GivenRows & Pick<IInsertRowCommandParams, "cellValue">;

function insertRows(accessor: IAccessor, { unitId, subUnitId, ranges = [], cellValue }: NewRows): boolean {
  const target = { unitId, subUnitId };
  const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService), target)?.worksheet;
  const rows = sheet && insertionOfRows(target, sheet, ranges);
  if (!rows) return false;
  const filling = cellValue ? [{ id: SetRangeValuesMutation.id, params: { ...target, cellValue } }] : [];
  return changeRows(accessor, InsertRowCommand.id, target, ranges, {
    redos: [...rows.insertion, ...filling],
    undos: [rows.removal],
  });
}

/** Inserts or removes rows, and adjusts everything on the sheet that depends on them, as one undo step. */
function changeRows(
  accessor: IAccessor,
  id: string,
  target: { readonly unitId: string; readonly subUnitId: string },
  ranges: readonly IRange[],
  rows: Pick<IUndoRedoCommandInfosByInterceptor, "redos" | "undos">,
  listed = ranges.length > 1 ? ranges : undefined,
): boolean {
  const around = { ...ranges[0], endRow: ranges.at(-1)?.endRow ?? 0 };
  const pieces = listed ? { ranges: listed } : {};
  const command = { id, params: { ...target, range: around, ...pieces } };
  const [interceptors, commands] = [accessor.get(SheetInterceptorService), accessor.get(ICommandService)];
  const history = accessor.get(IUndoRedoService);
  const { preRedos = [], redos, preUndos = [], undos } = interceptors.onCommandExecute(command);
  const changes = [...preRedos, ...rows.redos, ...redos];
  if (!sequenceExecute(changes, commands).result) return false;
  const after = interceptors.afterCommandExecute(command);
  sequenceExecute(after.redos, commands);
  history.pushUndoRedo({
    unitID: target.unitId,
    undoMutations: [...preUndos, ...rows.undos, ...undos, ...after.undos],
    redoMutations: [...changes, ...after.redos],
  });
  return true;
}

const withoutRow = (ranges: readonly IRange[], row: number): IRange[] =>
  ranges.flatMap((range) =>
    row < range.startRow || row > range.endRow
      ? range
      : [
          { ...range, endRow: row - 1 },
          { ...range, startRow: row + 1 },
        ].filter(({ startRow, endRow }) => startRow <= endRow),
  );

const removeRows =
  (runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>) =>
  (accessor: IAccessor, { unitId, subUnitId, range, ranges: given }: GivenRows): boolean => {
    const target = { unitId, subUnitId };
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService), target)?.worksheet;
    if (!sheet) return false;
    const state = lazyWorkbookRef.current ?? undefined;
    // Agents name the rows that they mean. People only mean those that they see.
    const named = given ?? (state?.flags.appliesPlan ? [range] : undefined);
    const leaving = named ?? getVisibleRanges([range], accessor, unitId, subUnitId);
    const staying = lastRecords(state, sheet, leaving);
    const ranges = [...staying.rows].reduce(withoutRow, leaving);
    const emptying = cellsWritten(runtime, target, staying.cells);
    const rows = removalOfRows(target, sheet, ranges);
    if (!rows) return emptyCells(accessor, unitId, emptying);
    const changes = { redos: [...emptying.redos, rows.removal], undos: [...rows.back, ...emptying.undos] };
    return keepingMergedContents(runtime, accessor, sheet, "row", ranges, () =>
      changeRows(accessor, RemoveRowCommand.id, target, ranges, changes, rows.listed),
    );
  };

function emptyCells(
  accessor: IAccessor,
  unitID: string,
  { redos, undos }: IUndoRedoCommandInfosByInterceptor,
): boolean {
  if (redos.length === 0 || !sequenceExecute(redos, accessor.get(ICommandService)).result) return false;
  accessor.get(IUndoRedoService).pushUndoRedo({ unitID, undoMutations: undos, redoMutations: redos });
  return true;
}

/** Adjusts the list of rows that a filter hides when rows are inserted or removed. */
function hideTheSameRows({ univer }: GridRuntime): Disposer {
  const filters = univer.__getInjector().get(SheetsFilterService);
  const following = (mutation: typeof RemoveRowMutation | typeof InsertRowMutation, kind: "insert" | "remove") =>
    wrapMethod(mutation, "handler", (own) => (accessor: IAccessor, params: IInsertRowMutationParams & RowsChange) => {
      const isDone = own(accessor, params);
      // For adjacent rows, the grid does this itself.
      const filter = params.ranges && filters.getFilterModel(params.unitId, params.subUnitId);
      if (!filter) return isDone;
      const shift = rowsShift(params, kind);
      filter.filteredOutRows = new Set([...filter.filteredOutRows].flatMap((row) => shiftIndex(row, shift) ?? []));
      return isDone;
    });
  return inReverse([following(RemoveRowMutation, "remove"), following(InsertRowMutation, "insert")]);
}

/**
 * Adjusts merged cells to rows that are inserted or removed in several places. The grid can only handle adjacent rows.
 */
function followMerges(runtime: GridRuntime): Disposer {
  const following = (kind: "insert" | "remove") => (rows: RowsChange, unitId: string, subUnitId: string) => {
    const shift = rowsShift(rows, kind);
    // Merged cells below this row only move, which the grid handles correctly.
    const end = rows.range.endRow + 1 - Math.max(0, shift.delta);
    const touched = (worksheetAt(runtime, unitId, subUnitId)?.getMergeData() ?? []).filter(
      ({ startRow, endRow }) => startRow < end && endRow >= rows.range.startRow,
    );
    const moved = touched.flatMap((merge) => shiftArea(merge, shift) ?? []).filter((merge) => cellCountOf(merge) > 1);
    const change = (id: string, ranges: readonly IRange[]) =>
      ranges.length > 0 ? [{ id, params: { unitId, subUnitId, ranges: [...ranges] } }] : [];
    return {
      preRedos: change(RemoveWorksheetMergeMutation.id, touched),
      redos: change(AddWorksheetMergeMutation.id, moved),
      preUndos: change(RemoveWorksheetMergeMutation.id, moved),
      undos: change(AddWorksheetMergeMutation.id, touched),
    };
  };
  const merges = mergeControllerOf(runtime);
  return inReverse([
    wrapMethod(merges, "_handleRemoveRowCommand", () => following("remove")),
    wrapMethod(
      merges,
      "_handleInsertRowCommand",
      (own) =>
        (rows, ...sheet) =>
          rows.ranges ? following("insert")(rows, ...sheet) : own(rows, ...sheet),
    ),
  ]);
}

/** Adjusts the range of a filter when rows are removed in several places. */
function followFilter(runtime: GridRuntime): Disposer {
  const filters = runtime.univer.__getInjector().get(SheetsFilterService);
  const controller = filterControllerOf(runtime);
  return wrapMethod(controller, "_handleRemoveRowCommand", (own) => (rows, unitId, subUnitId) => {
    const range = filters.getFilterModel(unitId, subUnitId)?.getRange();
    if (!range) return { redos: [], undos: [] };
    const header = rows.ranges?.find(({ startRow, endRow }) => startRow <= range.startRow && endRow >= range.startRow);
    // The filter is removed along with its header.
    if (!rows.ranges || header) return own(header ? { range: header } : rows, unitId, subUnitId);
    const moved = shiftArea(range, rowsShift(rows, "remove"));
    const place = (to: IRange) => ({ id: SetSheetsFilterRangeMutation.id, params: { unitId, subUnitId, range: to } });
    return moved ? { redos: [place({ ...range, ...moved })], undos: [place(range)] } : own(rows, unitId, subUnitId);
  });
}

/**
 * Keeps the grid from selecting the removed rows or columns. It would replace people's selection, sometimes with a
 * delay. It doesn't if the command service seems to be disposed.
 */
function withoutSelecting(accessor: IAccessor): IAccessor {
  const commands = accessor.get(ICommandService);
  const quiet = { disposed: true, syncExecuteCommand: commands.syncExecuteCommand.bind(commands) };
  return {
    ...accessor,
    get: ((id: unknown, ...rest: []) =>
      id === ICommandService ? quiet : accessor.get(id as typeof ICommandService, ...rest)) as IAccessor["get"],
  };
}
