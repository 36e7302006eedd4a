import {
  DisposableCollection,
  ICommandService,
  type IMutationInfo,
  type IRange,
  IUniverInstanceService,
} from "@univerjs/core";
import {
  DeleteRangeMoveUpCommand,
  getSheetCommandTarget,
  InsertRangeMoveDownCommand,
  SheetInterceptorService,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import {
  type ISetSheetFilterRangeCommandParams,
  ReCalcSheetsFilterCommand,
  SetSheetFilterRangeCommand,
  SetSheetsFilterCriteriaCommand,
  SetSheetsFilterRangeMutation,
  SheetsFilterService,
  SmartToggleSheetsFilterCommand,
} from "@univerjs/sheets-filter";
import { SortRangeCommand } from "@univerjs/sheets-sort";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaContains, areaHolds, areasTouch } from "../../../../shared/workbook/index.ts";
import { type FormulaTable, shiftArea } from "../../../../xlsx-runtime/formulas/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { filterAreaOf } from "../../features/index.ts";
import { tablesOf, withRecordsBelow } from "../../formulas/index.ts";
import {
  type Disposer,
  type GridRuntime,
  inReverse,
  rowsShift,
  runMutation,
  whileWritingFile,
  wrapMethod,
} from "../../grid/index.ts";
import { type LazyWorkbook, type Ref, setMessage } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { filterControllerOf, hideRecords } from "./filter-controller.ts";

const t = defineMessages({
  needsHeadings: [
    "这个表格没有标题行，不能筛选。请先把表格转换为区域。",
    "This table has no headings to filter by. Convert it to a range first.",
  ],
});

/** Commands that use a filter's records, or change which of them are shown. */
const USES: readonly string[] = [
  "sheet.operation.open-filter-panel",
  SetSheetsFilterCriteriaCommand.id,
  ReCalcSheetsFilterCommand.id,
  SortRangeCommand.id,
];

/**
 * Keeps the range of a filter on its records. It grows with rows that are inserted among them and, at its next use,
 * with records that were added below. Totals below the records must not join it, or they would be sorted and hidden
 * with the records.
 */
export function keepFilterRanges(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const filters = injector.get(SheetsFilterService);
  const controller = filterControllerOf(runtime);
  const place = (unitId: string, subUnitId: string, range: IRange) => ({
    id: SetSheetsFilterRangeMutation.id,
    params: { unitId, subUnitId, range },
  });
  const following = new Map<string, DisposableCollection>();

  function tablesOn(unitId: string, sheetId: string): FormulaTable[] {
    const sheetName = worksheetAt(runtime, unitId, sheetId)?.getName();
    const state = lazyWorkbookRef.current;
    return state ? tablesOf(state).filter((table) => table.sheetName === sheetName) : [];
  }
  const tableAround = (unitId: string, sheetId: string, { startRow, startColumn }: IRange) =>
    tablesOn(unitId, sheetId).find(({ area }) => areaContains(area, startRow, startColumn));

  const uses = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (!USES.includes(id)) return;
    const target = getSheetCommandTarget(injector.get(IUniverInstanceService), params as object);
    const range = target && filters.getFilterModel(target.unitId, target.subUnitId)?.getRange();
    const sheet = target && runtime.api.getWorkbook(target.unitId)?.getSheetBySheetId(target.subUnitId);
    if (!range || !sheet || tableAround(target.unitId, target.subUnitId, range)) return;
    const { unitId, subUnitId } = target;
    const { endRow } = withRecordsBelow(sheet, range);
    if (endRow === range.endRow) return;
    // Opening a filter is no change of the file, so the new range isn't recorded. It is saved along with new criteria.
    whileWritingFile(() => runMutation(runtime, place(unitId, subUnitId, { ...range, endRow })));
  });

  /**
   * Moves a filter with its list when single cells are inserted or removed. The filter of a table moves with the table
   * instead.
   */
  const shifted = injector.get(SheetInterceptorService).interceptCommand({
    getMutations({ id, params }) {
      const by = { [InsertRangeMoveDownCommand.id]: 1, [DeleteRangeMoveUpCommand.id]: -1 }[id];
      const cells = (params as { readonly range?: IRange } | undefined)?.range;
      const target = by && cells && getSheetCommandTarget(injector.get(IUniverInstanceService));
      const range = target ? filters.getFilterModel(target.unitId, target.subUnitId)?.getRange() : undefined;
      if (!target || !range) return { redos: [], undos: [] };
      const { unitId, subUnitId } = target;
      const below = {
        ...cells,
        startRow: by > 0 ? cells.startRow : cells.endRow + 1,
        endRow: Number.POSITIVE_INFINITY,
      };
      if (!areaHolds(below, range) || tableAround(unitId, subUnitId, range)) return { redos: [], undos: [] };
      const rows = by * (cells.endRow - cells.startRow + 1);
      const moved = { ...range, startRow: range.startRow + rows, endRow: range.endRow + rows };
      const hidden = filters.getFilterModel(unitId, subUnitId)?.filteredOutRows ?? new Set();
      const hiddenAfter = new Set(Array.from(hidden, (row) => row + rows));
      return {
        redos: [place(unitId, subUnitId, moved), hideRecords(target, hiddenAfter)],
        // The grid undoes the last one first.
        undos: [hideRecords(target, hidden), place(unitId, subUnitId, range)],
      };
    },
  });

  return inReverse([
    () => uses.dispose(),
    () => shifted.dispose(),
    wrapMethod(controller, "_getExtendRegion", () => () => null),
    // If cells are moved onto a filter's records, the grid would extend the filter to their last row, including totals
    // in between. The filter of a table moves with the table instead.
    wrapMethod(controller, "_handleMoveRangeCommand", (own) => (move, unitId, subUnitId) => {
      const { fromRange, fromSubUnitId = subUnitId, toSubUnitId = fromSubUnitId } = move;
      const filter = filters.getFilterModel(unitId, subUnitId);
      const range = filter?.getRange();
      const isMoved =
        range && fromSubUnitId === subUnitId && areaHolds(fromRange, range) && !tableAround(unitId, subUnitId, range);
      if (!isMoved) return { redos: [], undos: [] };
      const { redos, undos } = own(move, unitId, subUnitId);
      const down = move.toRange.startRow - fromRange.startRow;
      const hidden = new Set(Array.from(filter?.filteredOutRows ?? [], (row) => row + down));
      redos.push(hideRecords({ unitId, subUnitId }, hidden));
      if (toSubUnitId === subUnitId) return { redos, undos };
      // A sheet can only have one filter. If the target sheet has one already, the moved list loses its own.
      const [leave, ...place] = redos;
      const [remove, ...restore] = undos;
      const isTaken = filters.getFilterModel(unitId, toSubUnitId) !== null;
      const there = (mutation: IMutationInfo | undefined): IMutationInfo[] =>
        mutation && !isTaken ? [{ ...mutation, params: { ...mutation.params, subUnitId: toSubUnitId } }] : [];
      return { redos: [...(leave ? [leave] : []), ...place.flatMap(there)], undos: [...there(remove), ...restore] };
    }),
    // The grid would only adjust the filter that was registered last, such as that of a sheet which is still being
    // loaded.
    wrapMethod(controller, "_registerRefRange", (register) => (unitId, subUnitId) => {
      controller._disposableCollection = getOrCreate(following, subUnitId, () => new DisposableCollection());
      register(unitId, subUnitId);
    }),
    // The grid's own method ignores rows that are inserted near the end.
    wrapMethod(controller, "_handleInsertRowCommand", () => (rows, unitId, subUnitId) => {
      const range = filters.getFilterModel(unitId, subUnitId)?.getRange();
      const { startRow, endRow } = rows.range;
      const table = range && startRow === range.endRow + 1 ? tableAround(unitId, subUnitId, range) : undefined;
      // A row between a table's last record and its totals doesn't belong to the filter yet.
      const isRecord = table !== undefined && startRow <= table.area.endRow;
      const moved = range && !isRecord ? shiftArea(range, rowsShift(rows, "insert")) : undefined;
      const after = isRecord ? { endRow } : moved;
      if (!range || !after) return { redos: [], undos: [] };
      return { redos: [place(unitId, subUnitId, { ...range, ...after })], undos: [place(unitId, subUnitId, range)] };
    }),
    wrapMethod(SmartToggleSheetsFilterCommand, "handler", (own) => (accessor, params) => {
      const target = getSheetCommandTarget(accessor.get(IUniverInstanceService));
      const selected = accessor.get(SheetsSelectionsService).getCurrentLastSelection()?.range;
      if (!target || !selected || filters.getFilterModel(target.unitId, target.subUnitId)) return own(accessor, params);
      const { unitId, subUnitId } = target;
      const table = tableAround(unitId, subUnitId, selected);
      if (!table || !areaContains(table.area, selected.endRow, selected.endColumn)) return own(accessor, params);
      const range = filterAreaOf(table);
      return accessor.get(ICommandService).executeCommand(SetSheetFilterRangeCommand.id, { unitId, subUnitId, range });
    }),
    // In a file, the cells of a table can't have another filter than the table's own, which begins at its headings.
    wrapMethod(SetSheetFilterRangeCommand, "handler", (own) => (accessor, params) => {
      const { unitId, subUnitId, range } = params as ISetSheetFilterRangeCommandParams;
      const touched = tablesOn(unitId, subUnitId).filter(({ area }) => areasTouch(area, range));
      const table = touched.find(({ headerRows }) => headerRows > 0);
      if (table || touched.length === 0)
        return own(accessor, { unitId, subUnitId, range: table ? filterAreaOf(table) : range });
      setMessage(t.needsHeadings());
      return false;
    }),
  ]);
}
